import { extensionOf } from './fileNames.ts';

/** Which files pickers offer and importers take, by their lower-case extensions. */
export const IMAGE_EXTS: readonly string[] = Object.freeze(['png', 'jpg', 'jpeg', 'webp', 'gif', 'avif']);
export const VIDEO_EXTS: readonly string[] = Object.freeze(['mp4', 'mov', 'webm', 'mkv', 'm4v', 'avi']);
export const AUDIO_EXTS: readonly string[] = Object.freeze(['mp3', 'wav', 'ogg', 'm4a', 'aac', 'flac']);
/** What a path must end in to be a still rather than a clip. */
export const STILL_EXTS: readonly string[] = Object.freeze([...IMAGE_EXTS, 'bmp']);
export const MEDIA_EXTS: readonly string[] = Object.freeze([...IMAGE_EXTS, ...VIDEO_EXTS]);
export const MODEL_EXTS: readonly string[] = Object.freeze(['glb', 'gltf']);

/** Pictures of phones, scanners and old programs, which films don't hold. */
export const FOREIGN_PICTURE_EXTS: readonly string[] = Object.freeze(['heic', 'heif', 'tif', 'tiff', 'bmp']);

export const hasExtension = (path: string, extensions: readonly string[]): boolean =>
  extensions.includes(extensionOf(path).slice(1));

/** What whoever brings such a picture is told, since it would else be missing without a word. */
export const foreignPicture = (name: string): string =>
  hasExtension(name, FOREIGN_PICTURE_EXTS) ? `“${name}” can’t be taken in: save it as JPEG.` : '';
