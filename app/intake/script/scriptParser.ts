import { readFile, stat } from 'node:fs/promises';
import { messageOf } from '../../core/answers.ts';
import { extensionOf } from '../../core/fileNames.ts';
import type { ScriptStats } from '../types.ts';
import { docxText } from './docxText.ts';
import { pdfText } from './pdfText.ts';
import { decodeTextFile } from './textFile.ts';

type Format = { failure: string; maxMegabytes: number; textOf: (bytes: Buffer) => string | Promise<string> };

const PLAIN: Format = { failure: 'Could not read text file: ', maxMegabytes: 20, textOf: decodeTextFile };
/** Documents may carry pictures; they are read whole, so that their size is a matter of memory. */
const FORMATS: ReadonlyMap<string, Format> = new Map([
  ['.txt', PLAIN],
  ['.md', PLAIN],
  ['.fountain', PLAIN],
  ['.spmd', PLAIN],
  ['.pdf', { failure: 'Could not parse PDF: ', maxMegabytes: 256, textOf: pdfText }],
  ['.docx', { failure: 'Could not parse DOCX: ', maxMegabytes: 256, textOf: docxText }],
]);

async function readScript(path: string, size: number, { failure, maxMegabytes, textOf }: Format): Promise<string> {
  try {
    if (size > maxMegabytes * 1024 * 1024) {
      const reason = `The file is larger than ${maxMegabytes} MB.`;
      throw new Error(`${reason} Save the script without its pictures and try again.`);
    }
    return await textOf(await readFile(path));
  } catch (cause) {
    throw new Error(failure + messageOf(cause), { cause });
  }
}

/** The words of a script file and nothing else. Every failure says what the user can do about it. */
export async function parseScript(filePath: string): Promise<string> {
  const file = await stat(filePath).catch(() => null);
  if (!file?.isFile()) throw new Error(`File does not exist: ${filePath}`);
  const extension = extensionOf(filePath);
  if (extension === '.doc') throw new Error('.doc format is not supported — please save as .docx and try again.');
  const format = FORMATS.get(extension);
  if (!format) throw new Error(`Unknown format: ${extension} (supported: TXT, MD, PDF, DOCX, FOUNTAIN)`);
  const text = await readScript(filePath, file.size, format);
  if (text.trim()) return text;
  throw new Error('Parsed text is empty. The file might be image-only PDF, password-protected, or corrupted.');
}

/** Counts without a list of the words, which takes seconds for the longest files. */
function countWords(text: string): number {
  const word = /\S+/g;
  let count = 0;
  while (word.test(text)) count++;
  return count;
}

export const getStats = (text: string): ScriptStats => ({
  words: countWords(text),
  lines: text.split('\n').length,
  chars: text.length,
  /** Roughly four characters to a token. */
  estTokens: Math.ceil(text.length / 4),
});
