import { isFilmHeader } from './films.ts';
import { isNamedSceneNumber, isSceneHeading } from './scenes.ts';

/** A line and what it reads like when the number of its page is taken out. */
type Line = { text: string; key: string };

const PAGE_MARKER = /^-- \d+ of \d+ --$/m;
const PAGE_NUMBER =
  /(^[–—-]?\s*|\t|\s[|•·–—-]\s+|\b(?:page|seite)\s+)(\d{1,4})(?=\.?(?:\s*[–—-]?$|\t|\s+[|•·–—-]|\s*(?:\/|of|von)\s*\d+(?![\d./])))/gi;
/** Unnumbered pages may come before the first one; a printed number never runs ahead of its page. */
const MOST_UNNUMBERED = 10;
/** "2.", "- 2 -" or "Page 2 of 2", which says nothing but the number of its page. */
const NUMBER_ALONE = /^[\s–—-]*(?:(?:page|seite)\s+)?\d{1,4}\.?(?:\s*(?:\/|of|von)\s*\d+)?[\s–—-]*$/i;
/** How many lines a running header or footer takes at most. */
const MARGIN_LINES = 3;

const isBlank = ({ text }: Line): boolean => text.trim() === '';
const hasPageNumber = ({ text, key }: Line): boolean => key !== text;

function readLine(text: string, page: number): Line {
  const key = text.replace(PAGE_NUMBER, (whole, before: string, number: string) => {
    const behind = page - Number(number);
    return behind >= 0 && behind <= MOST_UNNUMBERED ? `${before}#${behind}` : whole;
  });
  return { text, key };
}

/** The lines that stand in the margins of page after page, by their keys. */
function runningLines(pages: Line[][]): (line: Line) => boolean {
  const counts = new Map<string, number>();
  for (const page of pages) {
    const lines = page.filter((line) => !isBlank(line));
    const margins = [...lines.slice(0, MARGIN_LINES), ...lines.slice(-MARGIN_LINES)];
    for (const key of new Set(margins.map((line) => line.key))) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  const isRepeated = ({ key }: Line): boolean => {
    const count = counts.get(key) ?? 0;
    return count >= 3 && count >= 0.75 * pages.length;
  };
  // A name that stands right above a speech anywhere is a speaker's, also where its page ends before the speech.
  const speakers = new Set(
    pages.flatMap((page) =>
      page.flatMap((line, index) => {
        const next = page[index + 1];
        return next && !isBlank(next) && !isRepeated(next) && !hasPageNumber(next) ? [line.key] : [];
      }),
    ),
  );
  // One or two pages repeat nothing; there a number is the page's unless the script counts its scenes like that.
  const numbersAlone = new Set(pages.flat().filter(({ text }) => NUMBER_ALONE.test(text)).map(({ key }) => key));
  const hasOneNumber = pages.length <= 2 && numbersAlone.size === 1;
  return (line) => {
    const count = counts.get(line.key) ?? 0;
    if (isSceneHeading(line.text)) return false;
    if (hasOneNumber && hasPageNumber(line) && numbersAlone.has(line.key)) return true;
    // "Szene 3" on page 3 and "Spot 4" on page 4 count scenes and films, not pages.
    if (hasPageNumber(line)) {
      return count >= 2 && count >= pages.length / 2 && !isNamedSceneNumber(line.text) && !isFilmHeader(line.text);
    }
    return isRepeated(line) && !speakers.has(line.key);
  };
}

/**
 * A page without the running lines at its start. One without a page number counts only when room
 * is left below it: a name right above a speech is the speaker's, however many pages begin with it.
 */
function withoutHeader(page: Line[], isRunning: (line: Line) => boolean): Line[] {
  let start = 0;
  for (const [index, line] of page.entries()) {
    if (!isBlank(line) && !isRunning(line)) return page.slice(start);
    if (isBlank(line) || hasPageNumber(line)) start = index + 1;
  }
  return [];
}

/** What a draft has changed is marked by a star at the right margin, also behind the number of a scene. "5 *" and "f***" are words. */
export const withoutChangeMarks = (text: string): string =>
  text.replace(/^\*[ \t]*\r?\n|(?<![ \t])(?:(\t\d+[a-z]?)[ \t]*|[ \t]+(?<![\d*] ))\*[ \t]*$/gim, '$1');

/**
 * A script's text without the PDF's page markers, page numbers and running headers and footers.
 * Whatever may belong to the script stays.
 */
export function stripPdfFurniture(text: string): { text: string } {
  const pages = text
    .split(PAGE_MARKER)
    .map((page, index) => page.split('\n').map((line) => readLine(line, index + 1)))
    .filter((page) => !page.every(isBlank));
  const isRunning = runningLines(pages);
  const cleaned = pages
    .map((page) => withoutHeader(withoutHeader(page, isRunning).reverse(), isRunning).reverse())
    .filter((page) => page.length);
  return { text: cleaned.map((page) => page.map((line) => line.text).join('\n')).join('\n\n') };
}
