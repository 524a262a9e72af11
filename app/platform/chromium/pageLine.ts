import type { WebSocket } from 'ws';
import { decodeMessage, partsOf, type MainMessage, type PageMessage } from '../../bridge/wire.ts';
import { messageOf } from '../../core/answers.ts';
import type { Page, WindowHost } from '../window.ts';

const PING_EVERY_MS = 5000;
const UNRESPONSIVE_AFTER_MS = 20_000;

type Parts = {
  host: WindowHost;
  /** Where the file lies that the page holds under this number. */
  pathOfDropped(file: number): Promise<string>;
  /** Whether a message box of the page stands open, which stops its scripts. */
  isAsking(): boolean;
};

function tell(socket: WebSocket, message: MainMessage): void {
  if (socket.readyState !== socket.OPEN) return;
  const parts = partsOf(message);
  socket.send(typeof parts === 'string' ? parts : Buffer.concat(parts as Uint8Array[]));
}

async function answer(socket: WebSocket, id: number, work: () => unknown): Promise<void> {
  try {
    tell(socket, { id, answer: await work() });
  } catch (error) {
    tell(socket, { id, error: messageOf(error) });
  }
}

/** The pages' lines to the main process: one for each loaded page, of which the newest counts. */
export function createPageLines({ host, pathOfDropped, isAsking }: Parts) {
  let current: { page: Page; socket: WebSocket; heard: number } | null = null;

  async function placeOf(file: number): Promise<string> {
    const path = await pathOfDropped(file);
    if (path) host.dropped(path);
    return path;
  }

  function receive(socket: WebSocket, page: Page, message: PageMessage): void {
    if ('member' in message) void answer(socket, message.id, () => host.request(message.member, message.args, page));
    else if ('file' in message) void answer(socket, message.id, () => placeOf(message.file));
    else if ('flushed' in message) host.flushed(message.flushed);
    else if ('blocked' in message) host.blocked(message.blocked);
    else if ('quit' in message) host.quitRequested();
  }

  let lastPulse = Date.now();
  const pulse = setInterval(() => {
    const hasSlept = Date.now() - lastPulse > 2 * PING_EVERY_MS;
    lastPulse = Date.now();
    if (!current) return;
    // Nor could the page answer while the whole machine slept.
    if (isAsking() || hasSlept) current.heard = Date.now();
    if (Date.now() - current.heard > UNRESPONSIVE_AFTER_MS) {
      host.pageUnresponsive();
      // Told once; the next sign of life starts the clock anew.
      current.heard = Infinity;
    }
    tell(current.socket, { ping: true });
  }, PING_EVERY_MS);
  pulse.unref();

  return {
    page: (): Page | null => current?.page ?? null,
    connect(socket: WebSocket): void {
      const page: Page = { send: (event, payload) => tell(socket, { event, payload }) };
      const line = { page, socket, heard: Date.now() };
      current = line;
      socket.on('message', (data: Buffer, isBinary) => {
        line.heard = Date.now();
        // A page whose message can't be read is at fault, not the studio: it loses its line.
        try {
          receive(socket, page, decodeMessage(isBinary ? data : data.toString()) as PageMessage);
        } catch (error) {
          console.error('[pages]', error);
          socket.close();
        }
      });
      socket.on('error', (error) => console.error('[pages]', error.message));
      socket.on('close', () => {
        if (current === line) current = null;
      });
    },
  };
}
