import type { Keyframe } from '../../../../../project/records.ts';

export type Fades = { in: number; out: number };

/** How many seconds an envelope takes to come up at its beginning, and to go at its end. */
export function fadesIn(keys: readonly Keyframe[], duration: number): Fades {
  const [first, second, last, before] = [keys[0], keys[1], keys.at(-1), keys.at(-2)];
  return {
    in: first && second && first.value < second.value ? second.time : 0,
    out: last && before && last.value < before.value ? duration - before.time : 0,
  };
}

/** The same envelope with other fades; what goes on between them stays. */
export function withFades(keys: readonly Keyframe[], duration: number, wanted: Partial<Fades>): Keyframe[] {
  const old = fadesIn(keys, duration);
  const fades = { ...old, ...wanted };
  const start = Math.min(duration, Math.max(0, fades.in));
  const end = Math.min(duration - start, Math.max(0, fades.out));
  const full = keys.length ? Math.max(...keys.map(({ value }) => value)) || 1 : 1;
  const between = keys.filter(
    ({ time }) => (!old.in || time > old.in) && (!old.out || time < duration - old.out) && (!start || time > start) && (!end || time < duration - end),
  );
  return [
    ...(start ? [{ time: 0, value: 0 }, { time: start, value: full }] : []),
    ...between,
    ...(end ? [{ time: duration - end, value: full }, { time: duration, value: 0 }] : []),
  ];
}
