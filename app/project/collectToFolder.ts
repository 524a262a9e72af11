import { constants, copyFile, mkdir, realpath, rm } from 'node:fs/promises';
import { basename, dirname, extname, join, parse, resolve, win32 } from 'node:path';
import { answering, messageOf, refuse } from '../core/answers.ts';
import { asText } from '../core/values.ts';
import { atomicWrite } from '../files/atomicWrite.ts';
import { copyTree } from '../files/copyTree.ts';
import { createFresh } from '../files/createFresh.ts';
import { isFile, isFolder } from '../files/exists.ts';
import { isWithin } from '../files/isWithin.ts';
import { readRegular } from '../files/regularFile.ts';
import { boardShots } from './boardOrder.ts';
import {
  assetSlots, entkommt, istEingebettet, relNorm, remapRefNotes, storyboardName, trimVersions, type AssetSlot,
} from './collectPlan.ts';
import { textOf } from './projectFile/content.ts';
import { PROJECT_FILE, type Project } from './records.ts';
import type { CollectedProject, CollectOptions, CollectStats } from './types.ts';

type Copy = {
  source: string;
  dest: string;
  stats: CollectStats;
  /** The new path of every outside file copied so far. */
  broughtIn: Map<string, string>;
};

const IMPORTS = 'imports/';
const CLIPS = 'Storyboard Videos';
const BACKUPS = ['.zemro-backups', '.planquet-backups'];

const isReference = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && !istEingebettet(value);

/** A film may come from another system, and a drive path is a relative path on none. */
const isOutside = (path: string): boolean => win32.isAbsolute(path);

function count(stats: CollectStats, { kind }: AssetSlot): void {
  if (kind === 'image') stats.imagesCopied++;
  if (kind === 'video') stats.videosCopied++;
  if (kind === 'audio') stats.audioCopied++;
}

function reportMissing(stats: CollectStats, { code, field, silent }: AssetSlot, path: string): void {
  const reason = isOutside(path) ? 'external file not found on disk' : 'file missing in the project folder';
  if (!silent) stats.missing.push({ shot: code, field, path, reason });
}

/** Gives every file reference its path in the copy, and lets the notes on references follow. */
async function rewrite(
  project: Project,
  newPath: (path: string, slot: AssetSlot, isNamed: (path: string) => boolean) => Promise<string>,
): Promise<void> {
  const slots = assetSlots(project);
  const named = new Set(slots.map((slot) => relNorm(slot.get()).toLowerCase()));
  const renames = new Map<unknown, Map<string, string>>();
  for (const slot of slots) {
    const path = slot.get();
    if (!isReference(path)) continue;
    const moved = await newPath(path, slot, (other) => named.has(other.toLowerCase()));
    if (moved === path) continue;
    slot.set(moved);
    if (slot.list) renames.set(slot.list, (renames.get(slot.list) ?? new Map<string, string>()).set(path, moved));
  }
  for (const shot of boardShots(project)) remapRefNotes(shot, renames.get(shot.references) ?? new Map());
}

/**
 * Copies a file from outside the project into the copy, once. It may not take a name that the
 * project uses for another file, also when that one comes later or is missing.
 */
async function bringIn({ dest, stats, broughtIn }: Copy, path: string, isNamed: (path: string) => boolean): Promise<string> {
  const known = broughtIn.get(path);
  if (known) return known;
  await mkdir(join(dest, IMPORTS), { recursive: true });
  const { name, ext } = parse(path);
  const file = await createFresh(
    (free) => copyFile(path, join(dest, IMPORTS, free), constants.COPYFILE_EXCL),
    name,
    ext,
    (taken) => isNamed(IMPORTS + taken),
  );
  broughtIn.set(path, IMPORTS + file);
  stats.filesCopied++;
  stats.absoluteFixed++;
  return IMPORTS + file;
}

/** Every shot's clip once more in one folder, named so that a file browser lists the film in order. */
async function exportStoryboardVideos({ dest, stats }: Copy, project: Project): Promise<void> {
  const used = new Set<string>();
  for (const [index, { video, code, id }] of boardShots(project).entries()) {
    if (!isReference(video) || isOutside(video) || entkommt(video)) continue;
    const clip = join(dest, relNorm(video));
    if (!(await isFile(clip))) continue;
    const name = storyboardName(index + 1, asText(code) || id, extname(clip), used);
    used.add(name.toLowerCase());
    await mkdir(join(dest, CLIPS), { recursive: true });
    await copyFile(clip, join(dest, CLIPS, name));
    stats.storyVideos++;
  }
}

const readProject = async (folder: string): Promise<Project> =>
  JSON.parse(textOf(await readRegular(join(folder, PROJECT_FILE)))) as Project;

const writeProject = ({ dest }: Copy, project: Project): Promise<void> =>
  atomicWrite(join(dest, PROJECT_FILE), JSON.stringify(project, null, 2));

async function copyLean(copy: Copy, includeBackups: boolean): Promise<void> {
  const { source, dest, stats } = copy;
  const project = await readProject(source);
  const copied = new Set<string>();
  await rewrite(project, async (path, slot, isNamed) => {
    if (isOutside(path)) {
      if (!copy.broughtIn.has(path)) {
        if (!(await isFile(path))) {
          reportMissing(stats, slot, path);
          return path;
        }
        count(stats, slot);
      }
      return bringIn(copy, path, isNamed);
    }
    const file = relNorm(path);
    if (entkommt(file)) return path;
    if (copied.has(file)) return file;
    if (!(await isFile(join(source, file)))) {
      reportMissing(stats, slot, path);
      return file;
    }
    await mkdir(dirname(join(dest, file)), { recursive: true });
    await copyFile(join(source, file), join(dest, file));
    copied.add(file);
    stats.filesCopied++;
    count(stats, slot);
    return file;
  });

  stats.lean = true;
  stats.skippedOld = boardShots(project).reduce((dropped, shot) => dropped + trimVersions(shot, copied), 0);
  await exportStoryboardVideos(copy, project);
  for (const folder of includeBackups ? BACKUPS : []) {
    if (await isFolder(join(source, folder))) stats.filesCopied += await copyTree(join(source, folder), join(dest, folder));
  }
  await writeProject(copy, project);
}

async function consolidate(copy: Copy): Promise<void> {
  const { dest, stats } = copy;
  if (!(await isFile(join(dest, PROJECT_FILE)))) return;
  const project = await readProject(dest);
  await rewrite(project, async (path, _slot, isNamed) =>
    isOutside(path) && (await isFile(path)) ? bringIn(copy, path, isNamed) : path,
  );
  for (const slot of assetSlots(project)) {
    const path = slot.get();
    if (slot.silent || !isReference(path)) continue;
    const there = !isOutside(path) && !entkommt(path) && (await isFile(join(dest, relNorm(path))));
    if (there) count(stats, slot);
    else reportMissing(stats, slot, path);
  }
  await exportStoryboardVideos(copy, project);
  await writeProject(copy, project);
}

async function copyWhole(copy: Copy, includeBackups: boolean): Promise<void> {
  copy.stats.filesCopied = await copyTree(
    copy.source,
    copy.dest,
    (folder) => !includeBackups && BACKUPS.includes(basename(folder)),
  );
  try {
    await consolidate(copy);
  } catch (error) {
    copy.stats.warning = `Copied, but consolidating external images failed: ${messageOf(error)}`;
  }
}

/**
 * Copies a project into a new folder inside the chosen one, with every file it names, so that
 * the copy works on another computer. The project itself is only read.
 */
export const collectToFolder = (
  source: string,
  chosenFolder: string,
  { leanImages = false, includeBackups = false }: CollectOptions,
): Promise<CollectedProject> =>
  answering(async () => {
    // Both by their real paths: a link into the project would have the copy copy itself.
    if (isWithin(await realpath(source), await realpath(chosenFolder))) {
      return refuse('Please choose a destination OUTSIDE the current project folder.');
    }
    const name = await createFresh((free) => mkdir(join(chosenFolder, free)), basename(resolve(source)));
    const dest = join(chosenFolder, name);
    const stats: CollectStats = {
      filesCopied: 0, absoluteFixed: 0, imagesCopied: 0, videosCopied: 0, audioCopied: 0, storyVideos: 0, missing: [],
    };
    try {
      await (leanImages ? copyLean : copyWhole)({ source, dest, stats, broughtIn: new Map() }, includeBackups);
    } catch (error) {
      // Why the copying failed matters more than a remainder that would not go.
      await rm(dest, { recursive: true, force: true }).catch(() => undefined);
      throw error;
    }
    return { ok: true as const, dest, stats };
  }, 'Copy failed: ');
