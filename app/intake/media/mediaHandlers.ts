/*
 * Answers page requests for media: choosing files, scanning a folder, thumbnails, mood-board
 * pictures and images saved from a page. The project folder is read from the session when a
 * request comes in, and without one the handlers that need it give an empty answer or a refusal.
 * Picking and scanning take a mark of the session before they wait and ask it afterwards, so that
 * paths found for a project that was left meanwhile are dropped. Both then hand their paths to
 * bringIn, while mood-board pictures are copied by addToMoodBoard.
 */
import { filmFolder, sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse } from '../../core/answers.ts';
import { isDict, textOrEmpty } from '../../core/values.ts';
import { isOnStrangeShare } from '../../settings/shares.ts';
import type { Studio } from '../../studio.ts';
import { FOREIGN_PICTURE_EXTS, IMAGE_EXTS, MEDIA_EXTS, VIDEO_EXTS } from '../../core/mediaExtensions.ts';
import { filesBelow } from '../filesBelow.ts';
import type { NewMoodBoardItems, PickedMedia, SavedImage } from '../types.ts';
import { addToMoodBoard, droppedPictures } from './moodBoard.ts';
import { savePageImage } from './pageImages.ts';
import { bringIn } from './picked.ts';
import { ensureThumbs } from './thumbs.ts';

type MediaMember =
  | 'pickImage' | 'pickImages' | 'pickFolder' | 'scanFolder'
  | 'getProjectFolder' | 'ensureThumbs' | 'pickMoodBoardImages' | 'saveImageFromDataUrl';

const IMAGES = { name: 'Images', extensions: IMAGE_EXTS };
const KINDS = [{ name: 'Images + Videos', extensions: MEDIA_EXTS }, IMAGES, { name: 'Videos', extensions: VIDEO_EXTS }];
/** What is done by then needs no notice. */
const UNNOTICED_MS = 300;
const NO_PROJECT = 'No project';

/** The pictures and clips of a folder, also those that will be refused by name; subfolders that can't be read are passed over. */
async function scanDirectoryForMedia(folder: string, recursive: boolean): Promise<string[]> {
  const found: string[] = [];
  const passOver = (unreadable: string, error: unknown): void => console.warn('[scan]', unreadable, messageOf(error));
  for await (const path of filesBelow(folder, [...MEDIA_EXTS, ...FOREIGN_PICTURE_EXTS], recursive, passOver)) found.push(path);
  return found;
}

export function mediaHandlers(studio: Studio): Handlers<MediaMember> {
  const { session, platform: { dialogs } } = studio;

  // An empty list stands alike for no project, nothing chosen, and a project left while the dialog
  // was open.
  async function pick(title: string, several: boolean): Promise<PickedMedia[]> {
    const folder = filmFolder(session);
    if (!folder) return [];
    const hasLeft = sessionMark(session);
    const paths = await dialogs.openFiles({ title, kinds: KINDS, startIn: folder, several });
    if (hasLeft()) return [];
    // The clock starts after the dialog has closed, so the user's own time in it does not count.
    // Files taken in within 120 ms send nothing; at 300 ms the page hears how many are being read.
    // The timer is cleared on failure too.
    const notice = setTimeout(() => studio.send('file:reading', { count: paths.length }), UNNOTICED_MS);
    return bringIn(studio, paths).finally(() => clearTimeout(notice));
  }

  return {
    getProjectFolder: () => filmFolder(session),

    pickImage: async () => (await pick('Select image or video', false))[0] ?? null,
    pickImages: () => pick('Select multiple images / videos', true),

    async pickFolder() {
      const startIn = filmFolder(session);
      return startIn ? dialogs.openFolders({ title: 'Select folder (multi-select with Ctrl/Shift)', startIn }) : [];
    },

    async scanFolder(folder, recursive) {
      if (!textOrEmpty(folder)) return [];
      const hasLeft = sessionMark(session);
      const found = await scanDirectoryForMedia(folder, Boolean(recursive));
      // Sorted by character code, not by number: shot10.png comes before shot2.png.
      return hasLeft() ? [] : bringIn(studio, found.sort());
    },

    async ensureThumbs(items) {
      const folder = filmFolder(session);
      const hasLeft = sessionMark(session);
      // Asked anew as the turn of each picture comes, so leaving the project halfway stops the
      // thumbnails not yet begun.
      const passOver = (path: string): boolean => Boolean(hasLeft()) || isOnStrangeShare(studio, path);
      return folder ? ensureThumbs(folder, items, passOver) : {};
    },

    pickMoodBoardImages: (options) =>
      answering<NewMoodBoardItems>(async () => {
        const folder = filmFolder(session);
        if (!folder) return refuse(NO_PROJECT);
        const hasLeft = sessionMark(session);
        // A list of paths counts as a drop even when nothing in it is usable; the dialog opens
        // only when there is no list.
        const dropped = isDict(options) && Array.isArray(options.paths);
        const pictures = dropped
          ? await droppedPictures(options.paths)
          : await dialogs.openFiles({ title: 'Add mood-board images', kinds: [IMAGES], several: true });
        if (!pictures.length) return refuse(dropped ? 'No usable image files in that drop' : CANCELLED);
        // Once the project was left, the mark's own answer goes back and nothing is copied.
        return hasLeft() ?? addToMoodBoard(folder, pictures);
      }),

    saveImageFromDataUrl: (dataUrl, baseName, shotId, subfolder) =>
      answering<SavedImage>(async () => {
        const folder = filmFolder(session);
        return folder ? savePageImage(folder, dataUrl, baseName, shotId, subfolder) : refuse(NO_PROJECT);
      }),
  };
}
