import { CANCELLED, messageOf } from '../core/answers.ts';
import { asText, type Dict } from '../core/values.ts';
import { hasJobFailed } from './poll.ts';
import { httpRequest, netErrText, requestBytes, type JsonAnswer, type Sending } from './request.ts';
import type { Ending, Run, Web } from './web.ts';

/** What is true of every order that costs money, whichever service it goes to. */

/** Connections that ended after something may have been sent. */
const CUT_OFF = /timeout|socket hang up|aborted|ECONNRESET|EPIPE/i;

const MAY_BE_BILLED = 'MAY_BE_BILLED';
const NOT_BEGUN = 'NOT_BEGUN';
const POINTLESS = 'POINTLESS';

const isOf = (code: string, error: unknown): boolean =>
  error instanceof Error && ((error as { code?: unknown }).code === code || isOf(code, error.cause));

/** Nobody knows whether the service has taken the order. */
export const mayBeBilled = (error: unknown): boolean => isOf(MAY_BE_BILLED, error);

/** Nothing was ordered, since whoever wanted it has thought better of it. */
export const notBegun = (): Error => Object.assign(new Error(CANCELLED), { code: NOT_BEGUN });
export const isNotBegun = (error: unknown): boolean => isOf(NOT_BEGUN, error);

/** Whatever else is ordered in the same run would end like this. */
export const pointless = (message: string): Error => Object.assign(new Error(message), { code: POINTLESS });
export const isPointless = (error: unknown): boolean => isOf(POINTLESS, error);

/** Without a valid key, or credit, a service refuses whatever else is ordered there as well. */
export const refusedOrder = (message: string, status: number): Error =>
  [401, 402, 403].includes(status) ? pointless(message) : new Error(message);

/** Without an answer an order may have been taken all the same, and whoever sends it again would pay twice. */
const warned = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((error: unknown) => {
    const text = netErrText(error);
    if (!CUT_OFF.test(text)) throw error;
    throw Object.assign(new Error(`${text} — the order may have arrived, and be billed all the same`, { cause: error }), { code: MAY_BE_BILLED });
  });

type Patience = {
  /** Ends the waiting, but nothing that is on its way. */
  signal?: AbortSignal;
  isRateLimited?(answer: JsonAnswer): boolean;
};

const RATE_LIMIT_TRIES = 5;

/** What was turned away for its haste has bought nothing, so it may be sent again. */
export async function withRateLimitRetry<Answer extends JsonAnswer>(
  web: Pick<Web, 'wait'>,
  send: () => Promise<Answer>,
  { signal, isRateLimited = ({ statusCode }) => statusCode === 429 }: Patience,
): Promise<Answer> {
  for (let attempt = 1; ; attempt++) {
    if (signal?.aborted) throw notBegun();
    const answer = await send();
    if (!isRateLimited(answer)) return answer;
    await web.wait(1500 * attempt, signal).catch(() => {
      throw notBegun();
    });
    if (attempt === RATE_LIMIT_TRIES) return answer;
  }
}

/** What is about to cost money is asked for by nobody who has stopped meanwhile. */
type Buying = Patience & Ending;

function buying<Answer extends JsonAnswer>(web: Web, send: () => Promise<Answer>, { isStopping, ...patience }: Buying): Promise<Answer> {
  const unlessStopped = async (): Promise<Answer> => {
    if (isStopping()) throw notBegun();
    return warned(send());
  };
  return withRateLimitRetry(web, unlessStopped, patience);
}

/** Sends an order for something that is made meanwhile. */
export const sendOrder = (web: Web, sending: Sending, body: Dict, patience: Buying): Promise<JsonAnswer> =>
  buying(web, () => httpRequest(sending, body), patience);

/** Sends an order whose good answer is the result itself. */
export const orderBytes = (web: Web, sending: Sending, body: Dict, patience: Buying): Promise<JsonAnswer & { bytes?: Buffer }> =>
  buying(web, () => requestBytes(sending, body), patience);

/** Messages are cut where room is short, and are sorted by how they begin. */
const withJob = (message: string, id: string): string => {
  // The address of a result may hold the number too, and tells nobody what it is.
  if (message.replace(/https?:\S+/g, '').includes(id)) return message;
  const [, opening = '', rest] = /^(File write error: )?(.*)$/s.exec(message)!;
  return `${opening}Job ${id} — ${rest}`;
};

/**
 * Has something made that is paid for from the moment a service has taken the order. The number it gives is all that is
 * left to ask for the result by, should that get lost: it is written down at once, and named by whatever goes wrong.
 */
export async function keepingJob<T>(web: Web, what: string, { signal, isStopping, onProgress }: Run, buy: (run: Run) => Promise<T>): Promise<T> {
  let id = '';
  const run: Run = {
    signal,
    isStopping,
    onProgress(step) {
      if (step.phase === 'submitted') {
        id = asText(step.requestId);
        web.log(`${what}: job ${id}`);
      }
      onProgress(step);
    },
  };
  try {
    return await buy(run);
  } catch (error) {
    if (!id || signal.aborted || hasJobFailed(error)) throw error;
    throw new Error(withJob(messageOf(error), id), { cause: error });
  }
}
