/*
 * Checks which lines of a screenplay are taken as speech, reading each script twice. One reading
 * is told which lines a reader has named as spoken, the other has only the marks in the text to go
 * by. Both results are flattened to "speaker: text" so that one table can hold them side by side.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Character } from '../../project/records.ts';
import { linesOf, narrationIn, said, speechesIn } from './screenplay.ts';

/**
 * Jonas alone is in the cast, so Mara has to be recognised by a mark, by capitals or by being
 * named.
 */
const cast = [{ name: 'Jonas' } as Character];
const told = (speeches: { speaker: string; text: string }[]): string => speeches.map(({ speaker, text }) => `${speaker}: ${text}`).join(' | ');

test('a speech may begin beside its name, and titles, instructions and other colons are none', () => {
  // Each row holds the script, the beginnings of the named lines, and what the two readings should
  // find. In the last row "JONAS: Where?" carries no mark: it is spoken only where it is named,
  // and otherwise just ends the narrator's speech.
  const cases: [script: string, named: string[], spoken: string, narration: string][] = [
    ['NARRATOR (V.O.): It began\nat night.\n\nMara waits.', [], 'NARRATOR: It began at night.', 'NARRATOR: It began at night.'],
    ['Narrator: It began.\nJonas: Where?\nMARA (leise): Hier.', ['Jonas', 'MARA'], 'Narrator: It began. | Jonas: Where? | MARA: Hier.', 'Narrator: It began.'],
    ['THE SEA: PART ONE\nSUPER: Berlin\nJONAS (O.S.): (softly) Wait.\nTITLE: THE END', [], 'JONAS: Wait.', 'JONAS: Wait.'],
    ['NARRATOR: Over.\nCUT TO: The sea.\nWaves.', [], 'NARRATOR: Over.', 'NARRATOR: Over.'],
    ['**Erzähler:**\nEs war Nacht.\n\nJONAS:\nWo?\n\nJonas:\nHier?\n\nVO: Nein.\n\nMARA (OFF)\n*Doch.*', ['Wo', 'Hier'], 'Erzähler: Es war Nacht. | JONAS: Wo? | Jonas: Hier? | VO: Nein. | MARA: Doch.', 'Erzähler: Es war Nacht. | VO: Nein. | MARA: Doch.'],
    ['INT. HALL - DAY\nNARRATOR (V.O.)\nOnce.\n\nEXT. QUAY - DAY\nNARRATOR (V.O.)\nTwice.', ['Once', 'Twice'], 'NARRATOR: Once. | NARRATOR: Twice.', 'NARRATOR: Once. | NARRATOR: Twice.'],
    ['NARRATOR (V.O.) It began.\n\nMARA (OFF) – Komm!\n\nMan hört Mara (off) lachen.\nSie geht.', [], 'NARRATOR: It began. | MARA: Komm!', 'NARRATOR: It began. | MARA: Komm!'],
    ["MARA: young (CONT'D)\nWho?", ['Who'], 'MARA: Who?', 'MARA: Who?'],
    // Stars tell what a draft has changed.
    ['NARRATOR\t*\nIt was d*** cold. *\n*\nSo: 5 *\n\nVO: Over.        *', [], 'NARRATOR: It was d*** cold. So: 5 * | VO: Over.', 'NARRATOR: It was d*** cold. So: 5 * | VO: Over.'],
    ['NARRATOR (V.O.)\nIt was cold.   *\n               *\nMara waits.    *', [], 'NARRATOR: It was cold.', 'NARRATOR: It was cold.'],
    ['NARRATOR (V.O.)\nThe sign said:\nDANGER: no exit.\n\nMara waits.', [], 'NARRATOR: The sign said: DANGER: no exit.', 'NARRATOR: The sign said: DANGER: no exit.'],
    ['INT. HALL - NIGHT\nMara waits.\nNARRATOR (V.O.): It began.\nJONAS: Where?\nEXT. QUAY - DAY\nNARRATOR: Here.', ['JONAS'], 'NARRATOR: It began. | JONAS: Where? | NARRATOR: Here.', 'NARRATOR: It began. | NARRATOR: Here.'],
  ];
  for (const [script, begins, spoken, narration] of cases) {
    const lines = linesOf(script);
    // Beginnings are matched with their case, so "Jonas" doesn't pick "JONAS". In the last script
    // "JONAS" gives the set {3}, counted from 0.
    const named = new Set(lines.flatMap((line, number) => (begins.some((word) => line.startsWith(word)) ? number : [])));
    // Even an empty set differs from none: with a set, speechesIn also asks whether the text has
    // paragraphs before it trusts what stands below a marked name.
    const speeches = speechesIn(lines, cast, named).map((speech) => ({ speaker: speech.speaker, text: said(speech.lines.map(({ words }) => words)) }));
    assert.equal(told(speeches), spoken, script);
    const read = narrationIn(script, cast);
    // A refusal is compared by its message, so a script that is unexpectedly refused shows the
    // reason in the failed test.
    assert.equal(read.ok ? told(read.blocks) : read.error, narration, script);
  }
});
