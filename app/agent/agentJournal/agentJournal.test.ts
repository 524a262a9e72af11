/*
 * Checks the journal from a single line up to the brief a model is sent. Entries are normalized
 * and written as JSON lines, read back past damaged ones, trimmed when the file grows too long,
 * and condensed into an excerpt. File access goes through `JournalIo`, so some tests work on a
 * real temporary file and one on an `io` whose every call throws. The excerpt tests need no file:
 * `deed` makes their entries directly.
 */
import assert from 'node:assert/strict';
import { appendFileSync, existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import {
  appendEntry, buildProjectBrief, detectWish, entryLine, JOURNAL_KEEP, JOURNAL_MAX_BYTES, normalizeEntry, parseJournal,
  readEntries, summarizeJournal, type JournalIo,
} from './index.ts';

const io: JournalIo = {
  append: appendFileSync,
  read: (path) => readFileSync(path, 'utf8'),
  replace: writeFileSync,
  size: (path) => statSync(path).size,
  exists: existsSync,
};

function journalFile(t: TestContext): string {
  const folder = mkdtempSync(join(tmpdir(), 'zemro-journal-'));
  t.after(() => rmSync(folder, { recursive: true }));
  return join(folder, 'journal.jsonl');
}

const codes = (count: number): string[] => Array.from({ length: count }, (_, index) => `S${index + 1}`);
/**
 * The `!` holds as long as `t` is a known kind; for others `normalizeEntry` returns null.
 */
const deed = (t: string, day: string, more = {}) => normalizeEntry({ t, ts: `2026-03-${day}T09:00:00.000Z`, ...more })!;

test('only deeds are kept, and each within its bounds', () => {
  const ts = '2026-03-01T09:00:00.000Z';
  // `kind` stands in for `t`, the blank codes vanish, and the thirteenth shot becomes `more: 1`.
  // `err` is dropped because the deed did not fail.
  const line = entryLine({ kind: 'gen_images', ts, n: '12', shots: [...codes(13), ' ', ''], err: 'no failure' });
  assert.equal(line, JSON.stringify({ ts, t: 'gen_images', ok: true, n: 12, shots: codes(12), more: 1 }));
  // A line read back and written again must not change: twelve shots add nothing to the stored
  // `more`.
  assert.equal(entryLine(JSON.parse(line)), line);
  // `constructor` is a property that plain objects inherit, so a careless lookup among the kinds
  // would find it.
  for (const raw of [{ t: 'list_shots' }, { t: 'constructor' }, null, 'gen_images', []]) assert.equal(entryLine(raw), '');

  const long = { t: 'gen_images', ok: false, shots: codes(12).map((code) => code.padEnd(20, 'x')), note: 'n'.repeat(120), model: 'm'.repeat(60) };
  // With every field at its bound the line has 726 characters. Dropping the note, first in
  // `DISPENSABLE`, brings it to 596, under the limit of 600, so shots and error stay.
  const cut = JSON.parse(entryLine({ ...long, err: 'e'.repeat(160), more: 2 })) as object;
  assert.deepEqual(['note', 'shots', 'err', 'more'].map((key) => key in cut), [false, true, true, true]);
  // Every one of these takes up six characters in the file.
  const swollen = '\u0001'.repeat(200);
  // Field bounds count characters before JSON escapes them: an error of 160 such characters would
  // fill 960. Whole fields go until the line fits, so it can still be parsed.
  const kept = parseJournal(entryLine({ t: 'set_look', ok: false, ts, turn: swollen, model: swollen, err: swollen, note: swollen }));
  assert.deepEqual(kept.map(({ t, ok }) => [t, ok]), [['set_look', false]]);
});

test('a line that a crash cut off takes no other with it', (t) => {
  const path = journalFile(t);
  assert.ok(appendEntry(io, path, { t: 'set_look' }));
  appendFileSync(path, '{"ts":"2026-03-01T0');
  // The torn line has no line end. This entry has to start on a line of its own, or it would be
  // lost along with the fragment.
  assert.ok(appendEntry(io, path, { t: 'gen_images' }));
  assert.ok(appendEntry(io, path, { t: 'wish', note: 'Ich kann das nicht.' }));
  assert.deepEqual(readEntries(io, path).map(({ t }) => t), ['set_look', 'gen_images']);
  // The wish is newer, yet the limit of one yields the deed: wishes are left out before the limit
  // counts, and come when asked for by kind.
  assert.deepEqual(readEntries(io, path, { limit: 1 }).map(({ t }) => t), ['gen_images']);
  assert.deepEqual(readEntries(io, path, { kind: 'wish' }).map(({ note }) => note), ['Ich kann das nicht.']);
});

test('a journal that has grown too long keeps its latest lines', (t) => {
  const path = journalFile(t);
  const line = entryLine({ t: 'set_look' });
  // Fills the file to `line.length + 1` bytes short of `bytes`, so that the next entry with its
  // line end brings it to exactly that size.
  const full = (bytes: number): void => writeFileSync(path, `${'x'.repeat(bytes - line.length - 2 - 2 * 500)}\n${'y\n'.repeat(500)}`);
  full(JOURNAL_MAX_BYTES);
  assert.ok(appendEntry(io, path, { t: 'set_look' }));
  // Exactly the maximum is still allowed; one byte more, below, triggers the trimming.
  assert.equal(statSync(path).size, JOURNAL_MAX_BYTES);
  full(JOURNAL_MAX_BYTES + 1);
  assert.ok(appendEntry(io, path, { t: 'set_look' }));
  const lines = io.read(path).split('\n');
  // The extra element is the empty string after the last line end, and the line before it is the
  // new entry.
  assert.deepEqual([lines.length, lines.at(-1), parseJournal(lines.at(-2)!).length], [JOURNAL_KEEP + 1, '', 1]);
});

test('a journal that can’t be reached stops nothing', () => {
  const fail = (): never => {
    throw new Error('The disk is full.');
  };
  const dead = { append: fail, read: fail, replace: fail, size: fail, exists: fail };
  assert.equal(appendEntry(dead, 'x', { t: 'set_look' }), false);
  assert.deepEqual(readEntries(dead, 'x'), []);
});

test('equal deeds of a day are one line, the latest first and failures last', () => {
  const model = 'seedream';
  const entries = [
    deed('gen_images', '01', { model, n: 8, shots: codes(8), anchor: true }),
    deed('set_look', '01'),
    deed('gen_images', '01', { model, n: 6, shots: codes(6), anchor: false }),
    deed('gen_images', '01', { model, ok: false, err: 'refused' }),
    deed('wish', '02', { note: 'Ich kann das nicht.' }),
  ];
  // The two image deeds share day, model and outcome, so 8 and 6 become 14; twelve of the fourteen
  // shots are listed and `+2` stands for the rest. The group keeps the place of its first deed,
  // which puts the later look above it. The wish is left out.
  assert.equal(
    summarizeJournal(entries),
    [
      '- 01.03.  Look gesetzt',
      '- 01.03.  Bilder erzeugt (14) · seedream (nicht der Anker!) — S1, S2, S3, S4, S5, S6, S7, S8, S1, S2, S3, S4 +2',
      '- NICHT geglückt: 01.03.  Bilder erzeugt · seedream — refused',
    ].join('\n'),
  );
  const [refused, done] = [deed('gen_vo', '01', { ok: false, shots: ['S1'] }), deed('gen_vo', '01', { shots: ['S1', 'S2'] })];
  assert.doesNotMatch(summarizeJournal([refused, done]), /NICHT/, 'what was done later did not fail');
  // A failure stays if the success came before it, or if the later success did not cover its shot.
  for (const open of [[done, refused], [deed('gen_vo', '01', { ok: false, shots: ['S3'] }), done]]) assert.match(summarizeJournal(open), /NICHT/);
  assert.equal(summarizeJournal([normalizeEntry({ ...deed('import_script', '01', { n: 9 }), part: true })!]), '- 01.03.  Skript importiert (9) — nur zum TEIL');
  const days = codes(10).map((_, index) => String(index + 10));
  const many = days.flatMap((day) => [deed('set_look', day), deed('gen_vo', day, { ok: false })]);
  const lines = summarizeJournal(many).split('\n');
  // Eight deeds and two failures are the usual limits, each newest first, so the failures start at
  // index 8.
  assert.deepEqual([lines.length, lines[0], lines[8]], [10, '- 19.03.  Look gesetzt', '- NICHT geglückt: 19.03.  Sprachaufnahmen erzeugt']);
  // Lines are dropped from the end, failures first, but one always remains even if it is longer
  // than `maxChars`.
  assert.equal(summarizeJournal(many, { maxChars: 10 }), '- 19.03.  Look gesetzt');
  assert.match(buildProjectBrief({ entries: [], anchor: { key: 'a', refKey: 'b' } }), /: a · mit Referenzbildern: b\. Ohne .*\nIn diesem Film wurde/);
});

test('a sentence that says the assistant can’t is a wish, one that asks for consent is none', () => {
  // Each case pairs a reply with the sentence expected from it, or null. Markup is removed, a
  // sentence about consent is passed over in favour of a later one, and `Toolbox` must not be
  // taken for a missing tool.
  const cases: [string, string | null][] = [
    ['Ich habe **kein Werkzeug** dafür.', 'Ich habe kein Werkzeug dafür.'],
    ['Das kostet Geld. Ich kann das nicht ohne deine Zustimmung tun.', null],
    ['Ohne Zustimmung starte ich nichts. Ein Akt lässt sich nicht löschen, das ist nicht möglich.', 'Ein Akt lässt sich nicht löschen, das ist nicht möglich.'],
    ['Das kann ich nicht ändern.', 'Das kann ich nicht ändern.'],
    ["I can't", null],
    ["Sorry, I can't merge acts.", "Sorry, I can't merge acts."],
    ['Es gibt dafür keine Toolbox.', null],
    ['', null],
  ];
  for (const [text, wish] of cases) assert.equal(detectWish(text), wish, text);
});
