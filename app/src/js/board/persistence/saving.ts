import { refuse, type Answer } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { toast } from '../../common/toast.ts';
import { board } from '../state.ts';
import { hasUnsaved, keepUnsaved, mergeFromDisk, restoreBackup, writeBoard } from './disk.ts';
import { setSaveStatus } from './indicator.ts';

/** When the board goes to disk. Whatever others write meanwhile is merged with it. */

const READING_MS = 8000;
const SAVE_AFTER_MS = 400;
const READ_AFTER_MS = 100;
const PATIENCE_MS = 5000;

let pending: ReturnType<typeof setTimeout> | undefined;
let writesUnderWay = 0;
let isKeeping = false;

function cancelPending(): void {
  clearTimeout(pending);
  pending = undefined;
}

/** What others made is on disk, and not yet on the board. */
export const tellNotRefreshed = (reason: string): void =>
  toast(`Could not refresh the project. Your edits remain on screen.\n${reason}`, READING_MS);

/**
 * Whether a batch or the assistant is at work on the film. The board saves and changes it all the same, so that the next
 * shot is ordered as the user wants it by now. Only what would take the film from under that work waits for its end.
 */
export const areOthersAtWork = (): boolean => board.batchInFlight || board.agentInFlight;

/** Writes whatever is unsaved. */
export async function writeNow(): Promise<Answer> {
  cancelPending();
  const silence = setTimeout(setSaveStatus, PATIENCE_MS, 'waiting');
  const tell = (status: string): void => {
    clearTimeout(silence);
    // What was changed since then has a save of its own, which tells.
    if (pending === undefined && writesUnderWay === 1) setSaveStatus(status);
  };
  writesUnderWay++;
  const saved = await writeBoard(() => tell('saved'));
  tell(saved.ok ? 'saved' : 'error');
  writesUnderWay--;
  return saved;
}

async function autosave(): Promise<Answer> {
  const saved = await writeNow();
  if (!saved.ok) toast(`SAVE ERROR: ${saved.error}`);
  return saved;
}

/** Once for all changes of a moment, and before anything else happens: the page may crash at any time. */
function keepSoon(): void {
  if (isKeeping) return;
  isKeeping = true;
  queueMicrotask(() => {
    isKeeping = false;
    keepUnsaved();
  });
}

/**
 * Called after every change. The changes of one moment are written together; with `immediate` the
 * answer tells how the write went.
 */
export async function save(immediate = false): Promise<Answer | undefined> {
  if (!board.project) return undefined;
  setSaveStatus('saving');
  cancelPending();
  if (immediate) return autosave();
  keepSoon();
  pending = setTimeout(autosave, SAVE_AFTER_MS);
  return undefined;
}

/** Before anything is made of the film on disk, such as a copy or an export, or the main process changes it. */
export async function saveAll(): Promise<Answer> {
  if (!board.project) return { ok: true };
  const saved = await writeNow();
  // Somebody may have gone on typing meanwhile.
  return saved.ok && pending !== undefined ? saveAll() : saved;
}

/** Before what can't be done while others are at work on the film. */
export const flushPendingSave = async (doing = 'leaving'): Promise<Answer> =>
  areOthersAtWork() ? refuse(`Generation is still running. Wait for it to finish or stop it before ${doing}.`) : saveAll();

/** For a page that goes away without having been asked: nobody waits for the answer. */
export function sendPending(): void {
  if (!board.project) return;
  keepUnsaved();
  if (pending === undefined) return;
  cancelPending();
  api.saveProject(board.project, board.project._rev).catch(() => undefined);
}

/** After the main process has worked on the film: its work comes to the board, beside what is unsaved there. */
export async function reloadProjectFromDisk(): Promise<Answer> {
  const merged = await mergeFromDisk();
  // Others may write without a pause, and would put off for ever a save that is about to begin.
  if (pending === undefined && !writesUnderWay && hasUnsaved()) void save();
  return merged;
}

let reading: Promise<unknown> | undefined;

/** One reading serves everything that asks for it in the same moment. */
export const reloadSoon = (): Promise<unknown> =>
  (reading ??= new Promise((resolve) => setTimeout(resolve, READ_AFTER_MS)).then(() => {
    reading = undefined;
    return reloadProjectFromDisk();
  }));

/** Takes the film back to a backup, once everything on the board is on disk and so in the backup made of it. */
export async function restoreFromBackup(filename: string): Promise<Answer> {
  const saved = await flushPendingSave('restoring a backup');
  return saved.ok ? restoreBackup(filename) : saved;
}
