import { answering } from '../../../../core/answers.ts';
import type { GeneratedStoryboard, PlaceInScript } from '../../../../ai/types.ts';
import {
  chunkTargetChars, mergeStoryboards, scriptParts, splitScriptIntoChunks, stampSceneNumbers, type ScriptPart,
} from '../../../../intake/script/script-chunker.ts';
import { api } from '../../common/api.ts';
import { keepRecord, readRecord } from '../../common/keptRecords.ts';
import { toast } from '../../common/toast.ts';
import { board } from '../state.ts';
import type { Input } from './input.ts';
import { chosenScript, parseTargetSec } from './rules.ts';

/**
 * The breakdown of one script, part by part. Every part is paid for, so what has come is kept until it is in a
 * film or the next breakdown begins, also when the page goes.
 */
export type Run = {
  input: Input;
  /** What goes along with every part. */
  context: string;
  /** The indexes of the parts that were asked for. */
  wanted: number[];
  /** By the indexes of their parts. */
  storyboards: (GeneratedStoryboard | null)[];
  usage: { input_tokens: number; output_tokens: number };
  /** Why the last part that failed did so. */
  error: string;
  /** The user goes on without the parts that are missing. */
  isSettled: boolean;
};

/** The part that is being read, as one of those asked for this time. */
export type UnderWay = { index: number; done: number; total: number; since: number };

const READING_MS = 8000;

const keptAs = (): string => `zemro-breakdown ${board.projectFolder}`;

let run: Run | undefined;
let underWay: UnderWay | undefined;
let isStopping = false;
/** The user knows that nothing can be kept; once is enough. */
let isTold = false;

export const partUnderWay = (): UnderWay | undefined => underWay;

export const currentRun = (): Run | undefined => run;

/** Brings back what an earlier visit has left. */
export async function findRun(): Promise<Run | undefined> {
  // One that can't be read must not keep the next from beginning.
  const kept = run ?? (await readRecord(keptAs()).catch((error: unknown) => console.error('[script] the last breakdown could not be read:', error)));
  return (run ??= kept as Run | undefined);
}

/** Ends once nothing can take the run away any more. */
export async function keepRun(next: Run | undefined): Promise<void> {
  run = next;
  try {
    await keepRecord(keptAs(), next);
    isTold = false;
  } catch (error) {
    console.error('[script] the breakdown could not be kept:', error);
    if (next?.storyboards.some(Boolean) && !isTold) {
      isTold = true;
      toast('⚠ What was read so far could not be kept aside. Put it into a film before you leave the board.', READING_MS);
    }
  }
}

/** What is broken down: all of the script, or one film of it. */
export const scriptOf = ({ script, film }: Input): string => chosenScript(script, film).trim();

export function partsOf(input: Input): ScriptPart[] {
  const script = scriptOf(input);
  const chunks = input.isSplit ? splitScriptIntoChunks(script, { targetChars: chunkTargetChars(input.detail) }) : [script];
  return scriptParts(chunks, parseTargetSec(input.length));
}

export const missingParts = ({ wanted, storyboards }: Run): number[] => wanted.filter((index) => !storyboards[index]);

export const storyboardOf = ({ storyboards }: Run): GeneratedStoryboard => {
  const parts = storyboards.filter((part) => part !== null);
  return parts.length === 1 ? parts[0]! : mergeStoryboards(parts);
};

/** No part begins any more; the one at the service is paid for, and comes to its end. */
export const stopReading = (): void => void (isStopping = true);

const actTitles = (storyboards: Run['storyboards']): string[] => mergeStoryboards(storyboards).acts.map(({ title }) => title);

async function readPart(run: Run, parts: readonly ScriptPart[], index: number): Promise<void> {
  const { input, storyboards, usage } = run;
  const { text, targetSec, scenes, numbers, beginsWithin } = parts[index]!;
  const place: PlaceInScript = {
    part: index + 1, parts: parts.length, scenes: numbers, beginsWithin,
    actsBefore: actTitles(storyboards.slice(0, index)), actsAfter: actTitles(storyboards.slice(index + 1)),
  };
  const answer = await answering(() =>
    api.aiGenerateStoryboard({
      presetId: input.preset, customPrompt: input.customPrompt, model: input.model, lang: input.lang, detail: input.detail,
      angleCoverage: input.angles, targetSec, scriptText: text, additionalContext: run.context, ...(parts.length > 1 && { place }),
    }),
  );
  if (!answer.ok) {
    run.error = answer.error || 'unknown error';
    return;
  }
  stampSceneNumbers(answer.storyboard, scenes);
  storyboards[index] = answer.storyboard;
  usage.input_tokens += answer.usage.input_tokens ?? 0;
  usage.output_tokens += answer.usage.output_tokens ?? 0;
}

/** Reads the parts with these indexes, one after the other; answers whether the user stopped it. */
export async function readParts(run: Run, indexes: readonly number[], onPart: () => void): Promise<boolean> {
  const parts = partsOf(run.input);
  isStopping = false;
  board.scriptInFlight = true;
  try {
    for (const [done, index] of indexes.entries()) {
      if (isStopping) break;
      underWay = { index, done, total: indexes.length, since: Date.now() };
      onPart();
      await readPart(run, parts, index);
      await keepRun(run);
    }
  } finally {
    underWay = undefined;
    board.scriptInFlight = false;
  }
  return isStopping;
}
