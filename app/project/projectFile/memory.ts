import { open, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Dict } from '../../core/values.ts';
import { folderKey } from '../../files/folderKey.ts';
import { ifThere } from '../../files/ifThere.ts';
import { readRegular, refuseSpecialFile } from '../../files/regularFile.ts';
import { PROJECT_FILE, type LoadedProject, type Project } from '../records.ts';
import { digestOf } from './content.ts';
import { contentCounts, countShots, idsOf } from './counts.ts';

/** How much a film holds, and which one it is. */
export type Counts = {
  id: unknown;
  shots: number;
  /** Of its shots and people. */
  ids: ReadonlySet<unknown>;
  media: number;
  clips: number;
};

export type Seen = { rev: string; state: string };

/** What this running copy knows of a folder it has read or written. */
export type Memory = {
  /** The file as it was last read or written here. */
  seen?: Seen;
  /** Digest of the last save from here. */
  written?: string;
  counts?: Counts;
  backedUpAt: number;
  /** The last save only took something away, after a backup that holds all of it. */
  isDeleting?: boolean;
  /** The content backed up last, and why. */
  backedUp?: string;
  /** The id of the film that is open here: its folder may be renamed, and another film lie there since. */
  opened?: string;
  /** The time of the backup that took the place of a lost or damaged film, until the user has been told. */
  recovered?: string;
};

const memories = new Map<string, Memory>();

export function memoryOf(folder: string): Memory {
  const key = folderKey(folder);
  const memory = memories.get(key) ?? { backedUpAt: 0 };
  memories.set(key, memory);
  return memory;
}

export const countsOf = (project: Dict): Counts => ({
  id: project.id,
  shots: countShots(project),
  ids: idsOf(project),
  ...contentCounts(project),
});

export const projectPath = (folder: string): string => join(folder, PROJECT_FILE);

/**
 * Tells without reading whether a file is still the one it was; it stays the same when the file is renamed. The file is
 * opened for that: drives on the network answer from memory for one that is not.
 */
export async function stateOf(path: string): Promise<string> {
  const file = await ifThere(refuseSpecialFile(path).then(() => open(path)));
  if (!file) return '';
  try {
    // Some drives keep times to the second or two; the file's number tells its replacement from it all the same.
    const { dev, ino, size, mtimeNs } = await file.stat({ bigint: true });
    return `${dev} ${ino} ${size} ${mtimeNs}`;
  } finally {
    await file.close();
  }
}

/** Where times are kept to the second or two, one film written right after another in its place may pass for it. */
const isExact = (state: string): boolean => !state.endsWith('000000');

/** Whether the file still holds what was last read or written here. */
export const isAsSeen = (folder: string, state: string): boolean =>
  state !== '' && isExact(state) && memoryOf(folder).seen?.state === state;

const LOOK_AGAIN_MS = 50;
const PATIENCE_MS = 300;

/**
 * Other programs write a film in its place, or take the old one away first. Read in the middle of that it looks damaged
 * or lost; this waits a moment and answers whether there is more to read by then.
 */
export async function movesOn(folder: string, state: string): Promise<boolean> {
  for (let waited = 0; waited < PATIENCE_MS; waited += LOOK_AGAIN_MS) {
    await wait(LOOK_AGAIN_MS);
    if ((await stateOf(projectPath(folder))) !== state) return true;
  }
  return false;
}

/** A damaged file is kept beside the one that takes its place: somebody may still make something of it. */
export const setAside = (folder: string): Promise<void> =>
  rename(projectPath(folder), `${projectPath(folder)}.corrupt-${Date.now()}`);

export const unreachable = (folder: string, cause?: unknown): Error =>
  new Error(`Project folder is not reachable: ${folder}`, { cause });

/** Whether all that is left of a film's drive is the empty folder it was mounted on, which lies on another drive. */
export async function isUnmounted(folder: string): Promise<boolean> {
  const state = memoryOf(folder).seen?.state;
  const place = state && (await ifThere(stat(folder, { bigint: true })));
  return Boolean(place && !state.startsWith(`${place.dev} `));
}

export type Found = { content?: Buffer; state: string };

/** The project file as it lies on the disk now. */
export async function findProject(folder: string): Promise<Found> {
  const path = projectPath(folder);
  // Asked first, so that a file replaced while it is read counts as changed.
  const state = await stateOf(path);
  return { state, content: await ifThere(readRegular(path)) };
}

/** Which film lies on the disk now. One that is as it was last seen here need not be read for that. */
export async function revisionNow(folder: string): Promise<Found & { rev?: string }> {
  const state = await stateOf(projectPath(folder));
  if (isAsSeen(folder, state)) return { state, rev: memoryOf(folder).seen!.rev };
  const found = await findProject(folder);
  return { ...found, rev: found.content && digestOf(found.content) };
}

export const seenIn = ({ content, state }: Found): Seen => ({ rev: content ? digestOf(content) : '', state });

/** Notes what has been read and hands it out with its revision. */
export function asRead(folder: string, project: Project, seen: Seen): LoadedProject {
  Object.assign(memoryOf(folder), { seen, counts: countsOf(project) });
  return Object.assign(project, { _rev: seen.rev });
}
