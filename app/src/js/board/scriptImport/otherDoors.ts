import { unread } from '../../../../ai/storyboard/breakDown.ts';
import type { DirectorPreset } from '../../../../film/directorPrompts/presetTypes.ts';
import { api } from '../../common/api.ts';
import { ask } from '../../common/questions.ts';
import type { Input } from './input.ts';
import { scriptOf, type Run } from './run.ts';

/** The assistant, outside agents and earlier visits may have read the same script, or brought it into the film. */

/** What was read of a script that is in no film yet, as if it had been read here. */
export async function readBefore(input: Input, presets: readonly DirectorPreset[]): Promise<Run | undefined> {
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
    prompt: systemPrompt,
    wanted: [...storyboards.keys()],
    error: 'This script was begun before, and not read to its end.',
    begunAt: begun.keptAt,
    inFilm: await countInFilm(input),
  };
}

/** Takes along what others have read of the script since; answers whether there was any. */
export async function catchUp(run: Run): Promise<boolean> {
  const begun = await api.findScriptBegun(scriptOf(run.input));
  // What is older is the answer that this one was to replace.
  const isOfUse = begun && begun.keptAt >= (run.begunAt ?? 0) && begun.manner.detail === run.input.detail && begun.storyboards.length === run.storyboards.length;
  if (!isOfUse) return false;
  const before = run.storyboards;
  run.storyboards = before.map((own, index) => own ?? begun.storyboards[index]!);
  return run.storyboards.some((part, index) => part && !before[index]);
}

export const countInFilm = (input: Input): Promise<number> => api.countScriptInFilm(scriptOf(input));

/** Whether the script has come into the film otherwise since this was read of it. */
export const hasComeIn = (run: Run, inFilm: number): boolean => inFilm > (run.inFilm ?? Infinity);

export const isWantedTwice = (): Promise<boolean> =>
  ask({
    title: 'This script is in the film already. Go on all the same?',
    message: 'It was brought in here, by the assistant or by an outside agent. Scenes that are read and added again would be in the film twice.',
    yes: 'Go on',
  });

/** Asks once the script has come into the film otherwise. */
export async function isStillWanted(run: Run): Promise<boolean> {
  const inFilm = await countInFilm(run.input);
  if (!hasComeIn(run, inFilm)) return true;
  const isWanted = await isWantedTwice();
  if (isWanted) run.inFilm = inFilm;
  return isWanted;
}
