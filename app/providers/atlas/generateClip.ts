import type { Dict } from '../../core/values.ts';
import type { Generate, Run, Web } from '../../net/web.ts';
import type { VideoOrder } from '../adapters.ts';
import { fittingOrder, requestFields } from '../clipOrder.ts';
import { modelOf } from '../modelOf.ts';
import { acceptedJob, jobResults, postJob } from './jobs.ts';
import { VIDEO_MODELS } from './videoModels.ts';

/** Two seconds apart: given up on, a slow job would still be paid for. */
const VIDEO_POLL_MAX = 240;

/** Buys one clip of any kind; `what` opens the messages about an order that was not taken. */
export async function buyClip(web: Web, apiKey: string, what: string, body: Dict, run: Run): Promise<string[]> {
  const answer = await postJob(web, apiKey, 'generateVideo', body, run);
  const id = acceptedJob(answer, `${what} submit failed`, `${what} submit: no prediction ID`);
  run.onProgress({ phase: 'submitted', requestId: id });
  return jobResults(
    web,
    apiKey,
    {
      id,
      label: 'Video poll',
      failed: 'Video generation failed',
      empty: 'Video completed but no outputs —',
      late: (seconds) => `Video poll timeout — ${seconds}s`,
      attempts: VIDEO_POLL_MAX,
      first: 'prediction',
    },
    run,
  );
}

export const generateClip: Generate<VideoOrder> = async (web, apiKey, order, run) => {
  const model = modelOf(VIDEO_MODELS, order.localKey);
  const fields = requestFields(model, fittingOrder(model, order));
  const body = { model: model.id, ...model.extra, ...fields };
  return buyClip(web, apiKey, 'Video', body, run);
};
