import type { Keyframe } from '../../../../../project/records.ts';
import { valueAt } from './clips.ts';

export type Fades = { in: number; out: number };

const fadeAtStart = ([first, second]: readonly Keyframe[]): number => (first?.value === 0 && second && second.value > 0 ? second.time : 0);

/** The same envelope from its end to its beginning. */
const turned = (keys: readonly Keyframe[], duration: number): Keyframe[] =>
  keys.map(({ time, value }) => ({ time: duration - time, value })).reverse();

/** How many seconds an envelope takes to come up from silence at its beginning, and to go there at its end. */
export const fadesIn = (keys: readonly Keyframe[], duration: number): Fades => ({ in: fadeAtStart(keys), out: fadeAtStart(turned(keys, duration)) });

/** The envelope as it would be without a fade at its beginning. */
function withoutFade(keys: readonly Keyframe[]): readonly Keyframe[] {
  if (!fadeAtStart(keys)) return keys;
  const [, inner, ...others] = keys;
  return valueAt(others, inner!.time) === inner!.value ? others : keys.slice(1);
}

function fadedIn(keys: readonly Keyframe[], seconds: number): Keyframe[] {
  const rest = withoutFade(keys);
  if (seconds <= 0) return [...rest];
  return [{ time: 0, value: 0 }, { time: seconds, value: valueAt(rest, seconds) }, ...rest.filter(({ time }) => time > seconds)];
}

/** The same envelope with another fade; all else stays, and the fade ends where the other one begins. */
export function withFade(keys: readonly Keyframe[], duration: number, side: keyof Fades, wanted: number): Keyframe[] {
  const { in: start, out: end } = fadesIn(keys, duration);
  if (side === 'in') return fadedIn(keys, Math.min(wanted, duration - end));
  return turned(fadedIn(turned(keys, duration), Math.min(wanted, duration - start)), duration);
}

/** The envelope of something that begins earlier by so much: its points stay with what they were set for, a fade at the start. */
export function begunEarlier(keys: readonly Keyframe[], by: number): Keyframe[] {
  const fading = fadeAtStart(keys) ? 2 : 0;
  return [...keys.slice(0, fading), ...keys.slice(fading).map(({ time, value }) => ({ time: time + by, value }))];
}
