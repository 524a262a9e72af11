import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { lstat, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { homedir } from 'node:os';
import { join, resolve as absolute } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { uid } from '../core/ids.ts';

export type InstanceLock = { release(): void };

/** What the running copy has to tell whoever started another one; mostly nothing, for it shows its window. */
export type Running = { says: string };

/** Hears what another start wants, mostly nothing but the window, and answers it. */
type OnSecondStart = (wish: string) => string | Promise<string>;

/**
 * Makes this copy of the studio the only one for its user-data folder, which need not exist yet.
 * When another copy is running, that one is told what this start wants, and says what it has to.
 */
export function takeInstanceLock(userData: string, wish: string, onSecondStart: OnSecondStart): Promise<InstanceLock | Running> {
  const name = createHash('sha256').update(absolute(userData)).digest('hex').slice(0, 16);
  return process.platform === 'win32' ? takePipe(`\\\\.\\pipe\\zemro-${name}`, wish, onSecondStart) : takeSocket(name, wish, onSecondStart);
}

/** The system gives a pipe's name to one process at a time and takes it back when that process ends. */
async function takePipe(path: string, wish: string, onSecondStart: OnSecondStart): Promise<InstanceLock | Running> {
  for (;;) {
    try {
      const server = await listen(path, onSecondStart);
      return { release: () => void server.close() };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    }
    const running = await ask(path, wish);
    if (running) return running;
    await pause(50);
  }
}

/**
 * The name of a Unix socket outlives a crash, and two copies that both remove a dead one could
 * each remove the other's new one. So every copy listens under a name of its own, never used
 * again, and only then looks for others: of two copies, the later one is sure to see the earlier.
 */
async function takeSocket(name: string, wish: string, onSecondStart: OnSecondStart): Promise<InstanceLock | Running> {
  const folder = await privateFolder();
  const askOthers = async (own?: string): Promise<Running | undefined> => {
    const others = (await readdir(folder)).filter((entry) => entry.startsWith(`${name}-`) && entry !== own);
    const answers = await Promise.all(
      others.map(async (entry) => {
        const running = await ask(join(folder, entry), wish);
        if (!running) await rm(join(folder, entry), { force: true });
        return running;
      }),
    );
    return answers.find((answer) => answer !== null) ?? undefined;
  };
  for (;;) {
    const running = await askOthers();
    if (running) return running;
    const own = `${name}-${uid()}`;
    // Renamed once it listens: a socket that is found must answer, or it would be taken for a dead one.
    const draft = join(folder, `new-${own}`);
    const server = await listen(draft, onSecondStart);
    await rename(draft, join(folder, own));
    const release = (): void => {
      server.close();
      rmSync(join(folder, own), { force: true });
    };
    if (!(await askOthers(own))) return { release };
    // Another copy started in the same moment. Both step back, and the first to return wins.
    release();
    await pause(Math.random() * 100);
  }
}

/**
 * Short, as the path of a socket must be, and closed to everyone else. Every copy has to find the same one,
 * however it was started, so no folder will do that only some sessions have.
 */
async function privateFolder(): Promise<string> {
  const usual = `/tmp/zemro-${process.getuid?.()}`;
  // Somebody else may have taken the usual name. Once a copy had to turn away from it, all others must follow.
  const spare = join(homedir(), '.zemro-running');
  if (await isPrivate(spare)) return spare;
  for (const folder of [usual, spare]) {
    await mkdir(folder, { mode: 0o700 }).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'EEXIST') throw error;
    });
    if (await isPrivate(folder)) return folder;
  }
  throw new Error(`Others can write to ${spare}. Please remove it and start again.`);
}

const isPrivate = (folder: string): Promise<boolean> =>
  lstat(folder).then((found) => found.isDirectory() && found.uid === process.getuid?.() && !(found.mode & 0o077), () => false);

async function listen(path: string, onSecondStart: OnSecondStart): Promise<Server> {
  const server = createServer((socket) => {
    let wish = '';
    socket.setEncoding('utf8').on('error', () => undefined);
    socket.on('data', async (text: string) => {
      wish += text;
      if (wish.endsWith('\n')) socket.end(await onSecondStart(wish.trimEnd()));
    });
  });
  server.listen(path);
  await once(server, 'listening');
  return server.unref();
}

const WORK_WITHIN_MS = 30_000;

/** Asks the copy that listens there; null when none does. One too busy to answer is there all the same. */
function ask(path: string, wish: string): Promise<Running | null> {
  return new Promise((resolve) => {
    let says = '';
    const socket = connect(path, () => socket.write(`${wish}\n`)).setEncoding('utf8');
    socket.on('data', (text: string) => (says += text));
    socket.setTimeout(wish ? WORK_WITHIN_MS : 2000, () => socket.destroy());
    socket.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code === 'ECONNREFUSED' || code === 'ENOENT' ? null : { says }));
    socket.once('close', () => resolve({ says }));
  });
}
