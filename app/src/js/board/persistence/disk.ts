import { messageOf, refuse, type Answer, type Refusal } from '../../../../core/answers.ts';
import { signal } from '../../../../core/signal.ts';
import { turns } from '../../../../core/turns.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { repairAnchors, snapshotMainLines } from '../../../../project/film-order.ts';
import { same } from '../../../../project/merge.ts';
import { snapshot } from '../../../../project/snapshot.ts';
import { separateTwins } from '../../../../project/twins.ts';
import type { OpenProject, Results, Saving } from '../../../../project/types.ts';
import { ANOTHER_FILM, isOtherFilm, packChanges, packUnsaved, unpackUnsaved } from '../../../../project/unsaved.ts';
import { api } from '../../common/api.ts';
import type { ShotChanges } from '../../common/film/changedShots.ts';
import { mergeFilms } from '../../common/film/mergeFilms.ts';
import { keptName } from '../../common/keptNames.ts';
import { readPreference, writePreference } from '../../common/preferences.ts';
import { board, filmHere, openProject, type BoardProject, type BoardShot } from '../state.ts';
import { boardNow, putOnBoard } from './boardNow.ts';
import { giveWay, inWords } from './inWords.ts';

/** Between the board and the project file. Whatever reads or writes it happens in turn. */

const inTurn = turns();

/** Another film, or another state of it, has taken the place of what was on the board. */
export const filmReplaced = signal();
/** The work of others is about to come onto the board. What the board holds until then is its user's own. */
export const othersWorkComing = signal<BoardProject>();
/** The work of others has come onto the board, beside what the board held before. */
export const othersWorkArrived = signal();
/** Others have gone on with shots that the board has deleted. */
export const deletedChanged = signal<ShotChanges>();

/** What the file is known to hold: whatever the board has more is still to be saved. */
let known: BoardProject;
/** What was sent to be written, while nobody knows whether it has arrived. */
let sent: BoardProject | undefined;

const unsavedKey = (): string => keptName('unsaved', filmHere());

/** Keeps aside what is not on disk, in case the page doesn't live to save it; answers whether that worked. */
export function keepUnsaved(): boolean {
  const packed = packUnsaved([known, ...(sent ? [sent] : []), boardNow()]);
  if (packed !== readPreference(unsavedKey())) writePreference(unsavedKey(), packed);
  return packed === readPreference(unsavedKey());
}

export const hasUnsaved = (): boolean => known !== boardNow();

/** Takes over a film as it was read from its file. */
export function takeFromDisk(loaded: OpenProject): void {
  board.project = loaded;
  board.projectFolder = loaded._folder;
  known = boardNow();
  filmReplaced.tell();
}

function withUnsaved(film: BoardProject): BoardProject {
  try {
    return unpackUnsaved(readPreference(unsavedKey()), film);
  } catch (error) {
    // The film itself must open whatever has become of this.
    console.error('[board] unsaved changes could not be read:', error);
    return film;
  }
}

/** Brings back what an earlier page could not save; answers whether there was anything. */
export function bringBackUnsaved(): boolean {
  const found = withUnsaved(known);
  const isMore = !same(found, known);
  if (isMore) putOnBoard(snapshot(found, known));
  else keepUnsaved();
  return isMore;
}

/** The film as it was last known, with the shots that results have changed since. */
function withResults({ shots, ...rest }: Results): BoardProject {
  const fresh = new Map(shots.map((shot) => [shot.id, shot]));
  const newest = (shot: BoardShot): BoardShot => fresh.get(shot.id) ?? shot;
  const acts = known.acts.map((act) => ({
    ...act,
    layers: act.layers.map((layer) => ({ ...layer, shots: layer.shots.map(newest) })),
  }));
  return { ...known, ...rest, acts };
}

/** The film on disk. While results come in, only those are sent: a long film takes both sides a while. */
async function readFilm(): Promise<BoardProject | Refusal> {
  const results = await api.loadResults(board.projectFolder, openProject()._rev ?? '');
  if (results) return withResults(results);
  const loaded = await api.loadProject();
  if ('error' in loaded) return refuse(loaded.error || 'Project could not be loaded');
  if (loaded._folder !== board.projectFolder) return refuse('Another project is open now.');
  return isOtherFilm(openProject(), loaded) ? refuse(ANOTHER_FILM) : loaded;
}

/** What others have changed since `base` of shots that are no longer on the board. */
function changedWhileGone(base: BoardProject, merged: BoardProject, remote: BoardProject): ShotChanges {
  const before = new Map(boardShots(base).map((shot) => [shot.id, shot]));
  const changed = boardShots(remote).filter((shot) => before.has(shot.id) && before.get(shot.id) !== shot);
  if (!changed.length) return new Map();
  const there = new Set(boardShots(merged).map(({ id }) => id));
  return new Map(changed.filter(({ id }) => !there.has(id)).map((now) => [now.id, { was: before.get(now.id)!, now }]));
}

async function readAndMerge(): Promise<Answer> {
  const loaded = await readFilm();
  if ('error' in loaded) return loaded;
  const [base, local, remote] = [known, boardNow(), snapshot(loaded, known)];
  const merged = snapshot(mergeFilms(base, local, remote), local);
  known = snapshot(remote, merged);
  sent = undefined;
  openProject()._rev = loaded._rev;
  const gone = changedWhileGone(base, merged, remote);
  if (gone.size) deletedChanged.tell(gone);
  if (merged === local) return { ok: true };
  othersWorkComing.tell(local);
  putOnBoard(merged);
  separateTwins(openProject().acts);
  if (local !== base) repairAnchors(openProject().acts, snapshotMainLines(base.acts));
  othersWorkArrived.tell();
  return { ok: true };
}

async function send(state: BoardProject): Promise<Saving> {
  const { _rev } = openProject();
  sent = state;
  const saved = await api.saveProject(await inWords(state, openProject()), _rev);
  sent = undefined;
  if (saved.ok) {
    known = state;
    openProject()._rev = saved._rev;
  }
  return saved;
}

/** Has the main process merge, which lets nobody write in between. What the others have written comes onto the board then. */
async function sendChanges(state: BoardProject): Promise<Answer> {
  sent = state;
  const saved = await api.saveChanges(board.projectFolder, packChanges(known, state));
  sent = undefined;
  if (saved.ok) known = state;
  return saved;
}

/**
 * Others were quicker the last time. Some write shot after shot without a pause, so that whoever reads first and writes
 * then is always late.
 */
let isOutrun = false;

async function write(onDisk: () => void): Promise<Answer> {
  await giveWay();
  for (let state = boardNow(); state !== known; state = boardNow()) {
    if (isOutrun) {
      const saved = await sendChanges(state);
      if (!saved.ok) return saved;
      onDisk();
    } else {
      const saved = await send(state);
      if (saved.ok || !saved.stale) return saved;
    }
    const merged = await readAndMerge();
    if (!merged.ok) return merged.error === ANOTHER_FILM ? merged : refuse(`Could not reload fresh assets; your edits remain on screen. ${merged.error}`);
    isOutrun = boardNow() !== state;
  }
  return { ok: true };
}

const settled = (work: () => Promise<Answer>): Promise<Answer> =>
  inTurn('', work).catch((error: unknown): Refusal => refuse(messageOf(error)));

/**
 * Brings the board to disk, together with what others have written there meanwhile. `onDisk` is told of the first of both,
 * since reading a long film takes as long again.
 */
export const writeBoard = (onDisk: () => void): Promise<Answer> => settled(() => write(onDisk).finally(keepUnsaved));

let waiting: Promise<Answer> | undefined;

/**
 * Brings what others have written onto the board, beside what is not saved yet. A reading that has not begun yet serves
 * everybody who asks for one: others may write faster than a long film is read, and a save would wait behind them all.
 */
export const mergeFromDisk = (): Promise<Answer> =>
  (waiting ??= settled(() => {
    waiting = undefined;
    return readAndMerge();
  }));

/** Puts a backup in the place of the film, whose own state is kept as a backup too. */
export const restoreBackup = (filename: string): Promise<Answer> =>
  settled(async () => {
    const restored = await api.restoreBackup(filename);
    if (restored.ok) takeFromDisk(restored.data);
    return restored;
  });
