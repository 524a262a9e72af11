import { dirname, join, posix, resolve } from 'node:path';
import { withoutExtension } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { clipPrompt, type PromptWish } from '../../film/shotPrompt.ts';
import type { Run, Web } from '../../net/web.ts';
import type { Project, Shot } from '../../project/records.ts';
import { videoModelDefForKey } from '../../providers/index.ts';
import { generateAndSave } from '../videoGen.ts';
import type { ClipSettings, ShotVideoResult } from '../types.ts';
import { charge, showClip, showPoster } from './history.ts';
import { castReferencesOf } from './inputs.ts';
import { patchShot } from './persist.ts';
import { notAttached } from './still.ts';

export type ClipOptions = ClipSettings &
  PromptWish & {
    folder: string;
    /** Read for the cast and the look, and never saved. */
    proj: Project;
    shot: Shot;
    modelKey: string;
    /** Of the provider of that model. */
    apiKey: string;
    /** The custom prompt holds style, cast and bible already, and is sent as it is. */
    promptIsComposed?: boolean;
    /** Takes the place of the shot's own motion text. */
    motionOverride?: string | null;
    useLastFrame?: boolean;
    /** Writes a frame of a clip as a picture, and tells whether there was one. */
    extractPoster?: ((clip: string, picture: string) => Promise<boolean>) | null;
  };

/** Makes a clip from a shot's still and words, and puts it there. */
export async function generateVideoForShot(web: Web, options: ClipOptions, run: Run): Promise<ShotVideoResult> {
  const { folder, proj, shot, modelKey, apiKey, duration, resolution, ratio, generateAudio, customPrompt, motionOverride } = options;
  const model = videoModelDefForKey(modelKey);
  if (!model) throw new Error(`Unknown video model: ${modelKey}`);
  const cast = model.mode === 'ref2v' ? await castReferencesOf({ proj, shot, folder }) : [];
  const prompt =
    customPrompt && options.promptIsComposed ? customPrompt : clipPrompt(proj, shot, cast, { ...options, customPrompt: customPrompt || motionOverride });
  const frame = (path: string): string | undefined => (path ? resolve(folder, path) : undefined);
  const made = await generateAndSave(
    web,
    {
      apiKey,
      modelKey,
      prompt,
      duration,
      resolution,
      ratio,
      generateAudio,
      projectFolder: folder,
      shotId: shot.id,
      shotCode: shot.code,
      fileSuffix: `_${timeStamp()}`,
      firstFramePath: frame(shot.src),
      lastFramePath: options.useLastFrame ? frame(shot.srcLast) : undefined,
      referenceImagePaths: cast.map(({ file }) => file),
    },
    run,
  );

  const { relativePath, absolutePath, modelLabel, cost } = made;
  const picture = `${withoutExtension(relativePath)}_poster.jpg`;
  const hasPoster = !shot.src && (await options.extractPoster?.(absolutePath, join(dirname(absolutePath), picture)));
  const poster = hasPoster ? posix.join(posix.dirname(relativePath), picture) : undefined;
  const saved = await patchShot(folder, shot.id, (fresh, project) => {
    showClip(fresh, relativePath, modelLabel);
    showPoster(fresh, poster);
    fresh.lastVideoCost = cost;
    fresh.totalGenCost = (fresh.totalGenCost ?? 0) + cost;
    charge(project, modelLabel, cost);
  });
  return {
    ok: true,
    relativePath,
    absolutePath,
    modelLabel,
    cost,
    ...(poster && { poster }),
    ...(!saved.ok && { persistWarning: notAttached('clip', relativePath, saved.error) }),
  };
}
