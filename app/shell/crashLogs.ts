import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { messageOf, refuse, type Answer } from '../core/answers.ts';
import type { ConsoleLine } from '../platform/window.ts';
import type { CrashLog } from './types.ts';

export type CrashKind = 'uncaughtException' | 'unhandledRejection' | 'render-process-gone' | 'renderer-unresponsive';

const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

/** Where crashes are written down; nothing is ever sent anywhere. */
export function crashLogDir(userData: string): string {
  const folder = join(userData, 'crashes');
  try {
    mkdirSync(folder, { recursive: true });
  } catch {
    // The write that needs the folder reports its own failure.
  }
  return folder;
}

const textOf = (error: unknown): string => (error instanceof Error && error.stack) || messageOf(error);

const label = (name: string, value: string): string => `${name}:`.padEnd(10) + value;

/** Written at once, so that the log is on disk even when the process is about to end. */
export function writeCrashLog(userData: string, version: string, kind: CrashKind, error: unknown): string | null {
  const time = new Date().toISOString();
  const path = join(crashLogDir(userData), `${time.replace(/[:.]/g, '-')}-${kind}.log`);
  const lines = [
    '=== ZEMRO CRASH ===',
    label('Time', time),
    label('Kind', kind),
    label('Version', version),
    label('Platform', `${process.platform} ${process.arch}`),
    label('Node', process.versions.node),
    label('V8', process.versions.v8),
    '',
    textOf(error),
    '',
  ];
  try {
    writeFileSync(path, lines.join('\n'));
    return path;
  } catch {
    return null;
  }
}

export function purgeOldCrashLogs(userData: string, now = Date.now()): void {
  const folder = crashLogDir(userData);
  for (const name of namesIn(folder)) {
    try {
      const path = join(folder, name);
      if (now - statSync(path).mtimeMs > KEPT_MS) rmSync(path, { recursive: true });
    } catch {
      // One log that can't be removed must not keep the others.
    }
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

export function listCrashLogs(userData: string): CrashLog[] {
  const folder = crashLogDir(userData);
  const logs = namesIn(folder)
    .filter((name) => name.endsWith('.log'))
    .flatMap((name) => {
      const path = join(folder, name);
      const found = statSync(path, { throwIfNoEntry: false });
      return found ? [{ name, path, size: found.size, mtime: found.mtime.toISOString() }] : [];
    });
  return logs.sort((a, b) => b.mtime.localeCompare(a.mtime));
}

export function readCrashLog(userData: string, name: string): Answer<{ content: string; path: string }> {
  try {
    const path = join(crashLogDir(userData), basename(name));
    if (!statSync(path, { throwIfNoEntry: false })) return refuse('not found');
    return { ok: true, content: readFileSync(path, 'utf8'), path };
  } catch (error) {
    return refuse(messageOf(error));
  }
}

/** A page's warnings and errors, and the studio's own tagged lines, as the main process prints them. */
export function consoleText({ level, text, source, line }: ConsoleLine): string | null {
  if (!text || !(/error|warn/i.test(level) || text.startsWith('[ZEMRO'))) return null;
  const from = source ? ` (${source.split('/').at(-1) ?? ''}:${line ?? 0})` : '';
  return `[renderer] ${text}${from}`;
}

/** The process lives on after a crash of its own: the film in the window is worth more than order. */
export function catchCrashes(userData: string, version: string): void {
  const note = (tag: string, kind: CrashKind) => (error: unknown) => {
    const path = writeCrashLog(userData, version, kind, error);
    console.error(`[${tag}]`, error);
    if (path) console.error(`[${tag}] Log written to ${path}`);
  };
  process.on('uncaughtException', note('CRASH', 'uncaughtException'));
  process.on('unhandledRejection', note('UNHANDLED', 'unhandledRejection'));
}
