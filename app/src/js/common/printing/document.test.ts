/*
 * Prints whole storyboards to PDF and reads the text back page by page, so that a sheet that
 * spills over shows up as an extra page. A second test checks, without printing, which model names
 * are collected.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bigFilm } from '../../../../../test/support/bigFilm.ts';
import { withPdf } from '../../../../files/pdf.ts';
import { printPdf } from '../../../../platform/chromium/printPdf.ts';
import { findFolders } from '../../../../platform/folders.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { modelsBehind, storyboardDocument } from './document.ts';

/** Wordy enough to fill every card, with signs that would end a text in markup. */
function fullFilm(): Project {
  const film = bigFilm({ shots: 5, history: 1, name: 'Metro <b>' });
  const words = 'Mara walks along the flooded platform </style><script> and waits. '.repeat(20);
  film.description = words;
  for (const shot of boardShots(film)) Object.assign(shot, { title: words.slice(0, 120), desc: words, notes: words });
  return film;
}

async function textsOf(document: string): Promise<string[]> {
  const folders = await findFolders(process.cwd());
  const bytes = await printPdf(folders, document, { size: 'A4', landscape: true }, new AbortController().signal);
  return withPdf(bytes, async (pdf) => {
    const pages = Array.from({ length: pdf.numPages }, async (_, index) => (await pdf.getPage(index + 1)).getTextContent());
    // A PDF may break its text into pieces anywhere, so all whitespace goes, and the patterns
    // below are written without any.
    return (await Promise.all(pages)).map(({ items }) => items.map((item) => ('str' in item ? item.str : '')).join('').replace(/\s/g, ''));
  });
}

test('every page of the storyboard is one sheet, however its film is shaped and described', async () => {
  const project = fullFilm();
  // Only 9:16 is taller than wide and gets the portrait grid; the square and the wide frame share
  // the usual one.
  for (const aspect of ['9:16', '1:1', '2.39:1']) {
    const texts = await textsOf(storyboardDocument({ project, aspect, watermark: 'Draft', pictureOf: () => undefined, date: 'today' }).toString());
    // Five shots at four a sheet make two sheets, and the cover makes three.
    assert.equal(texts.length, 3, aspect);
    const [cover, first, last] = texts as [string, string, string];
    assert.match(cover, /METRO<B>.*AI-GENERATEDCONTENTNOTICE.*Imagery:SeedreamV5Lite/);
    assert.doesNotMatch(cover, /DRAFT/);
    assert.match(first, /Page2of3.*S01.*S02.*S03.*S04.*DRAFT/);
    assert.match(last, /Page3of3.*S05.*DRAFT/);
  }
});

test('only models that made something are named, each once', () => {
  // The third entry is the model of an earlier clip, which counts only behind 'Greenscreen
  // composite': so 'Veo' is named and 'Hailuo' is not. ' — ' and 'Flux ' show that names are
  // trimmed first, and 'flux' stays beside 'Flux' because names are told apart by case.
  const shots = [
    ['Flux', 'Kling'], ['Import', ' — '], ['DRAW', 'Greenscreen composite'], ['', 'Greenscreen composite', 'Veo'], ['flux', 'imported clip', 'Hailuo'], ['Kling', 'Flux '],
  ].map(([model, videoModel, before = 'imported clip']) => ({ model, videoModel, videoVersions: [{ model: before }] }) as Shot);
  assert.deepEqual(modelsBehind(shots), ['Flux', 'Kling', 'Veo', 'flux']);
});
