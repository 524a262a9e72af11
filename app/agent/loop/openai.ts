/*
 * Carries the loop's conversation to OpenAI's models and brings their replies back as the blocks
 * and stop reasons that the loop reads. `talkToOpenai` chooses by the model's name between chat
 * completions and the responses address. Either way a talk builds its list of messages once, from
 * the ended turns and the new question, and keeps it for the whole turn: `ask` adds the model's
 * reply and `answer` the results of its calls. Results have to be handed in before the next `ask`,
 * as the service expects an output for each call.
 */
import { declined } from '../../llm/failures.ts';
import { createCompletion, createResponse, type FunctionCall } from '../../llm/openai.ts';
import { inputOf } from '../../llm/toolInput.ts';
import { asText, isDict, listOrEmpty, textOrEmpty, type Dict } from '../../core/values.ts';
import type { AgentMessage, ContentBlock, ToolResultBlock } from '../types.ts';
import { blocksOf, isToolResult, isToolUse, textBlock } from './history.ts';
import { MAX_TOKENS, type OpenTalk } from './service.ts';

/**
 * A brief of nothing but blanks counts as none, and the instructions then stay as they are.
 */
export const buildSystemPrompt = (base: string, brief: string): string => (brief.trim() ? `${base}\n\n${brief.trim()}` : base);

const OMITTED = '[image omitted — vision is only available on a Claude model]';

/** Pictures are looked at by Claude's models alone. */
export function openaiToolResultText(content: ToolResultBlock['content']): string {
  if (typeof content === 'string') return content;
  return content.map((block) => (block.type === 'image' ? OMITTED : block.text)).join('\n');
}

/**
 * Blocks of other kinds, such as thinking, count as empty, so they don't reach OpenAI as words.
 */
const wordsOf = (blocks: readonly ContentBlock[]): string =>
  blocks.map((block) => (block.type === 'text' ? textOrEmpty(block.text) : '')).join('');

const toolUse = ({ id, name, arguments: json }: FunctionCall): ContentBlock => ({ type: 'tool_use', id, name, input: inputOf(json) });

/**
 * Empty text makes no block, which lets the loop notice a reply without words.
 */
const contentOf = (text: string, calls: readonly FunctionCall[]): ContentBlock[] => [...(text ? [textBlock(text)] : []), ...calls.map(toolUse)];

const functionOf = ({ name, description, input_schema: parameters }: Dict): Dict => ({ name, description, parameters });

// The chat of models that answer at once.

export const toOpenaiTools = (tools: readonly Dict[]): Dict[] => tools.map((tool) => ({ type: 'function', function: functionOf(tool) }));

/**
 * Without calls the key is left out altogether, not sent as an empty list.
 */
const chatCalls = (calls: readonly FunctionCall[]): Dict =>
  calls.length ? { tool_calls: calls.map(({ id, ...called }) => ({ id, type: 'function', function: called })) } : {};

/**
 * One message can become several, since chat wants a message of its own for each result. The
 * results come before the user's words because they must follow the calls directly.
 */
function toChat(message: AgentMessage): Dict[] {
  const blocks = blocksOf(message);
  const text = wordsOf(blocks);
  if (message.role === 'assistant') {
    const calls = blocks.filter(isToolUse).map(({ id, name, input }) => ({ id, name, arguments: JSON.stringify(input) }));
    // Beside calls the content may be null; without calls it has to be a string, if an empty one.
    return [{ role: 'assistant', content: text || (calls.length ? null : ''), ...chatCalls(calls) }];
  }
  const results = blocks.filter(isToolResult).map(({ tool_use_id: id, content }) => ({ role: 'tool', tool_call_id: id, content: openaiToolResultText(content) }));
  // A message of results alone adds no empty user message after them.
  return [...results, ...(text || !results.length ? [{ role: 'user', content: text }] : [])];
}

export const toOpenaiMessages = (system: string, messages: readonly AgentMessage[]): Dict[] => [
  { role: 'system', content: system },
  ...messages.flatMap(toChat),
];

const talkInChat: OpenTalk = (web, apiKey, { model, base, brief, tools, before, asked }, signal) => {
  const messages = toOpenaiMessages(buildSystemPrompt(base, brief), [...before, asked]);
  const about = { id: model, label: model, costIn: 0, costOut: 0, maxOut: MAX_TOKENS };
  const functions = toOpenaiTools(tools);
  return {
    async ask(mayCall) {
      // The tools are sent even when none may be called; `tool_choice` alone forbids it.
      const request = { messages, tools: functions, ...(!mayCall && { tool_choice: 'none' }) };
      const { text, calls, end, counted } = await createCompletion(web, apiKey, about, request, signal);
      // Comes after the request has succeeded, so a failed one leaves the list unchanged and can
      // be sent again as it was.
      messages.push({ role: 'assistant', content: text || (calls.length ? null : ''), ...chatCalls(calls) });
      // The loop knows a cut-off reply by `max_tokens`, hence the translation of `length`. Other
      // reasons pass as they are.
      return { content: contentOf(text, calls), stop_reason: end === 'length' ? 'max_tokens' : end, usage: counted };
    },
    answer: (results) => void messages.push(...toChat({ role: 'user', content: [...results] })),
  };
};

// The address that lets models think between their calls.

const functionCall = ({ id, name, arguments: json }: FunctionCall): Dict => ({ type: 'function_call', call_id: id, name, arguments: json });

/**
 * Here results and calls are items of their own beside the words, and results go first, right
 * after the calls they belong to.
 */
function toItems(message: AgentMessage): Dict[] {
  const blocks = blocksOf(message);
  const text = wordsOf(blocks);
  return [
    ...blocks.filter(isToolResult).map(({ tool_use_id: id, content }) => ({ type: 'function_call_output', call_id: id, output: openaiToolResultText(content) })),
    ...(text ? [{ role: message.role, content: text }] : []),
    ...blocks.filter(isToolUse).map(({ id, name, input }) => functionCall({ id, name, arguments: JSON.stringify(input) })),
  ];
}

/** What an item says; a service that declines answers in words of its own kind. */
const partsOf = (item: Dict, kind: string): string =>
  listOrEmpty(item.content).filter(isDict).map((part) => textOrEmpty(part[kind])).join('');

const talkInResponses: OpenTalk = (web, apiKey, { model, base, brief, tools, before, asked }, signal) => {
  const items = [...before, asked].flatMap(toItems);
  const functions = tools.map((tool) => ({ type: 'function', ...functionOf(tool), strict: false }));
  return {
    async ask(mayCall) {
      // With `store` off the service keeps nothing between requests, so the model's reasoning
      // comes back encrypted and has to be sent along again.
      const request = {
        model,
        instructions: buildSystemPrompt(base, brief),
        input: items,
        tools: functions,
        max_output_tokens: MAX_TOKENS,
        store: false,
        include: ['reasoning.encrypted_content'],
        ...(!mayCall && { tool_choice: 'none' }),
      };
      const { items: said, reason, usage } = await createResponse(web, apiKey, request, signal);
      const refusal = said.map((item) => partsOf(item, 'refusal')).join('');
      // Thrown before the reply joins the list. A refusal may come in words or only as the reason
      // `content_filter`, and then the words are empty.
      if (refusal || reason === 'content_filter') throw declined(refusal);
      // Adds the items whole, not just words and calls, so that the encrypted reasoning goes back
      // with the next request.
      items.push(...said);
      const calls = said
        .filter(({ type }) => type === 'function_call')
        .map((item) => ({ id: asText(item.call_id), name: asText(item.name), arguments: asText(item.arguments) }));
      // Being cut off outranks having calls: a reply that ends inside a call gives `max_tokens`,
      // by which the loop knows not to trust its last input.
      return {
        content: contentOf(said.map((item) => partsOf(item, 'text')).join(''), calls),
        stop_reason: reason === 'max_output_tokens' ? 'max_tokens' : calls.length ? 'tool_calls' : 'end_turn',
        usage,
      };
    },
    answer: (results) => void items.push(...toItems({ role: 'user', content: [...results] })),
  };
};

/** Models that think take tools at the newer address only. */
const THINKS = /^(gpt-([5-9]|\d\d)|o\d)/i;

/**
 * For example `gpt-5`, `gpt-6.1-sol` and `o3` go to the responses address, `gpt-4o` and `gpt-4.1`
 * to chat.
 */
export const talkToOpenai: OpenTalk = (web, apiKey, opening, signal) =>
  (THINKS.test(opening.model) ? talkInResponses : talkInChat)(web, apiKey, opening, signal);

