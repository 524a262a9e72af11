import { posix } from 'node:path';
import { allowedInNames, freeName, lastPathPart } from '../core/fileNames.ts';
import { hasExtension, VIDEO_EXTS } from '../core/mediaExtensions.ts';
import { asText, isDict, nonEmptyTexts, textOrEmpty, type Dict } from '../core/values.ts';
import { boardShots, recordsOf } from './boardOrder.ts';
import type { Grade, Project, Shot } from './records.ts';

/**
 * Every place in a project that names a file, for whoever copies a project. Both ways of copying
 * and the report of missing files go through this one list, so none can forget a field.
 */

/** How a copied file is counted; a derived one can always be made again, a table goes with a grade. */
export type AssetKind = 'image' | 'video' | 'audio' | 'derived' | 'table';

export type AssetSlot = {
  get: () => unknown;
  set: (path: string) => void;
  /** Whose file it is, as a report names it. */
  code: string;
  field: string;
  kind: AssetKind;
  /** A missing file is not worth a line, or has one already. */
  silent: boolean;
  /** The list of references this is an entry of. */
  list?: unknown[];
};

export const SHOT_FIELDS: readonly { field: string; kind: AssetKind; silent: boolean }[] = Object.freeze([
  { field: 'src', kind: 'image', silent: false },
  { field: 'srcLast', kind: 'image', silent: false },
  { field: 'video', kind: 'video', silent: false },
  { field: 'audio', kind: 'audio', silent: false },
  { field: 'voAudio', kind: 'audio', silent: false },
  { field: '_thumb', kind: 'derived', silent: true },
]);

const LUTS = 'luts/';

/** The place a field of a record is, or nothing when the field is empty. */
function fieldSlots(record: Dict, field: string, rest: Pick<AssetSlot, 'code' | 'kind' | 'silent'>): AssetSlot[] {
  const set = (path: string): void => void (record[field] = path);
  return textOrEmpty(record[field]) ? [{ get: () => record[field], set, field, ...rest }] : [];
}

const referenceSlots = (references: unknown, code: string): AssetSlot[] =>
  Array.isArray(references)
    ? references.map((_, index, list: unknown[]) => ({
        get: () => list[index],
        set: (path) => void (list[index] = path),
        code,
        field: 'reference',
        kind: 'image',
        silent: false,
        list,
      }))
    : [];

const shotCode = (shot: Shot): string => asText(shot.code) || asText(shot.id) || '?';

/** What stood behind a clip's foreground: a picture, or another clip. */
const backgroundSlots = (shot: Shot): AssetSlot[] =>
  fieldSlots(shot, 'compBg', { code: shotCode(shot), kind: hasExtension(textOrEmpty(shot.compBg), VIDEO_EXTS) ? 'video' : 'image', silent: true });

/** A still that is only a frame of its clip is known by having the same path. */
const posterSlots = (shot: Shot): AssetSlot[] =>
  shot.videoPoster === shot.src ? fieldSlots(shot, 'videoPoster', { code: shotCode(shot), kind: 'derived', silent: true }) : [];

const shotAssets = (shot: Shot): AssetSlot[] => [
  ...SHOT_FIELDS.flatMap(({ field, kind, silent }) => fieldSlots(shot, field, { code: shotCode(shot), kind, silent })),
  ...posterSlots(shot),
  ...backgroundSlots(shot),
  ...referenceSlots(shot.references, shotCode(shot)),
];

/** The table a colour match wrote into the project; a grade knows it by its bare name. */
function tableSlots(grade: Grade | undefined, code: string): AssetSlot[] {
  const name = textOrEmpty(grade?.match?.lut);
  if (!name || lastPathPart(name) !== name) return [];
  return [{ get: () => LUTS + name, set: () => undefined, code, field: 'match.lut', kind: 'table', silent: false }];
}

export function assetSlots(project: Project): AssetSlot[] {
  const shots = boardShots(project);
  const named = (kind: string, { name, id }: { name: string; id: string }): string =>
    `${kind}:${asText(name) || asText(id) || '?'}`;
  const slots = [
    ...shots.flatMap(shotAssets),
    ...recordsOf(project.characters).flatMap((one) => referenceSlots(one.references, named('character', one))),
    ...recordsOf(project.locations).flatMap((one) => referenceSlots(one.references, named('location', one))),
    ...recordsOf(project.moodBoard).flatMap((item) =>
      fieldSlots(item, 'src', { code: 'mood-board', kind: 'image', silent: false }),
    ),
  ];
  const seen = new Set(slots.map((slot) => slot.get()));
  const further = [
    ...recordsOf(project.timeline?.audioTracks).flatMap((clip) =>
      fieldSlots(clip, 'src', { code: 'timeline', kind: 'audio', silent: false }),
    ),
    ...shots.flatMap((shot) => tableSlots(shot.grade, shotCode(shot))),
    ...tableSlots(project.grade, 'film'),
  ];
  // The timeline mostly plays the shots' own recordings, often cut in pieces: one line for each file is enough.
  for (const slot of further) {
    slot.silent = seen.has(slot.get());
    seen.add(slot.get());
  }
  return [...slots, ...further];
}

/** What shots have shown before. */
export const versionSlots = (project: Project): AssetSlot[] =>
  boardShots(project).flatMap((shot) => {
    const slots = (versions: readonly object[], kind: AssetKind): AssetSlot[] =>
      recordsOf(versions).flatMap((version) => fieldSlots(version as Dict, 'path', { code: shotCode(shot), kind, silent: true }));
    return [...slots(shot.versions, 'image'), ...slots(shot.videoVersions, 'video')];
  });

/** Lets the notes on a shot's references follow them to their new paths. */
export function remapRefNotes(shot: Shot, renames: ReadonlyMap<unknown, string>): void {
  if (!isDict(shot.refNotes)) return;
  const references = nonEmptyTexts(shot.references);
  shot.refNotes = Object.fromEntries(
    Object.entries(shot.refNotes)
      .map(([path, note]) => [renames.get(path) || path, note] as const)
      .filter(([path]) => references.includes(path)),
  );
}

/** Drops what a shot's histories could not bring back from the copy, and says how many entries that were. */
export function trimVersions(shot: Shot, copied: ReadonlySet<string>): number {
  let dropped = 0;
  const trim = <T extends { path: string }>(versions: T[]): T[] => {
    if (!Array.isArray(versions)) return versions;
    const kept = versions.filter((version) => isDict(version) && version.path && copied.has(relNorm(version.path)));
    dropped += versions.length - kept.length;
    return kept;
  };
  shot.versions = trim(shot.versions);
  shot.videoVersions = trim(shot.videoVersions);
  return dropped;
}

/** A clip's name in a folder that lists a film of so many shots in board order. `used` holds lower-case names. */
export function storyboardName(position: number, shots: number, code: string, extension: string, used: ReadonlySet<string>): string {
  // Codes are free text; no system takes a name of more than 255 bytes.
  const clean = allowedInNames(asText(code)).normalize('NFC').trim().slice(0, 60) || `shot${position}`;
  const base = `${String(position).padStart(Math.max(3, String(shots).length), '0')}_${clean}`;
  return freeName((name) => used.has(name.toLowerCase()), base, extension || '.mp4');
}

export const relNorm = (path: unknown): string => posix.normalize(asText(path).replaceAll('\\', '/'));

/** Inline data or a web address: it comes along with the project file itself. */
export const istEingebettet = (value: unknown): boolean => /^(data|https?):/i.test(asText(value));

/** Whether a folder's file has the name of a shot's clip in a list of them. */
export const isStoryboardName = (name: string): boolean => /^\d{3,}_/.test(name) && hasExtension(name, VIDEO_EXTS);

/** Whether a relative path climbs out of the folder it starts from. */
export const entkommt = (path: string): boolean => /^\.\.(\/|$)/.test(relNorm(path));
