import { DICTIONARY } from './dictionary.ts';
import { MORE } from './more.ts';
import { PATTERNS } from './patterns.ts';
import { REASONS } from './reasons.ts';

export type Language = 'en' | 'de';

const english = new Map(Object.entries({ ...DICTIONARY, ...MORE }));

/** Texts that a name, a path or a reason follows. */
const beginnings = [...english.keys()].filter((text) => /[ …:]$/.test(text)).sort((a, b) => b.length - a.length);

const PARTS: Readonly<Record<string, string>> = { n: '(\\d+)', d: '(\\d+(?:[.,]\\d+)?)', t: '(.+)' };

const escaped = (text: string): string => text.replace(/[.*+?^$()|[\]\\]/g, '\\$&');

const patterns = PATTERNS.map(([german, inEnglish]) => ({
  fits: new RegExp(`^${escaped(german).replace(/\{(\w)\}/g, (_, part: string) => PARTS[part]!)}$`),
  texts: inEnglish.split(/\{\w\}/),
}));

function composed(text: string): string | undefined {
  for (const { fits, texts } of patterns) {
    const found = fits.exec(text);
    if (found) return texts.map((part, index) => part + (found[index + 1] ?? '')).join('');
  }
  return undefined;
}

/** The English of a text that the desk wrote in German; what is none of its texts stays as it is. */
export function inEnglish(text: string): string {
  const whole = english.get(text);
  if (whole !== undefined) return whole;
  const core = text.trim();
  const found = english.get(core) ?? composed(core);
  // Not by a pattern: a name may hold what stands for a match there.
  if (found !== undefined) return text.replace(core, () => found);
  const beginning = beginnings.find((start) => text.startsWith(start));
  return beginning ? english.get(beginning)! + text.slice(beginning.length) : text;
}

const longestPiece = (text: string): string => text.split('{t}').reduce((longest, piece) => (piece.length > longest.length ? piece : longest));
/** Few texts of a page tell why something failed. */
const mayTell = new RegExp(REASONS.map(([reason]) => escaped(longestPiece(reason))).join('|'));

const reasons = REASONS.map(([reason, german]) => ({ says: new RegExp(escaped(reason).replaceAll('{t}', '(.+?)'), 'g'), german }));

/** A text of the German desk, with the reasons in it that the rest of the studio tells in English. */
export function reasonsInGerman(text: string): string {
  if (!mayTell.test(text)) return text;
  const inGerman = (told: string, { says, german }: (typeof reasons)[number]): string =>
    told.replace(says, (...found: string[]) => german.replace(/\{(\d)\}/g, (_, number: string) => found[Number(number)]!));
  return reasons.reduce(inGerman, text);
}
