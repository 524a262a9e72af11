import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { PDFDocumentProxy } from 'pdfjs-dist';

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
