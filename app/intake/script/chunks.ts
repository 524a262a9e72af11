import { splitIntoScenes } from './scenes.ts';

/** The denser the board, the more shots a page of script gives, and the less of it fits one answer. */
const TARGET_CHARS = new Map([['maximum', 5000], ['balanced', 12000]]);
const DEFAULT_TARGET_CHARS = 7000;

export const chunkTargetChars = (detail = ''): number => TARGET_CHARS.get(detail) ?? DEFAULT_TARGET_CHARS;

/**
 * Joins neighbouring parts while they fit the target. A part longer than twice the target is split
 * further where a finer cut exists; any other stays whole, and so may exceed the target.
 */
function pack(parts: string[], joint: string, target: number, splitLong?: (part: string) => string[]): string[] {
  const packed: string[] = [];
  let open = '';
  for (const part of parts) {
    const joined = open && open + joint + part;
    if (splitLong && part.length > 2 * target) {
      packed.push(open, ...splitLong(part));
      open = '';
    } else if (joined.length > target) {
      packed.push(open);
      open = part;
    } else {
      open = joined || part;
    }
  }
  return [...packed, open].filter((piece) => piece.trim() !== '');
}

/** A piece this short, such as a title or the word "END", tells no story, and no request is made for it. */
const SHORTEST_CHARS = 20;
const isScrap = (piece: string): boolean => piece.trim().length < SHORTEST_CHARS;

const withoutScraps = (pieces: string[]): string[] =>
  pieces.reduce<string[]>((joined, piece) => {
    const last = joined.at(-1);
    if (last === undefined || !(isScrap(piece) || isScrap(last))) return [...joined, piece];
    return [...joined.slice(0, -1), `${last}\n${piece}`];
  }, []);

/** Cuts a long script into pieces of whole scenes, each small enough for one breakdown request. */
export function splitScriptIntoChunks(text = '', { targetChars }: { targetChars?: number } = {}): string[] {
  const target = targetChars || DEFAULT_TARGET_CHARS;
  if (text.length <= target || text.trim() === '') return [text];
  const packLines = (paragraph: string): string[] => pack(paragraph.split('\n'), '\n', target);
  // Files from Windows end their lines, blank ones too, with a carriage return.
  const packParagraphs = (scene: string): string[] => pack(scene.split(/\n[ \t\r]*\n/), '\n\n', target, packLines);
  const { scenes, sawSlug } = splitIntoScenes(text);
  return withoutScraps(sawSlug && scenes.length > 1 ? pack(scenes, '\n', target, packParagraphs) : packParagraphs(text));
}
