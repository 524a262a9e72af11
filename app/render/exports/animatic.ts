/*
 * Keeps at most one export open and leads it from the save dialog to the finished film. Beginning
 * settles the format and path and makes a temporary folder; each frame adds a picture to that
 * folder and an entry to the list of stills; finishing encodes the list and removes the folder,
 * whatever the outcome. The calls share one variable for the open export, and its encoding flag
 * decides who may clear it away: while the encoder runs, a cancel only signals, and the finishing
 * call does the removal.
 */
import { appendFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse, type Answer } from '../../core/answers.ts';
import { allowedInNames } from '../../core/fileNames.ts';
import { clampNumber, readNumber, textOrEmpty } from '../../core/values.ts';
import { heldSeconds } from '../../core/lengths.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { makeTemporaryFolder, removeTemporaryFolder } from '../../files/temporaryFolder.ts';
import { flush, replaceOrAdd } from '../../files/wholeFile.ts';
import type { Studio } from '../../studio.ts';
import type { AnimaticFormat, AnimaticRequest } from '../types.ts';
import { encodeAnimatic, lengthOf, type Animatic, type Still } from './encodeAnimatic.ts';

/**
 * The animatic as a film. The page draws its stills and sends them one by one; once it has sent them all, they are
 * encoded together.
 */

type Export = Omit<Animatic, 'stills'> & {
  folder: string;
  outPath: string;
  stills: Still[];
  missingSounds: number;
  isEncoding: boolean;
  ending: AbortController;
};

const KINDS: Readonly<Record<AnimaticFormat, string>> = { mp4: 'H.264 video (MP4)', webm: 'WebM video', mov: 'ProRes video (MOV)' };

const NO_ENCODER = `The bundled video encoder (ffmpeg) was not found in this install.

• If you just updated, fully QUIT and reopen ZEMRO so the new build loads.
• Otherwise reinstall ZEMRO.`;
const BUSY = 'An animatic export is still rendering — wait for it or cancel it first.';
const NO_EXPORT = 'No export in progress';

/** Encoders need even sizes. */
const even = (size: unknown, usual: number): number => {
  const whole = Math.round(readNumber(size) || usual);
  return Math.max(2, whole - (whole % 2));
};

/**
 * Takes whatever the page sent and answers only with values the encoder can be given. Unknown
 * formats become mp4; hasOwn keeps inherited names such as "toString" from passing as one. A rate
 * of 29.97 becomes 29, one of 100 becomes 60, and a quality other than 8, 4 or 2 becomes 4.
 */
function readRequest({ format, w, h, fps, quality }: Partial<AnimaticRequest>): Omit<Animatic, 'stills'> {
  return {
    format: format && Object.hasOwn(KINDS, format) ? format : 'mp4',
    width: even(w, 1920),
    height: even(h, 1080),
    fps: Math.trunc(clampNumber(readNumber(fps) || 24, 1, 60, 24)),
    quality: [8, 4, 2].find((known) => known === readNumber(quality)) ?? 4,
  };
}

export function animaticHandlers({ ffmpeg, jobs, onLeaveProject, platform, session, userData }: Studio): Handlers<
  'animaticBegin' | 'animaticFrame' | 'animaticFinish' | 'animaticCancel'
> {
  let current: Export | undefined;

  async function remove(job: Export): Promise<void> {
    // An export may end after another has taken its place, and must not clear that one. The
    // variable is emptied before the wait, so frames that arrive during the removal are refused.
    if (current === job) current = undefined;
    await removeTemporaryFolder(job.folder);
  }
  // Looks at the variable only when the project is left, so it removes the export that is open
  // then, if there is one.
  onLeaveProject.add(async () => current && remove(current));

  /** Answers where the record lies, for whoever has to find out what went wrong. */
  async function log(message: string): Promise<string> {
    const path = join(userData, 'animatic-export.log');
    // A record that can't be written gives an empty path instead of an error, so logging never
    // stops an export, and the message of a failure then leaves out its last part.
    return appendFile(path, `[${new Date().toISOString()}] ${message}\n`).then(() => path, () => '');
  }

  async function encode(job: Export, program: string, signal: AbortSignal): Promise<Answer<{ path: string; audioSkipped: number }>> {
    const { format, width, height, fps, quality, stills, missingSounds, outPath, folder } = job;
    const wanted = stills.filter(({ sound }) => sound).length;
    await log(
      `export format=${format} frames=${stills.length} ${width}x${height}@${fps} q=${quality} audio=${wanted} ` +
        `skipped=${missingSounds} total=${lengthOf(stills).toFixed(2)}s out=${outPath}`,
    );
    try {
      let heard = 0;
      const written = await replaceOrAdd(outPath, async (path) => {
        heard = await encodeAnimatic(job, program, folder, path, signal);
        await flush(path);
        // Catches a cancel that came after the encoder was done, while the file was being flushed;
        // without it the export would count as finished.
        signal.throwIfAborted();
      });
      // Adds the sounds not found on sending to those the encoder didn't use: with 1 missing, 2
      // wanted and 1 heard, 2 were skipped.
      return { ok: true, path: written, audioSkipped: missingSounds + wanted - heard };
    } catch (error) {
      // Has to come first, since a cancelled encoding throws too and would otherwise be logged and
      // reported as a failure.
      if (signal.aborted) return refuse(CANCELLED);
      const record = await log(`ffmpeg FAILED: ${messageOf(error)}`);
      const where = record && `\n\n(Full log: ${record})`;
      return refuse(`Video encoding failed (${format.toUpperCase()}).\n\n${messageOf(error)}${where}`);
    }
  }

  return {
    animaticBegin: (wanted) =>
      answering<Answer>(async () => {
        const film = filmFolder(session);
        if (!film) return refuse('No project');
        if (!ffmpeg) return refuse(NO_ENCODER);
        if (current?.isEncoding) return refuse(BUSY);
        const read = readRequest(wanted ?? {});
        const { format } = read;
        // Drops a video ending in capitals as well, so "Film.MP4" saved as mov is suggested as
        // "Film.mov", not "Film.MP4.mov".
        const name = allowedInNames(textOrEmpty(wanted?.suggestedName) || 'animatic').replace(/\.(webm|mp4|mov)$/i, '');
        const outPath = await platform.dialogs.saveFile({
          title: 'Save animatic video',
          suggested: join(film, `${name}.${format}`),
          kinds: [{ name: KINDS[format], extensions: [format] }],
        });
        if (!outPath) return refuse(CANCELLED);
        // Its page has gone away in the middle.
        if (current) await remove(current);
        const folder = await makeTemporaryFolder(platform.folders.temp, 'zemro-anim-');
        current = { ...read, folder, outPath, stills: [], missingSounds: 0, isEncoding: false, ending: new AbortController() };
        return { ok: true };
      }),

    animaticFrame: (frame) =>
      answering<Answer>(async () => {
        const job = current;
        const film = filmFolder(session);
        if (!job || !film) return refuse(NO_EXPORT);
        if (job.ending.signal.aborted) return refuse(CANCELLED);
        const sound = await mediaFile(film, frame.audio, 'sound');
        if (textOrEmpty(frame.audio) && !sound) job.missingSounds += 1;
        // Nothing is awaited between taking the number and adding the still, so two frames sent at
        // once can't get the same name.
        const name = `f${String(job.stills.length).padStart(4, '0')}.jpg`;
        job.stills.push({ name, seconds: heldSeconds(readNumber(frame.dur)), sound: sound ?? '' });
        await writeFile(join(job.folder, name), textOrEmpty(frame.jpeg), 'base64');
        return { ok: true };
      }),

    async animaticFinish() {
      const job = current;
      if (!job || job.isEncoding || !ffmpeg) return refuse(NO_EXPORT);
      // Set before anything is awaited: from here on a second finish or a new beginning is
      // refused.
      job.isEncoding = true;
      try {
        if (!job.stills.length) return refuse('No frames to export.');
        return await jobs.run('animatic', BUSY, ({ signal }) => encode(job, ffmpeg, AbortSignal.any([signal, job.ending.signal])));
      } finally {
        await remove(job);
      }
    },

    async animaticCancel() {
      current?.ending.abort();
      // During encoding the folder is still in use, so its removal is left to animaticFinish.
      if (current && !current.isEncoding) await remove(current);
      return { ok: true };
    },
  };
}
