import { answering, messageOf, refuse, type Answer } from '../core/answers.ts';
import { isDict, listOrEmpty, textOrEmpty, valueAt, type Dict } from '../core/values.ts';
import { httpRequest } from '../net/request.ts';
import { serviceError } from '../net/serviceError.ts';
import { keyTest } from '../providers/keyTest.ts';
import { brokenOff, eventStream } from './eventStream.ts';
import { declined, isBusy, lacksCredit } from './failures.ts';
import type { OpenaiModel } from './openaiModels.ts';
import type { ModelWeb, TokenUsage } from './types.ts';

const NO_CREDIT =
  'OpenAI: no API credit available. Your OpenAI account has no usable API quota — add a payment method and buy credits at ' +
  'platform.openai.com → Settings → Billing. NOTE: a ChatGPT Plus subscription does NOT include API credits (the API is billed separately).';

type Advice = {
  fits?: (error: unknown) => boolean;
  status?: number;
  words: RegExp;
  tell: (message: string) => string;
};

/**
 * What the user can do about a failure; the first that fits is told. How the service names an error counts before its
 * words: a busy service may invite small accounts to add a payment method.
 */
const ADVICE: readonly Advice[] = [
  {
    fits: lacksCredit,
    words: /insufficient_quota/i,
    tell: () => NO_CREDIT,
  },
  {
    fits: (error) => isBusy(error) && valueAt(error, 'status') === 429,
    words: /rate limit/i,
    tell: () => 'OpenAI rate limit reached — too many requests right now. Wait a few seconds and try again.',
  },
  { status: 429, words: /quota|billing/i, tell: () => NO_CREDIT },
  {
    status: 401,
    words: /invalid.*api key|incorrect api key|authentication/is,
    tell: () => 'OpenAI: invalid API key. Re-check it in Settings → API Keys.',
  },
  {
    status: 404,
    words: /model.*(not found|does not exist)/is,
    tell: (message) => `OpenAI: model not available for this account. ${message}`,
  },
];

export function friendlyOpenaiError(error: unknown): string {
  const message = messageOf(error);
  const advice = ADVICE.find(
    ({ fits, status, words }) => fits?.(error) || (status && status === valueAt(error, 'status')) || words.test(message),
  );
  return advice?.tell(message) ?? `OpenAI error: ${message}`;
}

const bearer = (apiKey: string) => ({ Authorization: `Bearer ${apiKey}` });

/** A call of a tool, its input still as JSON. */
export type FunctionCall = { id: string; name: string; arguments: string };
/** `counted` is the usage in the service's own words. */
export type Completion = { text: string; calls: FunctionCall[]; end: string; usage: TokenUsage; counted: Dict | null };

const MINUTE_MS = 60_000;

/** Asks for one answer of a chat, with a single request, and puts it together from its stream. */
export async function createCompletion(
  { services, silenceMs }: Pick<ModelWeb, 'services' | 'silenceMs'>,
  apiKey: string,
  { id, maxOut, thinks }: OpenaiModel,
  request: Dict,
  signal?: AbortSignal,
): Promise<Completion> {
  const minutes = thinks ? 10 : 2;
  const stalled = `The OpenAI request stalled (no response for ${minutes} minutes) and was stopped — please try again.`;
  const body = { model: id, max_completion_tokens: maxOut, stream_options: { include_usage: true }, ...request };
  const question = { url: `${services.openai}/v1/chat/completions`, headers: bearer(apiKey), body };
  const answer: Completion = { text: '', calls: [], end: '', usage: { input_tokens: 0, output_tokens: 0 }, counted: null };
  let refusal = '';
  for await (const event of eventStream(question, { signal, silenceMs: silenceMs ?? minutes * MINUTE_MS, stalled })) {
    const [choice] = listOrEmpty(event.choices as unknown[]);
    answer.text += textOrEmpty(valueAt(choice, 'delta', 'content'));
    refusal += textOrEmpty(valueAt(choice, 'delta', 'refusal'));
    for (const piece of listOrEmpty(valueAt(choice, 'delta', 'tool_calls'))) {
      const call = (answer.calls[Number(valueAt(piece, 'index'))] ??= { id: '', name: '', arguments: '' });
      call.id ||= textOrEmpty(valueAt(piece, 'id'));
      call.name ||= textOrEmpty(valueAt(piece, 'function', 'name'));
      call.arguments += textOrEmpty(valueAt(piece, 'function', 'arguments'));
    }
    answer.end ||= textOrEmpty(valueAt(choice, 'finish_reason'));
    if (!isDict(event.usage)) continue;
    answer.counted = event.usage;
    const { prompt_tokens: asked, completion_tokens: told } = event.usage;
    answer.usage = { input_tokens: Number(asked ?? 0), output_tokens: Number(told ?? 0) };
  }
  if (!answer.end) throw brokenOff();
  if (refusal || answer.end === 'content_filter') throw declined(refusal);
  return answer;
}

/** An answer of the newer address: items that go back as they came when the conversation goes on. */
export type ModelResponse = { items: Dict[]; status: string; reason: string; usage: Dict | null };

const THINKING_MS = 10 * MINUTE_MS;

/** Asks for one answer with tools of a model that thinks, with a single request, and puts it together from its stream. */
export async function createResponse(
  { services, silenceMs = THINKING_MS }: Pick<ModelWeb, 'services' | 'silenceMs'>,
  apiKey: string,
  request: Dict,
  signal?: AbortSignal,
): Promise<ModelResponse> {
  const stalled = 'The OpenAI request stalled (no response for 10 minutes) and was stopped — please try again.';
  const question = { url: `${services.openai}/v1/responses`, headers: bearer(apiKey), body: request };
  const items: Dict[] = [];
  for await (const event of eventStream(question, { signal, silenceMs, stalled })) {
    const fault = event.type === 'error' ? event : valueAt(event, 'response', 'error');
    if (isDict(fault)) throw Object.assign(new Error(textOrEmpty(fault.message) || 'The answer broke off.'), { code: textOrEmpty(fault.code) });
    if (event.type === 'response.output_item.done' && isDict(event.item)) items[Number(event.output_index)] = event.item;
    if (event.type !== 'response.completed' && event.type !== 'response.incomplete') continue;
    const usage = valueAt(event, 'response', 'usage');
    return {
      items: items.filter(isDict),
      status: textOrEmpty(valueAt(event, 'response', 'status')),
      reason: textOrEmpty(valueAt(event, 'response', 'incomplete_details', 'reason')),
      usage: isDict(usage) ? usage : null,
    };
  }
  throw brokenOff();
}

/** How the service tells the kinds of recordings apart. */
const RECORDINGS = { ogg: 'ogg', mp4: 'mp4', mpeg: 'mp3', wav: 'wav' };

/** A recording may be long, and its text comes in one piece. */
const TRANSCRIPT_MS = 600_000;

/** Writes down what is said in a recording. */
export async function transcribeAudio(
  { services }: Pick<ModelWeb, 'services'>,
  apiKey: string,
  audio: Uint8Array<ArrayBuffer>,
  mimeType = '',
): Promise<Answer<{ text: string }>> {
  if (!apiKey) return refuse('No OpenAI key set.');
  if (!audio.length) return refuse('Empty audio recording.');
  const type = mimeType || 'audio/webm';
  const extension = Object.entries(RECORDINGS).find(([part]) => type.includes(part))?.[1] ?? 'webm';
  const form = new FormData();
  form.set('file', new File([audio], `audio.${extension}`, { type }));
  form.set('model', 'whisper-1');
  return friendly(async () => {
    const url = `${services.openai}/v1/audio/transcriptions`;
    const answer = await httpRequest({ method: 'POST', url, headers: bearer(apiKey), timeoutMs: TRANSCRIPT_MS }, form);
    if (answer.statusCode !== 200) throw serviceError(answer);
    return { ok: true, text: textOrEmpty(valueAt(answer.body, 'text')).trim() };
  });
}

const friendly = <T extends object>(work: () => Promise<T>) =>
  answering(() =>
    work().catch((error: unknown) => {
      throw new Error(friendlyOpenaiError(error), { cause: error });
    }),
  );

/** Lists the account's models, which spends no tokens. */
export const testApiKey = keyTest(({ services: { openai } }, apiKey) =>
  friendly(async () => {
    const answer = await httpRequest({ url: `${openai}/v1/models`, headers: bearer(apiKey) });
    if (answer.statusCode !== 200 || !Array.isArray(valueAt(answer.body, 'data'))) throw serviceError(answer);
    return { ok: true, model: 'openai' };
  }),
);
