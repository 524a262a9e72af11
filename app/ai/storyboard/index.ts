/*
 * Has Claude or OpenAI break a script, or one part of it, down into a storyboard.
 * `generateStoryboard` calls `readOnce`, which picks the service by the model's key, completes the
 * prompt, asks with retries, and parses and normalizes the reply. What differs between the
 * services sits in two objects of one shape, so `readOnce` has no branches for them after the
 * choice. A reply cut off at the token limit travels as a marked failure, by which
 * `generateStoryboard` knows to ask again with less detail.
 */
import { cachedSystem, createMessage, textOf } from '../../llm/claude.ts';
import { claudeModel, roomToThink, thinksAlways } from '../../llm/claudeModels.ts';
import { estimateCost } from '../../llm/costs.ts';
import { failure, isMarked, isOwn, type ModelFailure } from '../../llm/failures.ts';
import { jsonWithin, withoutFence } from '../../llm/modelJson.ts';
import { createCompletion, friendlyOpenaiError } from '../../llm/openai.ts';
import { openaiModel } from '../../llm/openaiModels.ts';
import { withApiRetry } from '../../llm/retry.ts';
import { cutFeel, type LearnedStyle } from '../../film/cutting/cutStyles.ts';
import { SCHEMA_INSTRUCTION } from '../../film/directorPrompts/index.ts';
import type { Breakdown, BreakdownWish, Manner } from '../types.ts';
import type { ModelWeb, TextModel, TokenUsage } from '../../llm/types.ts';
import { normalizeStoryboard } from './normalize.ts';
import { buildStoryboardUserMessage } from './userMessage.ts';

export type BreakdownOrder = BreakdownWish & {
  apiKey: string;
  /** A key of the service's catalogue. */
  model?: string;
  /**
   * Sent with the schema instruction added if it doesn't mention `insertAfter`.
   */
  systemPrompt: Manner['systemPrompt'];
  /** The cut styles that this computer has learned. */
  styles?: readonly LearnedStyle[];
  /**
   * Reaches both the request and the retries around it.
   */
  signal?: AbortSignal;
};

/**
 * The form into which both services bring their replies; each has its own word for having hit the
 * limit, and `isCutOff` stands for either.
 */
type Told = { text: string; usage: TokenUsage; isCutOff: boolean };

/** What the two services do differently. */
type Service = {
  noKey: string;
  speaker: string;
  cutOff: () => ModelFailure;
  /**
   * Turns a service's error into one for the user; failures that `isOwn` recognises don't pass
   * through here.
   */
  explain: (error: unknown) => unknown;
  modelOf(key: unknown): { model: TextModel; ask(web: ModelWeb, order: BreakdownOrder, userMessage: string): Promise<Told> };
};

const TOO_LONG = 'The storyboard was too long and got cut off at the token limit (incomplete JSON). Tip: ';

const CLAUDE: Service = {
  noKey: 'No API key set. Please add one in Settings.',
  speaker: 'AI',
  // `truncated` is the mark that `generateStoryboard` looks for; without it the error would go
  // straight to the user.
  cutOff: () =>
    failure(`${TOO_LONG}lower the Shot Coverage, request fewer/more compact shots, or split the script.`, { truncated: true }),
  explain: (error) => error,
  modelOf(key) {
    const model = claudeModel(key, 'claude-opus-4-7');
    return {
      model,
      async ask(web, { apiKey, systemPrompt, signal }, content) {
        // Thinking counts against `max_tokens`, so the limit depends on the model: 64,000 for one
        // that always thinks, otherwise what `roomToThink` makes of 32,000.
        const message = await createMessage(
          web,
          apiKey,
          {
            model: model.id,
            max_tokens: thinksAlways(model.id) ? 64_000 : roomToThink(model.id, 32_000),
            system: cachedSystem(systemPrompt),
            messages: [{ role: 'user', content }],
          },
          signal,
        );
        return { text: textOf(message), usage: message.usage, isCutOff: message.stop_reason === 'max_tokens' };
      },
    };
  },
};

const OPENAI: Service = {
  noKey: 'No OpenAI key set. Please add one in Settings.',
  speaker: 'OpenAI',
  cutOff: () =>
    failure(
      `${TOO_LONG}choose GPT-6.1 Sol or GPT-4.1 instead of GPT-4o (higher limit), use a shorter script, or generate it in two parts.`,
    ),
  // The original error stays reachable as `cause` behind the friendlier words.
  explain: (error) => new Error(friendlyOpenaiError(error), { cause: error }),
  modelOf(key) {
    const model = openaiModel(key);
    return {
      model,
      async ask(web, { apiKey, systemPrompt, signal }, content) {
        // Needed besides `response_format`: OpenAI turns down a `json_object` request whose
        // messages don't mention JSON.
        const onlyJson = 'Respond ONLY with a single valid JSON object (no markdown, no code fences).';
        const messages = [
          { role: 'system', content: `${systemPrompt}\n\n${onlyJson}` },
          { role: 'user', content },
        ];
        const request = { response_format: { type: 'json_object' }, messages };
        const { text, usage, end } = await createCompletion(web, apiKey, model, request, signal);
        return { text, usage, isCutOff: end === 'length' };
      },
    };
  },
};

function parsed(text: string, speaker: string): unknown {
  // `undefined` alone means that nothing could be parsed; other values, even null, go on to
  // `normalizeStoryboard`.
  const json = jsonWithin(text);
  if (json !== undefined) return json;
  const start = withoutFence(text).slice(0, 200);
  throw new Error(`${speaker} response is not valid JSON (possibly truncated or too long). First 200 characters: ${start}`);
}

/** Catalogue keys of OpenAI begin like this; every other one is taken for Claude's. */
export const isForOpenai = (model: string): boolean => model.startsWith('gpt');

/** A style of the user's own may ask for less than a film needs: speakers, scenes and the places of inserts. */
const withWholeForm = (systemPrompt: string): string =>
  systemPrompt.includes('insertAfter') ? systemPrompt : `${systemPrompt}\n${SCHEMA_INSTRUCTION}`;

async function readOnce(web: ModelWeb, order: BreakdownOrder): Promise<Breakdown> {
  const { apiKey, scriptText, signal, cutStyle = '', styles = [], additionalContext } = order;
  // An order without a model counts as an empty key, which doesn't begin with "gpt", and so goes
  // to Claude.
  const { noKey, speaker, cutOff, modelOf, explain } = isForOpenai(order.model ?? '') ? OPENAI : CLAUDE;
  if (!apiKey) throw new Error(noKey);
  // Spaces at the ends don't count. Like the check for a key, this comes before any request, so
  // nothing has been paid yet.
  if (scriptText.trim().length < 20) throw new Error('Script is too short.');
  const { model, ask } = modelOf(order.model);
  const context = [cutFeel(cutStyle, styles), additionalContext].filter(Boolean).join('\n\n');
  // The joined context must come after the spread, or the order's own would replace it and the
  // feel of the cut style would be lost.
  const userMessage = buildStoryboardUserMessage({ ...order, additionalContext: context });
  const whole = { ...order, systemPrompt: withWholeForm(order.systemPrompt) };
  // The catch stands outside the retries, so these see the service's error as it was, and only one
  // that outlasts them is put into other words.
  const { text, usage, isCutOff } = await withApiRetry(web, () => ask(web, whole, userMessage), { signal }).catch(
    (error: unknown) => {
      throw isOwn(error) ? error : explain(error);
    },
  );
  // Must come before parsing: half a JSON object would fail there with an unmarked error, and
  // nobody would ask again with less detail.
  if (isCutOff) throw cutOff();
  const storyboard = normalizeStoryboard(parsed(text, speaker));
  return { storyboard, usage, estimatedCost: estimateCost(usage, model), model: model.id };
}

/** A shorter answer fits its limit. */
const LESS_DETAIL = new Map([['maximum', 'detailed'], ['detailed', 'balanced'], ['medium', 'balanced']]);

/**
 * Breaks a script, or a part of one, down into shots. What is too dense for one answer is asked for once more with less
 * detail: asked again the same, it would be cut off and paid for each time.
 */
export async function generateStoryboard(web: ModelWeb, order: BreakdownOrder): Promise<Breakdown> {
  const from = order.detail || 'detailed';
  // "balanced" has no entry, so `to` is undefined and a cut-off there goes to the caller.
  const to = LESS_DETAIL.get(from);
  try {
    // The `await` matters: a promise returned without it would fail outside this `try`, and the
    // second attempt would never happen.
    return await readOnce(web, { ...order, detail: from });
  } catch (error) {
    if (!to || !isMarked(error, 'truncated')) throw error;
    // Goes down one step and no further: "maximum" is tried again as "detailed", and if that is
    // cut off as well, its error reaches the caller. `downshifted` tells that the result has less
    // detail than was wished for.
    return { ...(await readOnce(web, { ...order, detail: to })), downshifted: { from, to } };
  }
}
