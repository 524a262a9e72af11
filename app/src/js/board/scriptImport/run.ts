import { breakDown, partsOfScript, unread, type Parts } from '../../../../ai/storyboard/breakDown.ts';
import type { DirectorPreset } from '../../../../film/directorPrompts/presetTypes.ts';
import type { ScriptPart } from '../../../../intake/script/script-chunker.ts';
import { api } from '../../common/api.ts';
import { keptName } from '../../common/keptNames.ts';
import { keepRecord, readRecord } from '../../common/keptRecords.ts';
import { paidWork } from '../../common/paidWork.ts';
import { ask } from '../../common/questions.ts';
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
  /** The director style as it was then: it may be changed or deleted before the last part is read. */
  prompt?: string;
  /** What goes along with every part. */
  context: string;
  /** The indexes of the parts that were asked for. */
  wanted: number[];
  /** The user goes on without the parts that are missing. */
  isSettled: boolean;
  /** It is one with what the assistant and outside agents read of the script: whoever comes next goes on with it. */
  isShared?: boolean;
  /** How many times the script was in the film when it was begun here. */
  inFilm?: number;
};

/** The part that is being read, as one of those asked for this time. */
export type UnderWay = { index: number; done: number; total: number; since: number };

const READING_MS = 8000;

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

export const missingParts = ({ wanted, storyboards }: Run): number[] => wanted.filter((index) => !storyboards[index]);

/** No part begins any more; the one at the service is paid for, and comes to its end. */
export const stopReading = (): void => void (isStopping = true);

/** Takes along what others have read of the script since; answers whether there was any. */
export async function catchUp(run: Run): Promise<boolean> {
  const begun = run.isShared && (await api.findScriptBegun(scriptOf(run.input)));
  if (!begun || begun.manner.detail !== run.input.detail || begun.storyboards.length !== run.storyboards.length) return false;
  const before = run.storyboards;
  run.storyboards = before.map((own, index) => own ?? begun.storyboards[index]!);
  return run.storyboards.some((part, index) => part && !before[index]);
}

export const countInFilm = (input: Input): Promise<number> => api.countScriptInFilm(scriptOf(input));

/** Asks, once the script has come into the film in another way. */
export async function isStillWanted(run: Run): Promise<boolean> {
  const inFilm = await countInFilm(run.input);
  if (inFilm <= (run.inFilm ?? Infinity)) return true;
  const isWanted = await ask({
    title: 'This script has come into the film since. Go on all the same?',
    message: 'The assistant, an outside agent or an earlier visit here has brought it in. Added now, it would be in the film twice.',
    yes: 'Go on',
  });
  if (isWanted) run.inFilm = inFilm;
  return isWanted;
}

/** What others have read of a script that is in no film yet, as if it had been read here. */
export async function findBegun(input: Input, presets: readonly DirectorPreset[]): Promise<Run | undefined> {
  const begun = await api.findScriptBegun(scriptOf(input));
  if (!begun?.storyboards.some(Boolean)) return undefined;
  const { manner: { systemPrompt, additionalContext, lang, detail, angleCoverage, targetSec }, storyboards } = begun;
  const preset = presets.find((one) => one.systemPrompt === systemPrompt);
  return {
    ...unread([]),
    storyboards,
    input: {
      ...input, lang, detail, withApproach: false, isSplit: true, angles: angleCoverage, notes: additionalContext,
      preset: preset?.id ?? input.preset,
      customPrompt: preset ? null : systemPrompt,
      length: targetSec ? String(targetSec) : '',
    },
    context: additionalContext,
    wanted: [...storyboards.keys()],
    error: 'This script was begun before, and not read to its end.',
    isSettled: false,
    isShared: true,
    inFilm: await countInFilm(input),
  };
}

/** Reads the parts with these indexes, one after the other; answers whether the user stopped it. */
export async function readParts(run: Run, indexes: readonly number[], onPart: () => void): Promise<boolean> {
  const { preset, customPrompt, model, lang, detail, angles, cutStyle } = run.input;
  const order = {
    presetId: preset, customPrompt: customPrompt ?? run.prompt, model, lang, detail, angleCoverage: angles, additionalContext: run.context,
    cutStyle: cutStyle || styleOfFilm(),
  };
  const script = scriptOf(run.input);
  const targetSec = parseTargetSec(run.input.length);
  let done = 0;
  isStopping = false;
  await paidWork(SCRIPT, async () => {
    const reading = breakDown(partsOf(run.input), indexes, run, async (part, index) => {
      underWay = { index, done, total: indexes.length, since: Date.now() };
      onPart();
      const answer = await api.aiGenerateStoryboard({ ...order, ...part, of: { script, targetSec, index, storyboards: run.storyboards } });
      if (answer.ok) run.isShared = answer.isKept;
      return answer;
    });
    for await (const _ of reading) {
      done += 1;
      await keepRun(run);
      if (isStopping) break;
    }
  }).finally(() => (underWay = undefined));
  return isStopping;
}
