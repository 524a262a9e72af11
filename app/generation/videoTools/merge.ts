/*
 * Has an Atlas model remake a shot's clip from a text and, if given, a reference picture, and
 * attaches the result to the shot. `aiMerge` checks what can be checked without work and allows
 * one clip job per shot at a time. `merge` then makes a compressed copy, uploads it, waits for the
 * new clip, trims it and attaches it. The steps that can refuse for lack of a clip, a shot or room
 * come before the upload. Errors thrown on the way become an answer in `aiMerge`.
 */
import { rename, rm, stat } from 'node:fs/promises';
import { NO_PROJECT, filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { CANCELLED, messageOf, refuse } from '../../core/answers.ts';
import { mediaBaseName } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { clampNumber, textOrEmpty } from '../../core/values.ts';
import { markOfWords } from '../../film/speech/ownSound.ts';
import type { Job } from '../../jobs/jobs.ts';
import { imageToBase64DataUrl } from '../../net/referenceImage.ts';
import { placeOfShot } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { VIDEO_EDIT_MODELS } from '../../providers/atlas/clipModels.ts';
import { uploadMedia } from '../../providers/atlas/clips.ts';
import { fixed, V_ENC } from '../../render/encoding.ts';
import { extractVideoPoster, probeColours, probeMedia } from '../../render/ffmpeg/probes.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import type { Studio } from '../../studio.ts';
import { clipJob } from '../runs/clips.ts';
import { attachClip } from '../shotGen/clip.ts';
import { notAttached } from '../shotGen/still.ts';
import type { GenProgress, MergeResult, MergeWish } from '../types.ts';
import { videoEditAndSave } from '../videoGen.ts';
import { findMedia } from './media.ts';
import { COPY_MS, uploadCopy } from './uploadCopy.ts';

/** A model makes a shot's clip anew before another background. */

const USUAL_MODEL = 'omni-flash-edit';
/**
 * Compared with the compressed copy, so large footage can still pass.
 */
const MOST_BYTES = 95 * 1024 * 1024;
/** Models add a frame or two of their own; that much more is cut off. */
const SLACK = 0.06;

/**
 * Added after the user's own text on every merge.
 */
const KEEPING =
  'Keep the SAME subject(s), character(s) and scene for the ENTIRE clip. Do NOT add new people, crowds, objects, or change the location ' +
  'at any point — especially in the last few seconds. Hold the existing action smoothly to the very end.';

/** Cuts off what a clip has too much. It is paid for, so it stays as it is when that fails. */
async function trim(program: string, clip: string, seconds: number, signal: AbortSignal): Promise<void> {
  // Lies beside the clip, so that the rename stays on one disk and replaces the clip in one step.
  const trimmed = `${clip}.trim.mp4`;
  try {
    // For 10 seconds wanted, a clip of 10.05 stays untouched and one of 10.08 is cut to 10.
    if ((await probeMedia(program, clip, signal)).dur <= seconds + SLACK) return;
    // The picture is encoded anew, since a plain copy can't be relied on to hold a cut between key
    // frames.
    const args = ['-y', '-i', clip, '-t', fixed(seconds, 3), ...V_ENC, '-c:a', 'aac', '-b:a', '160k', '-movflags', '+faststart', trimmed];
    await runFfmpeg(program, args, { timeoutMs: COPY_MS, signal });
    // A file of a kilobyte or less holds no usable clip and must not replace the one that is
    // there.
    if ((await stat(trimmed)).size > 1024) await rename(trimmed, clip);
  } catch (error) {
    console.warn('[merge]', messageOf(error));
  } finally {
    // After a successful rename nothing is left under this name, which `force` allows.
    await rm(trimmed, { force: true });
  }
}

export function mergeHandlers(studio: Studio): Handlers<'aiMerge'> {
  const { ffmpeg, jobs, session, web } = studio;

  async function merge(program: string, folder: string, apiKey: string, wish: MergeWish, { signal, isStopping }: Job): Promise<MergeResult> {
    const { shotId, prompt } = wish;
    const shotCode = textOrEmpty(wish.shotCode) || 'shot';
    const clip = await findMedia(studio, wish.fgPath, 'clip');
    if (!clip) return refuse('Foreground clip not found.');
    // Read before the upload, so that an unknown shot is refused before any order. The shot as it
    // was now is also handed to `attachClip` at the end.
    const before = placeOfShot(await loadProject(folder), shotId)?.shot;
    if (!before) return refuse(`Shot not found: ${shotId}`);

    // A name that isn't in the table falls back to the usual model, so the lookup on the next line
    // relies on that model being in the table.
    const modelKey = VIDEO_EDIT_MODELS.has(textOrEmpty(wish.model)) ? wish.model! : USUAL_MODEL;
    // The model's longest clip, held between 2 and 30 seconds, with 10 as the fallback.
    const ceiling = clampNumber(VIDEO_EDIT_MODELS.get(modelKey)!.maxDuration, 2, 30, 10);
    const probed = await probeColours(program, clip, signal);
    const sound = ['-c:a', 'aac', '-b:a', '128k'];
    // The copy ends at the ceiling, so the model isn't sent more than it can handle.
    const copy = await uploadCopy(studio, program, { clip, probed, sound, seconds: ceiling }, signal);
    if (copy.length > MOST_BYTES) return refuse('Clip too large for AI merge (>95 MB compressed). Use a shorter clip.');
    // A reference that can't be found doesn't stop the merge; the model then works from the text
    // and the clip alone.
    const reference = await findMedia(studio, wish.refImagePath, 'picture');
    const referenceImages = reference ? [await imageToBase64DataUrl(reference, { maxDim: 1280, quality: 88 })] : [];
    const file = new File([copy], `${mediaBaseName(shotCode, 24)}_merge.mp4`, { type: 'video/mp4' });
    const videoSource = await uploadMedia(web, apiKey, file, { signal });

    // The suffix holds the time, which keeps repeated merges of a shot apart, and the mark from
    // the footage's name.
    const made = await videoEditAndSave(
      web,
      { apiKey, modelKey, prompt: `${prompt} ${KEEPING}`, videoSource, referenceImages, projectFolder: folder, shotId, shotCode, fileSuffix: `_${timeStamp()}${markOfWords(wish.fgPath)}` },
      { signal, isStopping, onProgress: (step) => studio.send('video:progress', { ...(step as GenProgress), shotId }) },
    );
    const { relativePath } = made;
    // The target is the length of the footage up to the ceiling: with a ceiling of 10, footage of
    // 6.5 seconds gives 6.5, footage of 14 gives 10, and an unknown length gives 10. This comes
    // before attaching, so that the poster is taken from the final file.
    await trim(program, made.absolutePath, Math.min(ceiling, probed.dur || ceiling), signal);
    const { saved } = await attachClip(folder, before, made, (path, picture) => extractVideoPoster(program, path, picture));
    // If the project can't be saved, the clip stays on disk, and the answer carries its path along
    // with the error.
    return saved.ok ? { ok: true, relativePath, shotId } : { ...refuse(notAttached('clip', relativePath, saved.error)), relativePath };
  }

  return {
    async aiMerge(given) {
      if (!ffmpeg) return refuse('ffmpeg not available');
      const folder = filmFolder(session);
      if (!folder) return refuse(NO_PROJECT);
      const apiKey = loadProviderKey(studio, 'atlas');
      if (!apiKey) return refuse('No Atlas key. Add one in Settings → API Keys.');
      // The values come from a request and may be of another type; from here on both are strings.
      // The prompt is trimmed first, so blanks don't count towards the four characters.
      const wish = { ...given, shotId: textOrEmpty(given.shotId), prompt: textOrEmpty(given.prompt).trim() };
      if (wish.prompt.length < 4) return refuse('Describe the merge first (what background, what to keep).');
      // The job is named after the shot, so a second merge of the same shot is refused while the
      // first one runs.
      return jobs.run(clipJob(wish.shotId), 'Generation is already running for this shot.', async (job): Promise<MergeResult> => {
        try {
          return await merge(ffmpeg, folder, apiKey, wish, job);
        } catch (error) {
          // A stop also arrives as a thrown error, so the signal decides whether it is reported as
          // cancelled or as failed.
          return refuse(job.signal.aborted ? CANCELLED : `AI merge failed: ${messageOf(error)}`);
        }
      }, { what: 'clip', shotId: wish.shotId, stop: 'now' });
    },
  };
}
