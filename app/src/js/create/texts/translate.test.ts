/*
 * Checks both directions of translation: German desk texts into English, and the studio's English
 * reasons and job states into German. The last test reads the app's own sources from disk and
 * compares them with the list of reasons, so it fails when a wording changes in the code but not
 * in the list.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { LOCK_WARNING } from './more.ts';
import { REASONS } from './reasons.ts';
import { stateInGerman } from './states.ts';
import { inEnglish, reasonsInGerman } from './translate.ts';

test('a text is translated whole, around its numbers, or up to what follows it', () => {
  // Counts take whole digits only, so "2.5 ZEILEN" fits no pattern and comes back unchanged, while
  // seconds may have a fraction. `$&` and `$1` must survive as plain text, and "constructor" must
  // not be found as an inherited property.
  const cases: [german: string, english: string][] = [
    ['  NEUER FILM\n', '  NEW FILM\n'],
    ['Einstellungen', 'Settings'],
    ['EINSTELLUNGEN', 'SETTINGS'],
    ['Kopiere 12 Bilder — Zielordner wählen …', 'Copying 12 images — pick a destination folder …'],
    ['3 ZEILEN · 2 GEBAUT · 1 GEWÄHLT', '3 ROWS · 2 BUILT · 1 SELECTED'],
    ['CLIP 2.5 SEK', 'CLIP 2.5 SEC'],
    ['2,5 Sek', '2,5 sec'],
    ['2.5 ZEILEN · 2 GEBAUT', '2.5 ZEILEN · 2 GEBAUT'],
    ['Bild 1 von 3 · $& kostet $1', 'Image 1 of 3 · $& kostet $1'],
    ['Film fertig: /filme/Nacht.mp4', 'Film done: /filme/Nacht.mp4'],
    ['Projektdatei konnte nicht gelesen werden: Not found', 'The film file could not be read: Not found'],
    ['constructor', 'constructor'],
    ['', ''],
  ];
  for (const [german, english] of cases) assert.equal(inEnglish(german), english);
  // The warning has several paragraphs; the `s` flag lets `.` run across their line breaks.
  assert.match(inEnglish(LOCK_WARNING), /^This film is still open.*\n\nOK = OPEN ANYWAY.*\n\nCANCEL = /s);
});

test('on a German desk the reasons of the studio are German, whatever they stand behind', () => {
  // A reason is replaced where it stands: behind a sign, on a second line or in the middle of a
  // text, with the German around it untouched.
  const cases: [text: string, german: string][] = [
    ['⚠ Das Bild ist fehlgeschlagen: The disk is full.', '⚠ Das Bild ist fehlgeschlagen: Das Laufwerk ist voll.'],
    ['⚠ 2 fertig, 1 fehlgeschlagen.\nNo Atlas Cloud key set.', '⚠ 2 fertig, 1 fehlgeschlagen.\nFür Atlas Cloud fehlt der Schlüssel.'],
    ['Network problem — check your connection and try again.  ·  Reason: $1 is down', 'Netzwerkproblem — prüfe deine Verbindung und versuch es noch einmal.  ·  Grund: $1 is down'],
    ['The clip was generated and paid for, but could not be saved into the project (no room). It is at a/b.mp4.', 'Das Ergebnis ist fertig und bezahlt, ließ sich aber nicht in den Film eintragen (no room). Es liegt unter a/b.mp4.'],
    ['Der Hund bellt', 'Der Hund bellt'],
  ];
  for (const [text, german] of cases) assert.equal(reasonsInGerman(text), german);
});

test('on a German desk a job at a service is German too', () => {
  // "upscaling" fits no sign in the table and must come back as the service wrote it.
  const states = ['starting', 'IN_QUEUE', 'processing', 'IN_PROGRESS', 'generating', 'retrying', 'COMPLETED', 'upscaling'];
  assert.deepEqual(states.map(stateInGerman), ['wartet', 'wartet', 'entsteht', 'entsteht', 'entsteht', 'neuer Versuch', 'fertig', 'upscaling']);
});

test('a reason that the studio words otherwise needs its German anew', () => {
  const app = join(import.meta.dirname, '../../../..');
  // The texts folder is left out because the list of reasons would find itself there. Strings
  // joined with `+` are closed up, so that a sentence split in the source still counts as one.
  const sources = readdirSync(app, { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.test)\.ts$/.test(name) && !name.includes('texts'))
    .map((name) => readFileSync(join(app, name), 'utf8').replace(/['`] \+\s*['`]/g, ''))
    .join('\n');
  // Names and paths are put in by many places.
  const lost = REASONS.flatMap(([reason]) => (reason.split(/\{t\}|of shot |: $/).every((piece) => sources.includes(piece.trim())) ? [] : [reason]));
  // Compared as a list, so that a failure names the reasons that were lost.
  assert.deepEqual(lost, []);
});
