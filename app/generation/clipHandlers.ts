import { NO_PROJECT, filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, messageOf, refuse, type Refusal } from '../core/answers.ts';
import { nonEmptyTexts, textOrEmpty } from '../core/values.ts';
import { clipLengthFor } from '../film/cutting/clipLength.ts';
import { placeOfShot } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import { allVideoModels, videoModelDefForKey, videoProviderForModelKey } from '../providers/index.ts';
import type { VideoModel } from '../providers/types.ts';
import { extractVideoPoster } from '../render/ffmpeg/probes.ts';
import { loadProviderKey } from '../settings/keyVault.ts';
import type { Studio } from '../studio.ts';
import { runBatch } from './batch.ts';
import { generateVideoForShot } from './shotGen/clip.ts';
import type { BatchAnswer, ForShot, GenProgress, ShotVideoResult } from './types.ts';
import { videoAdapterIdsForUser } from './videoChoice.ts';

type ClipMember = 'listVideoModels' | 'generateVideo' | 'cancelVideo' | 'generateVideoBatch' | 'cancelVideoBatch';

const BATCH = 'clips';

/** The name of the one clip that is made for a shot at a time. */
export const clipJob = (shotId: string): string => `clip:${shotId}`;

type Desk = { ok: true; apiKey: string; folder: string; model: VideoModel };

function clipDesk(studio: Studio, modelKey: unknown): Desk | Refusal {
  const key = textOrEmpty(modelKey);
  const provider = videoProviderForModelKey(key);
  const model = videoModelDefForKey(key);
  if (!provider || !model) return refuse(`Unknown video ${provider ? 'model' : 'provider for model'}: ${key}`);
  const apiKey = loadProviderKey(studio, provider.id);
  if (!apiKey) return refuse(`No ${provider.label} key set.`);
  const folder = filmFolder(studio.session);
  return folder ? { ok: true, apiKey, folder, model } : refuse(NO_PROJECT);
}

/** Clips for one shot and for many. */
export function clipHandlers(studio: Studio): Handlers<ClipMember> {
  const { ffmpeg, jobs, web } = studio;
  const extractPoster = ffmpeg ? (clip: string, picture: string) => extractVideoPoster(ffmpeg, clip, picture) : null;

  return {
    listVideoModels: () => allVideoModels(videoAdapterIdsForUser(studio)),

    async generateVideo(wish): Promise<ForShot<ShotVideoResult>> {
      const shotId = textOrEmpty(wish.shotId);
      const desk = clipDesk(studio, wish.modelKey);
      if (!desk.ok) return { ...desk, shotId };
      const { apiKey, folder } = desk;
      const onProgress = (step: object): void => studio.send('video:progress', { ...(step as GenProgress), shotId });
      const busy = 'Generation is already running for this shot. Stop it or wait before starting again.';
      try {
        const answer = await jobs.run(clipJob(shotId), busy, async ({ signal }) => {
          const proj = await loadProject(folder);
          const shot = placeOfShot(proj, shotId)?.shot;
          if (!shot) return refuse(`Shot not found: ${shotId}`);
          return generateVideoForShot(web, { ...wish, folder, proj, shot, apiKey, extractPoster }, { signal, onProgress });
        });
        return answer.ok ? answer : { ...answer, shotId };
      } catch (error) {
        return { ...refuse(messageOf(error)), shotId };
      }
    },

    cancelVideo: (shotId) => (jobs.abort(clipJob(shotId)) ? { ok: true } : refuse('No active video request for this shot')),

    generateVideoBatch: (batch) =>
      answering<BatchAnswer>(async () => {
        const desk = clipDesk(studio, batch.modelKey);
        if (!desk.ok) return desk;
        const { shotIds: wanted, perShotDuration, ...wish } = batch;
        const shotIds = nonEmptyTexts(wanted);
        if (!shotIds.length) return refuse('No shots to generate');
        const { apiKey, folder, model } = desk;
        return jobs.run(BATCH, 'A video batch is already running — cancel it first.', async (job): Promise<BatchAnswer> => {
          const project = await loadProject(folder);
          const results = await runBatch(
            {
              jobs,
              jobOf: clipJob,
              folder,
              project,
              shotIds,
              send: (progress) => studio.send('video:batchProgress', progress),
              make: ({ shot, proj }, tell, signal) =>
                generateVideoForShot(
                  web,
                  {
                    ...wish, folder, proj, shot, apiKey, extractPoster, withRefBacked: true,
                    duration: (perShotDuration && clipLengthFor(model, shot)) || wish.duration,
                  },
                  { signal, onProgress: (step) => tell(step) },
                ),
            },
            job,
          );
          return { ok: true, results };
        });
      }),

    cancelVideoBatch: () => ({ ok: jobs.stop(BATCH) }),
  };
}
