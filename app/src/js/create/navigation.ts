import { answering, isRefusal, messageOf } from '../../../core/answers.ts';
import { api } from '../common/api.ts';
import { findOperation, publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { holdsUnsaved } from '../common/surfaces.ts';
import { markWayBack } from '../common/wayBack.ts';
import { filmKnown, forgetFilm } from './film.ts';
import { closeAllOverlays } from './overlays.ts';
import { render } from './render.ts';
import { hasProject, S } from './state.ts';
import { T } from './texts/index.ts';
import { BUSY, isBusy, toast } from './work.ts';
import { settled } from './writing/writeFilm.ts';

/** The ways off the desk, and back from a film to the list of films. */

/** A script that was paid for and is in no film yet is offered instead of the way out. */
export const holdsDraft = (): boolean => findOperation('holdNewFilmDraft')?.() === true;

/** The ways off stand beside an open sheet, which goes with them. */
export const mayDropSheet = async (): Promise<boolean> =>
  !holdsUnsaved() ||
  ask({
    title: 'Ohne Sichern verlassen?',
    message: 'Was du im offenen Blatt eingegeben hast, ist noch nicht gesichert und ginge verloren.',
    yes: 'OK',
    no: 'ABBRECHEN',
    danger: true,
  });

export async function leaveFor(page: 'settings' | 'storyboard' | 'projects' | 'create'): Promise<void> {
  await settled();
  await api.navigate(page);
}

export async function toSettings(): Promise<void> {
  if (holdsDraft()) return;
  if (S.scriptInFlight) return toast(BUSY);
  closeAllOverlays();
  markWayBack('create');
  await leaveFor('settings');
}

const PATIENCE_MS = 5000;

/** Leaving would take away the bar of work that goes on, and the key that stops it. */
async function toWorkspace(): Promise<void> {
  // A drive that has stopped answering keeps nobody on the desk.
  await Promise.race([filmKnown, new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
  if (holdsDraft()) return;
  if (isBusy()) return;
  if (!(await mayDropSheet())) return;
  await leaveFor(hasProject() ? 'storyboard' : 'projects');
}

export async function loadProjects(): Promise<void> {
  const films = await answering(() => api.listProjects());
  S.projects = Array.isArray(films) ? films : [];
  if (isRefusal(films)) toast(T('Projektliste konnte nicht gelesen werden: ') + (films as { error: string }).error);
}

/** The film stays open in the main process: choosing one, the same included, opens it anew. */
async function backToFilms(): Promise<void> {
  if (!hasProject() || isBusy() || !(await mayDropSheet()) || S.busy) return;
  forgetFilm();
  await loadProjects();
  render();
}

export function tellFailures(): void {
  addEventListener('unhandledrejection', ({ reason }) => toast(`⚠ ${reason ? messageOf(reason) : T('Unerwarteter Fehler')}`));
}

publish({ toSettings, toWorkspace, backToFilms });
