import { api } from '../common/api.ts';
import { installControls } from './controls.ts';
import { buildDial } from './dial/index.ts';
import { adoptOpenProject } from './film.ts';
import { installHover } from './hoverInfo.ts';
import { loadModels } from './models.ts';
import { loadProjects } from './navigation.ts';
import { render } from './render.ts';
import { S } from './state.ts';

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
  const offers = Promise.allSettled([loadPresets(), loadModels(), loadLooks()]);
  await loadProjects();
  if (!(await adoptOpenProject())) render();
  await offers;
}
