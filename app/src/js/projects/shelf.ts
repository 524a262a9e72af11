/*
 * Keeps the list of films and draws it as the shelf. loadProjects fetches the cards and updates
 * the resume button, the search field and the sort field, then renderProjects draws the films that
 * pass the search, in the chosen order. Typing or sorting draws again from the cards at hand,
 * without a request. While a card is marked silent, a timer keeps asking until the answer differs.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { safeColour } from '../../../core/values.ts';
import { USUAL_COLOUR } from '../../../project/records.ts';
import type { ProjectCard } from '../../../project/types.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { ic } from '../common/icons.ts';
import { publish } from '../common/operations.ts';
import { readPreference, writePreference } from '../common/preferences.ts';
import { SAMPLE_SHOTS } from './sample.ts';
import { filteredSortedProjects, resumeTarget } from './shelfOrder.ts';
import { storedTime, wallClock } from './words.ts';

const FILTER_KEY = 'zemro-proj-filter';
const SORT_KEY = 'zemro-proj-sort';

const ASK_AGAIN_MS = 5000;

let cards: readonly ProjectCard[] = [];
/**
 * Search and order are read from the preferences once, when the module loads; afterwards these
 * variables lead and the preferences follow.
 */
let search = readPreference(FILTER_KEY);
let order = readPreference(SORT_KEY) || 'opened';

export const projectCount = (): number => cards.length;
export const findProject = (id: number): ProjectCard | undefined => cards.find((card) => card.id === id);
export const resumeId = (): number | undefined => resumeTarget(cards)?.id;

/**
 * The pending timer, kept so that loadProjects can cancel it.
 */
let askingAgain: ReturnType<typeof setTimeout> | undefined;

/** A silent drive may only have been asleep. */
async function askAgain(): Promise<void> {
  // The cards are compared as text, so any difference in any field counts as news.
  const before = JSON.stringify(cards);
  const now = await api.listProjects();
  // The same answer sets the next timer. A different one leads to a full load, which also decides
  // whether asking goes on.
  if (JSON.stringify(now) === before) askingAgain = setTimeout(askAgain, ASK_AGAIN_MS);
  else await loadProjects();
}

/** Fetches the films anew, after every change to them. */
export async function loadProjects(): Promise<void> {
  cards = await api.listProjects();
  // Drops a waiting timer before another may be set; otherwise every reload with a silent drive
  // would start one more chain of requests.
  clearTimeout(askingAgain);
  if (cards.some(({ isSilent }) => isSilent)) askingAgain = setTimeout(askAgain, ASK_AGAIN_MS);
  const last = resumeTarget(cards);
  const resume = byId('resume');
  resume.hidden = !last;
  if (last) resume.dataset.tip = `Resume: ${last.display_name}`;
  // Puts the remembered search and order into the fields, so that they agree with the films drawn
  // below.
  byId<HTMLInputElement>('search').value = search;
  byId<HTMLSelectElement>('sort').value = order;
  renderProjects();
}

/**
 * Three outcomes: films found, films present but none matching, or no films at all, which offers
 * the sample. The count shows all the films, not just those found: with 12 cards and 2 matches it
 * reads 12.
 */
function renderProjects(): void {
  const films = filteredSortedProjects(cards, search, order);
  byId('shelf').classList.toggle('empty', !cards.length);
  byId('count').textContent = String(cards.length);
  byId('films').innerHTML = String(cards.length ? (films.length ? films.map(film).join('') : searchMiss) : sample);
}

const searchMiss = html`
  <li class="miss"><strong>No film matches your search</strong><span>It looks in names and folders.</span></li>
`;

const sample = html`
  <li>
    <button class="sample" data-click="loadSampleProject">
      ${ic('star')}
      <strong>TRY SAMPLE PROJECT</strong>
      <span>Demo with ${SAMPLE_SHOTS} shots — explore the UI</span>
    </button>
  </li>
`;

/**
 * Offered just for a film whose folder is there, as both actions need it.
 */
const openActions = ({ id }: ProjectCard): Markup => html`
  <button class="button accent" data-click="openProject" data-a0="n:${id}">OPEN</button>
  <button class="button quiet icon" data-click="openEditProjectModal" data-a0="n:${id}" data-tip="Rename / change color"
    aria-label="Rename / change color">${ic('pencil')}</button>
`;

/** The strip holds a frame for each shot, ever narrower once it is full. */
function film(card: ProjectCard): Markup {
  // A missing film gets no double click to open it and a disabled button, but can still be
  // unlinked. Its tag tells a drive that gives no answer from a folder that is gone. The shot
  // count goes into the style as --shots, from which the strip takes its frames.
  const { id, exists, display_name: name, display_subtitle: subtitle, shot_count: shots, folder_path: folder } = card;
  return html`
    <li class="film ${exists ? '' : 'missing'}" style="--film: ${safeColour(card.display_color, USUAL_COLOUR)}; --shots: ${shots}"
      ${exists && html`data-dblclick="openProject" data-a0="n:${id}"`}>
      <div class="title">
        ${!exists && html`<span class="tag">${card.isSilent ? 'DRIVE DOES NOT ANSWER' : 'FOLDER MISSING'}</span>`}
        <h3 title="${name}">${name}</h3>
        <p>${subtitle}</p>
      </div>
      <div class="strip" aria-hidden="true"></div>
      <div class="about">
        <p><span><b>${shots}</b> ${shots === 1 ? 'SHOT' : 'SHOTS'}</span><time>${wallClock(storedTime(card.last_opened))}</time></p>
        <p class="folder" title="${folder}"><bdi>${folder}</bdi></p>
      </div>
      <div class="actions" data-dblclick data-stop>
        ${exists ? openActions(card) : html`<button class="button" disabled>UNAVAILABLE</button>`}
        <button class="button quiet danger" data-click="unlinkProject" data-a0="n:${id}" data-a1="s:${name}">UNLINK</button>
      </div>
    </li>
  `;
}

publish({
  onProjectSearch(text: string) {
    search = text;
    writePreference(FILTER_KEY, text);
    renderProjects();
  },
  onProjectSort(chosen: string) {
    order = chosen;
    writePreference(SORT_KEY, chosen);
    renderProjects();
  },
});
