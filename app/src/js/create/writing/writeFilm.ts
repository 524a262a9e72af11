import { answering, isRefusal, refuse, type Refusal } from '../../../../core/answers.ts';
import { repairAnchors, snapshotMainLines } from '../../../../project/film-order.ts';
import { snapshot } from '../../../../project/snapshot.ts';
import type { OpenProject, Saving } from '../../../../project/types.ts';
import { api } from '../../common/api.ts';
import { showFilm } from '../film.ts';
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
  if (loaded._folder === S.folder) return loaded;
  return { ...refuse('Projektdatei konnte nicht gelesen werden.'), because: 'elsewhere' };
}

const isFilm = (answer: OpenProject | Refusal): answer is OpenProject => 'acts' in answer;

async function write(change: Change): Promise<Written | Unwritten> {
  for (;;) {
    const read = await readFilm();
    if (!isFilm(read)) return read;
    const { _folder, _rev } = read;
    const before = snapshot(read, latest);
    const lines = snapshotMainLines(before.acts);

    const film = await answering(() => change(read) ?? read, T('Änderung fehlgeschlagen: '));
    if (!isFilm(film)) return film;
    const repaired = await answering(() => repairAnchors(film.acts, lines), T('Die Anker ließen sich nicht nachziehen — nichts gespeichert: '));
    if (isRefusal(repaired)) return repaired as Refusal;
    const after = snapshot(film, before);
    latest = after;
    if (after === before) {
      // Others may have written more than the desk has heard of.
      if (hasProject() && S.folder === _folder && S.project?._rev !== _rev) showFilm({ ...film, _folder, _rev });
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
