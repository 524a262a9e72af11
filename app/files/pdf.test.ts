import assert from 'node:assert/strict';
import { test } from 'node:test';
import { pdfFile } from '../../test/support/pdf.ts';
import { withPdf } from './pdf.ts';

test('a PDF that was read does not slow down how films are saved', async () => {
  const natives = (): unknown[] => [JSON.parse, JSON.stringify, Array.prototype.push];
  const before = natives();
  assert.equal(await withPdf(Buffer.from(pdfFile(['', ''])), async ({ numPages }) => Promise.resolve(numPages)), 2);
  assert.deepEqual(natives(), before);
});
