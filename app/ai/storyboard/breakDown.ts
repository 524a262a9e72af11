import { answering } from '../../core/answers.ts';
import {
  chunkTargetChars, mergeStoryboards, scriptParts, splitScriptIntoChunks, stampSceneNumbers, type ScriptPart,
} from '../../intake/script/script-chunker.ts';
import type { BreakdownWish, GeneratedAnswer } from '../types.ts';
import type { GeneratedStoryboard } from '../../project/generated.ts';

/** A script is broken down part by part, whoever asks for it. Every part is paid for, so nothing may lose one. */

/** What has come of a script so far: plain data, which can be kept until it is in a film. */
export type Parts = {
  /** By the indexes of their parts. */
  storyboards: (GeneratedStoryboard | null)[];
  usage: { input_tokens: number; output_tokens: number };
  /** Why the last part that failed did so. */
  error: string;
};

/** What is asked of whoever reads a single part. */
export type PartWish = Pick<BreakdownWish, 'scriptText' | 'targetSec' | 'place'>;

type Script = {
  script: string;
  /** Read in one go, a long script may be too much for one answer. */
  isSplit?: boolean;
  detail?: string;
  /** The length of the whole film in seconds; 0: any. */
  targetSec?: number;
};

/** As the text field of a page holds it. Files from Windows end their lines otherwise, and would be cut otherwise. */
export const asTyped = (script: string): string => script.replace(/\r\n?/g, '\n').trim();

export function partsOfScript({ script, isSplit = true, detail, targetSec }: Script): ScriptPart[] {
  const text = asTyped(script);
  return scriptParts(isSplit ? splitScriptIntoChunks(text, { targetChars: chunkTargetChars(detail) }) : [text], targetSec);
}

export const unread = (parts: readonly ScriptPart[]): Parts => ({
  storyboards: parts.map(() => null),
  usage: { input_tokens: 0, output_tokens: 0 },
  error: '',
});

/** All parts that are there, as one storyboard. */
export function joinedParts({ storyboards }: Pick<Parts, 'storyboards'>): GeneratedStoryboard {
  const there = storyboards.filter((part) => part !== null);
  return there.length === 1 ? there[0]! : mergeStoryboards(there);
}

const actTitles = (storyboards: Parts['storyboards']): string[] => mergeStoryboards(storyboards).acts.map(({ title }) => title);

/**
 * Reads the parts with these indexes, one after the other, into `made`. Yields after each, so that it can be kept at once;
 * whoever leaves the loop there begins no further part.
 */
export async function* breakDown(
  parts: readonly ScriptPart[],
  indexes: readonly number[],
  made: Parts,
  read: (wish: PartWish, index: number) => Promise<GeneratedAnswer>,
): AsyncGenerator<number, void> {
  const { storyboards, usage } = made;
  for (const index of indexes) {
    const { text, targetSec, scenes, numbers, beginsWithin } = parts[index]!;
    const place = {
      part: index + 1, parts: parts.length, scenes: numbers, beginsWithin,
      actsBefore: actTitles(storyboards.slice(0, index)), actsAfter: actTitles(storyboards.slice(index + 1)),
    };
    const answer = await answering(() => read({ scriptText: text, targetSec, ...(parts.length > 1 && { place }) }, index));
    if (answer.ok) {
      stampSceneNumbers(answer.storyboard, scenes);
      storyboards[index] = answer.storyboard;
      usage.input_tokens += answer.usage.input_tokens ?? 0;
      usage.output_tokens += answer.usage.output_tokens ?? 0;
    } else made.error = answer.error || 'unknown error';
    yield index;
  }
}

const APPROACH_HEADING = "DIRECTOR'S APPROACH (tone & intent — do NOT turn this into shots):";

/** What the user tells a model besides the script, the most general first. */
export const composeContext = ({ approach = '', notes = '' }): string =>
  [approach && `${APPROACH_HEADING}\n${approach}`, notes.trim()].filter(Boolean).join('\n\n');
