import { startOf } from '../../core/values.ts';
import type { FilmAnchor } from '../../providers/modelAnchor.ts';
import { lastOf, MAX_SHOTS, type JournalEntry } from './entries.ts';
import { KIND_LABEL } from './kinds.ts';

/** The journal in a few lines, for a model that is sent them with every request. */

const deedOf = ({ ts, t, model = '', ok, part }: JournalEntry): string => JSON.stringify([ts.slice(0, 10), t, model, ok, part]);

/** One entry for all deeds of a day that differ in nothing but their shots, in the place of the first. */
export function coalesce(entries: readonly JournalEntry[]): JournalEntry[] {
  const groups = new Map<string, JournalEntry>();
  for (const entry of entries) {
    const key = deedOf(entry);
    const group = groups.get(key);
    groups.set(key, group ? joined(group, entry) : entry);
  }
  return [...groups.values()];
}

function joined(group: JournalEntry, later: JournalEntry): JournalEntry {
  const n = (group.n ?? 0) + (later.n ?? 0);
  const codes = [...(group.shots ?? []), ...(later.shots ?? [])];
  const more = (group.more ?? 0) + (later.more ?? 0) + Math.max(0, codes.length - MAX_SHOTS);
  const err = group.err ?? later.err;
  return {
    ...group,
    ts: later.ts,
    ...(err && { err }),
    ...(n && { n }),
    // One model that passed over the film's own is what there is to know.
    ...(later.anchor === false && { anchor: false }),
    ...(codes.length && { shots: codes.slice(0, MAX_SHOTS) }),
    ...(more && { more }),
  };
}

/** What went wrong at first, and has been done since, is done: whoever reads otherwise does it again, or tells its user so. */
const isMadeUpFor = ({ t, ok, shots = [] }: JournalEntry, since: readonly JournalEntry[]): boolean =>
  !ok && since.some((later) => later.t === t && later.ok && shots.every((code) => !later.shots || later.shots.includes(code)));

const MAX_WIDTH = 200;
const MAX_FAILURES = 2;

function lineOf({ ts, t, n, part, model, anchor, shots, more, err }: JournalEntry): string {
  const day = ts.length < 10 ? '' : `${ts.slice(8, 10)}.${ts.slice(5, 7)}.`;
  const parts = [
    `- ${day}  ${KIND_LABEL[t]}`,
    n && ` (${n})`,
    part && ' — nur zum TEIL',
    model && ` · ${model}${anchor === false ? ' (nicht der Anker!)' : ''}`,
    (shots || more) && ` — ${[shots?.join(', '), more && `+${more}`].filter(Boolean).join(' ')}`,
    err && ` — ${err}`,
  ];
  return startOf(parts.filter(Boolean).join(''), MAX_WIDTH);
}

export type ExcerptSize = { maxLines?: number; maxChars?: number };

const orUsual = (wish: number | undefined, usual: number): number => (wish !== undefined && wish > 0 ? wish : usual);

/** What was done, latest first, then what went wrong. */
export function summarizeJournal(entries: readonly JournalEntry[], { maxLines, maxChars }: ExcerptSize = {}): string {
  const deeds = coalesce(entries.filter((entry, index) => entry.t !== 'wish' && !isMadeUpFor(entry, entries.slice(index + 1))));
  const latest = (isDone: boolean, limit: number): string[] =>
    lastOf(deeds.filter(({ ok }) => ok === isDone), limit).map(lineOf).reverse();
  const lines = [
    ...latest(true, orUsual(maxLines, 8)),
    ...latest(false, MAX_FAILURES).map((line) => `- NICHT geglückt: ${line.slice(2)}`),
  ];
  while (lines.length > 1 && lines.join('\n').length > orUsual(maxChars, 900)) lines.pop();
  return lines.join('\n');
}

/** What the assistant knows of its earlier work on a film, whatever the conversation has forgotten. */
export function buildProjectBrief({
  entries,
  anchor,
  ...size
}: ExcerptSize & { entries: readonly JournalEntry[]; anchor?: Partial<Pick<FilmAnchor, 'key' | 'refKey'>> }): string {
  const excerpt = summarizeJournal(entries, size);
  const refs = anchor?.refKey ? ` · mit Referenzbildern: ${anchor.refKey}` : '';
  return [
    '### PROJEKT-GEDÄCHTNIS (aus dem Arbeitsjournal — nicht raten, nicht doppelt tun)',
    anchor?.key &&
      `Bildmodell-Anker dieses Films: ${anchor.key}${refs}. Ohne ausdrücklichen Wunsch des Nutzers KEIN anderes Modell.`,
    ...(excerpt
      ? [
          'Was in diesem Film schon getan wurde (neueste zuerst):',
          excerpt,
          'Die vollständige Liste steht in get_work_journal. Frag NICHT nach etwas, das hier schon steht, und mach es nicht ' +
            'noch einmal, ohne zu fragen.',
        ]
      : ['In diesem Film wurde vom Agenten noch nichts getan.']),
    'Welches Modell der Nutzer für Clips will, nennst du in jedem generate_videos.',
    'Dauerhafte Entscheidungen des Nutzers („es ist immer Winter", „die Kommissarin trägt immer Handschuhe"), die man im Bild SIEHT, ' +
      'gehören in set_project_context — dieses Journal hält nur Taten fest.',
  ].filter(Boolean).join('\n');
}
