import { DICTIONARY } from './dictionary.ts';
import { MORE } from './more.ts';
import { PATTERNS } from './patterns.ts';

export type Language = 'en' | 'de';

const english = new Map(Object.entries({ ...DICTIONARY, ...MORE }));

/** Texts that a name, a path or a reason follows. */
const beginnings = [...english.keys()].filter((text) => /[ …:]$/.test(text)).sort((a, b) => b.length - a.length);

const PARTS: Readonly<Record<string, string>> = { n: '(\\d+)', d: '(\\d+(?:[.,]\\d+)?)', t: '(.+)' };

const patterns = PATTERNS.map(([german, inEnglish]) => {
  const escaped = german.replace(/[.*+?^$()|[\]\\]/g, '\\$&');
  return { fits: new RegExp(`^${escaped.replace(/\{(\w)\}/g, (_, part: string) => PARTS[part]!)}$`), texts: inEnglish.split(/\{\w\}/) };
});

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
