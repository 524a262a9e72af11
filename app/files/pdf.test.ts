import assert from 'node:assert/strict';
import { test } from 'node:test';
import { deflateSync } from 'node:zlib';
import { pdfFile } from '../../test/support/pdf.ts';
import { textItems, withPdf } from './pdf.ts';

test('a PDF that was read does not slow down how films are saved', async () => {
  const natives = (): unknown[] => [JSON.parse, JSON.stringify, Array.prototype.push];
  const before = natives();
  assert.equal(await withPdf(Buffer.from(pdfFile(['', ''])), async ({ numPages }) => Promise.resolve(numPages)), 2);
  assert.deepEqual(natives(), before);
});

test('a small PDF that unfolds to more than can be read is refused, and the studio goes on', async () => {
  const reading = (content: string): Promise<unknown> => {
    const packed = deflateSync(content).toString('latin1');
    const file = pdfFile(['X']).replace('/Length 1>> stream\nX', () => `/Length ${packed.length}/Filter/FlateDecode>> stream\n${packed}`);
    return withPdf(Buffer.from(file, 'latin1'), async (pdf) => textItems(await pdf.getPage(1)));
  };
  const line = `(${'a'.repeat(200)}) Tj 0 0 Td `;
  assert.equal(((await reading(`BT /F 1 Tf 50 50 Td ${line} ET`)) as unknown[]).length, 1);
  await assert.rejects(reading(`BT /F 1 Tf 50 50 Td ${line.repeat(30_000)} ET`), /more text than any script/);
  await assert.rejects(reading(`BT /F 1 Tf 50 50 Td (${'a'.repeat(6e7)}) Tj ET`), /more than can be read/);
});
