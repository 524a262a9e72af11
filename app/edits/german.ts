import { asText, type Dict } from '../core/values.ts';
import { coalesceField, wordsIn } from './reading.ts';
import type { Refused } from './types.ts';

/** Picture and video models follow English far better, and language models answer in the language of their user. */

const GERMAN: ReadonlySet<string> = new Set(
  (
    'der die das und mit ein eine einen einem einer nicht ist im auf aus zu den dem des sich ihr ihre ihren sein seine seinen ' +
    'vom zum zur über unter vor hinter neben durch beim wird werden noch nur auch wie oder aber kein keine'
  ).split(' '),
);
const ENGLISH: ReadonlySet<string> = new Set(
  (
    'the and with a an of in on is her his their from to at by into onto over under behind through while its are this that no not'
  ).split(' '),
);
const FEWEST = 4;

export function looksGerman(text: unknown): boolean {
  const words = asText(text).toLowerCase().match(/[a-zäöüß]+/g) ?? [];
  const german = words.filter((word) => GERMAN.has(word)).length;
  return german >= FEWEST && german > words.filter((word) => ENGLISH.has(word)).length;
}

/** Whether the user asked for German, for a whole call or for one of its records. */
export const wantsGerman = (record: Dict): boolean => wordsIn(record, 'lang').toLowerCase() === 'de';

/** Refuses prompts in German; `kind` is what they are called. */
export function refuseGerman(input: Dict, edits: readonly Dict[], names: readonly string[], kind: string): Refused | undefined {
  if (wantsGerman(input)) return undefined;
  const german = edits.filter((edit) => !wantsGerman(edit) && looksGerman(coalesceField(edit, names)));
  if (!german.length) return undefined;
  const codes = german.map((edit) => wordsIn(edit, 'code') || '?').join(', ');
  return {
    error:
      `Not saved: the ${kind} for ${codes} is written in German. Image and video prompts must be ENGLISH (the models follow English far better) — ` +
      'translate it into rich English and call again. Spoken dialogue/VO is set with set_shot_vo and may stay German. ' +
      'Only if the user explicitly asked for German prompts, pass lang:"de".',
  };
}
