import type { Services } from '../../core/services.ts';
import { asText, textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { refusedOrder, sendOrder } from '../../net/orders.ts';
import { getWithTolerance, isPassing, jobFailed, pollJob } from '../../net/poll.ts';
import { isBelow } from '../../net/privateHosts.ts';
import { httpRequest, quoted, type JsonAnswer } from '../../net/request.ts';
import { wrongFields } from '../../net/serviceError.ts';
import type { Run, Web } from '../../net/web.ts';

/** The provider's queue: whatever a model makes, its job is put in, asked about and fetched in one way. */

export const authHeaders = (apiKey: string) => ({ Authorization: `Key ${apiKey}` });

/**
 * Why the service refuses. A wrong field is told together with the whole request, prompt first, so the field's name
 * and what is wrong with it go before that.
 */
export function falErrText(body: unknown): string {
  const detail = valueAt(body, 'detail');
  if (typeof detail === 'string') return detail.slice(0, 400);
  return [wrongFields(body), quoted(body, 300)].filter(Boolean).join(' — ');
}

const OWN_HOST = /(^|\.)(fal\.run|falrun\.com|fal\.ai)$/;

/** An address of the answer, if it is the provider's own: the key goes nowhere else. */
function ownAddress({ fal }: Services, address: unknown): string | undefined {
  if (typeof address !== 'string' || !URL.canParse(address)) return undefined;
  const url = new URL(address);
  return isBelow(fal, url) || (url.protocol === 'https:' && OWN_HOST.test(url.hostname)) ? address : undefined;
}

/** A job that failed ends well for the queue: its result then has the status of a fault, which may stay or pass. */
const isPassingResult = (answer: JsonAnswer): boolean => {
  const retryable = answer.headers['x-fal-retryable'];
  return answer.statusCode >= 400 && retryable !== undefined ? retryable === 'true' : isPassing(answer);
};

type QueueJob = {
  modelId: string;
  body: Dict;
  /** How long the request that brings the job may take to be sent. */
  timeoutMs?: number;
  attempts?: number;
  words: {
    /** For a key that is wrong, where that is told apart. */
    wrongKey?: string;
    submit: string;
    nameless: string;
    poll: string;
    failed: string;
    late: string;
    result: string;
  };
};

/** Buys one result and answers the record that tells of it. */
export async function runInQueue(web: Web, apiKey: string, job: QueueJob, run: Run): Promise<unknown> {
  const { modelId, words } = job;
  const { services } = web;
  const headers = authHeaders(apiKey);
  const url = `${services.fal}/${modelId}`;
  const { statusCode, body } = await sendOrder(web, { method: 'POST', url, headers, timeoutMs: job.timeoutMs }, job.body, run);
  const refused = (message: string): Error => refusedOrder(message, statusCode);
  // An empty balance comes with the status of a forbidden key, and must not be taken for one.
  if (statusCode === 403) throw refused(`${words.submit}: ${falErrText(body)}`);
  if (statusCode === 401 && words.wrongKey) throw refused(`${words.wrongKey} (HTTP ${statusCode})`);
  if (statusCode !== 200 && statusCode !== 201) throw refused(`${words.submit}: HTTP ${statusCode} — ${quoted(body, 300)}`);
  const requestId = textOrEmpty(valueAt(body, 'request_id'));
  if (!requestId) throw new Error(`${words.nameless} — ${quoted(body, 300)}`);

  // A job is known under the application, whichever of its models made it.
  const built = `${services.fal}/${modelId.split('/').slice(0, 2).join('/')}/requests/${requestId}`;
  const statusUrl = ownAddress(services, valueAt(body, 'status_url')) ?? `${built}/status`;
  const resultUrl = ownAddress(services, valueAt(body, 'response_url')) ?? built;
  const ask = (address: string) => (signal: AbortSignal): Promise<JsonAnswer> => httpRequest({ url: address, headers, signal });
  run.onProgress({ phase: 'submitted', requestId });

  await pollJob(
    web,
    {
      label: 'fal poll',
      attempts: job.attempts,
      ask: ask(statusUrl),
      read: ({ statusCode, body }) => {
        if (statusCode !== 200 && statusCode !== 202) throw new Error(`${words.poll}: HTTP ${statusCode} — ${quoted(body, 300)}`);
        const status = asText(valueAt(body, 'status'));
        const error = valueAt(body, 'error');
        if (error || status === 'FAILED' || status === 'ERROR') throw jobFailed(`${words.failed}: ${asText(error) || quoted(body, 300)}`);
        return { status, result: status === 'COMPLETED' || undefined };
      },
      tooLate: (seconds) =>
        `${words.late} — ${seconds}s without completion — the job is still running at the provider and will be billed. ` +
        `Keep this id to fetch the result later: ${requestId}`,
    },
    run,
  );

  const { signal } = run;
  const fetchResult = (): Promise<JsonAnswer> =>
    getWithTolerance(web, () => ask(resultUrl)(signal), { label: 'fal result', signal, isPassing: isPassingResult });
  let answer = await fetchResult();
  for (let waits = 0; answer.statusCode === 202 && waits < 5; waits++) {
    await web.wait(2000, signal);
    answer = await fetchResult();
  }
  if (answer.statusCode !== 200) {
    const message = `${words.result}: HTTP ${answer.statusCode} — ${falErrText(answer.body)}`;
    throw answer.statusCode === 422 ? jobFailed(message) : new Error(message);
  }
  return answer.body;
}
