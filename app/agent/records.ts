import { appendFileSync, lstatSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';
import { atomicWriteSync } from '../files/atomicWrite.ts';
import { appendEntry, detectWish, JOURNAL_FILE, readEntries, type JournalEntry, type JournalIo } from './agentJournal/index.ts';

/** What is written down beside a film about the assistant's work there: the journal of its deeds, and who agreed to spend. */

/** A film from somebody else may bring links under these names that lead to the user's own files. */
function isOwnFile(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (found && !found.isFile()) throw new Error(`This is not an ordinary file: ${path}`);
  return found !== undefined;
}

function append(path: string, text: string): void {
  isOwnFile(path);
  appendFileSync(path, text);
}

const io: JournalIo = {
  append,
  read: (path) => readFileSync(path, 'utf8'),
  replace: atomicWriteSync,
  size: (path) => statSync(path).size,
  exists: isOwnFile,
};

const journalOf = (folder: string): string => (folder ? join(folder, JOURNAL_FILE) : '');

export const readJournal = (folder: string): JournalEntry[] => readEntries(io, journalOf(folder));

export const writeJournal = (folder: string, entry: Dict): boolean => appendEntry(io, journalOf(folder), entry);

const wishesSeen = new Map<string, Set<string>>();

/** Notes what the assistant says it can't do, once for each film. */
export function noteWish(folder: string, text: string): void {
  const wish = folder && detectWish(text);
  if (!wish) return;
  const seen = wishesSeen.get(folder) ?? new Set<string>();
  wishesSeen.set(folder, seen);
  const key = wish.toLowerCase().slice(0, 80);
  if (!seen.has(key)) writeJournal(folder, { t: 'wish', note: wish });
  seen.add(key);
}

export const LEDGER_FILE = '.zemro-agent-spend.jsonl';

/** What the user has agreed to or declined. A ledger that can't be written must not stop what they agreed to. */
export function writeLedger(folder: string, entry: Dict): void {
  if (!folder) return;
  const path = join(folder, LEDGER_FILE);
  try {
    // A crash may have cut the last line off; this one must not be lost along with it.
    const isCutOff = isOwnFile(path) && !/(^|\n)$/.test(readFileSync(path, 'utf8').slice(-1));
    append(path, `${isCutOff ? '\n' : ''}${JSON.stringify({ ts: new Date().toISOString(), ...entry })}\n`);
  } catch (error) {
    console.warn(`[agent] The ledger could not be written: ${messageOf(error)}`);
  }
}
