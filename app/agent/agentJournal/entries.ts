import { isDict, listOrEmpty, oneLine, readNumber } from '../../core/values.ts';
import { isKind, type JournalKind } from './kinds.ts';

/** One line of the journal. The keys stand in the file in this order. */
export type JournalEntry = {
  ts: string;
  t: JournalKind;
  turn?: string;
  ok: boolean;
  err?: string;
  /** How many pieces were made or changed. */
  n?: number;
  /** Only a part of what was wanted is done. */
  part?: true;
  /** The model that really ran. */
  model?: string;
  /** Whether that was the film's own; absent where the question makes no sense. */
  anchor?: boolean;
  shots?: string[];
  /** How many further shots there were. */
  more?: number;
  note?: string;
};

export const MAX_SHOTS = 12;
const MAX_ERR = 160;
const MAX_NOTE = 120;
export const MAX_WISH = 240;
const MAX_LINE = 600;

const wholeCount = (value: unknown): number => (Number.isInteger(value) && (value as number) > 0 ? (value as number) : 0);

/** The entry of a deed as a tool reports it, or as the file gives it back; none for what is no deed. */
export function normalizeEntry(raw: unknown): JournalEntry | null {
  if (!isDict(raw)) return null;
  const t = oneLine(raw.t, 24) || oneLine(raw.kind, 24);
  if (!isKind(t)) return null;
  const codes = listOrEmpty(raw.shots as unknown[]).map((code) => oneLine(code, 20)).filter(Boolean);
  const more = Math.max(0, codes.length - MAX_SHOTS) + wholeCount(raw.more);
  const ok = raw.ok !== false;
  const turn = oneLine(raw.turn, 12);
  const err = !ok && oneLine(raw.err, MAX_ERR);
  const n = readNumber(raw.n);
  const model = oneLine(raw.model, 60);
  const note = oneLine(raw.note, t === 'wish' ? MAX_WISH : MAX_NOTE);
  return {
    ts: oneLine(raw.ts, 40) || new Date().toISOString(),
    t,
    ...(turn && { turn }),
    ok,
    ...(err && { err }),
    ...(n > 0 && { n: Math.round(n) }),
    ...(raw.part === true && { part: true }),
    ...(model && { model }),
    ...(typeof raw.anchor === 'boolean' && { anchor: raw.anchor }),
    ...(codes.length && { shots: codes.slice(0, MAX_SHOTS) }),
    ...(more && { more }),
    ...(note && { note }),
  };
}

/** What a line that is too long can do without. Cut off within a field, nobody could read it back. */
const DISPENSABLE = ['note', 'shots', 'err', 'model', 'turn'] as const;

/** The line of a record, without its end; empty for what is no deed. */
export function entryLine(raw: unknown): string {
  const entry = normalizeEntry(raw);
  if (!entry) return '';
  for (const key of DISPENSABLE) {
    if (JSON.stringify(entry).length <= MAX_LINE) break;
    delete entry[key];
  }
  return JSON.stringify(entry);
}

function parsed(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    // A crash has cut the line off, or somebody has written into the file: all others still count.
    return undefined;
  }
}

const isPositive = (value: number | undefined): value is number => value !== undefined && value > 0;

export const lastOf = <T>(list: readonly T[], limit: number | undefined): T[] => (isPositive(limit) ? list.slice(-limit) : [...list]);

/** The entries of a journal, oldest first. */
export const parseJournal = (text: string, { limit }: { limit?: number } = {}): JournalEntry[] =>
  lastOf(text.split('\n').flatMap((line) => normalizeEntry(line.trim() && parsed(line)) ?? []), limit);

