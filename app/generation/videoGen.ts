import { readFile } from 'node:fs/promises';
import { extensionOf } from '../core/fileNames.ts';
import { isFile } from '../files/exists.ts';
import { isReallyWithin } from '../files/isWithin.ts';
import { MOST_CLIP_PICTURES } from '../film/prompts/refSlots.ts';
import { contentProblem, PICTURE, SOUND } from '../files/contents.ts';
import { printOf } from '../files/keptAside.ts';
import { markOfRecording } from '../film/speech/ownSound.ts';
import { AUDIO_EXTS, hasExtension } from '../core/mediaExtensions.ts';
import { keepingJob, notBegun } from '../net/orders.ts';
import { imageToBase64DataUrl } from '../net/referenceImage.ts';
import type { Run, Web } from '../net/web.ts';
import type { VideoOrder } from '../providers/adapters.ts';
import { lipsync, uploadMedia, videoEdit } from '../providers/atlas/clips.ts';
import { LIPSYNC_MODELS, VIDEO_EDIT_MODELS } from '../providers/atlas/clipModels.ts';
import { splitModelKey, videoModelDefForKey, videoProviderForModelKey } from '../providers/index.ts';
import type { VideoModel } from '../providers/types.ts';
import { ZEMRO_MIME } from '../core/mediaTypes.ts';
import { describe, refuseNowhere, saveResult, type Place } from './saveResult.ts';

/** Buys a single clip and puts it into the film's folder. Which shot it is for, its callers know. */

const FOLDER = 'ai-video';

/** A clip goes on from its frames as sharp as they are sent; references only show what people look like. */
const FRAME = { maxDim: 1920, quality: 88 };
const REFERENCE = { maxDim: 1280, quality: 82 };

export type ClipGenResult = {
  relativePath: string;
  absolutePath: string;
  modelUsed: string;
  modelLabel: string;
  cost: number;
};

type Ordered = Place & {
  /** Of the provider of the model. */
  apiKey: string;
  modelKey: string;
  prompt: string;
  resolution?: string;
};

export type ClipOrder = Ordered &
  Pick<VideoOrder, 'duration' | 'ratio' | 'generateAudio'> & {
    /** Absolute paths. Frames and references that the model does not take are left out. */
    firstFramePath?: string;
    lastFramePath?: string;
    referenceImagePaths?: readonly string[];
  };

type Named = Pick<VideoModel, 'id' | 'label' | 'cost'>;

type Wanted = {
  what: string;
  /** The message when a job ends well and brings nothing. */
  nothing: string;
  mark?: string;
};

/** Has a clip made and fetches it; the others of its addresses come along. */
const buyClip = (
  web: Web,
  place: Place,
  { id, label, cost }: Named,
  { what, nothing, mark }: Wanted,
  run: Run,
  order: (run: Run) => Promise<string[]>,
): Promise<ClipGenResult & { others: string[] }> =>
  keepingJob(web, describe({ label }, place), run, async (run) => {
    const [url, ...others] = await order(run);
    if (!url) throw new Error(nothing);
    run.onProgress({ phase: 'downloading', url });
    const kind = { folder: FOLDER, extension: '.mp4', lost: `${what} was generated but could not be saved correctly`, timeoutMs: 300_000, mark };
    const saved = await saveResult(web, url, place, kind, run);
    return { ...saved, modelUsed: id, modelLabel: label, cost, others };
  });

function stopIfCancelled({ signal }: Run): void {
  if (signal.aborted) throw notBegun();
}

type Pictures = Pick<VideoOrder, 'firstFrame' | 'lastFrame' | 'referenceImages'>;

async function encodedFrame(path: string, what: 'first-frame' | 'last-frame', { onProgress }: Run): Promise<string> {
  if (!(await isFile(path))) throw new Error(`${what === 'first-frame' ? 'Storyboard frame' : 'Last frame'} not found: ${path}`);
  onProgress({ phase: 'refs-resizing', what });
  return imageToBase64DataUrl(path, FRAME);
}

async function picturesFor(model: VideoModel, order: ClipOrder, run: Run): Promise<Pictures> {
  const { mode, lastFrameParam, maxRefs = MOST_CLIP_PICTURES } = model;
  const { firstFramePath, lastFramePath, referenceImagePaths = [] } = order;
  if (mode === 't2v') return {};
  const firstFrame = firstFramePath && (await encodedFrame(firstFramePath, 'first-frame', run));
  if (mode === 'i2v') {
    if (!firstFrame) {
      throw new Error('Image-to-video needs the storyboard frame — generate the still of this shot first.');
    }
    const lastFrame = lastFrameParam && lastFramePath && (await encodedFrame(lastFramePath, 'last-frame', run));
    return { firstFrame, ...(lastFrame && { lastFrame }) };
  }

  const total = Math.min(MOST_CLIP_PICTURES, maxRefs);
  const referenceImages = firstFrame ? [firstFrame] : [];
  for (const path of referenceImagePaths) {
    if (referenceImages.length === total) break;
    if (!path || !(await isFile(path))) continue;
    run.onProgress({ phase: 'refs-resizing', current: referenceImages.length + 1, total });
    referenceImages.push(await imageToBase64DataUrl(path, REFERENCE));
    stopIfCancelled(run);
  }
  if (!referenceImages.length) {
    throw new Error('Reference-to-video needs the storyboard frame or a picture of a character at least.');
  }
  run.onProgress({ phase: 'refs-encoded', count: referenceImages.length });
  return { referenceImages };
}

/** Buys one clip. Whatever fails after the order was taken, it is never sent again. */
export async function generateAndSave(web: Web, order: ClipOrder, run: Run): Promise<ClipGenResult & { lastFrameUrl: string | null }> {
  const { apiKey, modelKey, prompt, duration, resolution, ratio, generateAudio } = order;
  const adapter = videoProviderForModelKey(modelKey);
  const model = videoModelDefForKey(modelKey);
  if (!adapter || !model) throw new Error(`Unknown video model: ${modelKey}`);
  if (!apiKey) throw new Error(`No ${adapter.label} API key set`);
  await refuseNowhere(order, FOLDER);
  stopIfCancelled(run);
  const pictures = await picturesFor(model, order, run);
  // From here on the provider may bill the clip, also when nobody waits for it any more.
  stopIfCancelled(run);

  const { localKey } = splitModelKey(modelKey);
  const wanted = { localKey, prompt, duration, resolution: resolution || model.defaultResolution, ratio, generateAudio, ...pictures };
  const kind = { what: 'Video', nothing: 'Keine Video-Ausgabe vom Provider erhalten.' };
  const { others: [lastFrameUrl = null], ...made } = await buyClip(web, order, model, kind, run, (run) => adapter.generate(web, apiKey, wanted, run));
  return { ...made, lastFrameUrl };
}

export type EditOrder = Ordered & {
  /** The address that the clip to change was uploaded to. */
  videoSource: string;
  /** Data URLs. */
  referenceImages?: readonly string[];
};

/** Changes a clip by words into a new one. */
export async function videoEditAndSave(web: Web, order: EditOrder, run: Run): Promise<ClipGenResult> {
  const { apiKey, modelKey, resolution } = order;
  const model = VIDEO_EDIT_MODELS.get(modelKey);
  if (!model) throw new Error(`Unknown video-edit model: ${modelKey}`);
  if (!apiKey) throw new Error('No Atlas API key set');
  await refuseNowhere(order, FOLDER);
  stopIfCancelled(run);
  const wanted = { ...order, localKey: modelKey, resolution: resolution || model.defaultResolution };
  const kind = { what: 'Merge video', nothing: 'No video output from the merge.', mark: '_merge' };
  return buyClip(web, order, model, kind, run, (run) => videoEdit(web, apiKey, wanted, run));
}

export type LipsyncOrder = Omit<Ordered, 'modelKey' | 'prompt'> & {
  modelKey?: string;
  prompt?: string;
  /** Absolute paths of the face and of the words it speaks. */
  stillPath: string;
  audioPath: string;
};

/** Paths in a film's file may lead anywhere, and what they lead to leaves the machine. */
async function refuseOtherFiles({ stillPath, audioPath, projectFolder }: LipsyncOrder): Promise<void> {
  if (!stillPath || !(await isFile(stillPath))) {
    throw new Error('This shot has no still image yet — generate its image first; the still is the talking face.');
  }
  if (!audioPath || !(await isFile(audioPath))) {
    throw new Error('This shot has no voice-over audio yet — generate its voice-over first; the audio drives the mouth.');
  }
  if (!(await isReallyWithin(projectFolder, audioPath))) {
    throw new Error('The voice-over lies outside the project folder — generate it again.');
  }
  const isSound = hasExtension(audioPath, AUDIO_EXTS);
  const problem = (await contentProblem(stillPath, PICTURE)) ?? (isSound ? await contentProblem(audioPath, SOUND) : 'The voice-over is not an audio file.');
  if (problem) throw new Error(problem);
  // It is uploaded as it is, so it must be a picture throughout.
  await imageToBase64DataUrl(stillPath, { maxDim: 64 });
}

/** A file under a plain name: its own may hold anything. */
const plainFile = async (path: string, name: string, fallback: string): Promise<File> => {
  const extension = extensionOf(path) || fallback;
  return new File([new Uint8Array(await readFile(path))], name + extension, { type: ZEMRO_MIME[extension.slice(1)] });
};

/** Makes a still speak. */
export async function lipsyncAndSave(web: Web, order: LipsyncOrder, run: Run): Promise<ClipGenResult> {
  const { apiKey, modelKey = 'infinitetalk', prompt, resolution, stillPath, audioPath } = order;
  const model = LIPSYNC_MODELS.get(modelKey);
  if (!model) throw new Error(`Unknown lip-sync model: ${modelKey}`);
  if (!apiKey) throw new Error('No Atlas API key set');
  await refuseNowhere(order, FOLDER);
  await refuseOtherFiles(order);
  stopIfCancelled(run);
  run.onProgress({ phase: 'uploading', what: 'portrait' });
  const image = await uploadMedia(web, apiKey, await plainFile(stillPath, 'portrait', '.jpg'), run);
  run.onProgress({ phase: 'uploading', what: 'audio' });
  const audio = await uploadMedia(web, apiKey, await plainFile(audioPath, 'voice', '.mp3'), run);
  stopIfCancelled(run);
  const wanted = { localKey: modelKey, image, audio, prompt, resolution: resolution || model.defaultResolution };
  const kind = { what: 'Lip-sync video', nothing: 'No video output from the lip-sync.', mark: markOfRecording(printOf(await readFile(audioPath))) };
  return buyClip(web, order, model, kind, run, (run) => lipsync(web, apiKey, wanted, run));
}
