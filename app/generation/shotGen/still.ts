import { timeStamp } from '../../core/ids.ts';
import { stillPrompt, type StillPromptWish } from '../../film/prompts/shotPrompt.ts';
import type { Run, Web } from '../../net/web.ts';
import type { Project, Shot } from '../../project/records.ts';
import { allModels, modelDefForKey, providerForModelKey } from '../../providers/index.ts';
import { anchorFor } from '../../providers/modelAnchor.ts';
import { modelInstead } from '../../providers/modelSwitch.ts';
import { sizeFor } from '../../providers/sizes.ts';
import { generateAndSave } from '../imageGen.ts';
import type { Bought, ShotImageResult, Slot } from '../types.ts';
import { shownBy } from './history.ts';
import { referencesOf } from './inputs.ts';
import { attachResult } from './persist.ts';

/** The name of the one still that is made for a shot at a time. */
export const stillJob = (shotId: string): string => `still:${shotId}`;

export type StillOptions = Omit<StillPromptWish, 'modelFamily'> & {
  folder: string;
  /** Read for the cast, the references and the look, and never saved. */
  proj: Project;
  shot: Shot;
  modelKey: string;
  /** Of the provider of that model. */
  apiKey: string;
  size?: string;
  /** Sends words alone. */
  noRefs?: boolean;
  slot?: Slot;
  /** The sibling that makes pictures from references; the film's own unless told. */
  refModel?: string;
  /** Lets a sibling make the still where the model can't do with the shot's references, or without any. */
  allowModelDowngrade?: boolean;
  onModelDowngrade?(from: string, to: string): void;
  log?(line: string): void;
};

/** What tells that a result is on disk, but not in its film. */
export const notAttached = (what: string, path: string, reason: string): string =>
  `The ${what} was generated and paid for, but could not be saved into the project (${reason.replace(/\.$/, '')}). It is at ${path}.`;

/** Makes a still from everything that a film knows of a shot, and puts it there. */
export async function generateImageForShot(web: Web, options: StillOptions, run: Run): Promise<ShotImageResult> {
  const { folder, proj, shot, modelKey, apiKey, size, noRefs, slot = 'src', allowModelDowngrade, log } = options;
  const { refModel = anchorFor(proj).refKey } = options;
  const requested = modelDefForKey(modelKey);
  const provider = providerForModelKey(modelKey);
  if (!requested || !provider) throw new Error(`Unknown model: ${modelKey}`);

  const gather = (model: typeof requested) => (noRefs ? [] : referencesOf({ proj, shot, folder }, model));
  let references = await gather(requested);
  const mayChange = allowModelDowngrade || (noRefs && requested.requiresReference);
  const instead =
    mayChange &&
    modelInstead(allModels([provider.id]), { ...requested, provider: provider.id }, references.length > 0, refModel, size);
  const effectiveModelKey = instead ? instead.key : modelKey;
  const model = instead || requested;
  if (instead) {
    log?.(`${references.length ? 'has' : 'no'} references: ${modelKey} → ${effectiveModelKey}`);
    options.onModelDowngrade?.(modelKey, effectiveModelKey);
    references = await gather(instead);
  }

  const prompt = (seen: number): string => {
    const words = stillPrompt(proj, shot, references.slice(0, seen), { ...options, modelFamily: model.family });
    log?.(`prompt: ${words}`);
    return words;
  };
  const made = await generateAndSave(
    web,
    {
      apiKey,
      modelKey: effectiveModelKey,
      prompt,
      projectFolder: folder,
      shotId: shot.id,
      shotCode: shot.code,
      size: instead && size ? sizeFor(instead, size) : size,
      referenceImagePaths: references.map(({ file }) => file),
      fileSuffix: `${slot === 'srcLast' ? '_last' : ''}_${timeStamp()}`,
    },
    run,
  );

  const { relativePath, absolutePath, modelLabel } = made;
  const { cost } = model;
  const bought: Bought = { slot, path: relativePath, model: modelLabel, cost, before: shownBy(shot) };
  const saved = await attachResult(folder, shot.id, bought);
  return {
    ok: true,
    relativePath,
    absolutePath,
    modelLabel,
    effectiveModelKey,
    cost,
    ...(!saved.ok && { persistWarning: notAttached('still', relativePath, saved.error), bought }),
  };
}
