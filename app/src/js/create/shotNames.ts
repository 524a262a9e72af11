import { shortened } from '../../../core/values.ts';
import type { Shot } from '../../../project/records.ts';

/** What a shot is called on the desk. */

type Named = Pick<Shot, 'code' | 'desc'>;

const LONGEST_CODE = 24;
const LONGEST_BEGINNING = 30;
const LONGEST_NAME = 26;

/** Films brought in from elsewhere may have file names and addresses for codes; only what a person wrote is shown. */
const NOBODYS_WORDS = /https?:|\.(png|jpe?g|webp|avif|mp4)$|__|\d{7}/i;

export function usableCode(code: string): string {
  const trimmed = code.trim();
  return trimmed.length > LONGEST_CODE || NOBODYS_WORDS.test(trimmed) ? '' : trimmed;
}

const twoDigits = (index: number): string => String(index + 1).padStart(2, '0');

/** "S06 · DOOR OPENS" */
export function labelOf({ code, desc }: Named, index: number): string {
  const own = usableCode(code);
  const beginning = shortened(desc.trim().split(/[.;\n]/)[0]!, LONGEST_BEGINNING);
  const isNews = beginning && beginning.toLowerCase() !== own.toLowerCase();
  return [own || `S${twoDigits(index)}`, isNews && beginning].filter(Boolean).join(' · ').toUpperCase();
}

/** "DOOR OPENS", or nothing for a shot that nobody has described or numbered. */
export const nameOf = ({ code, desc }: Named, longest = LONGEST_NAME): string =>
  shortened((desc.trim().split(/[.;,\n]/)[0]!.trim() || usableCode(code)).toUpperCase(), longest);

/** Its code, or its place in the film where it has none that fits. */
export function numberOf({ code }: Named, index: number, longest = 4): string {
  const own = usableCode(code);
  return own && own.length <= longest ? own : twoDigits(index);
}
