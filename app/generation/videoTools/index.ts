/*
 * Lets the user pick a clip and takes single frames out of clips. Picking only returns a path and
 * changes nothing in the film. A frame is written to a temporary folder, read into a data URL and
 * sent back together with the length of the clip, so no file is left behind.
 */
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { filmFolder, sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, messageOf, refuse } from '../../core/answers.ts';
import { clampNumber } from '../../core/values.ts';
import { VIDEO_EXTS } from '../../core/mediaExtensions.ts';
import { inTemporaryFolder } from '../../files/temporaryFolder.ts';
import { probeMedia, writeFrame } from '../../render/ffmpeg/probes.ts';
import type { Studio } from '../../studio.ts';
import type { TakenFrame } from '../types.ts';
import { findMedia } from './media.ts';

/** What is done with clips once they are there. */
export function videoToolHandlers(studio: Studio): Handlers<'pickVideo' | 'extractFrame'> {
  const { ffmpeg, platform, session } = studio;
  return {
    async pickVideo() {
      const folder = filmFolder(session);
      if (!folder) return null;
      // The dialog can stay open for long. If the film was changed meanwhile, the choice is
      // dropped, as it was made for the other one.
      const hasLeft = sessionMark(session);
      const kinds = [{ name: 'Videos', extensions: VIDEO_EXTS }];
      const title = 'Select foreground clip (greenscreen footage)';
      // A cancelled dialog gives an empty list, so `path` is undefined and the answer is null.
      const [path] = await platform.dialogs.openFiles({ title, kinds, startIn: folder });
      return path && !hasLeft() ? { path, name: basename(path) } : null;
    },

    extractFrame: ({ src, atSec, alpha }) =>
      answering<TakenFrame>(async () => {
        if (!ffmpeg) return refuse('ffmpeg not available');
        const clip = await findMedia(studio, src, 'clip', 'sound');
        if (!clip) return refuse('Clip not found');
        return inTemporaryFolder(platform.folders.temp, 'zemro-frame-', async (folder): Promise<TakenFrame> => {
          const picture = join(folder, 'frame.jpg');
          try {
            // A moment below 0 becomes 0. There is no upper limit here: a moment past the end
            // shows itself by no frame being written.
            const isThere = await writeFrame(ffmpeg, clip, picture, { at: clampNumber(atSec, 0, Infinity, 0), alpha });
            if (!isThere) return refuse('The clip ends before this moment.');
            const { shown: seconds } = await probeMedia(ffmpeg, clip);
            // Read before the callback ends, as the picture lives only as long as the temporary
            // folder.
            return { ok: true, dataUrl: `data:image/jpeg;base64,${await readFile(picture, 'base64')}`, seconds };
          } catch (error) {
            // alphaextract is the FFmpeg filter that turns alpha into a picture, and its name
            // turns up in the message when a clip has none. Other errors go on to `answering`.
            if (alpha && messageOf(error).includes('alphaextract')) return refuse('This clip has no alpha channel.');
            throw error;
          }
        });
      }),
  };
}
