import { constants, copyFile, mkdir, readdir, realpath, rm } from 'node:fs/promises';
import { basename, dirname, extname, join, parse, resolve, win32 } from 'node:path';
import { answering, messageOf, refuse } from '../core/answers.ts';
import { allowedInNames, aroundNumber } from '../core/fileNames.ts';
import { hasExtension, IMAGE_EXTS } from '../core/mediaExtensions.ts';
import { asText, textOrEmpty } from '../core/values.ts';
import { atomicWrite } from '../files/atomicWrite.ts';
import { copyTree } from '../files/copyTree.ts';
import { createFresh } from '../files/createFresh.ts';
import { isFile, isFolder } from '../files/exists.ts';
import { isReallyWithin } from '../files/isWithin.ts';
import { isKeptAside } from '../files/keptAside.ts';
import { mediaFile } from '../files/mediaFile.ts';
import { readRegular } from '../files/regularFile.ts';
import { boardShots } from './boardOrder.ts';
import {
  assetSlots, entkommt, istEingebettet, isStoryboardName, relNorm, remapRefNotes, storyboardName, trimVersions, versionSlots, type AssetSlot,
} from './collectPlan.ts';
import { LOCK_FILE } from './projectFile/lock.ts';
import { textOf } from './projectFile/content.ts';
import { PROJECT_FILE, type Project } from './records.ts';
import type { CollectedProject, CollectOptions, CollectStats } from './types.ts';

/** Tells where a film finds a colour table that was picked for it. */
export type FindTable = (film: string, name: string) => Promise<string | null>;

type Copy = {
  source: string;
  dest: string;
  stats: CollectStats;
  /** The new path of every outside file copied so far. */
  broughtIn: Map<string, string>;
  findTable: FindTable;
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

/**
 * A film from somebody else may name anything that its reader has, and the copy is made to be handed on: only media
 * and colour tables come along.
 */
const toBring = (source: string, path: string): Promise<string | undefined> => mediaFile(source, path, 'picture', 'clip', 'sound', 'table');

async function reportMissing({ source, stats }: Copy, { code, field, silent }: AssetSlot, path: string): Promise<void> {
  const isThere = !entkommt(path) && (await isFile(resolve(source, isOutside(path) ? path : relNorm(path))));
  if (silent && (!isThere || stats.missing.some((one) => one.path === path))) return;
  const lost = isOutside(path) ? 'external file not found on disk' : 'file missing in the project folder';
  stats.missing.push({ shot: code, field, path, reason: isThere ? 'left out: neither a picture, a clip, a sound nor a colour table' : lost });
}

/**
 * The path of a file of the film in the copy. Systems spell letters with marks in two ways, and on most of them a film
 * that says "ü" otherwise than its file's name doesn't find it.
 */
async function composed({ source }: Copy, path: string): Promise<string> {
  const usual = path.normalize('NFC');
  if (usual === path) return path;
  const [own, other] = await Promise.all([path, usual].map((one) => realpath(join(source, relNorm(one))).catch(() => undefined)));
  return own && other && own !== other ? path : usual;
}

const composedName = (name: string, others: ReadonlySet<string>): string => {
  const usual = name.normalize('NFC');
  return others.has(usual) ? name : usual;
};

/** Gives every file reference its path in the copy, and lets the notes on references follow. */
async function rewrite(
  project: Project,
  newPath: (path: string, slot: AssetSlot, isNamed: (path: string) => boolean) => Promise<string>,
  slots = assetSlots(project),
): Promise<void> {
  const named = new Set(slots.map((slot) => relNorm(slot.get()).normalize('NFC').toLowerCase()));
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
  const { name, ext } = parse(path.normalize('NFC'));
  // Other systems can't hold every name, and would lose the file.
  const allowed = allowedInNames(name);
  const [start, end] = hasExtension(path, IMAGE_EXTS) ? aroundNumber(allowed + ext) : [allowed, ext];
  const file = await createFresh(
    (free) => copyFile(path, join(dest, IMPORTS, free), constants.COPYFILE_EXCL),
    start,
    end,
    (taken) => isNamed(IMPORTS + taken),
  );
  broughtIn.set(path, IMPORTS + file);
  stats.filesCopied++;
  stats.absoluteFixed++;
  return IMPORTS + file;
}

/** Copies a file to the place in the copy that it has in the film. */
async function copyOwn({ source, dest, stats }: Copy, file: string, named: string): Promise<void> {
  await mkdir(dirname(join(dest, named)), { recursive: true });
  await copyFile(join(source, file), join(dest, named));
  stats.filesCopied++;
}

/** Every shot's clip once more in one folder, named so that a file browser lists the film in order. */
async function exportStoryboardVideos({ dest, stats }: Copy, project: Project): Promise<void> {
  // The film may play a clip from that very folder.
  const there = await readdir(join(dest, CLIPS)).catch(() => []);
  const used = new Set(there.map((name) => name.toLowerCase()));
  const shots = boardShots(project);
  for (const [index, { video, code, id }] of shots.entries()) {
    if (!isReference(video) || isOutside(video) || entkommt(video)) continue;
    const clip = join(dest, relNorm(video));
    if (!(await isFile(clip))) continue;
    const name = storyboardName(index + 1, shots.length, asText(code) || id, extname(clip), used);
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

/** Another computer may have other tables under the same names, or none. */
async function bringTables({ source, dest, stats, findTable }: Copy, project: Project): Promise<void> {
  const grades = [project, ...boardShots(project)].flatMap(({ grade }) => (grade && textOrEmpty(grade.lut) ? grade : []));
  const names = new Set(grades.map(({ lut }) => lut));
  for (const grade of grades) grade.lut = grade.lut.normalize('NFC');
  for (const name of names) {
    const table = await findTable(source, name);
    const copy = table && join(dest, 'luts', basename(table).normalize('NFC'));
    if (!copy || (await isFile(copy))) continue;
    await mkdir(dirname(copy), { recursive: true });
    await copyFile(table, copy);
    stats.filesCopied++;
  }
}

async function copyLean(copy: Copy, includeBackups: boolean): Promise<void> {
  const { source, dest, stats } = copy;
  const project = await readProject(source);
  const copied = new Set<string>();
  await rewrite(project, async (path, slot, isNamed) => {
    if (isOutside(path)) {
      if (!copy.broughtIn.has(path)) {
        if (!(await toBring(source, path))) {
          await reportMissing(copy, slot, path);
          return path;
        }
        count(stats, slot);
      }
      return bringIn(copy, path, isNamed);
    }
    const file = relNorm(path);
    if (entkommt(file)) return path;
    const named = await composed(copy, file);
    if (copied.has(named)) return named;
    if (!(await toBring(source, file))) {
      await reportMissing(copy, slot, path);
      return named;
    }
    await copyOwn(copy, file, named);
    copied.add(named);
    count(stats, slot);
    return named;
  });

  stats.lean = true;
  for (const slot of versionSlots(project)) {
    const path = asText(slot.get());
    slot.set(copy.broughtIn.get(path) ?? (await composed(copy, path)));
  }
  for (const path of copy.broughtIn.values()) copied.add(path);
  stats.skippedOld = boardShots(project).reduce((dropped, shot) => dropped + trimVersions(shot, copied), 0);
  await bringTables(copy, project);
  await exportStoryboardVideos(copy, project);
  for (const folder of includeBackups ? BACKUPS : []) {
    const backups = join(source, folder);
    if ((await isFolder(backups)) && (await isReallyWithin(source, backups))) stats.filesCopied += await copyTree(backups, join(dest, folder));
  }
  await writeProject(copy, project);
}

async function consolidate(copy: Copy): Promise<void> {
  const { source, dest, stats } = copy;
  if (!(await isFile(join(dest, PROJECT_FILE)))) return;
  const project = await readProject(dest);
  const isCopied = async (path: string): Promise<boolean> => !isOutside(path) && !entkommt(path) && isFile(join(dest, relNorm(path)));
  /** What stays as it is but for its spelling. */
  const kept = async (path: string): Promise<string> => (isOutside(path) || entkommt(path) ? path : composed(copy, path));
  const slots = [...assetSlots(project), ...versionSlots(project)];
  await rewrite(project, async (path, _slot, isNamed) => {
    const named = await kept(path);
    if ((await isCopied(named)) || !(await toBring(source, isOutside(path) ? path : relNorm(path)))) return named;
    if (isOutside(path)) return bringIn(copy, path, isNamed);
    // Folders on another disk are links, which the copy of the whole film has passed over.
    if (!entkommt(path)) await copyOwn(copy, relNorm(path), relNorm(named));
    return named;
  }, slots);
  for (const slot of slots) {
    const path = slot.get();
    if (!isReference(path)) continue;
    if (!(await isCopied(path))) await reportMissing(copy, slot, path);
    else if (!slot.silent) count(stats, slot);
  }
  await bringTables(copy, project);
  await exportStoryboardVideos(copy, project);
  await writeProject(copy, project);
}

/** The clips that an earlier collecting has listed in the film's folder: the copy gets its own. */
async function listedBefore({ source }: Copy): Promise<(path: string) => boolean> {
  const folder = join(source, CLIPS);
  const project = (await isFolder(folder)) ? await readProject(source).catch(() => undefined) : undefined;
  if (!project) return () => false;
  const spelled = (path: string): string => path.normalize('NFC').toLowerCase();
  const named = new Set([...assetSlots(project), ...versionSlots(project)].map((slot) => spelled(resolve(source, relNorm(slot.get())))));
  return (path) => dirname(path) === folder && isStoryboardName(basename(path)) && !named.has(spelled(path));
}

async function copyWhole(copy: Copy, includeBackups: boolean): Promise<void> {
  const isListed = await listedBefore(copy);
  const isLeftOut = (path: string): boolean =>
    // With its lock, the copy would count as open elsewhere on the next machine.
    path === join(copy.source, LOCK_FILE) ||
    // What is in no film yet may be the story of another one.
    isKeptAside(basename(path)) ||
    (!includeBackups && BACKUPS.includes(basename(path))) ||
    isListed(path);
  copy.stats.filesCopied = await copyTree(copy.source, copy.dest, isLeftOut, composedName);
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
  findTable: FindTable = async () => null,
): Promise<CollectedProject> =>
  answering(async () => {
    // Both by their real paths: a link into the project would have the copy copy itself.
    if (await isReallyWithin(source, chosenFolder)) {
      return refuse('Please choose a destination OUTSIDE the current project folder.');
    }
    const name = await createFresh((free) => mkdir(join(chosenFolder, free)), basename(resolve(source)));
    const dest = join(chosenFolder, name);
    const stats: CollectStats = {
      filesCopied: 0, absoluteFixed: 0, imagesCopied: 0, videosCopied: 0, audioCopied: 0, storyVideos: 0, missing: [],
    };
    try {
      await (leanImages ? copyLean : copyWhole)({ source, dest, stats, broughtIn: new Map(), findTable }, includeBackups);
    } catch (error) {
      // Why the copying failed matters more than a remainder that would not go.
      await rm(dest, { recursive: true, force: true }).catch(() => undefined);
      throw error;
    }
    return { ok: true as const, dest, stats };
  }, 'Copy failed: ');
