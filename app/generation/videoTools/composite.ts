/*
 * Lays keyed or see-through footage over a still or a clip, either as one JPEG for a preview or as
 * a finished clip that is put on a shot. Both requests find their media first and then share
 * `overlay`, which probes the layers, runs FFmpeg in a temporary folder and removes that folder
 * again. A preview is read back from that folder before it goes. A render is written straight into
 * the film's comp folder, gets a poster, and is entered in the project only if the same film is
 * still open.
 */
import { copyFile, mkdtemp, readFile, rm } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { ensureFolder } from '../../files/wholeFile.ts';
import { NO_PROJECT, filmFolder, sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, refuse } from '../../core/answers.ts';
import { extensionOf, mediaBaseName } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { isSafeRelPath, textOrEmpty } from '../../core/values.ts';
import { isFile } from '../../files/exists.ts';
import { onPaper, openPicture } from '../../files/picture.ts';
import { markOfWords } from '../../film/speech/ownSound.ts';
import { extractVideoPoster, NO_PICTURE, probeColours, SEE_THROUGH_DECODERS } from '../../render/ffmpeg/probes.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import { buildChromaCompositeArgs, type ChromaComposite } from '../../render/filters/chromaComposite.ts';
import type { Studio } from '../../studio.ts';
import { showClip, showPoster } from '../shotGen/history.ts';
import { patchShot } from '../shotGen/persist.ts';
import { posterBeside } from '../shotGen/poster.ts';
import type { ClipFrame, CompositeResult, KeyWish } from '../types.ts';
import { findMedia } from './media.ts';

/** Footage from before a coloured screen is laid over another background. */

const PREVIEW_MS = 90_000;
const RENDER_MS = 20 * 60_000;
/**
 * A bare name, as FFmpeg runs inside the temporary folder and writes it there.
 */
const PREVIEW = 'preview.jpg';

type Layers = { fg: string; bg: string };
/**
 * A preview sets `previewOut` and `previewSec`, a render `outPath` and `keepFgAudio`.
 */
type Output = Pick<ChromaComposite, 'outPath' | 'keepFgAudio' | 'previewOut' | 'previewSec'>;

/** A still as FFmpeg reads every one: upright, and under a name without signs that stand for numbers. */
async function stage(still: string, folder: string): Promise<string> {
  try {
    // PNG loses nothing, and the low compression level saves time on a file that is soon deleted.
    await onPaper(await openPicture(still)).png({ compressionLevel: 1 }).toFile(join(folder, 'background.png'));
    return 'background.png';
  } catch {
    // FFmpeg knows some formats that the picture library does not.
    const name = `background${extensionOf(still)}`;
    await copyFile(still, join(folder, name));
    return name;
  }
}

export function compositeHandlers(studio: Studio): Handlers<'compositePreview' | 'compositeRender'> {
  const { ffmpeg, jobs, platform, session } = studio;

  /** Runs the pass in a folder of its own, which goes with everything in it. */
  async function overlay<T>(
    program: string,
    { fg, bg }: Layers,
    wish: KeyWish,
    output: Output,
    { timeoutMs, signal }: { timeoutMs: number; signal?: AbortSignal },
    take: (folder: string) => Promise<T>,
  ): Promise<T> {
    const { bgIsImage: isImage = false, preKeyed } = wish;
    // Each pass gets a new folder, so passes that run at the same time can't overwrite each
    // other's background or preview.
    const folder = await mkdtemp(join(platform.folders.temp, 'zemro_comp_'));
    try {
      // The width is counted in square pixels: footage stored 160 wide with pixels twice as wide
      // as high gives 320.
      const { squareW: W, h: H, vcodec, shown, ...colours } = await probeColours(program, fg, signal);
      if (!vcodec) throw new Error(NO_PICTURE);
      // A still isn't probed, so it sets no limit to the length below.
      const behind = isImage ? null : await probeColours(program, bg, signal);
      const background = behind ? { ...behind, path: bg } : { path: await stage(bg, folder), isImage };
      // The shorter picture decides: 3 seconds over 1 give 1. A length of 0 or none counts as no
      // limit, and if neither layer has one, 0 is handed on.
      const seconds = Math.min(shown || Infinity, behind?.shown || Infinity);
      const foreground = { ...colours, path: fg, decoder: preKeyed ? SEE_THROUGH_DECODERS.get(vcodec) : undefined };
      // The order of the spreads matters: the output and the measured values come after the wish
      // and win over fields of the same name in it. Staged names are relative, so `cwd` must be
      // this folder.
      await runFfmpeg(program, buildChromaCompositeArgs({ ...wish, ...output, background, foreground, W, H, seconds: isFinite(seconds) ? seconds : 0 }), { cwd: folder, timeoutMs, signal });
      // Without the await, the folder would be deleted while `take` is still reading from it.
      return await take(folder);
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }

  return {
    compositePreview: (wish) =>
      answering<ClipFrame>(async () => {
        if (!ffmpeg) return refuse('ffmpeg not available');
        const fg = await findMedia(studio, wish.fgPath, 'clip');
        if (!fg) return refuse('Pick the foreground clip first.');
        const bg = await findMedia(studio, wish.bgPath, 'picture', 'clip');
        if (!bg) return refuse('Pick or generate a background first.');
        const output = { previewOut: PREVIEW, previewSec: wish.previewSec };
        return overlay(ffmpeg, { fg, bg }, wish, output, { timeoutMs: PREVIEW_MS }, async (folder): Promise<ClipFrame> => {
          const picture = join(folder, PREVIEW);
          // FFmpeg can end without an error and yet write no frame when the moment lies past the
          // end.
          if (!(await isFile(picture))) return refuse('One of the clips ends before this moment.');
          return { ok: true, dataUrl: `data:image/jpeg;base64,${await readFile(picture, 'base64')}` };
        });
      }, 'Preview failed: '),

    compositeRender: (wish) =>
      answering<CompositeResult>(async () => {
        if (!ffmpeg) return refuse('ffmpeg not available');
        const folder = filmFolder(session);
        if (!folder) return refuse(NO_PROJECT);
        // Taken before the first wait, so that a change of film during the search or the render is
        // noticed.
        const hasLeft = sessionMark(session);
        const fg = await findMedia(studio, wish.fgPath, 'clip');
        if (!fg) return refuse('Foreground clip not found.');
        const bg = await findMedia(studio, wish.bgPath, 'picture', 'clip');
        if (!bg) return refuse('Background not found.');

        return jobs.runBeside(async ({ signal }): Promise<CompositeResult> => {
          // Joined with forward slashes on every platform, as this path is stored in the project.
          // The mark at the end is derived from the footage's name, so a lipsync take stays known
          // as one.
          const relativePath = posix.join('comp', `${mediaBaseName(textOrEmpty(wish.shotCode) || 'shot', 24)}_comp_${timeStamp()}${markOfWords(wish.fgPath)}.mp4`);
          const picture = posterBeside(relativePath);
          const outPath = join(folder, relativePath);
          await ensureFolder(join(folder, 'comp'));
          try {
            // Sound is kept unless the wish says false; leaving the field out keeps it.
            const output = { outPath, keepFgAudio: wish.keepAudio !== false };
            await overlay(ffmpeg, { fg, bg }, wish, output, { timeoutMs: RENDER_MS, signal }, async () => undefined);
          } catch (error) {
            // A render that failed or was stopped may leave half a clip, which must not stay in
            // the film's folder.
            await rm(outPath, { force: true });
            throw error;
          }
          if (!(await isFile(outPath))) return refuse('Render produced no file.');
          // A poster that can't be made doesn't fail the render; the shot gets null instead.
          const poster = (await extractVideoPoster(ffmpeg, outPath, join(folder, picture))) ? picture : null;
          const left = hasLeft();
          // The clip stays on disk and its path is returned, but no shot is changed once the film
          // has been left.
          if (left) return { ...left, relativePath };
          const saved = await patchShot(folder, textOrEmpty(wish.shotId), (shot) => {
            showClip(shot, relativePath, 'Greenscreen composite');
            showPoster(shot, poster);
            // A background whose path doesn't pass this check is still used for the render, but
            // `compBg` keeps its old value.
            if (isSafeRelPath(wish.bgPath)) shot.compBg = wish.bgPath;
          });
          return saved.ok
            ? { ok: true, relativePath, poster }
            : { ...refuse(`Result created but project could not be saved: ${saved.error} It is at ${relativePath}.`), relativePath };
        }, { what: 'clip', shotId: textOrEmpty(wish.shotId), stop: 'now' });
      }, 'Composite failed: '),
  };
}
