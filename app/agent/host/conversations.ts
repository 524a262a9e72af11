import { createHmac, timingSafeEqual } from 'node:crypto';
import { join } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import { lastPathPart } from '../../core/fileNames.ts';
import { turns } from '../../core/turns.ts';
import { asText, clampNumber, isDict, listOrEmpty, valueAt } from '../../core/values.ts';
import { atomicWrite } from '../../files/atomicWrite.ts';
import { folderKey } from '../../files/folderKey.ts';
import { ifThere } from '../../files/ifThere.ts';
import { readRegular } from '../../files/regularFile.ts';
import { isReplaced } from '../../project/projectFile/index.ts';
import { stripImagesForStore, youngest } from '../loop/history.ts';
import type { AgentMessage, ContentBlock, Conversation } from '../types.ts';
import { attachmentsIn } from './attachments.ts';

export const AGENT_SESSION_FILE = 'agent-session.json';

/** What is kept of a conversation: its youngest messages, without the pictures themselves. */
export const keptMessages = (messages: readonly AgentMessage[]): AgentMessage[] =>
  youngest(stripImagesForStore(messages));

/** The file may come with somebody else's film, or have been cut short. */
function messageIn(value: unknown): AgentMessage[] {
  if (!isDict(value) || (value.role !== 'user' && value.role !== 'assistant')) return [];
  const { role, content } = value;
  if (typeof content === 'string') return [{ role, content }];
  return Array.isArray(content) ? [{ role, content: content.filter(isDict) as ContentBlock[] }] : [];
}

/** Films are handed on with their conversations. Only this studio can make the mark that its own messages carry. */
const markOf = (secret: string, messages: readonly unknown[]): Buffer => createHmac('sha256', secret).update(JSON.stringify(messages)).digest();

/** Where in a conversation's file the studio's own messages begin; at its end when they are not as it left them. */
function ownFrom(secret: string, session: unknown, messages: readonly unknown[]): number {
  const start = clampNumber(valueAt(session, 'own'), 0, messages.length, 0);
  const mark = Buffer.from(asText(valueAt(session, 'mark')), 'hex');
  const right = markOf(secret, messages.slice(start));
  return mark.length === right.length && timingSafeEqual(mark, right) ? start : messages.length;
}

const newConversation = (folder: string): Conversation => ({
  folder, messages: [], foreign: [], spent: 0, refusals: new Map(), attachments: [], picked: new Set(),
});

/** What a film's folder holds of its conversation. */
async function readSession(folder: string): Promise<{ session: unknown; messages: unknown[] }> {
  const content = folder ? await ifThere(readRegular(join(folder, AGENT_SESSION_FILE))) : undefined;
  const session: unknown = content && JSON.parse(content.toString());
  return { session, messages: listOrEmpty(valueAt(session, 'messages')) };
}

const inWords = (messages: readonly unknown[]): string[] => messages.map((message) => JSON.stringify(message));

/** What has come to a conversation's file since its messages were `known`. */
function addedTo(known: readonly string[], messages: readonly unknown[]): unknown[] {
  const left = [...known];
  return messages.filter((message) => {
    const place = left.indexOf(JSON.stringify(message));
    if (place >= 0) left.splice(place, 1);
    return place < 0;
  });
}

/** A film's conversation, and all that its file holds of it. */
async function load(folder: string, secret: string): Promise<{ conversation: Conversation; inFile: unknown[] }> {
  const conversation = newConversation(folder);
  let inFile: unknown[] = [];
  try {
    const { session, messages } = await readSession(folder);
    inFile = messages;
    const start = ownFrom(secret, session, messages);
    conversation.foreign = keptMessages(messages.slice(0, start).flatMap(messageIn));
    conversation.messages = keptMessages(messages.slice(start).flatMap(messageIn));
    conversation.spent = clampNumber(valueAt(session, 'spent'), 0, Infinity, 0);
    conversation.attachments = await attachmentsIn(folder, valueAt(session, 'attachments'));
  } catch (error) {
    console.warn(`[agent] The conversation could not be read: ${messageOf(error)}`);
  }
  return { conversation, inFile };
}

export type Conversations = {
  /** What has been said about a film; without a folder, about none. */
  of(folder: string): Promise<Conversation>;
  /** Writes a conversation into its film's folder, unless it has been dropped meanwhile. */
  keep(conversation: Conversation): Promise<void>;
  /** Begins a new one. Whoever still works with the old one writes it nowhere any more. */
  drop(folder: string): Promise<void>;
  /** The next one to ask reads the file again. */
  forget(folder: string): void;
};

/**
 * Each film has one conversation, which outlives the studio in a file beside it. What is said without a film is for
 * whoever is signed in then.
 */
export function createConversations(secret: () => string, whoIsHere: () => unknown = () => null): Conversations {
  const held = new Map<string, Conversation>();
  /** The messages that each file is known to hold. Whatever it has more, somebody else has said. */
  const known = new Map<string, string[]>();
  let speaker: unknown;
  const inTurn = turns();
  const keyOf = (folder: string): string => folder && folderKey(folder);

  async function write({ folder, spent, foreign, messages, attachments }: Conversation): Promise<void> {
    const key = keyOf(folder);
    // Its film may have gone elsewhere, and another one lie there with a conversation of its own.
    if (!folder || (await isReplaced(folder))) return;
    try {
      // The film may be open elsewhere by now, or have been brought along from there.
      const there = await readSession(folder).catch(() => undefined);
      if (there) foreign.push(...addedTo(known.get(key) ?? [], there.messages).flatMap(messageIn));
      const own = keptMessages(messages);
      const session = {
        v: 1,
        spent,
        messages: [...foreign, ...own],
        own: foreign.length,
        mark: markOf(secret(), own).toString('hex'),
        attachments: attachments.map(lastPathPart),
      };
      await atomicWrite(join(folder, AGENT_SESSION_FILE), JSON.stringify(session));
      known.set(key, inWords(session.messages));
    } catch (error) {
      // It goes on in memory, and the next round tries again.
      console.warn(`[agent] The conversation could not be saved: ${messageOf(error)}`);
    }
  }

  return {
    of: (folder) =>
      inTurn(keyOf(folder), async () => {
        if (speaker !== whoIsHere()) held.delete('');
        speaker = whoIsHere();
        const key = keyOf(folder);
        const here = held.get(key);
        if (here) return here;
        const { conversation, inFile } = await load(folder, secret());
        known.set(key, inWords(inFile));
        held.set(key, conversation);
        return conversation;
      }),
    keep: (conversation) =>
      inTurn(keyOf(conversation.folder), async () => {
        if (held.get(keyOf(conversation.folder)) === conversation) await write(conversation);
      }),
    drop(folder) {
      const conversation = newConversation(folder);
      held.set(keyOf(folder), conversation);
      return inTurn(keyOf(folder), () => write(conversation));
    },
    forget: (folder) => void held.delete(keyOf(folder)),
  };
}
