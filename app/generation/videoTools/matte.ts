/*
 * Sends a silent copy of the footage to fal, downloads the cut-out subject and joins it with the
 * sound of the original. The checks for FFmpeg, film, key and clip come first, and the size is
 * checked before anything is ordered. The matte arrives as a silent file beside its final place;
 * joining turns it into the finished clip, or it is renamed if joining fails. The path is both
 * announced as a notice and returned.
 */
import { rename, rm } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { NO_PROJECT, filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, refuse, type Answer } from '../../core/answers.ts';
import { mediaBaseName } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { textOrEmpty } from '../../core/values.ts';
import { markOfWords } from '../../film/speech/ownSound.ts';
import { downloadFile } from '../../net/download.ts';
import { keepingJob } from '../../net/orders.ts';
import { matteVideo } from '../../providers/fal/clips.ts';
import { probeColours } from '../../render/ffmpeg/probes.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import type { Studio } from '../../studio.ts';
import { refuseNowhere } from '../saveResult.ts';
import { findMedia } from './media.ts';
import { COPY_MS, uploadCopy } from './uploadCopy.ts';

/**
 * Measured before base64, which makes three bytes into four: 90 MB become 120 MB in the request.
 */
const MOST_BYTES = 90 * 1024 * 1024;

/** The subject of any footage is cut out, as a clip that is see-through around it. */
export function matteHandlers(studio: Studio): Handlers<'aiMatte'> {
  const { ffmpeg, jobs, session, web } = studio;
  return {
    aiMatte: (wish) =>
      answering<Answer<{ mattePath: string }>>(async () => {
        if (!ffmpeg) return refuse('ffmpeg not available');
        const folder = filmFolder(session);
        if (!folder) return refuse(NO_PROJECT);
        const apiKey = loadProviderKey(studio, 'fal');
        if (!apiKey) return refuse('No fal key set. Add one in Settings → API Keys.');
        const clip = await findMedia(studio, wish.fgPath, 'clip');
        if (!clip) return refuse('Foreground clip not found.');

        return jobs.runBeside(async ({ signal, isStopping, tell }) => {
          // The sound is left out, as the matte is made from the picture alone and a smaller copy
          // stays below the limit more easily.
          const copy = await uploadCopy(studio, ffmpeg, { clip, probed: await probeColours(ffmpeg, clip, signal), sound: ['-an'] }, signal);
          if (copy.length > MOST_BYTES) return refuse('Clip too large for matting (>90 MB compressed). Use a shorter clip.');
          const videoDataUrl = `data:video/mp4;base64,${copy.toString('base64')}`;
          // An empty name becomes undefined, which leaves the choice of model to `matteVideo`.
          const model = textOrEmpty(wish.model) || undefined;
          const base = posix.join('comp', `${mediaBaseName(textOrEmpty(wish.shotCode) || 'shot', 24)}_matte_${timeStamp()}${markOfWords(wish.fgPath)}`);
          const mattePath = `${base}.mov`;
          // The download and the joined clip need two names, as FFmpeg can't write to a file that
          // it is reading.
          const [silent, whole] = [join(folder, `${base}_v.mov`), join(folder, mattePath)];
          // Comes before the order, so that a refusal here costs nothing.
          await refuseNowhere({ projectFolder: folder }, 'comp');
          // The download is part of the kept job, which therefore ends only when the file is on
          // disk and not as soon as the matte is ready.
          await keepingJob(web, `AI matte for ${base}`, { signal, isStopping, onProgress: () => undefined }, async (run) => {
            const { url } = await matteVideo(web, apiKey, { videoDataUrl, model }, run);
            await downloadFile(web, url, silent, { signal, timeoutMs: 300_000 });
          });
          // Only the picture was sent; its sound comes back from the footage.
          const joining = ['-i', silent, '-i', clip, '-map', '0:v:0', '-map', '1:a:0?', '-c:v', 'copy', '-c:a', 'aac', '-b:a', '192k', whole];
          try {
            await runFfmpeg(ffmpeg, ['-y', ...joining], { timeoutMs: COPY_MS, signal });
            // Goes only after the joining has succeeded; until then it is the sole copy of the
            // matte.
            await rm(silent, { force: true });
          } catch (error) {
            // It is paid for: without its sound it is better than none.
            console.warn('[matte]', error);
            // What FFmpeg had begun to write is removed, and the silent clip takes its name.
            // `mattePath` is therefore right in both cases.
            await rm(whole, { force: true });
            await rename(silent, whole);
          }
          tell({ notices: [mattePath] });
          return { ok: true, mattePath };
        }, { what: 'clip', stop: 'now' });
      }, 'AI matte failed: '),
  };
}
