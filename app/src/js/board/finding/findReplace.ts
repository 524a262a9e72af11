import { html } from '../../../../core/escape.ts';
import type { ShotPlace } from '../../../../project/boardOrder.ts';
import { topDialog } from '../../common/dialog.ts';
import { byId, isTyping, NO_SUBMIT } from '../../common/elements.ts';
import '../../common/icons.ts';
import { isCommand } from '../../common/keys.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { isCovered, uppermost } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { inStyle } from '../../common/zoom.ts';
import { cardOf } from '../drawing/index.ts';
import { edit } from '../edit.ts';
import { board } from '../state.ts';
import { excerptOf, findInShots, replaceInShots } from './textSearch.ts';

/** The bar that searches the words of all shots, and replaces them. */

const MOST_ROWS = 50;
const FLASH_MS = 2400;

let bar: HTMLElement | undefined;
/** What had the focus before the bar. */
let focusedBefore: Element | null = null;

const fieldOf = (id: string): HTMLInputElement => byId<HTMLInputElement>(id);
const queryNow = (): string => fieldOf('pq-find-input').value.trim();

function build(): HTMLElement {
  const made = document.createElement('search');
  made.id = 'pq-find';
  made.innerHTML = html`
    <form class="find-row" autocomplete="off">
      ${NO_SUBMIT}
      <input class="input" id="pq-find-input" placeholder="Find in shot codes, descriptions, notes…" aria-label="Find"
        autocomplete="off" spellcheck="false" data-input="searchShots">
      <output id="pq-find-count" for="pq-find-input" title="Shots found">0</output>
      <button class="button quiet" id="pq-find-replace-toggle" aria-expanded="false" aria-controls="pq-replace-row"
        data-click="toggleReplace">REPLACE</button>
      <button class="button quiet icon glyph i-x" aria-label="Close" data-click="closeFindBar"></button>
    </form>
    <form class="find-row" id="pq-replace-row" autocomplete="off">
      ${NO_SUBMIT}
      <input class="input" id="pq-replace-input" placeholder="Replace with…" aria-label="Replace with" autocomplete="off"
        spellcheck="false">
      <button class="button" id="pq-replace-all-btn" data-click="replaceAllFound">REPLACE ALL</button>
    </form>
    <div id="pq-find-hits"></div>`.toString();
  document.body.append(made);
  return made;
}

const isOpen = (): boolean => bar?.classList.contains('show') ?? false;

function openFindBar(): void {
  bar ??= build();
  if (!isOpen()) focusedBefore = document.activeElement;
  bar.classList.add('show');
  // In front of a dialog it is called from, and behind what is opened later.
  bar.style.zIndex = uppermost()?.element.style.zIndex ?? '';
  fieldOf('pq-find-input').select();
}

function closeFindBar(): void {
  const hadFocus = bar?.contains(document.activeElement);
  bar?.classList.remove('show');
  unmark();
  if (hadFocus && focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
}

function toggleReplace(): void {
  const isShown = byId('pq-replace-row').classList.toggle('show');
  const button = byId('pq-find-replace-toggle');
  button.classList.toggle('active', isShown);
  button.setAttribute('aria-expanded', String(isShown));
  if (isShown) fieldOf('pq-replace-input').focus();
}

const rowOf = ({ shot, layer, act }: ShotPlace, query: string) => {
  const { before, match, after } = excerptOf(shot, query);
  return html`
    <button class="find-hit" data-click="jumpToFound" data-a0="s:${shot.id}">
      <strong>${shot.code || '(no code)'}</strong><span>${act.title} · ${layer.title}</span>
      <p>${before}<mark>${match}</mark>${after}</p>
    </button>`;
};

function searchShots(): ShotPlace[] {
  const query = queryNow();
  const found = board.project ? findInShots(board.project, query) : [];
  const counter = byId('pq-find-count');
  counter.textContent = String(found.length);
  counter.classList.toggle('has', found.length > 0);
  const list = byId('pq-find-hits');
  list.classList.toggle('show', query !== '');
  const more = found.length - MOST_ROWS;
  list.innerHTML = html`
    ${found.slice(0, MOST_ROWS).map((place) => rowOf(place, query))}
    ${found.length === 0 && html`<p class="find-note">No matches</p>`}
    ${more > 0 && html`<p class="find-note">+ ${more} more — refine your search</p>`}`.toString();
  list.scrollTop = 0;
  return found;
}

let flash: ReturnType<typeof setTimeout> | undefined;

function unmark(): void {
  clearTimeout(flash);
  for (const card of document.querySelectorAll('.find-highlight')) card.classList.remove('find-highlight');
}

/** Brings a card to the middle of what the bar leaves free of the board. */
function reveal(card: Element): void {
  const acts = byId('app');
  acts.style.scrollPaddingTop = inStyle(bar!.getBoundingClientRect().bottom - acts.getBoundingClientRect().top);
  card.scrollIntoView({ behavior: 'smooth', block: 'center', inline: 'center' });
  acts.style.scrollPaddingTop = '';
}

function jumpToFound(shotId: string): void {
  unmark();
  const card = cardOf(shotId);
  if (!card) return toast('Shot not visible — change view mode?');
  reveal(card);
  card.classList.add('find-highlight');
  flash = setTimeout(unmark, FLASH_MS);
}

const WHAT_IS_REPLACED =
  'Searches code, description, and notes of each matching shot.\n\nThis cannot be undone except via Ctrl+Z immediately.';

async function replaceAllFound(): Promise<void> {
  const query = queryNow();
  if (!query) return toast('Enter search text first');
  const replacement = fieldOf('pq-replace-input').value;
  const replaced = () => replaceInShots(searchShots().map(({ shot }) => shot), query, replacement);
  if (!searchShots().length) return toast('No matches to replace');
  const { count } = replaced();
  if (!count) return toast('Nothing changed — every match already reads like that');
  const title = `Replace ${count} occurrences of "${query}" with "${replacement}"?`;
  if (!(await ask({ title, message: WHAT_IS_REPLACED, yes: 'Replace' }))) return;
  // The film may have changed under the question.
  const { changed } = replaced();
  if (!changed.length) return toast('Nothing was replaced — the film has changed, and nothing matches any more');
  edit(`Find/Replace "${query}" → "${replacement}" (${changed.length} shots)`, () => {
    for (const { shot, changes } of changed) Object.assign(shot, changes);
  });
  searchShots();
  toast(`✓ Replaced in ${changed.length} shots`);
}

/** Whether Escape means the bar, and not a field or something that lies over the board. */
const hasEscape = (): boolean => isOpen() && (bar!.contains(document.activeElement) || !(isTyping() || isCovered()));

// Before the keys of the board, for which Escape means something else.
document.addEventListener(
  'keydown',
  (event) => {
    const isFind = isCommand(event, 'f');
    if (!isFind && !(event.key === 'Escape' && hasEscape())) return;
    event.preventDefault();
    event.stopPropagation();
    if (isOpen()) closeFindBar();
    else if (!isCovered() || topDialog()?.element.parentElement === uppermost()?.element) openFindBar();
  },
  true,
);

publish({ openFindBar, closeFindBar, toggleReplace, searchShots, jumpToFound, replaceAllFound });
