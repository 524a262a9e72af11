import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LOCK_WARNING } from './more.ts';
import { inEnglish } from './translate.ts';

test('a text is translated whole, around its numbers, or up to what follows it', () => {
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
  assert.match(inEnglish(LOCK_WARNING), /^This film is still open.*\n\nOK = OPEN ANYWAY.*\n\nCANCEL = /s);
});
