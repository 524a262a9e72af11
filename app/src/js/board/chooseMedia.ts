import { messageOf } from '../../../core/answers.ts';
import { isAbsolutePath } from '../../../core/fileNames.ts';
import { api } from '../common/api.ts';
import { toast } from '../common/toast.ts';
import { isVideoPath, videoToShotImage } from './clipFrames.ts';
import { board } from './state.ts';

export type ChosenMedia = {
  src: string;
  /** Empty when a still was chosen. */
  video: string;
  /** The clip's length; 0 when nobody knows it. */
  seconds: number;
};

const EXTRACTING_MS = 5000;

/** Lets the user choose a still, or a clip, which stays where it lies and lends the shot one of its frames. */
export async function chooseMedia(): Promise<ChosenMedia | undefined> {
  const file = await api.pickImage();
  if (!file) return undefined;
  const { path, name, problem } = file;
  try {
    if (problem) throw new Error(problem);
    if (!isVideoPath(path)) return { src: path, video: '', seconds: 0 };
    toast('Extracting frame…', EXTRACTING_MS);
    const still = await videoToShotImage(isAbsolutePath(path) ? path : `${board.projectFolder}/${path}`, name);
    return { src: still.path, video: path, seconds: still.duration };
  } catch (error) {
    toast(`✕ ${isVideoPath(path) ? 'Video: ' : ''}${messageOf(error)}`);
    return undefined;
  }
}
