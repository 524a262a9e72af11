import { isDict, listOrEmpty, textOrEmpty, valueAt, type Dict } from '../core/values.ts';
import { httpRequest } from '../net/request.ts';
import { serviceError } from '../net/serviceError.ts';
import { keyTest } from '../providers/keyTest.ts';
import { MODELS, roomToThink } from './claudeModels.ts';
import { brokenOff, eventStream } from './eventStream.ts';
import { declined } from './failures.ts';
import { inputOf } from './toolInput.ts';
import { withApiRetry } from './retry.ts';
import type { Content, ModelWeb, TokenUsage } from './types.ts';

const API_VERSION = '2023-06-01';
const SILENCE_MS = 120_000;
const STALLED = 'The AI response stalled (no data for 2 minutes) and was stopped — please try again.';

const headersFor = (apiKey: string) => ({ 'x-api-key': apiKey, 'anthropic-version': API_VERSION });

/** An answer as the service would give it in one piece. */
export type ClaudeMessage = { model: string; content: Dict[]; stop_reason: string | null; usage: TokenUsage };

/** How each kind of piece joins the block it belongs to. The input of a tool comes as JSON in pieces. */
const JOIN: Readonly<Record<string, (block: Dict, piece: Dict) => void>> = {
  text_delta: (block, { text }) => (block.text = textOrEmpty(block.text) + textOrEmpty(text)),
  thinking_delta: (block, { thinking }) => (block.thinking = textOrEmpty(block.thinking) + textOrEmpty(thinking)),
  signature_delta: (block, { signature }) => (block.signature = signature),
  citations_delta: (block, { citation }) => (block.citations = [...listOrEmpty(block.citations as unknown[]), citation]),
  input_json_delta: (block, { partial_json: json }) => (block.input = (typeof block.input === 'string' ? block.input : '') + textOrEmpty(json)),
};

/** Asks for one message, with a single request, and puts it together from its stream. */
export async function createMessage(
  { services, silenceMs = SILENCE_MS }: Pick<ModelWeb, 'services' | 'silenceMs'>,
  apiKey: string,
  request: Dict,
  signal?: AbortSignal,
): Promise<ClaudeMessage> {
  const question = { url: `${services.anthropic}/v1/messages`, headers: headersFor(apiKey), body: request };
  const message: ClaudeMessage = { model: '', content: [], stop_reason: null, usage: {} };
  for await (const event of eventStream(question, { signal, silenceMs, stalled: STALLED })) {
    const block = message.content[Number(event.index)];
    if (event.type === 'message_start') Object.assign(message, event.message);
    else if (event.type === 'content_block_start' && isDict(event.content_block)) message.content[Number(event.index)] = event.content_block;
    else if (event.type === 'content_block_delta' && block && isDict(event.delta)) JOIN[String(event.delta.type)]?.(block, event.delta);
    else if (event.type === 'content_block_stop' && typeof block?.input === 'string') block.input = inputOf(block.input);
    else if (event.type === 'message_delta') {
      Object.assign(message, event.delta);
      Object.assign(message.usage, event.usage);
    } else if (event.type === 'message_stop') return message;
  }
  throw brokenOff();
}

/** The words of an answer; a model that declines answers none. */
export function textOf({ content, stop_reason: end }: ClaudeMessage): string {
  if (end === 'refusal') throw declined();
  return content.map((block) => (block.type === 'text' ? textOrEmpty(block.text) : '')).join('');
}

/** A fixed instruction, marked so that calls within the next minutes needn't have it read again. */
export const cachedSystem = (text: string): Dict[] => [{ type: 'text', text, cache_control: { type: 'ephemeral' } }];

export type SimpleCall = {
  apiKey: string;
  /** The service's own name of a model, not a catalogue key. */
  model?: string;
  systemPrompt?: string;
  userMessage: Content;
  /** Room for the answer alone; what a model needs to think is added. */
  maxTokens?: number;
  signal?: AbortSignal;
};

/** One question, one answer. */
export async function callSimple(
  web: ModelWeb,
  { apiKey, model, systemPrompt, userMessage, maxTokens, signal }: SimpleCall,
): Promise<{ text: string; usage: TokenUsage; isCutOff: boolean }> {
  if (!apiKey) throw new Error('No API key set.');
  const id = model || MODELS['claude-haiku-4'].id;
  const request = {
    model: id,
    max_tokens: roomToThink(id, maxTokens || 200),
    ...(systemPrompt && { system: cachedSystem(systemPrompt) }),
    messages: [{ role: 'user', content: userMessage }],
  };
  const message = await withApiRetry(web, () => createMessage(web, apiKey, request, signal), { signal });
  return { text: textOf(message), usage: message.usage, isCutOff: message.stop_reason === 'max_tokens' };
}

export const testApiKey = keyTest(async ({ services: { anthropic } }, apiKey) => {
  const answer = await httpRequest(
    { method: 'POST', url: `${anthropic}/v1/messages`, headers: headersFor(apiKey) },
    { model: MODELS['claude-haiku-4'].id, max_tokens: 10, messages: [{ role: 'user', content: 'reply with: OK' }] },
  );
  const model = textOrEmpty(valueAt(answer.body, 'model'));
  if (answer.statusCode !== 200 || !model) throw serviceError(answer);
  return { ok: true, model };
});
