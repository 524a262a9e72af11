import { AUDIO_EXTS, foreignPicture, hasExtension, VIDEO_EXTS } from '../../../../core/mediaExtensions.ts';
import { PICTURE } from '../../../../core/pictures.ts';
import type { PickedMedia } from '../../../../intake/types.ts';
import { api } from '../../common/api.ts';
import { readMedia, type ChosenMedia } from '../chooseMedia.ts';
import { isVideoPath, videoToShotImage } from '../clipFrames.ts';
import { board } from '../state.ts';
import { storedPath } from './importedShots.ts';

/** A file that is to become a shot. */
export type Source = {
  name: string;
  isClip: boolean;
  /** Fails with the reason why there is no shot. */
  read(): Promise<ChosenMedia>;
};

/** A file the main process has looked at and, where it was a very large picture, made a smaller copy of. */
export const pickedSource = (file: PickedMedia): Source => ({
  name: file.name,
  isClip: isVideoPath(file.path),
  read: () => readMedia(file),
});

export type Dropped = { file: File; isFolder: boolean };

export const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') ?? false;

/** What was dropped. After the first wait the browser has forgotten it. */
export const droppedFiles = ({ dataTransfer }: DragEvent): Dropped[] =>
  [...(dataTransfer?.items ?? [])].flatMap((item) => {
    const file = item.getAsFile();
    return file ? [{ file, isFolder: item.webkitGetAsEntry()?.isDirectory ?? false }] : [];
  });

const isClip = ({ type, name }: File): boolean => (type ? type.startsWith('video/') : hasExtension(name, VIDEO_EXTS));

export const isSound = ({ type, name }: File): boolean => type.startsWith('audio/') || hasExtension(name, AUDIO_EXTS);

async function checkPicture(file: File): Promise<void> {
  const head = new Uint8Array(await file.slice(0, 16).arrayBuffer());
  if (file.type !== 'image/svg+xml' && !PICTURE.isIn(head)) {
    throw new Error(foreignPicture(file.name) || `“${file.name}” ${PICTURE.missing}.`);
  }
}

const placeOf = async (file: File): Promise<string> => {
  const path = await api.getFilePath(file);
  return path && storedPath(path, board.projectFolder);
};

async function readClip(file: File): Promise<ChosenMedia> {
  const video = await placeOf(file);
  const still = await videoToShotImage(video, file.name, file);
  return { src: still.path, video, seconds: still.duration };
}

async function readPicture(file: File): Promise<ChosenMedia> {
  await checkPicture(file);
  const src = await placeOf(file);
  if (!src) throw new Error('could not resolve the file path');
  return { src, video: '', seconds: 0 };
}

/** A dropped picture or clip, which stays where it lies; nothing for other files. */
export function droppedSource({ file, isFolder }: Dropped): Source[] {
  const { name, type } = file;
  if (isFolder) return [];
  if (isClip(file)) return [{ name, isClip: true, read: () => readClip(file) }];
  return type.startsWith('image/') || foreignPicture(name) ? [{ name, isClip: false, read: () => readPicture(file) }] : [];
}
