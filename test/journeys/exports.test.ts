import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { withPdf } from '../../app/files/pdf.ts';
import { boardHands } from '../support/hands.ts';
import { picture } from '../support/media.ts';
import { openBoard, readFilm } from '../support/openBoard.ts';

test('the “Export” menu hands the film on as data, as a timeline and on paper', async (t) => {
  const elsewhere = await mkdtemp(join(tmpdir(), 'zemro-pictures-'));
  t.after(() => rm(elsewhere, { recursive: true, force: true }));
  const outside = join(elsewhere, 'still.jpg');
  const { app, folder, describe } = await openBoard(t, async (shots, folder) => {
    await writeFile(join(folder, 'still.jpg'), await picture(1));
    await writeFile(outside, await picture(2));
    Object.assign(shots[0]!, { src: 'still.jpg', audio: 'a & b.mp3', code: 'S01' });
    Object.assign(shots[1]!, { src: outside, duration: 2.5 });
  });
  const { page, dialogs } = app;
  const choose = async (operation: string): Promise<void> => {
    await page.click('[data-click=toggleMenu][data-a0="s:export-dropdown"]');
    await page.click(`#export-dropdown [data-click=${operation}]`);
  };
  const [json, xml, pdf] = ['film.json', 'film.xml', 'film.pdf'].map((name) => join(folder, name)) as [string, string, string];

  dialogs.answers.push(json, xml, pdf);
  await describe(0, 'Just written');
  await choose('exportJSON');
  await app.tells(`JSON SAVED — ${json}`);
  const copy = JSON.parse(await readFile(json, 'utf8')) as unknown;
  assert.deepEqual(copy, await readFilm(folder));
  assert.match(JSON.stringify(copy), /Just written/);

  // Every film begins in widescreen, so that the size of its stills tells its shape.
  await boardHands(page, ({ setAspect }) => setAspect('169'));
  await app.api('setDefault', 'defaultImageSize', '1080*1920');
  await choose('exportToXML');
  await page.waitForSelector('#xml-fps');
  await page.select('#xml-fps', '29.97');
  await page.click('[data-click=confirmExportXML]');
  await app.tells('2 shots, 1 audio');
  const [frame, clips] = await page.evaluate((text) => {
    const document = new DOMParser().parseFromString(text, 'application/xml');
    const inner = (clip: Element, name: string): string => clip.querySelector(name)!.textContent;
    const size = document.querySelector('format')!;
    return [
      `${inner(size, 'width')}x${inner(size, 'height')}`,
      [...document.querySelectorAll('clipitem')].map((clip) => [clip.id, inner(clip, 'start'), inner(clip, 'end'), inner(clip, 'pathurl')]),
    ] as const;
  }, await readFile(xml, 'utf8'));
  assert.equal(frame, '1080x1920');
  assert.deepEqual(clips, [
    ['clipitem-1', '0', '60', `file://localhost${folder}/still.jpg`],
    ['clipitem-2', '60', '135', `file://localhost${outside}`],
    ['audio-1', '0', '60', `file://localhost${folder}/a & b.mp3`],
  ]);

  await choose('exportToPDF');
  await page.waitForSelector('#pdf-watermark:focus');
  await page.keyboard.type('Draft\n');
  await app.tells(`PDF SAVED — ${pdf}`);
  const images = await withPdf(await readFile(pdf), async (document) => {
    const { OPS } = await import('pdfjs-dist/legacy/build/pdf.mjs');
    const { fnArray } = await (await document.getPage(2)).getOperatorList();
    return [document.numPages, fnArray.filter((operator) => operator === OPS.paintImageXObject).length];
  });
  assert.deepEqual(images, [3, 2]);

  await rm(join(folder, 'still.jpg'));
  dialogs.answers.push(xml);
  await choose('exportToXML');
  await page.waitForSelector('#xml-fps');
  await page.click('[data-click=confirmExportXML]');
  await app.tells(/These pictures are missing in it.*: \w+$/);
});
