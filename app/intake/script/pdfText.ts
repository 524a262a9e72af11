import { textItems, withPdf, type TextItem } from '../../files/pdf.ts';
import { stripPdfFurniture, withoutChangeMarks } from './scriptClean.ts';

/** `left` is where its last words begin. */
export type Line = { text: string; left: number; bottom: number; size: number };

/** More lines than a page of any script has: whoever made it wants to keep the studio busy. */
const MOST_LINES = 300;
/** From line to line, in heights of the type. */
const DOUBLE_SPACING = 2.4;

function linesOf(items: readonly TextItem[]): Line[] {
  const lines: Line[] = [];
  let line: Line | null = null;
  for (const { str, width, transform, hasEOL } of items) {
    const size = Math.hypot(transform[2] ?? 0, transform[3] ?? 0);
    const left = transform[4] ?? 0;
    // A line stands where its first words do; the items between words may belong to the next.
    if (!line && str.trim()) {
      lines.push((line = { text: str, left, bottom: -(transform[5] ?? 0), size }));
    } else if (line) {
      const isGap = str === ' ' && width > 2 * size;
      // A page number at the right may be written before the title at the left.
      const isBefore = str.trim() !== '' && left + width < line.left;
      line.text += isGap ? '\t' : isBefore ? `\t${str}` : str;
      if (str.trim()) line.left = left;
    }
    if (hasEOL) line = null;
  }
  return lines;
}

/** Whether a line that stands further up begins another column, beside those it goes back past. */
const isBeside = (line: Line, before: readonly Line[]): boolean =>
  before.filter(({ bottom }) => bottom < line.bottom + line.size).every(({ left, size }) => line.left > left + 2 * size);

/**
 * The lines from the top of the page to its end. Browsers may print them in another order; speeches that stand side by
 * side are then told one after the other, as their writer has them.
 */
export function downThePage(lines: readonly Line[]): Line[] {
  if (lines.length > MOST_LINES) return [...lines];
  let isMixed = false;
  let beside = 0;
  const places = lines.map((line, index) => {
    const before = lines[index - 1];
    const isUp = before !== undefined && line.bottom > before.bottom + line.size;
    // A column goes with the last line of the one before it.
    if (isUp) beside = isBeside(line, lines.slice(0, index)) ? before.bottom : 0;
    isMixed ||= isUp && !beside;
    return { line, at: beside && line.bottom >= beside ? beside : line.bottom };
  });
  return isMixed ? places.sort((one, other) => other.at - one.at).map(({ line }) => line) : [...lines];
}

/** How far each line of a page stands below the one before it. */
const gapsOf = (lines: readonly Line[]): number[] =>
  lines.map(({ bottom, size }, index) => ((lines[index - 1]?.bottom ?? bottom) - bottom) / size);

/** The step from line to line inside a paragraph, which a page of short paragraphs alone does not tell. */
function usualStep(pages: readonly Line[][]): number {
  const steps = pages.flatMap(gapsOf).filter((gap) => gap >= 0.9).sort((a, b) => a - b);
  // Not the smallest: a tight header says nothing about the text below it.
  return Math.min(DOUBLE_SPACING, steps[Math.floor((steps.length - 1) / 8)] ?? Infinity);
}

/** The lines of a page, with a blank one where it leaves more room than usual or goes on further up. */
function pageText(lines: readonly Line[], usual: number): string {
  const gaps = gapsOf(lines);
  const isBreak = (gap: number): boolean => gap > 1.4 * usual || gap < -1;
  return lines.map(({ text }, index) => (isBreak(gaps[index]!) ? '\n' : '') + text.trim()).join('\n');
}

/** The text of all pages, each followed by a line that marks its end. */
const readPages = (bytes: Uint8Array): Promise<string> =>
  withPdf(bytes, async (pdf) => {
    const pages: Line[][] = [];
    let length = 0;
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      const items = await textItems(page, { before: length });
      page.cleanup();
      const lines = downThePage(linesOf(items));
      length += items.reduce((sum, { str }) => sum + str.length, 0);
      pages.push(lines);
    }
    const usual = usualStep(pages);
    return pages.map((lines, index) => `${pageText(lines, usual)}\n-- ${index + 1} of ${pages.length} --\n`).join('');
  });

export async function pdfText(bytes: Uint8Array): Promise<string> {
  const { text } = stripPdfFurniture(withoutChangeMarks(await readPages(bytes)));
  if (text.trim()) return text;
  throw new Error(
    'This PDF has no text layer — it looks like a scan (pictures of pages). ' +
      'Export the script as a text PDF, or use DOCX/TXT.',
  );
}
