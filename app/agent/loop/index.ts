import { declined } from '../../llm/failures.ts';
import { withApiRetry } from '../../llm/retry.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { asText, isDict, startOf, textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { stripMoneyFromResult } from '../money.ts';
import { onlyLooks } from '../toolTable.ts';
import type { AgentMessage, AgentProvider, ContentBlock, ImageBlock, TextBlock, ToolResult, ToolResultBlock, ToolUseBlock, Turn } from '../types.ts';
import { talkToClaude } from './claude.ts';
import { blocksOf, endedTurns, isToolUse, textBlock } from './history.ts';
import { talkToOpenai } from './openai.ts';
import { withSmallPictures } from './pictures.ts';
import { addiere, LEER, leseUsage, zusammenfassung, type TokenTally } from './tokenTally.ts';
import { planTools, suchHinweis } from './toolSearch.ts';

/** Calls of one turn that may use tools; a last one after them has to answer in words. */
export const MAX_TOOL_ROUNDS = 14;

export const providerForModel = (model: unknown): AgentProvider => (/^(gpt|o\d)/i.test(textOrEmpty(model)) ? 'openai' : 'anthropic');

const CUT_OFF = '⚠️ The reply was too long and got cut off — write "continue" if something is missing.';

/** Half an input to one of these would replace, remove or buy something that nobody meant. */
const NEEDS_ALL_OF_IT =
  /^(set_project_(context|brief)|set_shot_(characters|references)|reorder_shots|prune_empty_acts|delete_.+|generate_.+|edit_shot_image|lipsync_shots|import_(script|storyboard_pdf))$/;

/** A model that isn't told of its last call announces another one, and its user waits for what never comes. */
const LAST_CALL =
  'This was the last tool call of this turn. Answer in words now: what is done, and what is left. You go on with that after the user’s next message, so ask for it.';

const WORDLESS = '(The model ended without a word. Ask on if something is missing.)';

/** What the services take in one conversation, with some room for what follows. */
const MOST_PICTURES = 90;
const MOST_CHARACTERS: Readonly<Record<AgentProvider, number>> = Object.freeze({ anthropic: 480_000, openai: 200_000 });

type Size = { pictures: number; characters: number };

function sizeOf(blocks: readonly ContentBlock[]): Size {
  const all = blocks.flatMap((block) => (block.type === 'tool_result' && Array.isArray(block.content) ? (block.content as ContentBlock[]) : [block]));
  const pictures = all.filter(({ type }) => type === 'image');
  return { pictures: pictures.length, characters: JSON.stringify(all.filter(({ type }) => type !== 'image')).length };
}

export type TurnSetting = {
  web: ModelWeb;
  apiKey: string;
  /** The service's own name of the model. */
  model: string;
  /** Its conversation ends with the user's new message. */
  turn: Turn;
  /** The standing instructions. */
  instructions: string;
  tools: readonly Dict[];
  /** Claude's services may search the web themselves. */
  webSearch?: Dict;
  execTool(name: string, input: Dict, toolUseId: string): ToolResult | Promise<ToolResult>;
  /** Brings the conversation to disk: before tools begin, so that work cut short is known of, and once all have answered. */
  keep?(): Promise<void>;
};

/** Kept free for the answers of tools that do something: whoever reads that such a one failed does it again, and pays twice. */
const KEPT_FOR_DEEDS = 20_000;
/** What such a tool may always say. */
const SHORT_ANSWER = 1500;

const TOO_LARGE =
  'This result is too large for what is left of this turn. Ask for less of it (fewer shots, one act), or go on with it after the user’s next message.';
const shortened = (outcome: string): string => `Shortened: there is no more room in this turn. ${outcome}Go on after the user’s next message.`;

/** The least that must be known of a deed: whether it was done, how much of it, and what went wrong. */
function inShort(result: ToolResult): ToolResult {
  const told = Object.entries(stripMoneyFromResult(result)).flatMap(([key, value]) => {
    if (Array.isArray(value)) return [[key, value.length]];
    return ['boolean', 'number'].includes(typeof value) ? [[key, value]] : [];
  });
  const counts = Object.fromEntries(told) as Dict;
  if (result.error) return { ...counts, error: startOf(asText(result.error), 300), note: shortened('') };
  return { ...counts, note: shortened(result.skipped === true ? 'Nothing was done. ' : 'What this answer counts is done, so do not do it again. ') };
}

const withLastWord = (result: ToolResult): ToolResult =>
  Array.isArray(result.__imageBlocks) ? { ...result, __imageBlocks: [...(result.__imageBlocks as ContentBlock[]), textBlock(LAST_CALL)] } : { ...result, turn: LAST_CALL };

/** What a model reads of a tool's result: pictures to look at, or its JSON without a word on money. */
const contentOf = async (result: ToolResult): Promise<ToolResultBlock['content']> =>
  Array.isArray(result.__imageBlocks)
    ? withSmallPictures(result.__imageBlocks as (TextBlock | ImageBlock)[])
    : JSON.stringify(stripMoneyFromResult(result));

/**
 * Runs one turn to its end: asks the model, passes on what it says, carries out its calls one after another, and asks
 * again until it answers in words alone, its rounds are used up or the user stops it. The conversation is only added
 * to. What fails is thrown, with all that was answered by then in the conversation.
 */
export async function runAgentTurn({ web, apiKey, model, turn, instructions, tools, webSearch, execTool, keep }: TurnSetting): Promise<void> {
  const { provider, signal, emit, conversation: { messages } } = turn;
  const isClaude = provider === 'anthropic';
  const plan = isClaude ? planTools([...tools, ...(webSearch ? [webSearch] : [])], model) : { tools: [...tools], aktiv: false };
  const asked: AgentMessage = { role: 'user', content: await withSmallPictures(blocksOf(messages.at(-1)!)) };
  const opening = {
    model,
    base: instructions + suchHinweis(plan.aktiv),
    brief: turn.ctx.projectBrief,
    tools: plan.tools,
    before: endedTurns(messages.slice(0, -1)),
    asked,
  };
  const talk = (isClaude ? talkToClaude : talkToOpenai)(web, apiKey, opening, signal);
  let tally: TokenTally = LEER;
  const size = sizeOf(blocksOf(asked));

  function end(type: 'done' | 'stopped'): void {
    const text = zusammenfassung(tally);
    if (text) emit({ type: 'usage', text, tokens: tally });
    emit({ type });
  }

  /** What a tool hands over, as far as the service takes it: it would refuse the whole conversation because of it. */
  async function fitting(name: string, result: ToolResult): Promise<ToolResultBlock['content']> {
    const room = MOST_CHARACTERS[provider] - KEPT_FOR_DEEDS - size.characters;
    let content = await contentOf(result);
    const sizeNow = (): Size => sizeOf([{ type: 'tool_result', tool_use_id: '', content }]);
    if (size.pictures + sizeNow().pictures > MOST_PICTURES || sizeNow().characters > (onlyLooks(name) ? room : Math.max(room, SHORT_ANSWER))) {
      content = JSON.stringify(onlyLooks(name) ? { error: TOO_LARGE } : inShort(result));
    }
    const added = sizeNow();
    size.pictures += added.pictures;
    size.characters += added.characters;
    return content;
  }

  async function carryOut({ id, name, input }: ToolUseBlock, { isCutOff, isLastCall }: { isCutOff: boolean; isLastCall: boolean }): Promise<ToolResultBlock> {
    emit({ type: 'tool', name, input });
    const result =
      isCutOff && NEEDS_ALL_OF_IT.test(name)
        ? { error: 'Your reply was cut off in the middle of this call, so nothing was done. Call the tool again with the whole input, in smaller parts if it is long.' }
        : await execTool(name, isDict(input) ? input : {}, id);
    return { type: 'tool_result', tool_use_id: id, content: await fitting(name, isLastCall ? withLastWord(result) : result) };
  }

  for (let rounds = 0; ; rounds += 1) {
    if (signal.aborted) return end('stopped');
    const mayCall = rounds < MAX_TOOL_ROUNDS;
    const onRetry = ({ attempt, attempts, delay }: { attempt: number; attempts: number; delay: number }): void =>
      emit({ type: 'retry', attempt, attempts, delay });
    let reply;
    try {
      reply = await withApiRetry(web, () => talk.ask(mayCall), { signal, onRetry });
    } catch (error) {
      if (signal.aborted) return end('stopped');
      throw error;
    }
    tally = addiere(tally, leseUsage(reply));
    if (reply.stop_reason === 'refusal') throw declined();
    const isCutOff = reply.stop_reason === 'max_tokens';
    const isLast = !(mayCall && reply.content.some(isToolUse)) && (reply.stop_reason !== 'pause_turn' || !mayCall);
    const hasWords = reply.content.some((block) => block.type === 'text' && textOrEmpty(block.text).trim());
    // Nobody could tell from nothing that the turn has come to its end.
    const content = isLast && !hasWords ? [...reply.content, textBlock(isCutOff ? CUT_OFF : WORDLESS)] : reply.content;
    size.characters += sizeOf(content).characters;
    append(messages, { role: 'assistant', content });
    if (mayCall && content.some(isToolUse)) void keep?.();

    const results: ToolResultBlock[] = [];
    const lastCall = rounds === MAX_TOOL_ROUNDS - 1 ? content.findLastIndex(isToolUse) : -1;
    for (const [index, block] of content.entries()) {
      if (block.type === 'text' && block.text) emit({ type: 'text', text: textOrEmpty(block.text) });
      else if (block.type === 'server_tool_use') emit({ type: 'tool', name: serverLabel(valueAt(block, 'name')) });
      else if (mayCall && isToolUse(block)) results.push(await carryOut(block, { isCutOff: isCutOff && index === content.length - 1, isLastCall: index === lastCall }));
    }
    if (isCutOff && (hasWords || !isLast)) emit({ type: 'text', text: CUT_OFF });
    if (results.length) {
      talk.answer(results);
      messages.push({ role: 'user', content: results });
      await keep?.();
    } else if (isLast) return end('done');
  }
}

const serverLabel = (name: unknown): string =>
  textOrEmpty(name).startsWith('tool_search') ? 'looking for the right tool' : textOrEmpty(name) || 'web_search';

function append(messages: AgentMessage[], message: AgentMessage): void {
  if (blocksOf(message).length) messages.push(message);
}
