import { html } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import '../../common/icons.ts';
import { callOperation, publish } from '../../common/operations.ts';
import { openSurface } from '../../common/surfaces.ts';
import { cardOf } from '../drawing/index.ts';
import { paletteItems, type PaletteItem } from './paletteItems.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { board, openProject } from '../state.ts';

/** A field that finds commands, acts, shots and characters by their names, and runs or shows them. */

const backdrop = document.createElement('div');
backdrop.id = 'cmd-palette-bg';
backdrop.dataset.click = 'closeCommandPalette';
backdrop.dataset.self = '';
backdrop.innerHTML = html`
  <form class="cmd-box" role="dialog" aria-modal="true" aria-label="Command palette">
    <input class="input" id="cmd-input" role="combobox" aria-expanded="true" aria-controls="cmd-results" autocomplete="off"
      spellcheck="false" placeholder="Type to search... (Acts, Shots, Actions, Characters)"
      data-input="renderCmdResults" data-a0="@tv">
    <div id="cmd-results" role="listbox"></div>
  </form>`.toString();
document.body.append(backdrop);

const input = byId<HTMLInputElement>('cmd-input');
const list = byId('cmd-results');

let shown: PaletteItem[] = [];
let highlighted = 0;
let leave: (() => void) | undefined;

const row = ({ icon, label, hint }: PaletteItem, index: number) => html`
  <div class="cmd-item" id="cmd-${index}" role="option" data-cmd-idx="${index}" data-click="runCmd" data-a0="n:${index}">
    <span class="glyph i-${icon}"></span><span>${label}</span><small>${hint}</small>
  </div>`;

function setCmdIdx(position: number): void {
  highlighted = position;
  for (const [index, element] of [...list.querySelectorAll('.cmd-item')].entries()) {
    element.classList.toggle('active', index === position);
    element.setAttribute('aria-selected', String(index === position));
  }
  input.setAttribute('aria-activedescendant', shown[position] ? `cmd-${position}` : '');
}

function renderCmdResults(query: string): void {
  const { items, more } = paletteItems(openProject(), query);
  shown = items;
  list.innerHTML = html`
    ${shown.map(row)}
    ${!shown.length && html`<p class="cmd-none">No results</p>`}
    ${more > 0 && html`<p class="cmd-none">+ ${more} more — type to find them</p>`}`.toString();
  list.scrollTop = 0;
  setCmdIdx(0);
}

function openCommandPalette(): void {
  if (!board.project) return;
  backdrop.classList.add('show');
  leave ??= openSurface({ element: backdrop, onEscape: closeCommandPalette, keys: KEYS.palette });
  input.value = '';
  renderCmdResults('');
  input.focus();
}

function closeCommandPalette(): void {
  backdrop.classList.remove('show');
  leave?.();
  leave = undefined;
}

/** Moves the highlight by a row. */
function stepCmd(step: number): void {
  const position = Math.max(0, Math.min(highlighted + step, shown.length - 1));
  setCmdIdx(position);
  list.children[position]?.scrollIntoView({ block: 'nearest' });
}

// Not when the pointer enters a row: rows come to lie under a resting one while somebody types.
list.addEventListener('pointermove', ({ target }) => {
  const row = (target as Element).closest<HTMLElement>('.cmd-item');
  if (row) setCmdIdx(Number(row.dataset.cmdIdx));
});

function runCmd(position = highlighted): void {
  const item = shown[position];
  closeCommandPalette();
  if (item) callOperation(...item.calls);
}

const showAct = (actId: string): void =>
  document.getElementById(`act-${actId}`)?.scrollIntoView({ behavior: 'smooth', block: 'start' });

function showShot(shotId: string): void {
  cardOf(shotId)?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  callOperation('openLightbox', shotId);
}

publish({ openCommandPalette, closeCommandPalette, renderCmdResults, stepCmd, runCmd, showAct, showShot });
