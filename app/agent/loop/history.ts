import { isDict, listOrEmpty, readNumber, textOrEmpty, valueAt } from '../../core/values.ts';
import type { AgentHistory, AgentMessage, ContentBlock, ImageBlock, TextBlock, ToolResultBlock, ToolUseBlock } from '../types.ts';

/**
 * What becomes of a conversation between its turns. A running turn is sent as it was sent and received, since a model's
 * thoughts are bound to every byte before them; only what has ended may be shortened.
 */

const isText = (block: ContentBlock): block is TextBlock => block.type === 'text' && typeof block.text === 'string';
const isImage = (block: ContentBlock): block is ImageBlock => block.type === 'image';
export const isToolUse = (block: ContentBlock): block is ToolUseBlock => block.type === 'tool_use';
export const isToolResult = (block: ContentBlock): block is ToolResultBlock => block.type === 'tool_result';

export const textBlock = (text: string): TextBlock => ({ type: 'text', text });

export const blocksOf = ({ content }: AgentMessage): ContentBlock[] =>
  typeof content === 'string' ? [textBlock(content)] : listOrEmpty(content).filter(isDict);

const hasAny = (message: AgentMessage | undefined, role: AgentMessage['role'], kind: (block: ContentBlock) => boolean): boolean =>
  message?.role === role && blocksOf(message).some(kind);

/** What the user said, in distinction from what tools answered. */
export const isFromUser = (message: AgentMessage): boolean => message.role === 'user' && !hasAny(message, 'user', isToolResult);

/** Whether a call and its answer stand together. */
export const isToolPair = (call: AgentMessage | undefined, answer: AgentMessage | undefined): boolean =>
  hasAny(call, 'assistant', isToolUse) && hasAny(answer, 'user', isToolResult);

const withoutImages = <Block extends ContentBlock>(blocks: readonly Block[], placeholder: string): (Block | TextBlock)[] =>
  blocks.map((block) => (isImage(block) ? textBlock(placeholder) : block));

const inResults = (blocks: readonly ContentBlock[], change: (content: (TextBlock | ImageBlock)[]) => (TextBlock | ImageBlock)[]): ContentBlock[] =>
  blocks.map((block) => (isToolResult(block) && Array.isArray(block.content) ? { ...block, content: change(block.content) } : block));

const SEEN = '[image already reviewed above]';
const KEPT = '[Referenzbild]';

const ALT_ERGEBNIS_MAX = 1500;
const ALT_ERGEBNIS_KOPF = 600;
const ALT_HINWEIS = ' … [older tool output shortened to save tokens — call the tool again if you need the full result]';

const shorten = (text: string): string => (text.length > ALT_ERGEBNIS_MAX ? text.slice(0, ALT_ERGEBNIS_KOPF) + ALT_HINWEIS : text);

/** A call as the services take it. The conversation may come with somebody else's film. */
const isCallable = ({ id, name }: ToolUseBlock): boolean => [id, name].every((text) => typeof text === 'string' && /^[\w-]{1,128}$/.test(text));

/** An ended turn needs no more than what was said, asked of tools and answered by them. */
function plainBlock(block: ContentBlock): ContentBlock[] {
  if (isText(block)) return block.text.trim() ? [textBlock(block.text)] : [];
  if (isImage(block)) return [textBlock(SEEN)];
  if (isToolUse(block)) return !isCallable(block) ? [] : [{ type: 'tool_use', id: block.id, name: block.name, input: isDict(block.input) ? block.input : {} }];
  if (!isToolResult(block)) return [];
  const { content } = block;
  const inner = typeof content === 'string' ? content : listOrEmpty(content).map((part) => (isImage(part) ? SEEN : textOrEmpty(part.text))).join('\n');
  return [{ type: 'tool_result', tool_use_id: block.tool_use_id, content: shorten(inner) || '{}' }];
}

/** A service refuses a call without its answer, an answer without its call, and either of them twice. */
function pairedOnly(messages: readonly AgentMessage[]): AgentMessage[] {
  const met = new Set<string>();
  const isFirst = (block: string): boolean => !met.has(block) && Boolean(met.add(block));
  const idsIn = (message: AgentMessage | undefined): Set<string> =>
    new Set(message ? blocksOf(message).flatMap((block) => (isToolUse(block) ? block.id : isToolResult(block) ? block.tool_use_id : [])) : []);
  return messages.map((message, index) => {
    const [before, after] = [idsIn(messages[index - 1]), idsIn(messages[index + 1])];
    const stays = (block: ContentBlock): boolean =>
      isToolUse(block)
        ? after.has(block.id) && isFirst(`call ${block.id}`)
        : !isToolResult(block) || (before.has(block.tool_use_id) && isFirst(`answer ${block.tool_use_id}`));
    return { role: message.role, content: blocksOf(message).filter(stays) };
  });
}

/** Two messages of one side in a row are one. */
function joined(messages: readonly AgentMessage[]): AgentMessage[] {
  const all: AgentMessage[] = [];
  for (const message of messages) {
    const last = all.at(-1);
    if (last?.role === message.role) last.content = [...blocksOf(last), ...blocksOf(message)];
    else if (blocksOf(message).length) all.push({ ...message });
  }
  return all;
}

const plain = (messages: readonly AgentMessage[]): AgentMessage[] =>
  joined(pairedOnly(messages.map((message) => ({ role: message.role, content: blocksOf(message).flatMap(plainBlock) }))));

const onlyWords = (turn: readonly AgentMessage[]): AgentMessage[] =>
  joined(turn.map((message) => ({ role: message.role, content: blocksOf(message).filter(isText) })));

const MOST_MESSAGES = 80;
const MOST_CHARACTERS = 60_000;

/** A long text by its beginning and its end. */
function abridged(text: string, length: number): string {
  const left = text.length - length;
  if (left <= 0) return text;
  const start = Math.ceil(length * 0.7);
  return `${text.slice(0, start)}\n[… ${left} characters of this text are left out here: ask for it again if you need them …]\n${text.slice(start + left)}`;
}

const withShortTexts = (turn: readonly AgentMessage[], length: number): AgentMessage[] =>
  turn.map((message) => ({
    role: message.role,
    content: blocksOf(message).map((block) => (isText(block) ? textBlock(abridged(block.text, length)) : block)),
  }));

const sizeOf = (messages: unknown): number => JSON.stringify(messages).length;

/** Ways to tell a turn, the fullest first. What was said last is never forgotten, however long it was, nor a script before it. */
const tellings = (turn: readonly AgentMessage[], words: readonly AgentMessage[], mayTellWork: boolean): (readonly AgentMessage[])[] => [
  ...(mayTellWork ? [turn, withShortTexts(turn, 40_000)] : []),
  ...[Infinity, 40_000, 4000, 500].map((length) => withShortTexts(words, length)),
];

/** A conversation by what the user has said, each time with all that came of it. */
function turnsOf(messages: readonly AgentMessage[]): AgentMessage[][] {
  const turns: AgentMessage[][] = [];
  for (const message of dropDanglingHistoryHead(messages)) {
    if (isFromUser(message)) turns.push([]);
    turns.at(-1)!.push(message);
  }
  return turns;
}

/**
 * The room that calls and answers may take, which is half of all: they would push most of the talk out. They are told
 * whole or not at all, since a model would copy shortened inputs.
 */
function roomForWork(mostCharacters: number): (turn: readonly AgentMessage[], words: readonly AgentMessage[]) => boolean {
  let charactersLeft = mostCharacters / 2;
  let messagesLeft = MOST_MESSAGES / 2;
  return (turn, words) => {
    const characters = sizeOf(turn) - sizeOf(words);
    const messages = turn.length - words.length;
    if (characters > charactersLeft || messages > messagesLeft) return false;
    charactersLeft -= characters;
    messagesLeft -= messages;
    return true;
  };
}

/**
 * The ended turns as every call of the next one sends them: the youngest, as far as they fit. One that is too long
 * is remembered by its words alone.
 */
export function endedTurns(messages: readonly AgentMessage[]): AgentMessage[] {
  const kept: AgentMessage[] = [];
  const hasRoom = roomForWork(MOST_CHARACTERS);
  for (const turn of turnsOf(messages).map(plain).reverse()) {
    const fits = (candidate: readonly AgentMessage[]): boolean =>
      kept.length + candidate.length <= MOST_MESSAGES && sizeOf([candidate, kept]) <= MOST_CHARACTERS;
    const words = onlyWords(turn);
    const candidate = tellings(turn, words, hasRoom(turn, words)).find(fits);
    if (!candidate) break;
    kept.unshift(...candidate);
  }
  return joined(kept);
}

/** The youngest messages of a conversation. Where there are too many, what was said long ago counts more than what was done then. */
export function youngest(messages: readonly AgentMessage[]): AgentMessage[] {
  if (messages.length <= MOST_MESSAGES) return dropDanglingHistoryHead(messages);
  const hasRoom = roomForWork(Infinity);
  const told = turnsOf(messages).reverse().map((turn, index) => {
    const words = onlyWords(turn);
    // What has ended just now may still have to be told whole.
    const isToldWhole = hasRoom(turn, words) || index === 0;
    return isToldWhole ? turn : words;
  });
  return dropDanglingHistoryHead(told.reverse().flat().slice(-MOST_MESSAGES));
}

/** A conversation as it is kept: pictures stay files, which their labels name. */
export const stripImagesForStore = (messages: readonly AgentMessage[]): AgentMessage[] =>
  listOrEmpty(messages as AgentMessage[])
    .filter((message) => message?.role && message.content != null)
    .map(({ role, content }) => ({
      role,
      content: typeof content === 'string' ? content : inResults(withoutImages(content, KEPT), (inner) => withoutImages(inner, KEPT)),
    }));

/** A conversation that was cut begins with what the user said: an answer without its call is refused as a whole. */
export function dropDanglingHistoryHead(messages: readonly AgentMessage[]): AgentMessage[] {
  const start = messages.findIndex(isFromUser);
  return start < 0 ? [] : messages.slice(start);
}

const within = (index: unknown, { length }: readonly unknown[]): number => Math.min(length, Math.max(0, Math.floor(readNumber(index)) || 0));

/** What stays of a turn that failed: all up to its last answered call; without one, nothing of it. */
export function salvageFailedTurn(messages: readonly AgentMessage[], baseLen: number): AgentMessage[] {
  const base = within(baseLen, messages);
  const last = messages.findLastIndex((message, index) => index > base && isToolPair(messages[index - 1], message));
  return messages.slice(0, last < 0 ? base : last + 1);
}

/** Paid work, by the tool that did it. */
const SALVAGE_LABEL: Readonly<Record<string, string>> = Object.freeze({
  generate_images: 'Bilder',
  edit_shot_image: 'Bildbearbeitungen',
  generate_videos: 'Clips',
  generate_voiceovers: 'Sprachaufnahmen',
  lipsync_shots: 'Lippensync',
  generate_character_sheet: 'Figurenblätter',
  generate_location_sheet: 'Ortsblätter',
  import_script: 'Skript-Import',
  import_storyboard_pdf: 'Storyboard-Import',
});

/** Each kind of paid work has its own word for how much was made. */
const COUNTS = ['generated', 'edited', 'charactersCreated', 'locationsCreated', 'imported'];

export const countMade = (result: unknown): number =>
  Math.max(0, readNumber(COUNTS.map((name) => valueAt(result, name)).find((count) => count != null) ?? 0)) || 0;

function toldIn({ content }: ToolResultBlock): unknown {
  try {
    return typeof content === 'string' ? JSON.parse(content) : undefined;
  } catch {
    return undefined;
  }
}

/** Tells the model what this turn has made and paid for, so that nobody pays again; empty when that is nothing. */
export function completedWorkNote(messages: readonly AgentMessage[], from: number): string {
  const blocks = messages.slice(within(from, messages)).flatMap(blocksOf);
  const toolOf = new Map(blocks.filter(isToolUse).map(({ id, name }) => [id, name]));
  const sums = new Map<string, number>();
  for (const result of blocks.filter(isToolResult)) {
    const tool = toolOf.get(result.tool_use_id) ?? '';
    const told = toldIn(result);
    const made = Object.hasOwn(SALVAGE_LABEL, tool) ? countMade(told) : 0;
    const label = `${SALVAGE_LABEL[tool]}${valueAt(told, 'partial') === true ? ' (nur zum TEIL)' : ''}`;
    if (made) sums.set(label, (sums.get(label) ?? 0) + made);
  }
  if (!sums.size) return '';
  const done = [...sums].map(([label, sum]) => `${sum} ${label}`).join(', ');
  return (
    `HINWEIS: In diesem Zug wurde bereits ausgeführt und BEZAHLT: ${done}. ` +
    'Das ist erledigt — nicht noch einmal erzeugen. Sag dem Nutzer, was schon da ist, und mach von dort weiter.'
  );
}

/** The conversation as the panel shows it. */
export const historyRows = (messages: readonly AgentMessage[]): AgentHistory['rows'] =>
  messages.flatMap((message) => {
    const { role, content } = message;
    const blocks = blocksOf(message);
    const words = typeof content === 'string' ? content : blocks.filter(isText).map(({ text }) => text).filter(Boolean).join(' ').trim();
    const text = words || (blocks.some(isImage) ? KEPT : '');
    return text ? [{ role, text }] : [];
  });
