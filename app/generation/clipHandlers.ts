/*
 * Answers the requests around video clips: it lists the models, tells how many seconds shots need,
 * orders one clip or a batch, and stops either. Both kinds of order first get their key, model and
 * film folder from one shared lookup, and a refusal there ends the request before any work starts.
 * Running work is reached by job name, which is how the cancel requests find it. Progress goes out
 * through the studio's channels while the request still waits for its answer.
 */
import { NO_PROJECT, filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { messageOf, refuse, type Refusal } from '../core/answers.ts';
import { listOrEmpty, textOrEmpty } from '../core/values.ts';
import { boardShots, placeOfShot } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import { allVideoModels } from '../providers/index.ts';
import type { VideoModel } from '../providers/types.ts';
import { extractVideoPoster } from '../render/ffmpeg/probes.ts';
import { readSetting } from '../settings/settings.ts';
import type { Studio } from '../studio.ts';
import { secondsNeeded } from './neededSeconds.ts';
import { clipJob, clipKey, CLIPS_JOB, clipSeconds, runClips } from './runs/clips.ts';
import { generateVideoForShot } from './shotGen/clip.ts';
import type { ForShot, GenProgress, ShotVideoResult } from './types.ts';
import { videoAdapterIdsForUser } from './videoChoice.ts';

type ClipMember = 'listVideoModels' | 'lineSeconds' | 'generateVideo' | 'cancelVideo' | 'generateVideoBatch' | 'cancelVideoBatch';

/**
 * The key comes first, so somebody with neither a key nor an open film hears about the key.
 */
function clipDesk(studio: Studio, modelKey: unknown): { ok: true; apiKey: string; folder: string; model: VideoModel } | Refusal {
  const key = clipKey(studio, textOrEmpty(modelKey));
  if (!key.ok) return key;
  const folder = filmFolder(studio.session);
  return folder ? { ...key, folder } : refuse(NO_PROJECT);
}

/** Clips for one shot and for many. */
export function clipHandlers(studio: Studio): Handlers<ClipMember> {
  const { ffmpeg, jobs, web } = studio;
  // Without ffmpeg this is null, and the clip generation is handed that null in place of a
  // function.
  const extractPoster = ffmpeg ? (clip: string, picture: string) => extractVideoPoster(ffmpeg, clip, picture) : null;

  return {
    listVideoModels: () => allVideoModels(videoAdapterIdsForUser(studio)),

    async lineSeconds(shotIds) {
      const folder = filmFolder(studio.session);
      const film = folder && (await loadProject(folder));
      if (!film) return {};
      const wanted = new Set(listOrEmpty(shotIds));
      // Going through the board's shots, not through the wanted ids, keeps the board's order and
      // drops ids that are unknown or sent twice.
      return Object.fromEntries(await secondsNeeded(studio, folder, film, boardShots(film).filter(({ id }) => wanted.has(id))));
    },

    async generateVideo(wish): Promise<ForShot<ShotVideoResult>> {
      const shotId = textOrEmpty(wish.shotId);
      const desk = clipDesk(studio, wish.modelKey);
      if (!desk.ok) return { ...desk, shotId };
      const { apiKey, folder } = desk;
      // `shotId` comes after the spread, so a step that carries one of its own can't redirect the
      // progress to another shot.
      const onProgress = (step: object): void => studio.send('video:progress', { ...(step as GenProgress), shotId });
      const busy = 'Generation is already running for this shot. Stop it or wait before starting again.';
      try {
        const answer = await jobs.run(clipJob(shotId), busy, async (job) => {
          // Loaded inside the job and not before it, so the clip is made from the film as it is
          // once the job begins.
          const proj = await loadProject(folder);
          const shot = placeOfShot(proj, shotId)?.shot;
          if (!shot) return refuse(`Shot not found: ${shotId}`);
          // A duration of 0 counts as none given; then the seconds are worked out for a list of
          // this one shot, hence the `[0]`.
          const duration = wish.duration || (await clipSeconds(studio, { folder, proj }, [shot], desk.model))[0];
          const usualSize = readSetting(studio, 'defaultImageSize');
          return generateVideoForShot(web, { ...wish, folder, proj, shot, apiKey, extractPoster, usualSize, duration }, { ...job, onProgress });
        }, { what: 'clip', shotId, stop: 'now' });
        // Refusals from within the job, or for a shot that is busy, get the id added here, so that
        // the caller can tell which shot they belong to.
        return answer.ok ? answer : { ...answer, shotId };
      } catch (error) {
        return { ...refuse(messageOf(error)), shotId };
      }
    },

    cancelVideo: (shotId) => (jobs.abort(clipJob(shotId)) ? { ok: true } : refuse('No active video request for this shot')),

    async generateVideoBatch(batch) {
      const desk = clipDesk(studio, batch.modelKey);
      if (!desk.ok) return desk;
      return runClips(studio, { folder: desk.folder, jobs }, batch, { send: (progress) => studio.send('video:batchProgress', progress) });
    },

    cancelVideoBatch: () => ({ ok: jobs.stop(CLIPS_JOB) }),
  };
}
