/*
 * Carries many conversations over one line to the browser. Each command gets a number, and its
 * promise waits in a map until a message with the same number settles it. Messages without a
 * number are events and go to the listeners kept for their session and name. All conversations
 * share the counter and both maps; once the line closes, waiting commands and later ones are
 * rejected.
 */
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import type { Line } from './launch.ts';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** One conversation with the browser: with itself, or with one of its pages. */
export type DevTools = {
  send<C extends keyof Commands>(method: C, ...params: Commands[C]['paramsType']): Promise<Commands[C]['returnType']>;
  on<E extends keyof Events>(event: E, listener: (payload: Events[E][0]) => void): void;
};

type Message = {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
};

type Call = { resolve(result: never): void; reject(error: Error): void };

/** Speaks the browser's own protocol, of which the window needs a dozen words. */
export function speakDevTools(line: Line, closed: () => void): (sessionId?: string) => DevTools {
  const calls = new Map<number, Call>();
  const listeners = new Map<string, ((payload: never) => void)[]>();
  let lastId = 0;
  let gone: Error | undefined;

  line.onmessage = (text) => {
    const { id, sessionId, method, params, result, error } = JSON.parse(text) as Message;
    if (id === undefined) {
      for (const listener of listeners.get(`${sessionId ?? ''} ${method}`) ?? []) listener(params as never);
      return;
    }
    const call = calls.get(id);
    calls.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result as never);
  };
  line.onclose = (lastWords) => {
    // Set before the waiting calls are rejected, so that a command sent from then on fails at once
    // instead of waiting for a reply that can't come.
    gone = new Error(`The browser has ended.${lastWords && ` It said: ${lastWords}`}`);
    for (const { reject } of calls.values()) reject(gone);
    calls.clear();
    closed();
  };

  return (sessionId) => ({
    send: (method, ...[params]) =>
      new Promise((resolve, reject) => {
        if (gone) return reject(gone);
        lastId += 1;
        calls.set(lastId, { resolve, reject });
        line.send(JSON.stringify({ id: lastId, sessionId, method, params }));
      }),
    on(event, listener) {
      // The browser's own conversation has no session, so its keys begin with the space.
      const key = `${sessionId ?? ''} ${event}`;
      listeners.set(key, [...(listeners.get(key) ?? []), listener]);
    },
  });
}
