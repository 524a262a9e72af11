import { USUAL_SECONDS } from '../../core/lengths.ts';
import { voReadSeconds } from '../../film/cutting/cutTemplates.ts';
import type { Shot } from '../../project/records.ts';

/** A spoken line that runs on over several shots, and how long each of them is. */

const bare = (text: string): string => text.replace(/\s+/g, '');

/** Cuts a line where its parts end. Nothing when they say anything else, or there are too many or too few. */
export function cutLine(line: string, parts: readonly string[], count: number): string[] | undefined {
  if (!line.trim() || parts.length !== count || bare(parts.join('')).toLowerCase() !== bare(line).toLowerCase()) return undefined;
  let rest = line;
  return parts.map((part) => {
    const [own = ''] = new RegExp(`^(?:\\s*\\S){${bare(part).length}}`).exec(rest) ?? [];
    rest = rest.slice(own.length);
    return own.trim();
  });
}

/** Gives what was meant for a shot that is missing to the one before it, so that no word is lost. */
export const joinMissing = (parts: readonly string[], isThere: (index: number) => boolean): string[] =>
  parts.reduce<string[]>((texts, part, index) => {
    if (index === 0 || isThere(index)) return [...texts, part];
    return [...texts.slice(0, -1), `${texts.at(-1)!} ${part}`.trim()];
  }, []);

const SHORTEST = 1.2;
const tenths = (seconds: number): number => Math.max(SHORTEST, Math.round(seconds * 10) / 10);

/** The seconds of a shot that says `text`; a silent one gets an even share of the shot it covers. */
export const secondsOf = (text: string, covered: Pick<Shot, 'duration' | 'vo'>, shots: number): number =>
  tenths(voReadSeconds(text) || Math.max(covered.duration || USUAL_SECONDS, voReadSeconds(covered.vo)) / shots);
