import { entryLine, lastOf, parseJournal, type JournalEntry } from './entries.ts';
import type { JournalKind } from './kinds.ts';

/**
 * What the assistant has done to a film, in a file beside it: one line for each deed, written as soon as it is done. The
 * conversation forgets; this is what keeps paid work from being ordered twice.
 */

export { entryLine, normalizeEntry, parseJournal, type JournalEntry } from './entries.ts';
export { buildProjectBrief, coalesce, summarizeJournal } from './excerpt.ts';
export { KIND_LABEL, KINDS, type JournalKind } from './kinds.ts';
export { detectWish } from './wishes.ts';

export const JOURNAL_FILE = 'agent-journal.jsonl';
export const JOURNAL_MAX_BYTES = 256 * 1024;
export const JOURNAL_KEEP = 400;

/** How the journal reaches its file. Each may throw. */
export type JournalIo = {
  /** Makes the file when there is none. */
  append(path: string, text: string): void;
  read(path: string): string;
  /** The whole file or, when that fails, nothing of it: it holds months of work. */
  replace(path: string, text: string): void;
  size(path: string): number;
  exists(path: string): boolean;
};

export const compactLines = (lines: readonly string[], { keep = JOURNAL_KEEP }: { keep?: number } = {}): string[] =>
  lastOf(lines.filter((line) => line.trim()), keep);

/** Whether a crash has left the last line without its end: the next one would be lost along with it. */
function isCutOff(io: JournalIo, path: string): boolean {
  const text = io.exists(path) ? io.read(path) : '';
  return text !== '' && !text.endsWith('\n');
}

function compact(io: JournalIo, path: string): void {
  if (io.size(path) <= JOURNAL_MAX_BYTES) return;
  io.replace(path, compactLines(io.read(path).split('\n')).map((line) => `${line}\n`).join(''));
}

/** Whether the deed stands in the journal. A journal that can't be written must not stop the work it is about. */
export function appendEntry(io: JournalIo, path: string, raw: unknown): boolean {
  const line = entryLine(raw);
  if (!line || !path) return false;
  try {
    io.append(path, `${isCutOff(io, path) ? '\n' : ''}${line}\n`);
  } catch {
    return false;
  }
  try {
    compact(io, path);
  } catch {
    // The deed is written; the next one shortens the file.
  }
  return true;
}

export type JournalWish = {
  /** Only who asks for wishes gets to see them. */
  kind?: JournalKind;
  since?: string;
  limit?: number;
};

/** The journal of a film, oldest first; empty when it has none that can be read. */
export function readEntries(io: JournalIo, path: string, { kind, since = '', limit }: JournalWish = {}): JournalEntry[] {
  try {
    if (!path || !io.exists(path)) return [];
    const entries = parseJournal(io.read(path));
    return lastOf(entries.filter(({ t, ts }) => (kind ? t === kind : t !== 'wish') && ts >= since), limit);
  } catch {
    return [];
  }
}
