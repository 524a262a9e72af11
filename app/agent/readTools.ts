import { isDict, readNumber, type Dict } from '../core/values.ts';
import { wordsIn } from '../edits/reading.ts';
import { execView, type ReadContext, type ViewName } from '../edits/views/index.ts';
import { isKind } from './agentJournal/kinds.ts';
import { KINDS, summarizeJournal, type JournalEntry } from './agentJournal/index.ts';
import { proposePlan } from './plan.ts';

/** The tools with which the assistant looks at a film: the views of every door, its own memory and its plans. */

const USUAL_ENTRIES = 60;
const MAX_ENTRIES = 200;

export type WorkJournal = { count: number; total?: number; entries: JournalEntry[]; summary: string; note: string };

export function getWorkJournal(input: Dict, journal: readonly JournalEntry[]): WorkJournal {
  const kind = wordsIn(input, 'kind');
  const most = Math.min(MAX_ENTRIES, Math.max(1, Math.trunc(readNumber(input.limit) || USUAL_ENTRIES)));
  const entries = journal.filter(({ t }) => !kind || t === kind).slice(-most);
  if (!entries.length) {
    const ofKind = isKind(kind)
      ? `Nothing of kind "${kind}" has been done in this film yet.`
      : `There is no kind "${kind}", so this tells nothing of what was done. Kinds: ${KINDS.join(', ')}.`;
    const note = kind ? ofKind : 'Nothing has been done by the agent in this film yet — this is a fresh start.';
    return { count: 0, entries, summary: '', note };
  }
  return {
    count: entries.length,
    total: journal.length,
    entries: entries.toReversed(),
    summary: summarizeJournal(entries, { maxLines: 20, maxChars: 2400 }),
    note:
      'Deeds only — reads are not journalled. A lasting DECISION the user stated belongs in set_project_context, not here, if it is SEEN in pictures. The ' +
      'usual model for clips is not: name it in each generate_videos.',
  };
}

/** Who adds one to these, or to the views, is told by the compiler to declare it. */
export type ReadToolName = ViewName | 'get_work_journal' | 'propose_plan';

/** Answers a tool that only looks, with or without a film. Never raises. */
export function execReadTool(name: string, input: unknown, { journal, ...context }: ReadContext & { journal?(): readonly JournalEntry[] }): object {
  const asked = isDict(input) ? input : {};
  if (name === 'get_work_journal') return getWorkJournal(asked, journal?.() ?? []);
  if (name === 'propose_plan') return proposePlan(asked);
  return execView(name, asked, context);
}
