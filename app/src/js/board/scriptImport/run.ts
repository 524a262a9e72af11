import { breakDown, composeContext, partsOfScript, type Parts } from '../../../../ai/storyboard/breakDown.ts';
import { detectFilms, type ScriptPart } from '../../../../intake/script/script-chunker.ts';
import { api } from '../../common/api.ts';
import { keptName } from '../../common/keptNames.ts';
import { keepRecord, readRecord } from '../../common/keptRecords.ts';
import { paidWork } from '../../common/paidWork.ts';
import { toast } from '../../common/toast.ts';
import { filmHere } from '../state.ts';
import { styleOfFilm, type Input } from './input.ts';
import { chosenScript, parseTargetSec } from './rules.ts';

/**
 * The breakdown of one script, part by part. Every part is paid for, so what has come is kept until it is in a
 * film or the next breakdown begins, also when the page goes.
 */
export type Run = Parts & {
  input: Input;
  /** The words of the director style: it may be changed or deleted before the last part is read. */
  prompt?: string;
  /** The indexes of the parts that were asked for; none once the user goes on without those that are missing. */
  wanted: number[];
  /** When it was begun here, and how many times the script was in the film by then. */
  begunAt?: number;
  inFilm?: number;
};

/** The part that is being read, as one of those asked for this time. */
export type UnderWay = {
  index: number;
  done: number;
  total: number;
  since: number;
  /** Nobody stops it from here. */
  isForOthers?: true;
};

const READING_MS = 8000;
const LOOK_AGAIN_MS = 1000;

const SCRIPT = {
  title: 'A script is still being read. Leave the board?',
  message: 'The part under way is paid for and may be lost. Everything before it stays.',
};

const keptAs = (): string => keptName('breakdown', filmHere());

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

export const partsOf = (input: Input): ScriptPart[] =>
  partsOfScript({ script: scriptOf(input), isSplit: input.isSplit, detail: input.detail, targetSec: parseTargetSec(input.length) });

/** What goes along with every part. */
export function contextOf(input: Input): string {
  const isOneOfSeveral = scriptOf(input) !== input.script.trim();
  return composeContext({ approach: input.withApproach && isOneOfSeveral ? detectFilms(input.script).preamble : '', notes: input.notes });
}

/** The parts that were asked for and are not there. */
export const missingParts = ({ wanted, storyboards }: Run): number[] => wanted.filter((index) => !storyboards[index]);

/** All parts that are not there. */
export const unreadParts = ({ storyboards }: Run): number[] => [...storyboards.keys()].filter((index) => !storyboards[index]);

/** No part begins any more; the one at the service is paid for, and comes to its end. */
export const stopReading = (): void => void (isStopping = true);

/** An earlier visit to the board may have ordered a part, or another door may have the script in hand: answers, once that has ended, why it failed. */
export async function waitForOthers(run: Run, since: number): Promise<string> {
  const [total, missing] = [run.wanted.length, missingParts(run)];
  underWay = { index: missing[0]!, done: total - missing.length, total, since, isForOthers: true };
  try {
    for (;;) {
      const { since: isInHand, error } = await api.scriptInHand(scriptOf(run.input));
      if (!isInHand) return error;
      await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
    }
  } finally {
    underWay = undefined;
  }
}

/** Reads what is missing, one part after the other; answers whether the user stopped it. */
export async function readMissing(run: Run, onPart: () => void): Promise<boolean> {
  const { preset, customPrompt, model, lang, detail, angles, cutStyle } = run.input;
  const order = {
    presetId: preset, customPrompt: customPrompt ?? run.prompt, model, lang, detail, angleCoverage: angles, additionalContext: contextOf(run.input),
    cutStyle: cutStyle || styleOfFilm(),
  };
  const script = scriptOf(run.input);
  const targetSec = parseTargetSec(run.input.length);
  const indexes = missingParts(run);
  let done = 0;
  isStopping = false;
  await paidWork(SCRIPT, async () => {
    const reading = breakDown(partsOf(run.input), indexes, run, async (part, index) => {
      underWay = { index, done, total: indexes.length, since: Date.now() };
      onPart();
      return api.aiGenerateStoryboard({ ...order, ...part, of: { script, targetSec, index, storyboards: run.storyboards } });
    });
    for await (const _ of reading) {
      done += 1;
      await keepRun(run);
      if (isStopping) break;
    }
  }).finally(() => (underWay = undefined));
  return isStopping;
}
