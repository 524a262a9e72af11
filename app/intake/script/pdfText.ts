import { withPdf } from '../../files/pdf.ts';
import { stripPdfFurniture } from './scriptClean.ts';

/** A piece of text as the PDF reader finds it; the last two numbers of `transform` are its place. */
type TextItem = { str: string; width: number; transform: number[]; hasEOL: boolean };
type Line = { text: string; bottom: number; size: number };

const MAX_TEXT_LENGTH = 20_000_000;
/** From line to line, in heights of the type. */
const DOUBLE_SPACING = 2.4;

function linesOf(items: readonly TextItem[]): Line[] {
  const lines: Line[] = [];
  let line: Line | null = null;
  for (const { str, width, transform, hasEOL } of items) {
    const size = Math.hypot(transform[2] ?? 0, transform[3] ?? 0);
    // A line stands where its first words do; the items between words may belong to the next.
    if (line) line.text += str === ' ' && width > 2 * size ? '\t' : str;
    else if (str.trim()) lines.push((line = { text: str, bottom: transform[5] ?? 0, size }));
    if (hasEOL) line = null;
  }
  return lines;
}

/** The lines of a page, with a blank one where it leaves more room than usual or goes on further up. */
function pageText(items: readonly TextItem[]): string {
  const lines = linesOf(items);
  const gaps = lines.map(({ bottom, size }, index) => ((lines[index - 1]?.bottom ?? bottom) - bottom) / size);
  const steps = gaps.filter((gap) => gap >= 0.9).sort((a, b) => a - b);
  // Not the smallest: a tight header says nothing about the text below it.
  const usual = Math.min(DOUBLE_SPACING, steps[Math.floor((steps.length - 1) / 4)] ?? Infinity);
  const isBreak = (gap: number): boolean => gap > 1.4 * usual || gap < -1;
  return lines.map(({ text }, index) => (isBreak(gaps[index]!) ? '\n' : '') + text.trim()).join('\n');
}

/** The text of all pages, each followed by a line that marks its end. */
const readPages = (bytes: Uint8Array): Promise<string> =>
  withPdf(bytes, async (pdf) => {
    let text = '';
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      const { items } = await page.getTextContent();
      page.cleanup();
      text += `${pageText(items as TextItem[])}\n-- ${number} of ${pdf.numPages} --\n`;
      if (text.length > MAX_TEXT_LENGTH) throw new Error('The file holds more text than any script.');
    }
    return text;
  });

export async function pdfText(bytes: Uint8Array): Promise<string> {
  const { text } = stripPdfFurniture(await readPages(bytes));
  if (text.trim()) return text;
  throw new Error(
    'This PDF has no text layer — it looks like a scan (pictures of pages). ' +
      'Export the script as a text PDF, or use DOCX/TXT.',
  );
}
