/*
 * Turns a data URL from a page into an image file below the project folder and answers its
 * relative and absolute place. All checks come before the first write, so a refused picture leaves
 * neither folder nor file behind.
 */
import { join } from 'node:path';
import { refuse } from '../../core/answers.ts';
import { mediaBaseName } from '../../core/fileNames.ts';
import { idCharacters, randomBase36, timeStamp } from '../../core/ids.ts';
import { asText } from '../../core/values.ts';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { ensureFolder, newFile } from '../../files/wholeFile.ts';
import type { SavedImage } from '../types.ts';
import { imageOf } from './dataUrl.ts';

/**
 * Also the list of what is accepted: a type without an entry is refused. Both jpeg and jpg are
 * stored as .jpg.
 */
const EXTENSIONS = new Map([['png', 'png'], ['jpeg', 'jpg'], ['jpg', 'jpg'], ['webp', 'webp'], ['gif', 'gif'], ['avif', 'avif']]);
const LARGEST = 50_000_000;

/**
 * May come out empty, so both callers put a fallback behind it.
 */
const folderOrId = (text: unknown): string => idCharacters(asText(text)).slice(0, 30);

/** Stores a picture that a page drew or captured; each gets a file of its own, so that histories keep theirs. */
export async function savePageImage(
  projectFolder: string,
  dataUrl: unknown,
  baseName: unknown,
  shotId: unknown,
  subfolder: unknown,
): Promise<SavedImage> {
  const image = imageOf(dataUrl);
  if (!image) return refuse('Invalid data URL');
  const extension = EXTENSIONS.get(image.type.toLowerCase());
  if (!extension) return refuse(`Unsupported image format: ${image.type}`);
  // Counts the decoded bytes, not the longer base64 text; exactly 50,000,000 still passes.
  if (image.bytes.length > LARGEST) return refuse('Image too large (>50MB)');

  const name = folderOrId(subfolder) || 'video-frames';
  const folder = await ensureFolder(join(projectFolder, name));
  const base = mediaBaseName(asText(baseName) || 'frame', 40);
  const shot = folderOrId(shotId) || randomBase36(5);
  const file = await newFile(folder, `${base}_${shot}_${timeStamp()}`, `.${extension}`, (path) => writeFlushed(path, image.bytes));
  return { ok: true, relativePath: `${name}/${file}`, absolutePath: join(folder, file) };
}
