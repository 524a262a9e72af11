import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { isDict, type Dict } from '../../core/values.ts';
import { replaceForGood, unfinished, writeFlushed } from '../../files/atomicWrite.ts';
import { ifThere } from '../../files/ifThere.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { readRegular } from '../../files/regularFile.ts';
import { SCHEMA_VERSION } from '../records.ts';
import { BACKUP_DIR, writeBackup } from './backups.ts';
import { digestOf, isNewerFormat, projectIn } from './content.ts';
import { inSlices } from './inSlices.ts';
import { refuseForeignLock } from './lock.ts';
import {
  countsOf, isUnmounted, memoryOf, movesOn, projectPath, revisionNow, setAside, stateOf, unreachable, type Counts,
  type Memory, type Seen,
} from './memory.ts';
import { handBack, storedForm } from './storedForm.ts';

const BACKUP_MIN_INTERVAL_MS = 60_000;
const LEFTOVER_AFTER_MS = 3_600_000;

const CHANGED_OUTSIDE =
  'Project changed outside this window. Reload the project before saving; your unsaved edits are still in this window.';

/** The revision the project has on disk now, or that nothing was written because the file has moved on. */
export type Saved = { ok: true; _rev: string } | (Refusal & { stale: true });

/** Below a handful, losing most is ordinary work. */
const isBigDrop = (before: Counts, now: Counts): boolean =>
  (['shots', 'media', 'clips'] as const).some((what) => before[what] >= 4 && now[what] < before[what] / 2);

type Writing = {
  settles?: boolean;
  /** The board takes its own deletions back, but nobody else's. */
  isByTool?: boolean;
};

const lacksAny = (ids: ReadonlySet<unknown>, of: ReadonlySet<unknown>): boolean => [...of].some((id) => !ids.has(id));

/**
 * Whether a copy has to be kept of what a tool is about to delete, also where something else takes its place. The first
 * of several deletions in a row has one for all.
 */
function beginsDeletion(memory: Memory, now: Counts, isByTool: boolean): boolean {
  const { counts, isDeleting = false } = memory;
  const deletes = isByTool && counts !== undefined && lacksAny(now.ids, counts.ids);
  memory.isDeleting = deletes && !lacksAny(counts.ids, now.ids);
  return deletes && !isDeleting;
}

async function backUp(folder: string, replaced: Buffer | undefined, found: string, now: Counts, isByTool: boolean): Promise<void> {
  const memory = memoryOf(folder);
  const before = memory.counts;
  const reason = before && isBigDrop(before, now) ? `drop-${before.shots}to${now.shots}` : '';
  const isForeign = memory.seen !== undefined && memory.seen.rev !== found;
  const since = Date.now() - memory.backedUpAt;
  // The clock may have been ahead when the last one was made.
  const isDue = beginsDeletion(memory, now, isByTool) || since < 0 || since >= BACKUP_MIN_INTERVAL_MS;
  const what = `${found} ${reason}`;
  // A save that fails is tried again and again; one copy of what it would replace is enough.
  if (!(reason || isForeign || isDue) || memory.backedUp === what) return;
  try {
    const name = await writeBackup(folder, replaced ?? (await readRegular(projectPath(folder))), reason);
    Object.assign(memory, { backedUpAt: Date.now(), backedUp: what });
    if (reason) console.warn(`[projectFile] from ${before?.shots} to ${now.shots} shots; kept before: ${name}`);
  } catch (error) {
    // Somebody else's work is not replaced without a copy. Our own saves do not fail for want of one.
    if (isForeign) throw error;
    console.warn(`[projectFile] no backup: ${messageOf(error)}`);
  }
}

/** Removes what saves cut short by a power cut have left behind; young files may still be written. */
async function removeLeftovers(folder: string): Promise<void> {
  for (const place of [folder, join(folder, BACKUP_DIR)]) {
    const names = ((await ifThere(readdir(place))) ?? []).filter((name) => /^(zolt-project|agent-session|\.zemro-).*\.tmp$/s.test(name));
    if (!names.length || !(await isReallyWithin(folder, place))) continue;
    for (const path of names.map((name) => join(place, name))) {
      const file = await ifThere(stat(path));
      if (file && Date.now() - file.mtimeMs > LEFTOVER_AFTER_MS) await rm(path, { force: true });
    }
  }
}

function saved(memory: Memory, seen: Seen, counts: Counts): Saved {
  Object.assign(memory, { seen, written: seen.rev, counts });
  return { ok: true, _rev: seen.rev };
}

const opens = (content: Buffer): Promise<boolean> =>
  projectIn(content).then(
    () => true,
    (error: unknown) => isNewerFormat(error),
  );

/**
 * Writes a project unless the file holds it already. With the revision the project was read at, a
 * file that has moved on since is left alone; without one, what it holds is backed up first.
 */
export async function writeProject(folder: string, project: Dict, rev?: string, { settles, isByTool = false }: Writing = {}): Promise<Saved> {
  if (!isDict(project)) throw new Error('There is no project to save.');
  // Before the lock, which a folder that was renamed seems to have lost.
  if (!(await ifThere(stat(folder)))) throw unreachable(folder);
  await refuseForeignLock(folder, 'saving');
  if (!(typeof project.schemaVersion === 'number' && project.schemaVersion >= SCHEMA_VERSION)) {
    project.schemaVersion = SCHEMA_VERSION;
  }
  const content = await inSlices(storedForm(project, { settles }));
  try {
    return await writeContent(folder, content, countsOf(project), isByTool, rev);
  } finally {
    handBack(content);
  }
}

async function writeContent(folder: string, content: Buffer, counts: Counts, isByTool: boolean, rev?: string): Promise<Saved> {
  const memory = memoryOf(folder);
  const digest = digestOf(content);
  for (;;) {
    const { content: replaced, state, rev: found } = await revisionNow(folder);
    if (found === digest) return saved(memory, { rev: digest, state }, counts);
    if (found === undefined && (await isUnmounted(folder))) throw unreachable(folder);
    let isDamaged = false;
    if (found !== undefined && rev !== undefined && rev !== found) {
      // Damaged since it was last seen here, the film is whole in one place only: with whoever saves it now.
      isDamaged = rev === memory.seen?.rev && replaced !== undefined && !(await opens(replaced));
      if (isDamaged && (await movesOn(folder, state))) continue;
      if (!isDamaged) return { ...refuse(CHANGED_OUTSIDE), stale: true };
    }
    if (found !== undefined && rev === undefined && memory.written === digest) throw new Error(CHANGED_OUTSIDE);

    const temporary = unfinished(projectPath(folder));
    try {
      // Before the backup, which must not take the last space on the disk from it.
      await writeFlushed(temporary, content);
      if (found !== undefined && !isDamaged) await backUp(folder, replaced, found, counts, isByTool);
      const written = { rev: digest, state: await stateOf(temporary) };
      // Another running copy may have saved in the meantime; then its film is the one to look at.
      if (state !== (await stateOf(projectPath(folder)))) continue;
      if (isDamaged) await setAside(folder);
      await replaceForGood(temporary, projectPath(folder));
      if (memory.written === undefined) {
        await removeLeftovers(folder).catch((error: unknown) => console.warn(`[projectFile] ${messageOf(error)}`));
      }
      return saved(memory, written, counts);
    } catch (error) {
      throw (error as NodeJS.ErrnoException).code === 'ENOENT' ? unreachable(folder, error) : error;
    } finally {
      await rm(temporary, { force: true }).catch(() => undefined);
    }
  }
}
