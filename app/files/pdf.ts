import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { setImmediate as nextMoment } from 'node:timers/promises';
import { promisify } from 'node:util';
import { inflate } from 'node:zlib';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';

/** What the reader fetches when a document asks for it: character tables, fonts it does not bring, decoders of scans. */
const supplies = (): { cMapUrl: string; standardFontDataUrl: string; wasmUrl: string } => {
  const program = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  // The reader takes them for addresses, on Windows too.
  const folder = (name: string): string => `${join(program, name)}/`;
  return { cMapUrl: folder('cmaps'), standardFontDataUrl: folder('standard_fonts'), wasmUrl: folder('wasm') };
};

const { parse, stringify } = JSON;
const { push } = Array.prototype;

/**
 * The reader brings replacements for old browsers into the language, with which every film would take several times as
 * long to save.
 */
function restoreLanguage(): void {
  Object.assign(JSON, { parse, stringify });
  Object.assign(Array.prototype, { push });
}

/** What the reader's own errors mean. */
const REASONS: Readonly<Record<string, string>> = Object.freeze({
  PasswordException: 'This PDF is password-protected. Save it without a password and try again.',
  InvalidPDFException: 'This PDF is damaged. Save or download it again.',
});

/** Of one picture in a document. A few bytes can say that there are more than any machine has memory for. */
const MOST_PIXELS = 1e8;

/** Of one page's instructions. A few bytes can unfold into more than the reader takes: it would end the whole studio. */
const MOST_UNFOLDED = 5e7;

const unfold = promisify(inflate);
const STREAM = 'stream';

async function refuseOverfull(bytes: Buffer): Promise<void> {
  for (let at = bytes.indexOf(STREAM); at >= 0; at = bytes.indexOf(STREAM, at + STREAM.length)) {
    const before = bytes.toString('latin1', Math.max(0, at - 500), at);
    const about = before.slice(before.lastIndexOf(' obj'));
    if (!/\/Fl(ateDecode)?\b/.test(about) || /\/Image\b/.test(about) || about.endsWith('end')) continue;
    const start = at + STREAM.length + (bytes[at + STREAM.length] === 13 ? 2 : 1);
    await unfold(bytes.subarray(start), { maxOutputLength: MOST_UNFOLDED }).catch((error: NodeJS.ErrnoException) => {
      // Whatever else is wrong with it, the reader may know how to mend.
      if (error.code === 'ERR_BUFFER_TOO_LARGE') throw new Error('A page of this PDF holds more than can be read.');
    });
  }
}

type Reading = {
  /** Leaves the pictures out, which take most of the time. */
  withoutPictures?: boolean;
};

/**
 * Opens a PDF for as long as the work on it takes. The bytes belong to the reader afterwards. The
 * reader is loaded with the first document, so that the studio's start does not wait for it.
 */
export async function withPdf<T>(
  bytes: Uint8Array,
  work: (pdf: PDFDocumentProxy) => Promise<T>,
  { withoutPictures = false }: Reading = {},
): Promise<T> {
  // Handed something else, the reader searches all of it for pages, at several times its size in memory.
  if (!Buffer.from(bytes.subarray(0, 1024)).includes('%PDF-')) throw new Error('This file is not a PDF.');
  await refuseOverfull(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength));
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const data = new Uint8Array(bytes.buffer as ArrayBuffer, bytes.byteOffset, bytes.byteLength);
  const task = getDocument({ ...supplies(), data, maxImageSize: withoutPictures ? 0 : MOST_PIXELS, verbosity: VerbosityLevel.ERRORS });
  try {
    return await work(await task.promise.finally(restoreLanguage));
  } catch (error) {
    const reason = error instanceof Error && REASONS[error.name];
    throw reason ? new Error(reason, { cause: error }) : error;
  } finally {
    await task.destroy().catch(() => undefined);
  }
}

export const countPages = (bytes: Uint8Array): Promise<number> => withPdf(bytes, async ({ numPages }) => numPages, { withoutPictures: true });

export type Matrix = readonly number[];

export const combined = ([a = 1, b = 0, c = 0, d = 1, e = 0, f = 0]: Matrix, [g = 1, h = 0, i = 0, j = 1, k = 0, l = 0]: Matrix): Matrix =>
  [a * g + c * h, b * g + d * h, a * i + c * j, b * i + d * j, a * k + c * l + e, b * k + d * l + f];

/** A piece of text as the reader finds it; the last two numbers of `transform` are its place from the top left, however the page is turned. */
export type TextItem = { str: string; width: number; transform: Matrix; hasEOL: boolean };

const MOST_TEXT = 5_000_000;

/**
 * The text of a page as it is found, since a small file can hold more than any memory; `before` it, so much was read of
 * the same document. Marks of the content part what otherwise may run together.
 */
export async function textItems(page: PDFPageProxy, { before = 0, includeMarkedContent = false } = {}): Promise<TextItem[]> {
  const items: TextItem[] = [];
  const toPage = page.getViewport({ scale: 1 }).transform;
  const reader = (page.streamTextContent({ includeMarkedContent }) as ReadableStream<{ items: (TextItem | object)[] }>).getReader();
  for (let length = before; ; ) {
    const { done, value } = await reader.read();
    if (done) return items;
    for (const item of value.items) {
      if (!('str' in item)) continue;
      items.push({ ...item, transform: combined(toPage, item.transform) });
      length += item.str.length;
    }
    if (length > MOST_TEXT) {
      const tooMuch = new Error('The file holds more text than any script.');
      await reader.cancel(tooMuch);
      throw tooMuch;
    }
    // All of it is read in this process, where everybody else waits.
    await nextMoment();
  }
}
