import { api } from '../common/api.ts';
import { holdsUnsaved } from '../common/surfaces.ts';
import { beforeClosing } from '../common/window.ts';
import { installControls } from './controls.ts';
import { buildDial } from './dial/index.ts';
import { adoptOpenProject, tellFilmKnown } from './film.ts';
import { installHover } from './hoverInfo.ts';
import { loadModels } from './models.ts';
import { loadProjects } from './navigation.ts';
import { findDraft, isDraftSafe } from './newFilm/draft.ts';
import { installProgress } from './progress.ts';
import { render } from './render.ts';
import { S } from './state.ts';
import { takePlace } from './texts/switching.ts';
import { settled } from './writing/writeFilm.ts';

async function loadPresets(): Promise<void> {
  S.presets = await api.listPrompts();
  if (S.presets.length && !S.presets.some(({ id }) => id === S.presetId)) S.presetId = S.presets[0]!.id;
}

async function loadLooks(): Promise<void> {
  const answer = await api.listStyleLooks();
  if (answer.ok) S.looks = answer.looks;
}

/** What can't be read is missing where it is offered; the desk works without it. */
export async function boot(): Promise<void> {
  if (!(await api.getSession())) return void (await api.navigate('login'));
  buildDial();
  installControls();
  installHover();
  installProgress();
  beforeClosing(async () => {
    await settled();
    return S.scriptInFlight || !isDraftSafe() || holdsUnsaved() ? 'unfinished' : true;
  });
  const offers = Promise.allSettled([loadPresets(), loadModels(), loadLooks()]);
  await Promise.all([loadProjects(), findDraft().catch((error: unknown) => console.error('[create] the last script could not be read:', error))]);
  await adoptOpenProject();
  takePlace();
  render();
  tellFilmKnown();
  await offers;
  // The usual size of stills says in which shape a film is made.
  render();
}
