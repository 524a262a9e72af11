/*
 * Shows the user's films in a sheet with a search field and lets them open one, or link a folder
 * that is not in the list yet. The sheet is built with an empty list, which filterProjects fills
 * from S.projects at the start and again on input. Both ways end in openProject: a row calls it
 * with its id, pickProject with the id of the folder just linked.
 */
import { answering, CANCELLED } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { folded } from '../../../../core/values.ts';
import type { ProjectCard } from '../../../../project/types.ts';
import { api } from '../../common/api.ts';
import { byId, showIn } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { loadProjects } from '../navigation.ts';
import { openSheet, type Sheet } from '../sheets/frame.ts';
import { S } from '../state.ts';
import { isBusy, toast, whileBusy } from '../work.ts';
import { openProject } from './opening.ts';

/** All films of the user, to choose one from. */

let list: Sheet | undefined;

/**
 * A film without a name gets a placeholder, and only a real name is marked as not to be
 * translated. A missing folder adds a warning, but the row can still be clicked.
 */
const row = ({ id, display_name, shot_count, exists }: ProjectCard): Markup => html`
  <button data-click="openProject" data-a0="n:${id}">
    <span class="count"><b>${shot_count}</b>SHOTS</span>
    <span class="cut" ${display_name && html`translate="no"`}>${display_name || 'OHNE TITEL'}</span>
    ${!exists && html`<span class="warning">ORDNER FEHLT</span>`}
    <span>ÖFFNEN</span>
  </button>`;

function filterProjects(query: string): void {
  if (!list?.isOpen()) return;
  // Query and name are both folded, so they are compared in the same form. An empty query is
  // contained in every name and therefore lists all films.
  const wanted = folded(query.trim());
  const films = S.projects.filter(({ display_name }) => folded(display_name).includes(wanted));
  showIn(byId('project-list'), films.length ? html`${films.map(row)}`
    : html`<p class="note">Keine Filme gefunden. Suche ändern oder einen Projektordner öffnen.</p>`);
}

function openProjectsSheet(): void {
  if (isBusy()) return;
  list = openSheet({
    title: 'ALLE FILME',
    body: [html`
      <label class="label" for="project-query">FILM SUCHEN</label>
      <input class="input" id="project-query" type="search" autocomplete="off" data-input="filterProjects" data-a0="@tv">
      <div class="choices" id="project-list" aria-live="polite"></div>`],
    keys: [
      { label: 'ZURÜCK', icon: 'x', act: 'closeSheet' },
      { label: 'ORDNER WÄHLEN', icon: 'folder', act: 'pickProject', tip: 'Vorhandenen Projektordner öffnen' },
    ],
  });
  // Must follow the assignment to list, because filterProjects returns at once without an open
  // sheet.
  filterProjects('');
  byId('project-query').focus();
}

async function pickProject(): Promise<void> {
  if (isBusy()) return;
  const answer = await whileBusy('Ordner wählen …', () => answering(() => api.pickAndLink()));
  // Closing the folder dialog is no failure, so that one answer ends without a message.
  if (!answer.ok) return answer.error === CANCELLED ? undefined : toast(answer.error);
  await loadProjects();
  // Stands outside whileBusy, because openProject refuses while the desk is busy.
  await openProject(answer.id);
}

publish({ openProjectsSheet, filterProjects, pickProject });
