import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { atomicWrite } from '../../files/atomicWrite.ts';
import { ifThere } from '../../files/ifThere.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import type { BackupEntry } from '../types.ts';

export const BACKUP_DIR = '.zemro-backups';
/** Of an earlier version: read, never written. */
const LEGACY_BACKUP_DIR = '.planquet-backups';

const KEEP_RECENT = 5;
const KEEP_HOURLY = 12;
const KEEP_DAILY = 7;
const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

const STAMP = /^zolt-project-(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z/;

const backupName = (time: number, reason: string): string =>
  `zolt-project-${new Date(time).toISOString().replace(/[:.]/g, '-')}${reason && `-${reason}`}.json`;

/** When a backup was made, as its name tells; not a number without a stamp in it. */
function backupTime(name: string): number {
  const [, day, hours, minutes, seconds, ms] = STAMP.exec(name) ?? [];
  return Date.parse(`${day}T${hours}:${minutes}:${seconds}.${ms}Z`);
}

/** Only names that are nothing but a stamp age out; a copy whose name says why it was made stays. */
const isPlain = (name: string): boolean => !Number.isNaN(backupTime(name)) && name.replace(STAMP, '') === '.json';

/** Backups from while a clock was ahead stand behind all others: nobody knows how old they are. */
export const futureLast = <T>(newestFirst: readonly T[], timeOf: (backup: T) => number, now = Date.now()): T[] => [
  ...newestFirst.filter((backup) => !(timeOf(backup) > now)),
  ...newestFirst.filter((backup) => timeOf(backup) > now),
];

/** Which backups have served their time: all but the newest few and one for each recent hour and day. */
export function outdatedBackups(names: readonly string[], now = Date.now()): string[] {
  const newestFirst = futureLast(names.filter(isPlain).sort().reverse(), backupTime, now);
  const hours = new Set<number>();
  const days = new Set<number>();
  const isFirstOf = (span: Set<number>, spanMs: number, limit: number, name: string): boolean => {
    const bucket = Math.floor(backupTime(name) / spanMs);
    if (span.size >= limit || span.has(bucket)) return false;
    span.add(bucket);
    return true;
  };
  return newestFirst.filter((name, position) => {
    const kept = [
      position < KEEP_RECENT,
      isFirstOf(hours, HOUR_MS, KEEP_HOURLY, name),
      isFirstOf(days, DAY_MS, KEEP_DAILY, name),
    ];
    return !kept.includes(true);
  });
}

/** Keeps a copy of the project file's content; a reason in its name protects it for good. */
export async function writeBackup(folder: string, content: Uint8Array, reason = ''): Promise<string> {
  const backups = join(folder, BACKUP_DIR);
  await mkdir(backups).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EEXIST') throw error;
  });
  const taken = await readdir(backups);
  let time = Date.now();
  while (taken.includes(backupName(time, reason))) time++;
  const name = backupName(time, reason);
  await atomicWrite(join(backups, name), content);
  const outdated = outdatedBackups([...taken, name], time);
  // Where a link leads out of the film, the backups there may be those of another.
  if (!outdated.length || !(await isReallyWithin(folder, backups))) return name;
  for (const old of outdated) {
    // One that cannot be deleted now is outdated next time as well.
    await rm(join(backups, old), { force: true }).catch(() => undefined);
  }
  return name;
}

const newerFirst = (a: BackupEntry, b: BackupEntry): number =>
  compare(b.timestamp, a.timestamp) || compare(b.filename, a.filename);

const compare = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

/** Every backup of a project, newest first. */
export async function listBackups(folder: string): Promise<BackupEntry[]> {
  const entries = new Map<string, BackupEntry>();
  for (const directory of [BACKUP_DIR, LEGACY_BACKUP_DIR]) {
    for (const filename of (await ifThere(readdir(join(folder, directory)))) ?? []) {
      if (entries.has(filename) || !/^zolt-project-.*\.json$/s.test(filename)) continue;
      const path = join(folder, directory, filename);
      const file = await ifThere(stat(path));
      if (!file) continue;
      // A copied folder may have lost the times of its files; the names still tell.
      const timestamp = new Date(backupTime(filename) || file.mtime).toISOString();
      entries.set(filename, { filename, path, timestamp, size: file.size });
    }
  }
  return [...entries.values()].sort(newerFirst);
}
