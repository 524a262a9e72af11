/*
 * Makes pictures as Freepik tasks and answers their addresses. `generate` creates the task, sorts
 * out refusals, and returns at once if the first answer already holds the pictures. Otherwise it
 * asks about the task until it completes or fails, at the address where the order was accepted.
 */
import { asText, listOrEmpty, textOrEmpty, valueAt } from '../../core/values.ts';
import { refusedOrder } from '../../net/orders.ts';
import { jobFailed, pollJob } from '../../net/poll.ts';
import { httpRequest, quoted } from '../../net/request.ts';
import type { Generate } from '../../net/web.ts';
import type { ImageOrder } from '../adapters.ts';
import { isKeyRefused } from '../keyTest.ts';
import { modelOf } from '../modelOf.ts';
import { FP_SIZES, MODELS } from './imageModels.ts';
import { authHeaders, createTask, taskIdIn } from './tasks.ts';

/**
 * An entry may be the address itself or a record with a `url`; entries with neither are dropped.
 */
const addressesIn = (body: unknown): string[] =>
  listOrEmpty(valueAt(body, 'data', 'generated'))
    .map((entry) => textOrEmpty(entry) || textOrEmpty(valueAt(entry, 'url')))
    .filter(Boolean);

const statusIn = (body: unknown): string => asText(valueAt(body, 'data', 'status'));

export const generate: Generate<ImageOrder> = async (web, apiKey, { localKey, prompt, size, extra }, run) => {
  const { endpoint, resolution } = modelOf(MODELS, localKey);
  // A size that is not in the list becomes the default, widescreen 16:9. `extra` comes last, so it
  // can replace any field before it. The `url` that comes back may differ from the first one,
  // since `createTask` follows a move to another host.
  const { answer, url } = await createTask(web, apiKey, endpoint, {
    prompt: prompt.slice(0, 4000),
    aspect_ratio: FP_SIZES.list.find(({ v }) => v === size)?.v ?? FP_SIZES.def,
    ...(resolution && { resolution }),
    ...extra,
  }, run);
  const { statusCode, body } = answer;
  if (isKeyRefused(statusCode)) {
    const reason = textOrEmpty(valueAt(body, 'message'));
    // Without a message in the answer, `reason` is an empty text and the part after the dash
    // disappears.
    throw refusedOrder(`Freepik auth failed (HTTP ${statusCode}) — check key/host${reason && ` — ${reason}`}`, statusCode);
  }
  if (statusCode !== 200 && statusCode !== 201) {
    throw refusedOrder(`Freepik Submit failed: HTTP ${statusCode} — ${quoted(body, 300)}`, statusCode);
  }
  const taskId = taskIdIn(answer);
  if (!taskId) throw new Error(`Freepik Submit: no task_id — ${quoted(body, 300)}`);
  // Reported before the check for ready pictures, so the id is known whichever way the task ends.
  run.onProgress({ phase: 'submitted', requestId: taskId });
  const ready = addressesIn(body);
  // Both are needed: a completed status without addresses goes on to the polling, which asks
  // again.
  if (statusIn(body) === 'COMPLETED' && ready.length) return ready;

  return pollJob(
    web,
    {
      label: 'Freepik poll',
      // Only the host that took the order knows the task.
      ask: (signal) => httpRequest({ url: `${url}/${encodeURIComponent(taskId)}`, headers: authHeaders(apiKey), signal }),
      read: ({ statusCode, body }) => {
        if (statusCode !== 200) throw new Error(`Freepik Poll failed: HTTP ${statusCode} — ${quoted(body, 300)}`);
        const status = statusIn(body);
        if (status === 'FAILED' || status === 'ERROR') {
          // A failed task is thrown as `jobFailed`, which keeps it apart from the plain errors for
          // an odd status or an empty result.
          throw jobFailed(`Freepik generation failed: ${quoted(valueAt(body, 'data'), 300)}`);
        }
        // A status without a `result` means that the task is still under way.
        if (status !== 'COMPLETED') return { status };
        const result = addressesIn(body);
        // An empty list would look like success to the caller, so it is made an error.
        if (!result.length) throw new Error(`Freepik completed but no images — ${quoted(body, 400)}`);
        return { status, result };
      },
      tooLate: (seconds) =>
        `Freepik poll timeout — ${seconds}s — the job is still running at the provider and will be billed. ` +
        `Keep this id to fetch the result later: ${taskId}`,
    },
    run,
  );
};
