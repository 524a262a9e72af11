import { extensionOf, withoutExtension } from '../core/fileNames.ts';
import { foreignPicture } from '../core/mediaExtensions.ts';
import { asText, textOrEmpty } from '../core/values.ts';
import type { Shot } from '../project/records.ts';

/**
 * A folder of pictures becomes a run of shots, one picture each, in the order of the names. All
 * decisions are made here; callers list the folder and copy the files.
 */

export type FolderImportItem = { file: string; code: string; title: string; index: number };
export type FolderImportPlan = {
  items: FolderImportItem[];
  /** Files that are no pictures, so that nothing is passed over in silence. */
  skipped: string[];
  /** Pictures beyond the most one import takes. */
  truncated: number;
  total: number;
  note: string;
};
export type FolderWithoutPictures = { error: string; skipped: string[] };
export type ImportedShot = Pick<Shot, 'code' | 'title' | 'src' | 'references' | 'model' | 'status'> &
  Required<Pick<Shot, 'refNotes' | 'compositionLock'>>;

export const BILD_ENDUNGEN: readonly string[] = Object.freeze([
  '.png', '.jpg', '.jpeg', '.webp', '.gif', '.avif', '.bmp', '.tif', '.tiff',
]);
export const MAX_BILDER = 200;
export const IMPORT_NOTE =
  'This image was supplied for this shot. ' +
  'Follow its composition, framing, camera angle and the placement of everyone/everything in it.';

const TITLE_LENGTH = 80;
/** "12", "shot_03b" or "S07" at the start of a name. */
const LEADING_CODE = /^\s*(?:shot[ _-]*)?([A-Za-z]?\d{1,4}[A-Za-z]?)(?![\p{L}\d_])/u;

export const istBild = (name: string): boolean => BILD_ENDUNGEN.includes(extensionOf(name));

const byCharacters = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

const runsOf = (name: string): string[] => name.toLowerCase().match(/\d+|\D+/g) ?? [];

/** Orders names as people count: "2" before "10". */
export function natCompare(a: string, b: string): number {
  const [left, right] = [runsOf(a), runsOf(b)];
  for (const [index, run] of left.entries()) {
    const other = right[index];
    if (other === undefined) break;
    const numbers = /^\d/.test(run) && /^\d/.test(other);
    const order = numbers ? Math.sign(Number(run) - Number(other)) : byCharacters(run, other);
    if (order) return order;
  }
  return left.length - right.length || byCharacters(a, b);
}

function freshCode(wanted: string, taken: Set<string>): string {
  let code = wanted;
  for (let suffix = 2; taken.has(code); suffix++) code = `${wanted}-${suffix}`;
  taken.add(code);
  return code;
}

export function planFromEntries(
  entries: readonly (string | { name?: string })[],
  { limit }: { limit?: unknown } = {},
): FolderImportPlan | FolderWithoutPictures {
  const names = entries.map((entry) => textOrEmpty(typeof entry === 'string' ? entry : entry.name)).filter(Boolean);
  const skipped = names.filter((name) => !istBild(name));
  const pictures = names.filter(istBild).sort(natCompare);
  if (!pictures.length) {
    const error = `This folder holds no image that ZEMRO can read (${BILD_ENDUNGEN.join(' ')}).`;
    return { error: [error, ...skipped.map(foreignPicture).filter(Boolean).slice(0, 1)].join(' '), skipped };
  }
  const wanted = typeof limit === 'number' && limit > 0 ? Math.trunc(limit) : MAX_BILDER;
  const cap = Math.max(1, Math.min(MAX_BILDER, wanted));
  const taken = new Set<string>();
  const items = pictures.slice(0, cap).map((file, index) => {
    const title = withoutExtension(file).normalize('NFC');
    const code = freshCode(LEADING_CODE.exec(title)?.[1]?.toUpperCase() ?? String(index + 1), taken);
    return { file, code, title: title.slice(0, TITLE_LENGTH), index };
  });
  return {
    items,
    skipped,
    truncated: pictures.length - items.length,
    total: pictures.length,
    note: 'Reihenfolge nach Dateinamen, natürlich sortiert (2 vor 10).',
  };
}

/** The picture is what the board shows and the framing that generations must keep. */
export const shotFromItem = (
  item: { code?: unknown; title?: unknown },
  relPath: string,
  note?: unknown,
): ImportedShot => ({
  code: asText(item.code) || 'SHOT',
  title: asText(item.title).slice(0, TITLE_LENGTH),
  src: relPath,
  references: [relPath],
  refNotes: { [relPath]: asText(note) || IMPORT_NOTE },
  compositionLock: true,
  model: 'IMPORT',
  status: 'wip',
});
