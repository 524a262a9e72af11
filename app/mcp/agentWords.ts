import { isDict, type Dict } from '../core/values.ts';
import { TOOL_TABLE } from './toolTable.ts';

/** What the studio says to everybody speaks of tools by the names that its own assistant has for them. */

/** Those that outside agents know under another name; all others are called the same behind `zemro_`. */
const OTHERWISE: Readonly<Record<string, string>> = Object.freeze({
  generate_images: 'generate_image',
  generate_videos: 'generate_video',
  generate_voiceovers: 'generate_voiceover',
});

/** A single word such as "budget" means a tool only by chance. */
const SHARED = Object.keys(TOOL_TABLE).map((name) => name.replace('zemro_', '')).filter((name) => name.includes('_'));

/** Not what somebody has called a file or a person so. */
const NAMED = new RegExp(String.raw`(?<![\w/\\."“-])(${[...Object.keys(OTHERWISE), ...SHARED].join('|')})(?![\w/\\"”-]|\.\w)`, 'g');

export const inAgentsNames = (sentence: string): string =>
  sentence.replace(NAMED, (name) => `zemro_${Object.hasOwn(OTHERWISE, name) ? OTHERWISE[name] : name}`);

/** Where the studio itself speaks in an answer. All else may be the film's own words. */
const OWN_WORDS = new Set(['error', 'note', 'nextStep', 'suggestion', 'anchorNote', 'recurringCastHint', 'scenesNote', 'sourceTextNote']);

export const inAgentsWords = (answer: Dict): Dict =>
  Object.fromEntries(
    Object.entries(answer).map(([key, value]) => {
      if (typeof value === 'string' && OWN_WORDS.has(key)) return [key, inAgentsNames(value)];
      return [key, key === 'issues' && Array.isArray(value) ? value.map((issue: unknown) => (isDict(issue) ? inAgentsWords(issue) : issue)) : value];
    }),
  );
