/*
 * Copies pictures and clips of shots out of the open film, one to a chosen path or several into a
 * chosen folder. The two tables STILL and CLIP hold what differs between the media, so exportOne
 * and exportSeveral serve both. Sources are found through mediaFile and written through
 * replaceFile or addFile, which are handed a function that fills the path they give it. A single
 * still may change its format on the way; copies of several keep theirs.
 */
import { readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Sharp } from 'sharp';
import { filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse, type Answer } from '../../core/answers.ts';
import { allowedInNames, extensionOf, freeName } from '../../core/fileNames.ts';
import { asText, listOrEmpty, textOrEmpty } from '../../core/values.ts';
import { isFolder } from '../../files/exists.ts';
import { mediaFile, type MediaKind } from '../../files/mediaFile.ts';
import { onPaper, openPicture } from '../../files/picture.ts';
import { addFile, copyOf, flush, replaceFile } from '../../files/wholeFile.ts';
import type { Folders } from '../../platform/folders.ts';
import type { Studio } from '../../studio.ts';
import type { CopiedMedia } from '../types.ts';

/** Stills and clips of shots, copied to wherever the user wants them. */

type Kind = {
  media: MediaKind;
  /** What its files end in when nothing says so. */
  usual: string;
  /**
   * Where the dialog starts, if that folder exists; otherwise it starts in the documents.
   */
  folder: keyof Folders;
  title: string;
  severalTitle: string;
  none: string;
  noneSelected: string;
  missing: string;
  /**
   * Takes the extension of the source without its dot.
   */
  kinds(extension: string): { name: string; extensions: string[] }[];
};

const STILL: Kind = {
  media: 'picture',
  usual: '.png',
  folder: 'pictures',
  title: 'Export shot as image',
  severalTitle: 'Export selected images — choose a destination folder',
  none: 'No source image',
  noneSelected: 'No images selected',
  missing: 'Source file not found: ',
  kinds: (extension) => [
    { name: 'PNG image', extensions: ['png'] },
    { name: 'JPEG image', extensions: ['jpg', 'jpeg'] },
    { name: 'Original format', extensions: [extension] },
  ],
};

const CLIP: Kind = {
  media: 'clip',
  usual: '.mp4',
  folder: 'videos',
  title: 'Export shot video',
  severalTitle: 'Export selected videos — choose a destination folder',
  none: 'This shot has no video',
  noneSelected: 'No videos selected',
  missing: 'Video file not found: ',
  kinds: (extension) => [
    { name: 'Video', extensions: [extension] },
    { name: 'MP4 video', extensions: ['mp4'] },
    { name: 'All files', extensions: ['*'] },
  ],
};

const NO_PROJECT = 'No project';
const LONGEST_CODE = 60;

/**
 * A shot without a code is called shot, and B/1 becomes B_1. The cut comes before the ending and
 * any number for a free name are added, so the whole name can be longer than the limit.
 */
const baseName = (shotCode: unknown): string => allowedInNames(asText(shotCode) || 'shot').slice(0, LONGEST_CODE);

/**
 * An ending that is not listed here means a plain copy. Each entry sets the output format itself,
 * so sharp does not go by the ending of the path it writes to.
 */
const CONVERSIONS: Readonly<Record<string, (picture: Sharp) => Sharp>> = Object.freeze({
  '.png': (picture) => picture.png(),
  // Transparent paper would come out black.
  '.jpg': (picture) => onPaper(picture).jpeg({ quality: 92, mozjpeg: true }),
  '.webp': (picture) => picture.webp({ quality: 90 }),
});

/**
 * Makes .jpeg and .jpg one kind, so that going from one to the other copies the bytes instead of
 * compressing the picture again.
 */
const kindOf = (extension: string): string => (extension === '.jpeg' ? '.jpg' : extension);

/** A copy, turned into another kind of picture when the name asks for one. */
function stillAs(source: string, from: string, to: string): (path: string) => Promise<unknown> {
  const convert = CONVERSIONS[kindOf(to)];
  if (!convert || kindOf(from) === kindOf(to)) return copyOf(source);
  return async (path) => {
    await convert(await openPicture(source)).toFile(path);
    await flush(path);
  };
}

/**
 * Both come from a request and may be anything, so they are turned into text where they are used.
 */
type Wanted = { path: unknown; shotCode: unknown };

export function shotFileHandlers({ session, platform }: Studio): Handlers<'exportShotImage' | 'exportShotVideo' | 'exportShotsImages' | 'exportShotsVideos'> {
  const { dialogs, folders } = platform;

  const startIn = async ({ folder }: Kind): Promise<string> =>
    (await isFolder(folders[folder])) ? folders[folder] : folders.documents;

  // The project, the path and the source are checked in this order before the dialog opens, so
  // nobody picks a name for a file that can't be exported.
  const exportOne = (kind: Kind, { path, shotCode }: Wanted): Promise<Answer<{ path: string }>> =>
    answering<Answer<{ path: string }>>(async () => {
      const film = filmFolder(session);
      if (!film) return refuse(NO_PROJECT);
      if (!textOrEmpty(path)) return refuse(kind.none);
      const source = await mediaFile(film, path, kind.media);
      if (!source) return refuse(kind.missing + resolve(film, textOrEmpty(path)));
      const extension = extensionOf(source) || kind.usual;
      const chosen = await dialogs.saveFile({
        title: kind.title,
        suggested: join(await startIn(kind), baseName(shotCode) + extension),
        kinds: kind.kinds(extension.slice(1)),
      });
      if (!chosen) return refuse(CANCELLED);
      // The ending of the chosen name matters for stills alone. A clip keeps its bytes whatever it
      // is called.
      await replaceFile(chosen, kind === STILL ? stillAs(source, extension, extensionOf(chosen)) : copyOf(source));
      return { ok: true, path: chosen };
    });

  // Shots are copied one after the other, since each name depends on those taken before it. A shot
  // that fails is noted and the rest go on, so the answer is ok even when some are listed as
  // failed.
  const exportSeveral = (kind: Kind, wanted: readonly Wanted[]): Promise<Answer<CopiedMedia>> =>
    answering<Answer<CopiedMedia>>(async () => {
      const film = filmFolder(session);
      if (!film) return refuse(NO_PROJECT);
      if (!wanted.length) return refuse(kind.noneSelected);
      const folder = await dialogs.openFolder({ title: kind.severalTitle, startIn: await startIn(kind) });
      if (!folder) return refuse(CANCELLED);

      // Other systems, to which the folder may go, take names that differ in case alone for one.
      const taken = new Set((await readdir(folder)).map((name) => name.toLowerCase()));
      const failed: string[] = [];
      let copied = 0;
      for (const { path, shotCode } of wanted) {
        // A shot without a picture or clip is no failure: it is left out of both counts.
        if (!textOrEmpty(path)) continue;
        try {
          const source = await mediaFile(film, path, kind.media);
          // Thrown to reach the catch below, where it becomes a line such as X: file not found.
          if (!source) throw new Error('file not found');
          // In an empty folder the codes 12A, 12a and 12A give 12A.mp4, 12a_2.mp4 and 12A_3.mp4.
          const name = freeName((name) => taken.has(name.toLowerCase()), baseName(shotCode), extensionOf(source) || kind.usual);
          await addFile(join(folder, name), copyOf(source));
          // Noted only once the copy is there, so a failed one does not use up its name.
          taken.add(name.toLowerCase());
          copied += 1;
        } catch (error) {
          failed.push(`${asText(shotCode) || '?'}: ${messageOf(error)}`);
        }
      }
      return { ok: true, copied, failed, folder };
    });

  return {
    exportShotImage: (shot) => exportOne(STILL, { path: shot?.src, shotCode: shot?.shotCode }),
    exportShotVideo: (shot) => exportOne(CLIP, { path: shot?.video, shotCode: shot?.shotCode }),
    // Anything that is not a list counts as an empty one and is refused as nothing selected. The
    // path is called image here, but src in the request for a single still.
    exportShotsImages: (shots) => exportSeveral(STILL, listOrEmpty(shots).map(({ image, shotCode }) => ({ path: image, shotCode }))),
    exportShotsVideos: (shots) => exportSeveral(CLIP, listOrEmpty(shots).map(({ video, shotCode }) => ({ path: video, shotCode }))),
  };
}
