import { answering, isRefusal } from '../../../core/answers.ts';
import { signal } from '../../../core/signal.ts';
import { isDict } from '../../../core/values.ts';
import { orderedShots } from '../../../project/film-order.ts';
import type { OpenProject } from '../../../project/types.ts';
import { isOtherFilm } from '../../../project/unsaved.ts';
import { api } from '../common/api.ts';
import { inSlices } from '../common/slices.ts';
import { pickModelKey } from './models.ts';
import { render } from './render.ts';
import { S, type DeskShot } from './state.ts';
import { T } from './texts/index.ts';
import { toast } from './work.ts';

/** The film that the desk shows. */

/** From here on a run of small pictures is worth telling about. */
const MANY = 8;

let lastRun = 0;

const liesInFile = ({ src }: DeskShot): boolean => src !== '' && !/^(data|https?):/i.test(src);

async function ensureSlice(shots: readonly DeskShot[], isLatest: () => boolean): Promise<void> {
  const made: unknown = await api.ensureThumbs(shots.map(({ id, src }) => ({ id, src }))).catch(() => null);
  if (!isLatest()) return;
  for (const shot of shots) {
    const thumb = isDict(made) && Object.hasOwn(made, shot.id) && made[shot.id];
    shot._thumb = typeof thumb === 'string' ? thumb : '';
  }
  render();
}

/** Has every still of the film shown as a small picture. A film that was just opened may need many. */
async function ensureThumbs(isOpening: boolean): Promise<void> {
  const run = ++lastRun;
  const isLatest = (): boolean => run === lastRun;
  const shots = S.shots.filter(liesInFile);
  const missing = shots.filter(({ _thumb }) => !_thumb);
  const isLong = isOpening && missing.length > MANY;
  if (isLong) toast(`Bereite ${missing.length} Vorschaubilder vor …`);
  // Those that have one may have a newer still behind the same path.
  await inSlices([...missing, ...shots.filter(({ _thumb }) => _thumb)], (slice) => ensureSlice(slice, isLatest), isLatest);
  if (!isLatest()) return;
  S.thumbsDone = true;
  render();
  if (isLong) toast(missing.some(({ _thumb }) => _thumb) ? 'Vorschaubilder fertig.' : 'Vorschaubilder ließen sich nicht erzeugen.');
}

/** Whether a film as it was just read is the one that the desk shows: another may lie in its folder by now. */
export const isShown = (film: OpenProject): boolean => film._folder === S.folder && !(S.project && isOtherFilm(S.project, film));

/** Shows the film as it was just read from disk. The small pictures of stills that are the same stay. */
export function showFilm(project: OpenProject, isOpening = false): void {
  const known = new Map(S.shots.map((shot) => [shot.id, shot]));
  const selected = S.shots[S.sel]?.id;
  S.project = project;
  S.folder = project._folder || S.folder;
  S.characters = project.characters;
  // An agent may have given the film another.
  S.modelKey = pickModelKey();
  S.shots = orderedShots(project.acts);
  for (const shot of S.shots) {
    const before = known.get(shot.id);
    if (before?.src === shot.src) shot._thumb = before._thumb;
  }
  // Others may have put shots in front of the selected one.
  const place = S.shots.findIndex(({ id }) => id === selected);
  S.sel = place < 0 ? Math.max(0, Math.min(S.sel, S.shots.length - 1)) : place;
  render();
  void ensureThumbs(isOpening);
}

/** Begins to work on a film that was just opened. */
export function takeFilm(project: OpenProject): void {
  forgetFilm();
  S.step = orderedShots(project.acts).length ? 1 : 0;
  showFilm(project, true);
}

/** Whatever belongs to the film that was shown goes with it. */
export const filmForgotten = signal();

/** Leaves the desk without a film; the main process keeps it open. */
export function forgetFilm(): void {
  // Small pictures that are still on their way belong to that film.
  lastRun += 1;
  Object.assign(S, { project: null, folder: '', shots: [], characters: [], sel: 0, step: 1, thumbsDone: false });
  filmForgotten.tell();
}

/** The film that the main process holds already, when the user comes over from the board. */
export async function adoptOpenProject(): Promise<void> {
  const loaded = await answering(() => api.loadProject());
  if (!isRefusal(loaded) && 'acts' in loaded) takeFilm(loaded);
}

let know = (): void => undefined;
/** Whoever is quicker than the desk waits for this: until then nobody can say that no film is open. */
export const filmKnown = new Promise<void>((resolve) => (know = resolve));
export const tellFilmKnown = (): void => know();

/** Shows what others have written into the film, such as a still that was just made. */
export async function reloadShots(): Promise<void> {
  const loaded = await answering(() => api.loadProject());
  if (!('acts' in loaded)) return toast(T('Projektdatei konnte nicht gelesen werden: ') + loaded.error);
  if (S.project && isShown(loaded)) showFilm(loaded);
}
