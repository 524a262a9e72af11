import { answering, isRefusal, refuse, type Refusal } from '../../../../core/answers.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { repairAnchors, snapshotMainLines } from '../../../../project/film-order.ts';
import { repairShot } from '../../../../project/normalForm/shot.ts';
import { snapshot } from '../../../../project/snapshot.ts';
import type { OpenProject, Saving } from '../../../../project/types.ts';
import { packChanges } from '../../../../project/unsaved.ts';
import { api } from '../../common/api.ts';
import { isShown, showFilm } from '../film.ts';
import { hasProject, S } from '../state.ts';
import { T } from '../texts/index.ts';

/**
 * The one way from the desk into the film's file. The desk itself holds nothing unsaved: each change is made to the
 * film as others may have left it a moment ago.
 */

/** Changes the film it is handed, or answers another in its place, or why it can't. What it throws is told as well. */
export type Change = (film: OpenProject) => OpenProject | Refusal | void;

/** The film before and after a change, as states that share what they have in common. */
export type Written = { ok: true; before: OpenProject; after: OpenProject };

export type Unwritten = Refusal & {
  /** It could not be read, or another film is open by now. */
  because?: 'unreadable' | 'elsewhere';
};

let latest: OpenProject | undefined;

async function readFilm(): Promise<OpenProject | Unwritten> {
  const loaded = await answering(() => api.loadProject());
  if (!('acts' in loaded)) {
    const reason = loaded.error || T('unbekannt');
    return { ...refuse(T('Der Film ließ sich zum Speichern nicht lesen: ') + reason), because: 'unreadable' };
  }
  if (isShown(loaded)) return loaded;
  return { ...refuse('Projektdatei konnte nicht gelesen werden.'), because: 'elsewhere' };
}

const isFilm = (answer: OpenProject | Refusal): answer is OpenProject => 'acts' in answer;

/** Leaves of the changed shots what a load would make of them, or a step back would take its corrections for others' work. */
function inOrder(film: OpenProject, before: OpenProject): OpenProject {
  const known = new Set(boardShots(before));
  const after = snapshot(film, before);
  const shots = boardShots(film);
  for (const [index, shot] of boardShots(after).entries()) if (!known.has(shot)) repairShot(shots[index]!);
  return snapshot(film, after);
}

/** Others may write shot after shot without a pause, so that whoever reads first and writes then is always late. */
const MOST_LATE = 2;

async function write(change: Change): Promise<Written | Unwritten> {
  for (let late = 0; ; late++) {
    const read = await readFilm();
    if (!isFilm(read)) return read;
    const { _folder, _rev } = read;
    const before = snapshot(read, latest);
    const lines = snapshotMainLines(before.acts);

    const film = await answering(() => change(read) ?? read, T('Änderung fehlgeschlagen: '));
    if (!isFilm(film)) return film;
    const repaired = await answering(() => repairAnchors(film.acts, lines), T('Die Anker ließen sich nicht nachziehen — nichts gespeichert: '));
    if (isRefusal(repaired)) return repaired as Refusal;
    const after = inOrder(film, before);
    latest = after;
    if (after === before) {
      // Others may have written more than the desk has heard of.
      if (hasProject() && S.folder === _folder && S.project?._rev !== _rev) showFilm({ ...film, _folder, _rev });
      return { ok: true, before, after };
    }

    if (late >= MOST_LATE) {
      const merged = await answering(() => api.saveChanges(_folder, packChanges(before, after)));
      if (!merged.ok) return merged;
      const now = await readFilm();
      if (isFilm(now) && hasProject()) showFilm(now);
      return { ok: true, before, after };
    }
    const saved = await answering<Saving>(() => api.saveProject({ ...film, _folder }, _rev));
    if (saved.ok) {
      // The user may have gone back to the list of films meanwhile.
      if (hasProject() && S.folder === _folder) showFilm({ ...film, _folder, _rev: saved._rev });
      return { ok: true, before, after };
    }
    if (!('stale' in saved && saved.stale)) return refuse(saved.error || 'Speichern fehlgeschlagen.');
  }
}

let underWay: Promise<unknown> = Promise.resolve();

/** Begins anew whenever somebody else was faster. Without a difference nothing is written. */
export function writeFilm(change: Change): Promise<Written | Unwritten> {
  const writing = write(change);
  underWay = Promise.allSettled([underWay, writing]);
  return writing;
}

/** For whoever takes the page away: the film then holds what its user did last. */
export const settled = (): Promise<unknown> => underWay;
