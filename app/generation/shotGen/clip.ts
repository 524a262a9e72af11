import { resolve } from 'node:path';
import { timeStamp } from '../../core/ids.ts';
import { pictureSize } from '../../files/picture.ts';
import { endFrameOf } from '../../film/endFrame.ts';
import { clipPrompt, type ClipPromptWish } from '../../film/prompts/shotPrompt.ts';
import { isDraft } from '../../film/prompts/shotReferences.ts';
import { stillSizeOf } from '../../film/shape.ts';
import type { Run, Web } from '../../net/web.ts';
import type { Project, Shot } from '../../project/records.ts';
import { videoModelDefForKey } from '../../providers/index.ts';
import { clipRatioFor } from '../../providers/sizes.ts';
import type { VideoModel } from '../../providers/types.ts';
import { generateAndSave, type ClipGenResult } from '../videoGen.ts';
import type { Bought, ClipSettings, ShotVideoResult } from '../types.ts';
import { hasOwnStill, shownBy } from './history.ts';
import { castReferencesOf } from './inputs.ts';
import { attachResult, type Attached } from './persist.ts';
import { posterBeside } from './poster.ts';
import { notAttached } from './still.ts';

/** Writes a frame of a clip as a picture, and tells whether there was one. */
type ExtractPoster = (clip: string, picture: string) => Promise<boolean>;

export type ClipOptions = ClipSettings &
  ClipPromptWish & {
    folder: string;
    /** Read for the cast and the look, and never saved. */
    proj: Project;
    shot: Shot;
    modelKey: string;
    /** Of the provider of that model. */
    apiKey: string;
    /** Unless it is false, the clip ends on the shot's last frame. */
    useLastFrame?: boolean;
    /** Of stills, as the settings have it. */
    usualSize: string;
    extractPoster?: ExtractPoster | null;
  };

/** Puts a clip that was bought into its shot, which one without a still is then seen by. */
export async function attachClip(
  folder: string,
  before: Shot,
  { relativePath, absolutePath, modelLabel, cost }: ClipGenResult,
  extractPoster?: ExtractPoster | null,
): Promise<{ saved: Attached; bought: Bought }> {
  const picture = posterBeside(relativePath);
  const poster = !hasOwnStill(before) && (await extractPoster?.(absolutePath, resolve(folder, picture))) ? picture : undefined;
  const bought: Bought = { slot: 'video', path: relativePath, model: modelLabel, cost, poster, before: shownBy(before) };
  return { saved: await attachResult(folder, before.id, bought), bought };
}

/** The size that a clip takes its shape from unless a ratio is asked for: that of its still, or what the film's stills have. */
export async function sizeBehind(
  { folder, proj, shot, usualSize }: Pick<ClipOptions, 'folder' | 'proj' | 'shot' | 'usualSize'>,
  mode: VideoModel['mode'],
): Promise<string> {
  const still = mode !== 't2v' && shot.src ? await pictureSize(resolve(folder, shot.src)) : '';
  return still || stillSizeOf(proj, usualSize);
}

/** Makes a clip from a shot's still and words, and puts it there. */
export async function generateVideoForShot(web: Web, options: ClipOptions, run: Run): Promise<ShotVideoResult> {
  const { folder, proj, shot, modelKey, apiKey, resolution, generateAudio } = options;
  const model = videoModelDefForKey(modelKey);
  if (!model) throw new Error(`Unknown video model: ${modelKey}`);
  const cast = model.mode === 'ref2v' ? await castReferencesOf({ proj, shot, folder }) : [];
  // A clip goes on from a greybox as it is, but is shown one only for where everybody stands.
  const hasStill = model.mode === 'i2v' || (model.mode === 'ref2v' && shot.src !== '' && !isDraft(shot));
  const frame = (path: string): string | undefined => (path ? resolve(folder, path) : undefined);
  const made = await generateAndSave(
    web,
    {
      apiKey,
      modelKey,
      prompt: clipPrompt(proj, shot, cast, { ...options, longest: model.promptMax, hasStill }),
      duration: options.duration,
      resolution,
      ratio: options.ratio || clipRatioFor(model, await sizeBehind(options, model.mode)),
      generateAudio,
      projectFolder: folder,
      shotId: shot.id,
      shotCode: shot.code,
      fileSuffix: `_${timeStamp()}`,
      firstFramePath: frame(shot.src),
      lastFramePath: options.useLastFrame === false ? undefined : frame(endFrameOf(shot)),
      referenceImagePaths: cast.map(({ file }) => file),
    },
    run,
  );

  const { relativePath, absolutePath, modelLabel, cost } = made;
  const { saved, bought } = await attachClip(folder, shot, made, options.extractPoster);
  return {
    ok: true,
    relativePath,
    absolutePath,
    modelLabel,
    cost,
    ...(bought.poster && { poster: bought.poster }),
    ...(saved.ok ? saved.arrival : { persistWarning: notAttached('clip', relativePath, saved.error), bought }),
  };
}
