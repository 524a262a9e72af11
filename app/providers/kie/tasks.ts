import { randomBase36 } from '../../core/ids.ts';
import { asText, nonEmptyTexts, readNumber, textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { refusedOrder, sendOrder, withRateLimitRetry } from '../../net/orders.ts';
import { jobFailed, pollJob } from '../../net/poll.ts';
import { httpRequest, quoted, type JsonAnswer } from '../../net/request.ts';
import type { Run, Web } from '../../net/web.ts';
import { isKeyRefused } from '../keyTest.ts';
import { identity } from './identity.ts';

/** What every task at the service has in common, whether it makes a still or a clip. */

export const authHeaders = (apiKey: string) => ({ Authorization: `Bearer ${apiKey}` });

/** A refusal may come with the status of a success; its own code then stands in the answer. */
const codeOf = ({ body }: JsonAnswer): number => readNumber(valueAt(body, 'code') ?? 200);

/** What an answer says went wrong. */
export function kieErr(body: unknown): string {
  if (body == null) return 'no response body';
  const message = textOrEmpty(valueAt(body, 'msg')) || textOrEmpty(valueAt(body, 'message'));
  const code = asText(valueAt(body, 'code'));
  return message ? message + (code && ` (code ${code})`) : quoted(body, 300);
}

const isRateLimited = (answer: JsonAnswer): boolean =>
  answer.statusCode === 429 || codeOf(answer) === 429 || /call frequency is too high/i.test(kieErr(answer.body));

/** Before the second and the third try. */
const UPLOAD_WAITS_MS = [1500, 4000];

/**
 * The service takes pictures by their address only, so they are laid down there first. `index` is the picture's place
 * among those of its order. Fails with the service's reason.
 */
export async function uploadReference(web: Web, apiKey: string, picture: string, index: number, signal: AbortSignal): Promise<string> {
  if (/^https?:/i.test(picture)) return picture;
  if (!picture.startsWith('data:')) throw new Error('not a picture');
  const extension = picture.startsWith('data:image/png') ? 'png' : 'jpg';
  // A name used before could bring the earlier picture back.
  const fileName = `ref-${Date.now()}-${index}-${randomBase36(6)}.${extension}`;
  const send = (): Promise<JsonAnswer> =>
    httpRequest(
      { method: 'POST', url: `${web.services.kieUploads}/api/file-base64-upload`, headers: authHeaders(apiKey), timeoutMs: 120_000, signal },
      { base64Data: picture, uploadPath: 'images/zemro', fileName },
    );
  for (let failures = 0; ; failures++) {
    const pause = UPLOAD_WAITS_MS[failures];
    let answer: JsonAnswer;
    try {
      answer = await withRateLimitRetry(web, send, { signal, isRateLimited });
    } catch (error) {
      if (signal.aborted || !pause) throw error;
      await web.wait(pause, signal);
      continue;
    }
    const address = textOrEmpty(valueAt(answer.body, 'data', 'downloadUrl'));
    if (address) return address;
    throw refusedOrder(kieErr(answer.body), codeOf(answer));
  }
}

type Task = {
  /** The service as the messages name it. */
  name: string;
  model: string;
  input: Dict;
  attempts?: number;
  /** What the task is to bring, for the message when it brings nothing. */
  result: string;
};

async function createTask(web: Web, apiKey: string, { name, model, input }: Task, { signal, isStopping }: Run): Promise<string> {
  const request = { method: 'POST', url: `${web.services.kie}/api/v1/jobs/createTask`, headers: authHeaders(apiKey) } as const;
  const answer = await sendOrder(web, request, { model, input }, { signal, isStopping, isRateLimited });
  const status = answer.statusCode === 200 ? codeOf(answer) : answer.statusCode;
  if (isKeyRefused(status)) throw refusedOrder(`${identity.label} auth failed (HTTP ${status}) — check the API key`, status);
  if (status === 402) {
    throw refusedOrder(`${identity.label}: out of credits — top up at ${identity.label}, the key itself is fine`, status);
  }
  const taskId = textOrEmpty(valueAt(answer.body, 'data', 'taskId'));
  if (!taskId) throw new Error(`${name} submit failed: ${kieErr(answer.body)}`);
  return taskId;
}

/** Passing faults of a question, by the code in the answer: busy, in maintenance, out of order. */
const PASSING: ReadonlyMap<number, number> = new Map([[429, 429], [455, 503], [500, 500]]);

function addressesIn(resultJson: unknown): string[] {
  try {
    const results: unknown = JSON.parse(textOrEmpty(resultJson) || '{}');
    return nonEmptyTexts(valueAt(results, 'resultUrls') ?? valueAt(results, 'result_urls'));
  } catch {
    return [];
  }
}

/** Buys one result: creates the task, waits for its end and answers the addresses of what it made. */
export async function runTask(web: Web, apiKey: string, task: Task, run: Run): Promise<string[]> {
  const { name, attempts } = task;
  const taskId = await createTask(web, apiKey, task, run);
  run.onProgress({ phase: 'submitted', requestId: taskId });
  const url = `${web.services.kie}/api/v1/jobs/recordInfo?taskId=${encodeURIComponent(taskId)}`;
  return pollJob(
    web,
    {
      label: `${name} poll`,
      attempts,
      ask: async (signal) => {
        const answer = await httpRequest({ url, headers: authHeaders(apiKey), signal });
        return { ...answer, statusCode: PASSING.get(codeOf(answer)) ?? answer.statusCode };
      },
      read: (answer) => {
        const { statusCode, body } = answer;
        if (statusCode !== 200 || codeOf(answer) !== 200) throw new Error(`${name} poll: ${kieErr(body)}`);
        const data = valueAt(body, 'data');
        const status = asText(valueAt(data, 'state'));
        if (status === 'fail') {
          const reasons = [valueAt(data, 'failMsg'), valueAt(data, 'message'), valueAt(body, 'msg'), valueAt(body, 'message')];
          const reason = nonEmptyTexts(reasons).find((text) => text !== 'success');
          throw jobFailed(`${name} generation failed: ${reason ?? quoted(data, 300)}`);
        }
        if (status !== 'success') return { status };
        const result = addressesIn(valueAt(data, 'resultJson'));
        if (!result.length) throw new Error(`${name} finished without ${task.result} — ${quoted(data, 300)}`);
        return { status, result };
      },
      tooLate: (seconds) =>
        `${name} poll timeout — ${seconds}s. The job is still running at ${identity.label} and will be billed. ` +
        `Keep this id to fetch it later: ${taskId}`,
    },
    run,
  );
}

