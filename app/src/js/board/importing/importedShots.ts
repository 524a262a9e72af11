import { forwardSlashes } from '../../../../core/fileNames.ts';
import { newShot } from '../../../../project/newShot.ts';
import type { BoardLayer, BoardShot } from '../state.ts';

const CODE_LENGTH = 30;

export type ImportedFile = {
  path: string;
  name: string;
  /** The length of the clip it is a still of; 0 when nobody knows it. */
  duration?: number;
};

/** "shot_01-final.png" names the shot SHOT 01 FINAL. */
function codeFrom(name: string): string {
  const base = (name || 'IMG').replace(/\.[^.]*$/, '');
  return base.normalize('NFC').toUpperCase().slice(0, CODE_LENGTH).replace(/[_-]+/g, ' ') || 'IMPORT';
}

/** A shot out of a picture, or out of a clip and one of its frames. The clip stays where it lies. */
function shotFrom({ path, name, duration }: ImportedFile, video: string): BoardShot {
  const fields = { src: path, code: codeFrom(name), status: 'wip' };
  if (!video) return newShot({ ...fields, model: 'IMPORT' });
  return newShot({ ...fields, model: 'VIDEO', video, videoPoster: path, ...(duration && { duration }) });
}

/** Puts a shot made of an imported file behind the others of a layer. */
export function createShotFromImagePath(layer: BoardLayer, file: ImportedFile, video = ''): void {
  layer.shots.push(shotFrom(file, video));
}

const isOnWindows = (path: string): boolean => /^([a-z]:|\/\/)/i.test(path);

/** A path as the film stores it: relative inside the film's folder, so that both can move. */
export function storedPath(path: string, projectFolder: string): string {
  const [file, folder] = [path, `${projectFolder}/`].map(forwardSlashes) as [string, string];
  const [given, inside] = isOnWindows(folder) ? [file.toLowerCase(), folder.toLowerCase()] : [file, folder];
  return given.startsWith(inside) ? file.slice(folder.length) : file;
}
