/*
 * Makes one still for one shot, cancels it, and tells which files of the film are missing. An
 * order first passes `stillDesk`, which batches use too, then claims its shot as a job, and only
 * then reads the film and has the picture made. Progress goes to the log and to the page. Refusals
 * and thrown errors both come back as answers that carry the shot's id.
 */
import { filmFolder, NO_PROJECT } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { messageOf, refuse, type Refusal } from '../core/answers.ts';
import { nonEmptyTexts, textOrEmpty, type Dict } from '../core/values.ts';
import { placeOfShot } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Studio } from '../studio.ts';
import { genLog } from './genLog.ts';
import { missingOf, stillKey, stillMeans } from './runs/stills.ts';
import { generateImageForShot, stillJob } from './shotGen/still.ts';
import type { ForShot, GenProgress, ShotImageResult } from './types.ts';

const BUSY = 'Generation is already running for this shot. Stop it or wait before starting again.';

/** What every order of a still needs before anything else: whose model it is, the key and the open film. */
export function stillDesk(studio: Studio, modelKey: unknown): { ok: true; apiKey: string; folder: string } | Refusal {
  const key = stillKey(studio, textOrEmpty(modelKey));
  // The key is checked first, so its refusal is the one told when no film is open either.
  if (!key.ok) return key;
  const folder = filmFolder(studio.session);
  return folder ? { ...key, folder } : refuse(NO_PROJECT);
}

/** Single stills. */
export function stillHandlers(studio: Studio): Handlers<'missingFiles' | 'generateImage' | 'cancelImage'> {
  const { jobs, web } = studio;

  return {
    async missingFiles(paths) {
      const folder = filmFolder(studio.session);
      if (!folder) return [];
      return [...(await missingOf(folder, nonEmptyTexts(paths)))];
    },

    async generateImage(wish): Promise<ForShot<ShotImageResult>> {
      const shotId = textOrEmpty(wish.shotId);
      const log = genLog(studio, shotId || '?');
      const abort = (error: string): ForShot<ShotImageResult> => {
        log(`ABORT ${error}`);
        return { ...refuse(error), shotId };
      };
      log('=== IMAGE GEN START ===');
      log(`opts: ${JSON.stringify(wish)}`);
      const desk = stillDesk(studio, wish.modelKey);
      if (!desk.ok) return abort(desk.error);
      // Fixed for the whole order: opening another film meanwhile doesn't change where this still
      // belongs.
      const { folder } = desk;
      log(`projectFolder: ${folder}`);

      const onProgress = (step: Dict): void => {
        log(`PROGRESS: ${JSON.stringify(step)}`);
        studio.send('image:progress', { shotId, ...(step as GenProgress) });
      };
      try {
        // The job is named by the shot alone, so its still and its last frame can't be made at the
        // same time.
        const answer = await jobs.run(stillJob(shotId), BUSY, async (job) => {
          // Read once the shot is claimed, so the prompt is built from the film as it is now.
          const proj = await loadProject(folder);
          const shot = placeOfShot(proj, shotId)?.shot;
          if (!shot) return refuse(`Shot not found: ${shotId}`);
          log(`shot found: ${shot.code} (${shotId})`);
          const slot = wish.slot === 'srcLast' ? 'srcLast' : 'src';
          // What follows the wish in this object overrides it, so a page can't bring its own
          // folder or film.
          return generateImageForShot(web, { ...wish, ...stillMeans(studio), slot, folder, proj, shot, log }, { ...job, onProgress });
        }, { what: 'still', shotId, stop: 'now' });
        if (!answer.ok) return abort(answer.error);
        log(`GEN OK: ${answer.persistWarning ?? answer.absolutePath}`);
        log('=== DONE ===');
        return answer;
      } catch (error) {
        log(`ERROR: ${error instanceof Error ? error.stack : ''}`);
        return { ...refuse(messageOf(error)), shotId };
      }
    },

    // Uses the same job name as the order above; with another it would never find it.
    cancelImage: (shotId) => (jobs.abort(stillJob(shotId)) ? { ok: true } : refuse('No active request for this shot')),
  };
}
