import './common/window.ts';
import { html } from '../../core/escape.ts';
import { listOrEmpty } from '../../core/values.ts';
import { api } from './common/api.ts';

type ProjectCard = { id: number; display_name: string };

const refusal = document.getElementById('refusal')!;
const films = document.getElementById('films')!;

async function start(): Promise<void> {
  if (!(await api.getSession())) return void (await api.navigate('login'));
  const answer: unknown = await api.listProjects();
  const cards = listOrEmpty(answer) as ProjectCard[];
  films.innerHTML = String(
    html`${cards.map(
      ({ id, display_name }) =>
        html`<li class="film"><h2>${display_name}</h2><button class="button" data-project="${id}">Open</button></li>`,
    )}`,
  );
}

films.addEventListener('click', ({ target }) => {
  const link = target instanceof HTMLElement ? target.dataset.project : undefined;
  if (link) void api.openProject(Number(link)).then((answer) => (refusal.textContent = answer.ok ? '' : answer.error));
});
void start();
