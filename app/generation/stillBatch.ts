/*
 * Checks that the model has a key and a film is open, then hands the batch to `runStills` and
 * passes its progress on to the page.
 */
import type { Handlers } from '../bridge/requests/index.ts';
import type { Studio } from '../studio.ts';
import { runStills, STILLS_JOB } from './runs/stills.ts';
import { stillDesk } from './stillHandlers.ts';

/** Stills for many shots, as the board orders them. */
export function stillBatchHandlers(studio: Studio): Handlers<'generateBatch' | 'cancelBatch'> {
  const { jobs } = studio;
  return {
    async generateBatch(batch) {
      const desk = stillDesk(studio, batch.modelKey);
      if (!desk.ok) return desk;
      return runStills(studio, { folder: desk.folder, jobs }, batch, { send: (progress) => studio.send('batch:progress', progress) });
    },

    // Not ok when no batch runs, or when it has been stopped already.
    cancelBatch: () => ({ ok: jobs.stop(STILLS_JOB) }),
  };
}
