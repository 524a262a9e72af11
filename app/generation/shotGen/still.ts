import { resolve } from 'node:path';
import { timeStamp } from '../../core/ids.ts';
import { pictureSize } from '../../files/picture.ts';
import { stillPrompt, type StillPromptWish } from '../../film/prompts/shotPrompt.ts';
import { stillSizeOf } from '../../film/shape.ts';
import { isEmpty, NOTHING_TO_DRAW } from '../../film/shots/paidWork.ts';
import type { Run, Web } from '../../net/web.ts';
import type { Project, Shot } from '../../project/records.ts';
import { anchorFor } from '../../providers/modelAnchor.ts';
import { modelForStill, modelOf } from '../../providers/modelChoice.ts';
import { isEditOnly } from '../../providers/models.ts';
import type { ImageModelEntry } from '../../providers/types.ts';
import { generateAndSave } from '../imageGen.ts';
import type { Bought, ShotImageResult, Shown, Slot } from '../types.ts';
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
  /** What it showed when this was ordered, if its turn has come only now. */
  before?: Shown;
  modelKey: string;
  /** Those that can be paid for, and the keys of their providers. */
  models: readonly ImageModelEntry[];
  apiKeyOf(model: ImageModelEntry): string;
  size?: string;
  /** The one of the settings. */
  usualSize: string;
  /** Sends words alone. */
  noRefs?: boolean;
  slot?: Slot;
  isFirstFrame?: boolean;
  /** Makes pictures from references; the film's own unless told. */
  refModel?: string;
  /** Lets another model make the still where the chosen one can't do with the shot's references, or without any. */
  allowModelDowngrade?: boolean;
  /** That may be one of any family. */
  mayLeaveFamily?: boolean;
  onModelDowngrade?(from: string, to: string): void;
  log?(line: string): void;
};

/** What tells that a result is on disk, but not in its film. */
export const notAttached = (what: string, path: string, reason: string): string =>
  `The ${what} was generated and paid for, but could not be saved into the project (${reason.replace(/\.$/, '')}). It is at ${path}.`;

/** Makes a still from everything that a film knows of a shot, and puts it there. */
export async function generateImageForShot(web: Web, options: StillOptions, run: Run): Promise<ShotImageResult> {
  const { folder, proj, shot, modelKey, models, noRefs, slot = 'src', allowModelDowngrade, log } = options;
  const { key: textKey, refKey } = anchorFor(proj);
  const { refModel = refKey } = options;
  const chosen = modelOf(models, modelKey);
  if (!chosen) throw new Error(`Unknown model: ${modelKey}`);
  if (isEmpty(shot, options.customPrompt ?? '')) throw new Error(NOTHING_TO_DRAW);

  // A clip goes from one picture to the other.
  const size = options.size || (slot === 'srcLast' && shot.src && (await pictureSize(resolve(folder, shot.src)))) || stillSizeOf(proj, options.usualSize);
  const gather = (by: ImageModelEntry) => (noRefs ? [] : referencesOf({ proj, shot, folder }, by, slot));
  let references = await gather(chosen);
  const mayChange = allowModelDowngrade || (noRefs && isEditOnly(chosen));
  const wish = { models, wanted: [modelKey], refKey: refModel, textKey, withPictures: references.length > 0, size, mayLeaveFamily: options.mayLeaveFamily };
  const model = (mayChange && modelForStill(wish)) || chosen;
  if (model !== chosen) {
    log?.(`${references.length ? 'has' : 'no'} references: ${modelKey} → ${model.key}`);
    options.onModelDowngrade?.(modelKey, model.key);
    references = await gather(model);
  }

  // The shot's own staging says how its clip begins.
  const customBlocking = options.customBlocking ?? (slot === 'srcLast' ? '' : undefined);
  const prompt = (seen: number): string => {
    const words = stillPrompt(proj, shot, references.slice(0, seen), { ...options, customBlocking, modelFamily: model.family });
    log?.(`prompt: ${words}`);
    return words;
  };
  const made = await generateAndSave(
    web,
    {
      apiKey: options.apiKeyOf(model),
      modelKey: model.key,
      prompt,
      projectFolder: folder,
      shotId: shot.id,
      shotCode: shot.code,
      size,
      referenceImagePaths: references.map(({ file }) => file),
      fileSuffix: `${slot === 'srcLast' ? '_last' : ''}_${timeStamp()}`,
    },
    run,
  );

  const { relativePath, absolutePath, modelLabel } = made;
  const { cost } = model;
  const kind = options.isFirstFrame ? 'first' : undefined;
  const bought: Bought = { slot, kind, path: relativePath, model: modelLabel, cost, before: options.before ?? shownBy(shot) };
  const saved = await attachResult(folder, shot.id, bought);
  return {
    ok: true,
    relativePath,
    absolutePath,
    modelLabel,
    effectiveModelKey: model.key,
    cost,
    ...(saved.ok ? saved.arrival : { persistWarning: notAttached('still', relativePath, saved.error), bought }),
  };
}
