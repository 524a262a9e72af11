import { messageOf } from '../../../core/answers.ts';
import { isAbsolutePath } from '../../../core/fileNames.ts';
import type { PickedMedia } from '../../../intake/types.ts';
import { api } from '../common/api.ts';
import { toast } from '../common/toast.ts';
import { isVideoPath, videoToShotImage } from './clipFrames.ts';
import { telling } from './importing/progress.ts';
import { board } from './state.ts';

export type ChosenMedia = {
  src: string;
  /** Empty when a still was chosen. */
  video: string;
  /** The clip's length; 0 when nobody knows it. */
  seconds: number;
};

const EXTRACTING_MS = 5000;

/** A still as it is, or a clip, which stays where it lies and lends the shot one of its frames. */
export async function readMedia({ path, name, problem }: PickedMedia): Promise<ChosenMedia> {
  if (problem) throw new Error(problem);
  if (!isVideoPath(path)) return { src: path, video: '', seconds: 0 };
  const still = await videoToShotImage(isAbsolutePath(path) ? path : `${board.projectFolder}/${path}`, name);
  return { src: still.path, video: path, seconds: still.duration };
}

export async function chooseMedia(): Promise<ChosenMedia | undefined> {
  const file = await telling(api.pickImage());
  if (!file) return undefined;
  const isClip = isVideoPath(file.path);
  if (isClip) toast('Extracting frame…', EXTRACTING_MS);
  try {
    return await readMedia(file);
  } catch (error) {
    toast(`✕ ${isClip ? 'Video: ' : ''}${messageOf(error)}`);
    return undefined;
  }
}
