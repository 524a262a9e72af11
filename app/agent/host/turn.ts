import { refuse, type Answer } from '../../core/answers.ts';
import { asText, nonEmptyTexts } from '../../core/values.ts';
import { lastPathPart } from '../../core/fileNames.ts';
import { modelId } from '../../llm/modelId.ts';
import { isReplaced } from '../../project/projectFile/index.ts';
import { ANOTHER_FILM } from '../../project/unsaved.ts';
import { filmFolder, sessionMark } from '../../session.ts';
import type { Studio } from '../../studio.ts';
import { WEB_SEARCH_TOOL } from '../declarations/index.ts';
import { apiErrorText } from '../failures.ts';
import { SYSTEM_PROMPT } from '../instructions/index.ts';
import { dropDanglingHistoryHead } from '../loop/history.ts';
import { providerForModel, runAgentTurn } from '../loop/index.ts';
import { buildUserContent } from '../loop/userMessage.ts';
import type { AgentEvent, AgentWish, Turn } from '../types.ts';
import { saveAttachments } from './attachments.ts';
import type { Cards } from './cards.ts';
import { gatherContext } from './context.ts';
import { keptMessages, type Conversations } from './conversations.ts';
import { noteWish } from '../records.ts';
import { closeFailedTurn, closeStoppedTurn } from './repairs.ts';
import { OFFERED_TOOLS, toolCalls } from './toolCalls.ts';

/** Why a turn ends whose conversation nobody sees any more. */
export const RESET = 'session reset';

/** Sends what a turn tells to the window, as long as its film is open there and its conversation is the one shown. */
function telling(studio: Studio, folder: string, signal: AbortSignal): (event: AgentEvent) => void {
  const isElsewhere = sessionMark(studio.session);
  return (event) => {
    if (event.type === 'text') noteWish(folder, event.text);
    if (!isElsewhere() && signal.reason !== RESET) studio.send('agent:event', event);
  };
}

const isEnd = ({ type }: AgentEvent): boolean => type === 'done' || type === 'stopped';

/** One message of the user and all that comes of it, in the film that is open when it is sent. */
export async function takeTurn(
  studio: Studio,
  { conversations, cards }: { conversations: Conversations; cards: Cards },
  { text, model, attachments, selection }: AgentWish,
  apiKey: string,
  signal: AbortSignal,
): Promise<Answer> {
  const folder = filmFolder(studio.session) ?? '';
  if (folder && (await isReplaced(folder))) return refuse(ANOTHER_FILM);
  const emit = telling(studio, folder, signal);
  const provider = providerForModel(model);
  const conversation = await conversations.of(folder);
  const { messages } = conversation;

  const pictures = nonEmptyTexts(attachments);
  const saved = await saveAttachments(folder, pictures);
  const asked = buildUserContent(asText(text), pictures, provider, saved.map(lastPathPart), conversation.attachments.length);
  if ('error' in asked) return refuse(asked.error);
  conversation.attachments.push(...saved);

  const ctx = await gatherContext(studio, folder, nonEmptyTexts(selection));
  let end: AgentEvent = { type: 'done' };
  const tell = (event: AgentEvent): void => {
    if (isEnd(event)) end = event.type === 'stopped' && turn.made ? { ...event, made: turn.made } : event;
    else emit(event);
  };
  const turn: Turn = { ctx, conversation, provider, signal, made: 0, emit: tell };
  closeStoppedTurn(messages);
  messages.splice(0, Infinity, ...dropDanglingHistoryHead(messages));
  const start = messages.length;
  messages.push({ role: 'user', content: asked.content });
  const keep = (): Promise<void> => conversations.keep(conversation);
  await keep();
  try {
    await runAgentTurn({
      web: studio.web,
      apiKey,
      model: modelId(asText(model)),
      turn,
      instructions: SYSTEM_PROMPT,
      tools: OFFERED_TOOLS,
      ...(provider === 'anthropic' && { webSearch: WEB_SEARCH_TOOL }),
      execTool: toolCalls(studio, turn, cards),
      keep,
    });
  } catch (error) {
    const note = closeFailedTurn(messages, start);
    if (note) emit({ type: 'text', text: note });
    end = { type: 'error', error: apiErrorText(error, provider) };
  }
  // What has ended needs its pictures no more.
  messages.splice(0, Infinity, ...keptMessages(messages));
  await keep();
  // Whoever hears of the end may send the next message at once.
  emit(end);
  return end.type === 'error' ? refuse(end.error) : { ok: true };
}
