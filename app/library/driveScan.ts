import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isFolder } from '../files/exists.ts';
import { inTime } from '../files/inTime.ts';
import { PROJECT_FILE, summaryOf } from '../project/projectFile/index.ts';
import type { ScanHit, ScanResult } from '../project/types.ts';

/** Finds films that nobody remembers the folder of. */

const TIME_LIMIT_MS = 300_000;
const REPORT_EVERY_MS = 250;
/** A sleeping disk takes a few seconds to wake. */
const FOLDER_WITHIN_MS = 10_000;
/** More would keep the rest of the studio waiting for the disk. */
const AT_ONCE = 8;
/** What is larger is no film, and would take long to parse. */
const SIZE_LIMIT = 50_000_000;

/** Folders of systems, programs and tools, which hold many files and no films. */
const SCAN_SKIP_DIRS = new Set([
  '$RECYCLE.BIN', 'System Volume Information', 'Recovery', 'Windows', 'Program Files', 'Program Files (x86)',
  'ProgramData', 'AppData', 'Library', 'Cache', 'Caches', 'tmp', 'temp', 'Temp', 'node_modules', 'venv', '__pycache__',
  'dist', 'build', 'out',
]);

const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

/** Where a scan can start: the drives on Windows, elsewhere the home folder and where drives are mounted. */
export async function listDrives(system: NodeJS.Platform, home: string, isThere = isFolder): Promise<string[]> {
  const roots = system === 'win32' ? LETTERS.map((letter) => `${letter}:\\`) : [home, '/Volumes', '/mnt'];
  const there = await Promise.all(roots.map((root) => inTime(isThere(root))));
  return roots.filter((_root, index) => there[index]);
}

async function hitIn(folder: string): Promise<ScanHit | undefined> {
  try {
    const path = join(folder, PROJECT_FILE);
    const { size, mtimeMs, mtime } = await stat(path);
    if (size === 0 || size >= SIZE_LIMIT) return undefined;
    return {
      folder,
      ...summaryOf(await readFile(path), basename(folder)),
      modifiedTs: mtimeMs,
      modifiedStr: mtime.toISOString().slice(0, 19).replace('T', ' '),
      sizeKB: Math.round(size / 1024),
    };
  } catch {
    return undefined;
  }
}

export async function scanDrives(
  roots: readonly string[],
  maxDepth: number,
  report: (msg: string, count: number) => void,
): Promise<ScanResult> {
  // A clock that is set right meanwhile must not end the search.
  const start = performance.now();
  const seen = new Set<string>();
  const found: ScanHit[] = [];
  let foldersScanned = 0;
  let reportedAt = start;
  const isTimeOver = (): boolean => performance.now() - start > TIME_LIMIT_MS;

  /** Looks into one folder and answers the folders in it that are worth a look. */
  async function look(folder: string): Promise<string[]> {
    // Two roots may lead to the same folder.
    const place = await realpath(folder).catch(() => undefined);
    if (place === undefined || seen.has(place)) return [];
    seen.add(place);
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => undefined);
    if (!entries) return [];
    foldersScanned += 1;
    if (performance.now() - reportedAt > REPORT_EVERY_MS) {
      reportedAt = performance.now();
      report(folder, foldersScanned);
    }
    const hit = entries.some(({ name }) => name === PROJECT_FILE) && (await hitIn(folder));
    if (hit) found.push(hit);
    const inner = entries.filter((entry) => entry.isDirectory());
    const isPassedOver = ({ name }: { name: string }): boolean => name.startsWith('.') || SCAN_SKIP_DIRS.has(name);
    // A film may be called like them: it is looked for there, and no further.
    for (const { name } of inner.filter(isPassedOver)) {
      const film = await hitIn(join(folder, name));
      if (film) found.push(film);
    }
    return inner.filter((entry) => !isPassedOver(entry)).map(({ name }) => join(folder, name));
  }

  for (const root of roots) {
    report(`Starting ${root}`, foldersScanned);
    let level = [root];
    // Films lie near the root more often than deep down, and the time may run out.
    for (let depth = 0; depth <= maxDepth; depth++) {
      const inner: string[][] = [];
      for (let at = 0; at < level.length && !isTimeOver(); at += AT_ONCE) {
        const looks = level.slice(at, at + AT_ONCE).map((folder) => inTime(look(folder), FOLDER_WITHIN_MS));
        const answers = await Promise.all(looks);
        // The drive has gone silent: every further question would only take a thread from the other drives.
        if (answers.every((answer) => answer === undefined)) break;
        inner.push(...answers.map((answer) => answer ?? []));
      }
      level = inner.flat();
    }
  }
  report('Done', foldersScanned);
  found.sort((a, b) => b.modifiedTs - a.modifiedTs);
  return { found, foldersScanned, durationMs: Math.round(performance.now() - start), timedOut: isTimeOver() };
}
