import { isAbsolutePath } from '../../../../core/fileNames.ts';
import { AUDIO_EXTS, hasExtension, VIDEO_EXTS } from '../../../../intake/extensions.ts';
import { PICTURE } from '../../../../intake/pictures.ts';
import type { PickedMedia } from '../../../../intake/types.ts';
import { api } from '../../common/api.ts';
import { isVideoPath, videoToShotImage } from '../clipFrames.ts';
import { board } from '../state.ts';
import { storedPath, type ImportedFile } from './importedShots.ts';

/** A file that is to become a shot. */
export type Source = {
  name: string;
  isClip: boolean;
  /** Answers what the shot is made of, and the clip it plays, if any; fails with the reason why there is no shot. */
  read(): Promise<[file: ImportedFile, video?: string]>;
};

/** A file the main process has looked at and, where it was a very large picture, made a smaller copy of. */
export const pickedSource = ({ path, name, problem }: PickedMedia): Source => ({
  name,
  isClip: isVideoPath(path),
  async read() {
    if (problem) throw new Error(problem);
    if (!isVideoPath(path)) return [{ path, name }];
    return [await videoToShotImage(isAbsolutePath(path) ? path : `${board.projectFolder}/${path}`, name), path];
  },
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
  if (file.type !== 'image/svg+xml' && !PICTURE.isIn(head)) throw new Error(`“${file.name}” ${PICTURE.missing}.`);
}

const placeOf = async (file: File): Promise<string> => {
  const path = await api.getFilePath(file);
  return path && storedPath(path, board.projectFolder);
};

/** A dropped picture or clip, which stays where it lies; nothing for other files. */
export function droppedSource({ file, isFolder }: Dropped): Source[] {
  const { name, type } = file;
  if (isFolder) return [];
  if (isClip(file)) return [{ name, isClip: true, read: async () => [await videoToShotImage(file, name), await placeOf(file)] }];
  if (!type.startsWith('image/')) return [];
  const read = async (): Promise<[ImportedFile]> => {
    await checkPicture(file);
    const path = await placeOf(file);
    if (!path) throw new Error('could not resolve the file path');
    return [{ path, name }];
  };
  return [{ name, isClip: false, read }];
}
