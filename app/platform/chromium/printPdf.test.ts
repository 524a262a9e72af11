/*
 * Prints with a real browser and reads the PDF back to see what reached the paper. The first part
 * checks text, size, title and creator of a document that tries to run scripts and load a
 * neighbouring file. The second ends the order at two moments and expects a rejection each time.
 */
import assert from 'node:assert/strict';
import { getEventListeners } from 'node:events';
import { writeFile, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { when } from '../../../test/support/gate.ts';
import { withPdf } from '../../files/pdf.ts';
import { findFolders } from '../folders.ts';
import { printPdf } from './printPdf.ts';

test('a document is printed up to the edges, with no right to run or reach anything', async (t) => {
  const temp = await mkdtemp(join(tmpdir(), 'zemro-printing-'));
  t.after(() => rm(temp, { recursive: true, force: true }));
  await writeFile(join(temp, 'secret.html'), 'SECRET');
  const document = `<title>Metro</title><style>@page { margin: 0 } body { margin: 0 } section { height: 210mm; break-after: page }</style>
    <section id="a">Café</section><section>END</section>
    <script>document.getElementById('a').textContent = 'CHANGED'</script>
    <img src="x" onerror="document.getElementById('a').textContent = 'CHANGED'">
    <iframe src="../secret.html"></iframe>`;
  const folders = { ...(await findFolders(process.cwd())), temp };
  const { signal } = new AbortController();
  const bytes = await printPdf(folders, document, { size: 'A4', landscape: true }, signal);
  // The browser's profile and the document lay in a folder below this one, which must be gone by
  // now.
  assert.deepEqual(await readdir(temp), ['secret.html']);

  const seen = await withPdf(bytes, async (pdf) => {
    const pages = await Promise.all(Array.from({ length: pdf.numPages }, (_, index) => pdf.getPage(index + 1)));
    const texts = await Promise.all(pages.map(async (page) => (await page.getTextContent()).items.map((item) => ('str' in item ? item.str : '')).join('')));
    return { texts, size: pages[0]!.view.map(Math.round), info: (await pdf.getMetadata()).info as { Title: string; Creator: string } };
  });
  // Each section forces a break, so the image and the frame after them fall on a third page. It
  // has no text, so the frame showed nothing of the secret, and "Café" shows that neither script
  // ran.
  assert.deepEqual(seen.texts, ['Café', 'END', '']);
  // Points, lying on the long side: 297 mm / 25.4 * 72 is 841.9, rounded to 842.
  assert.deepEqual(seen.size, [0, 0, 842, 596]);
  assert.equal(seen.info.Title, 'Metro');
  assert.match(seen.info.Creator, /^Mozilla/);

  // Before there is a browser, and while it starts.
  for (const isStarted of [false, true]) {
    const ending = new AbortController();
    const refused = assert.rejects(printPdf(folders, document, { size: 'A4', landscape: true }, ending.signal));
    // `printPdf` starts listening for the abort right after launching, so a first listener means
    // that the browser is on its way.
    if (isStarted) await when(() => getEventListeners(ending.signal, 'abort').length);
    ending.abort();
    await refused;
  }
});
