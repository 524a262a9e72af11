import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { nonEmptyTexts } from '../core/values.ts';
import { loadProject } from '../project/projectFile/index.ts';
import { imagePromptTails } from '../settings/settings.ts';
import type { Studio } from '../studio.ts';
import { inBoardOrder, runBatch } from './batch.ts';
import { genLog } from './genLog.ts';
import { generateImageForShot, stillJob } from './shotGen/still.ts';
import { stillDesk } from './stillHandlers.ts';
import type { BatchAnswer } from './types.ts';

const JOB = 'stills';

/** Stills for many shots, one after the other. */
export function stillBatchHandlers(studio: Studio): Handlers<'generateBatch' | 'cancelBatch'> {
  const { jobs, web } = studio;
  return {
    generateBatch: (batch) =>
      answering<BatchAnswer>(async () => {
        const { modelKey, size, lookStyle, noRefs } = batch;
        const desk = stillDesk(studio, modelKey);
        if (!desk.ok) return desk;
        const wanted = nonEmptyTexts(batch.shotIds);
        if (!wanted.length) return refuse('No shots to generate');
        const { apiKey, folder } = desk;
        return jobs.run(JOB, 'An image batch is already running — cancel it first.', async (job): Promise<BatchAnswer> => {
          const project = await loadProject(folder);
          const log = genLog(studio, 'BATCH');
          const tails = imagePromptTails(studio);
          log(`=== BATCH START === shotIds=${wanted.length} model=${modelKey} size=${size}`);
          const results = await runBatch(
            {
              jobs,
              jobOf: stillJob,
              folder,
              project,
              shotIds: inBoardOrder(project, wanted),
              log,
              send: (progress) => studio.send('batch:progress', progress),
              make({ shot, proj }, tell, signal, place) {
                const onModelDowngrade = (from: string, to: string): void => {
                  log(`${place} ${from} → ${to}`);
                  tell({ phase: 'model-downgraded', from, to });
                };
                return generateImageForShot(
                  web,
                  { folder, proj, shot, modelKey, apiKey, size, lookStyle, noRefs, tails, allowModelDowngrade: true, withRefBacked: true, onModelDowngrade },
                  { signal, onProgress: (step) => tell(step) },
                );
              },
            },
            job,
          );
          log(`=== BATCH DONE === ok=${results.success.length} fail=${results.failed.length} cancelled=${results.cancelled}`);
          return { ok: true, results };
        });
      }),

    cancelBatch: () => ({ ok: jobs.stop(JOB) }),
  };
}
