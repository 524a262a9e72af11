/*
 * Builds the page's api object on one WebSocket to the main process. A request gets a number,
 * waits in a map under it and is settled by the message that carries the same number; events go to
 * the listeners of their channel, and pings are answered at once. What is sent while the socket
 * still connects is held in unsent and goes out in order once it opens.
 */
import { EVENTS, type EventApi, type EventChannel, type EventPayloads } from '../../../bridge/events.ts';
import { REQUESTS, type Member, type RequestApi } from '../../../bridge/requests/index.ts';
import { decodeMessage, partsOf, type Flushed, type MainMessage, type PageMessage } from '../../../bridge/wire.ts';

/** Everything a page can ask of the main process. */
export type Api = Omit<RequestApi, 'craftShotPrompt'> &
  EventApi & {
    craftShotPrompt(shotId: string, hint?: string): ReturnType<RequestApi['craftShotPrompt']>;
    /** Answers `app:flushSave`. */
    flushSaveDone(answer?: Flushed): void;
    /** Where a file dropped onto the page lies on disk; empty when nobody can tell. */
    getFilePath(file: File): Promise<string>;
  };

/** Members whose arguments travel in another form than they are given. */
const RESHAPED: Partial<Record<Member, (...args: unknown[]) => unknown[]>> = {
  mcpSetEnabled: (on) => [Boolean(on)],
  // Two arguments become one object: ('s1', 'rain') travels as [{ shotId: 's1', hint: 'rain' }].
  craftShotPrompt: (shotId, hint) => [{ shotId, hint }],
  exportCharacterSheet: (options) => [options || {}],
};

type Waiting = { resolve(answer: unknown): void; reject(error: Error): void };

const waiting = new Map<number, Waiting>();
const listeners = new Map<EventChannel, ((payload: never) => void)[]>();
const droppedFiles = new Map<number, File>();
let lastId = 0;
let unsent: PageMessage[] = [];

function transmit(message: PageMessage): void {
  const parts = partsOf(message);
  // Of a blob the page itself copies nothing, however long the film.
  socket.send(typeof parts === 'string' ? parts : new Blob(parts));
}

const socket = new WebSocket(`ws://${location.host}/bridge`);
// The message handler decodes at once; the default, a Blob, could be read only asynchronously.
socket.binaryType = 'arraybuffer';
socket.addEventListener('open', () => {
  for (const message of unsent) transmit(message);
  unsent = [];
});
socket.addEventListener('close', () => {
  // No answer can come any more, so callers are rejected instead of being left waiting.
  for (const { reject } of waiting.values()) reject(new Error('The studio is closing.'));
  waiting.clear();
});
socket.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) => {
  const message = decodeMessage(typeof data === 'string' ? data : new Uint8Array(data)) as MainMessage;
  if ('ping' in message) send({ alive: true });
  else if ('event' in message) {
    const payload = message.payload as EventPayloads[EventChannel];
    for (const listener of listeners.get(message.event as EventChannel) ?? []) listener(payload as never);
  } else {
    // An id that nobody waits for gives undefined here, and its answer is dropped. An answer of
    // undefined still resolves, because the error alone decides.
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error === undefined) call?.resolve(message.answer);
    else call?.reject(new Error(message.error));
  }
});

export function send(message: PageMessage): void {
  if (socket.readyState === WebSocket.CONNECTING) unsent.push(message);
  else transmit(message);
}

const ask = (message: { member: string; args: unknown[] } | { file: number }): Promise<unknown> =>
  new Promise((resolve, reject) => {
    // A closing or closed socket discards what is sent without throwing, and a promise stored
    // after the close event would stay pending.
    if (socket.readyState > WebSocket.OPEN) return reject(new Error('The studio is closing.'));
    lastId += 1;
    waiting.set(lastId, { resolve, reject });
    send({ id: lastId, ...message });
  });

async function getFilePath(file: File): Promise<string> {
  // This is the number that ask is about to take: with lastId at 7, the file is stored under 8 and
  // the message is { id: 8, file: 8 }. It holds because nothing is awaited between this line and
  // the increment in ask, so no other request can come between.
  const key = lastId + 1;
  droppedFiles.set(key, file);
  try {
    return (await ask({ file: key })) as string;
  } catch {
    return '';
  } finally {
    droppedFiles.delete(key);
  }
}

// Read by the window, which alone can tell a file's place on disk.
Object.defineProperty(window, '__droppedFile', { value: (key: number) => droppedFiles.get(key) });

const requests = Object.keys(REQUESTS).map((member) => {
  const reshape = RESHAPED[member as Member];
  return [member, (...args: unknown[]) => ask({ member, args: reshape ? reshape(...args) : args })];
});

/**
 * Subscribing builds a new array, so a loop that is just calling the listeners keeps to the old
 * one.
 */
const subscriptions = Object.entries(EVENTS).map(([member, channel]) => [
  member,
  (callback: (payload: never) => void) => void listeners.set(channel, [...(listeners.get(channel) ?? []), callback]),
]);

export const api = Object.freeze({
  ...Object.fromEntries([...requests, ...subscriptions]),
  flushSaveDone: (answer: Flushed = true) => send({ flushed: answer }),
  getFilePath,
}) as Api;
