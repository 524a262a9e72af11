import { isDeepStrictEqual } from 'node:util';
import type { Services } from '../../core/services.ts';
import { asText, isDict, listOrEmpty, textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { refusedOrder, sendOrder } from '../../net/orders.ts';
import { isPassing, jobFailed, pollJob } from '../../net/poll.ts';
import { httpRequest, quoted, type JsonAnswer } from '../../net/request.ts';
import type { Ending, Run, Web } from '../../net/web.ts';

/** What every job at the service has in common, whether it makes a still or a clip. */

export const authorised = (apiKey: string) => ({ Authorization: `Bearer ${apiKey}` });

/** Starts one job, which is paid for: it is never sent again to find out what became of it. */
export const postJob = (
  web: Web,
  apiKey: string,
  kind: 'generateImage' | 'generateVideo',
  body: Dict,
  run: Ending,
): Promise<JsonAnswer> =>
  sendOrder(web, { method: 'POST', url: `${web.services.atlas}/api/v1/model/${kind}`, headers: authorised(apiKey) }, body, run);

/** Which form each model has taken since the studio was started, where that was not the first. */
const taken = new WeakMap<Web, Map<unknown, number>>();

/** Orders in the first of some forms that is not refused for its fields, which buys nothing. */
export async function postForms(
  web: Web,
  apiKey: string,
  kind: 'generateImage' | 'generateVideo',
  forms: readonly [usual: Dict, ...others: Dict[]],
  run: Ending,
): Promise<JsonAnswer> {
  const [{ model }] = forms;
  const known = taken.get(web) ?? new Map<unknown, number>();
  taken.set(web, known);
  for (let at = known.get(model) ?? 0; ; at++) {
    const answer = await postJob(web, apiKey, kind, forms[at]!, run);
    const isRefused = answer.statusCode === 400 || answer.statusCode === 422;
    while (isRefused && isDeepStrictEqual(forms[at], forms[at + 1])) at += 1;
    if (isRefused && forms[at + 1]) continue;
    if (at && !isRefused) known.set(model, at);
    return answer;
  }
}

/** The record of a job may stand within `data` or alone. */
const jobIn = ({ body }: JsonAnswer): unknown => (isDict(valueAt(body, 'data')) ? valueAt(body, 'data') : body);

export function acceptedJob(answer: JsonAnswer, refused: string, nameless: string): string {
  const { statusCode, body } = answer;
  if (statusCode !== 200) throw refusedOrder(`${refused}: HTTP ${statusCode} — ${quoted(body, 300)}`, statusCode);
  const id = textOrEmpty(valueAt(jobIn(answer), 'id'));
  if (!id) throw new Error(`${nameless} — ${quoted(body, 300)}`);
  return id;
}

function addressOf(result: unknown): string {
  if (!isDict(result)) return textOrEmpty(result);
  const address = ['url', 'image_url', 'video_url', 'image', 'video', 'output'].map((name) => textOrEmpty(result[name])).find(Boolean);
  const inline = textOrEmpty(result.b64_json) || textOrEmpty(result.base64);
  return address ?? (inline && !inline.startsWith('data:') ? `data:image/png;base64,${inline}` : inline);
}

const RESULTS = [['outputs'], ['output'], ['videos'], ['video'], ['images'], ['urls'], ['data', 'outputs'], ['data', 'images']];

/** Models put their results in different places; one that is there but empty hides none of the others. */
export const addressesIn = (job: unknown): string[] =>
  RESULTS.map((place) => listOrEmpty([valueAt(job, ...place)].flat()).map(addressOf).filter((address) => /^(https?|data):/i.test(address))).find(
    ({ length }) => length > 0,
  ) ?? [];

/** A job may be unknown for a moment after it was accepted. */
const UNKNOWN_AT_FIRST_MS = 30_000;
const isUnknown = ({ statusCode }: JsonAnswer): boolean => statusCode === 400 || statusCode === 404;

/** Asks at both addresses a job may be found at, until one has told of it; from then on there only. */
function findJob({ atlas }: Services, apiKey: string, id: string, places: string[]) {
  return async (signal: AbortSignal): Promise<JsonAnswer> => {
    const refusals: JsonAnswer[] = [];
    for (const place of places) {
      const answer = await httpRequest({ url: `${atlas}/api/v1/model/${place}/${id}`, headers: authorised(apiKey), signal });
      if (answer.statusCode === 200 && valueAt(jobIn(answer), 'status')) {
        places = [place];
        return answer;
      }
      refusals.push(answer);
    }
    // An address that is gone is refused like a wrong key, and must not end a job that the other will know.
    const isNoRefusal = (answer: JsonAnswer): boolean => isPassing(answer) || answer.statusCode === 200;
    return refusals.find(isNoRefusal) ?? refusals.find(isUnknown) ?? refusals[0]!;
  };
}

type Waiting = {
  id: string;
  /** Opens the messages about questions that fail. */
  label: string;
  failed: string;
  /** The job has ended well and brought nothing. */
  empty: string;
  late(seconds: number): string;
  attempts: number;
  /** The address to ask at first. */
  first: 'result' | 'prediction';
};

/** Waits for a job and answers the addresses of its results. */
export const jobResults = (
  web: Web,
  apiKey: string,
  { id, label, failed, empty, late, attempts, first }: Waiting,
  run: Run,
): Promise<string[]> =>
  pollJob(
    web,
    {
      label,
      attempts,
      ask: findJob(web.services, apiKey, id, first === 'result' ? ['result', 'prediction'] : ['prediction', 'result']),
      read: (answer, waitedMs) => {
        const { statusCode, body } = answer;
        if (isUnknown(answer) && waitedMs < UNKNOWN_AT_FIRST_MS) return { status: 'starting' };
        if (statusCode !== 200) throw new Error(`${label} failed: HTTP ${statusCode} — ${quoted(body, 300)}`);
        const job = jobIn(answer);
        const status = asText(valueAt(job, 'status'));
        if (/^(failed|error|timeout)$/.test(status)) {
          const reason = textOrEmpty(valueAt(job, 'error')) || textOrEmpty(valueAt(job, 'message'));
          throw jobFailed(`${failed}: ${reason || quoted(job, 400)}`);
        }
        if (!/^(completed|succeeded)$/.test(status)) return { status };
        const result = addressesIn(job);
        if (!result.length) throw new Error(`${empty} ${quoted(body, 400)}`);
        return { status, result };
      },
      tooLate: (seconds) =>
        `${late(seconds)} — the job is still running at the provider and will be billed. Keep this id to fetch the result later: ${id}`,
    },
    run,
  );
