/*
 * Builds the board as a tree of pieces: acts hold layers, layers hold cards, and whatever is empty
 * holds a piece that offers ways to fill it. `renderActs` walks the acts and hands finished
 * children to `renderLayer` and `renderAct`, which pass them on as parts and leave their own
 * containers empty. A piece's markup therefore covers only its own frame, and a change in one card
 * leaves the look of its layer and act as it was. Clicks and drops are named in `data-`
 * attributes, with ids as arguments.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { ic } from '../../common/icons.ts';
import type { BoardAct, BoardLayer } from '../state.ts';
import { renderCard } from './card.ts';
import { anchorLabels } from './numbering.ts';
import type { Piece } from './pieces.ts';

/** The accent of an act follows its place in the film. */
const ACT_PALETTE: readonly string[] = Object.freeze([
  '#4F8FFF', '#00C2A8', '#7C6BFF', '#E0729A', '#E0A33E', '#6FB84A', '#C77DFF', '#3FB6D8',
]);

/**
 * The markup doubles as the look, so two pieces look the same exactly when their markup is the
 * same. It is turned into a string once and reused. The key must be unique on the board, hence the
 * word before each id.
 */
const piece = (key: string, content: Markup, parts?: Piece[]): Piece => {
  const look = content.toString();
  return { key, look, markup: () => look, parts };
};

/**
 * The word `add` keeps this key apart from the one of the layer, which has the same id in it.
 */
const addCard = ({ id }: BoardLayer): Piece =>
  piece(`add ${id}`, html`<button class="add-card glyph i-plus" title="Add shot" data-click="openAddShot" data-a0="s:${id}"></button>`);

/** Whatever is empty tells how to fill it; pictures can be dropped on all of it. */
const importing = (calls: string, id = ''): Markup => html`
  <span>Drop pictures here, or choose</span>
  <button class="button glyph i-image" data-click="${calls}" data-a0="s:${id}">FILES</button>`;

const noShots = ({ id }: BoardLayer): Piece =>
  piece(`no shots ${id}`, html`<div class="nothing-yet">${importing('bulkImportToLayer', id)}
    <button class="button glyph i-folder" data-click="importFolderToLayer" data-a0="s:${id}">FOLDERS</button></div>`);

/**
 * Entering, moving over and leaving share the arguments in `data-a0` and `data-a1`, while the drop
 * has its own: the event and the act's id. Without an act the id is empty, as on a board that has
 * no acts.
 */
const droppedInto = (actId = ''): Markup => html`
  data-a0="@e" data-a1="@t" data-dragenter="handleBulkDragEnter" data-dragover="handleBulkDragOver"
  data-dragleave="handleBulkDragLeave" data-drop="dropIntoNewLayer" data-drop-a0="@e" data-drop-a1="s:${actId}"`;

const noLayers = ({ id }: BoardAct): Piece =>
  piece(`no layers ${id}`, html`<div class="nothing-yet" ${droppedInto(id)}>${importing('importIntoNewLayer', id)}
    <button class="button glyph i-plus" data-click="addLayer" data-a0="s:${id}">LAYER</button></div>`);

/**
 * The `.shots` element is written empty, and the cards come as parts. A layer without shots gets
 * the offer to import instead, but the add button closes the list in both cases: two shots make
 * three parts, none make two.
 */
const renderLayer = (layer: BoardLayer, cards: Piece[]): Piece => {
  const { id, lt, title, name, note } = layer;
  return piece(`layer ${id}`, html`<section class="layer layer-${lt || 'A'}" id="layer-${id}">
    <header class="layer-header">
      <span class="layer-id-badge" title="Drag to reorder layer">${title}</span>
      <h3>${name}</h3>
      <p>${note}</p>
      <div class="layer-actions">
        <button class="quiet-button glyph i-pencil" title="Edit layer" data-click="editLayerMeta" data-a0="s:${id}"></button>
        <button class="quiet-button glyph i-image" title="Multiple files" data-click="bulkImportToLayer" data-a0="s:${id}">FILES</button>
        <button class="quiet-button glyph i-folder" title="One or more folders (recursive, multi-select with Ctrl/Shift)"
          data-click="importFolderToLayer" data-a0="s:${id}">FOLDERS</button>
        <button class="quiet-button glyph i-scissors" title="Load a long clip — every cut is auto-detected and becomes its own shot"
          data-click="openClipSplit" data-a0="s:${id}">SPLIT</button>
        <button class="quiet-button glyph i-plus" title="Add shot" data-click="openAddShot" data-a0="s:${id}"></button>
        <button class="quiet-button danger glyph i-x" title="Delete layer" data-click="deleteLayer" data-a0="s:${id}"></button>
      </div>
    </header>
    <div class="shots" id="sw-${id}" data-a0="@e" data-a1="@t"
      data-dragenter="handleBulkDragEnter" data-dragover="handleBulkDragOver" data-dragleave="handleBulkDragLeave"
      data-drop="handleBulkDrop" data-drop-a0="@e" data-drop-a1="s:${id}" data-drop-a2="@t"></div>
  </section>`, [...(cards.length ? cards : [noShots(layer)]), addCard(layer)]);
};

/**
 * The index picks the colour and starts over after the last: with eight colours the ninth act has
 * index 8, and 8 % 8 = 0 gives it the first again. Moving an act can thus change its markup. The
 * whole header toggles the act, so the controls in it carry `data-stop`; the chevron names no call
 * and leaves its click to the header. `aria-expanded` is written out as a string because the
 * attribute needs the word “false”, not its absence.
 */
const renderAct = ({ id, title, subtitle, collapsed }: BoardAct, index: number, layers: Piece[]): Piece =>
  piece(`act ${id}`, html`<section class="act ${collapsed && 'collapsed'}" id="act-${id}" style="--act-c:${ACT_PALETTE[index % ACT_PALETTE.length]}">
    <header class="act-header" data-click="toggleAct" data-a0="s:${id}">
      <span class="act-drag" title="Drag to reorder act" data-click="" data-stop>⠿</span>
      <h2>${title}</h2>
      <p>${subtitle}</p>
      <div class="act-actions">
        <button class="quiet-button glyph i-pencil" title="Edit act" data-click="editActMeta" data-stop data-a0="s:${id}"></button>
        <button class="quiet-button glyph i-plus" title="Add layer" data-click="addLayer" data-stop data-a0="s:${id}">LAYER</button>
        <button class="quiet-button danger glyph i-x" title="Delete act" data-click="deleteAct" data-stop data-a0="s:${id}"></button>
      </div>
      <button class="collapse glyph i-chevron-${collapsed ? 'right' : 'down'}" title="${collapsed ? 'Expand' : 'Collapse'}"
        aria-expanded="${String(!collapsed)}"></button>
    </header>
    <div class="act-layers"></div>
  </section>`, layers);

/**
 * Depends on no data, so it is built once and used again each time the board is empty.
 */
const NO_ACTS = piece('no acts', html`<div class="no-acts" ${droppedInto()}>
  <div class="empty-state">
    ${ic('image')}
    <strong>An empty film</strong>
    <p>Have your script broken down into shots. Or drop pictures here, and each becomes one. Or begin with an act: acts hold layers, and layers hold the shots.</p>
    <div class="with-button">
      <button class="button accent glyph i-book" data-click="openAiImport">FROM A SCRIPT</button>
      <button class="button glyph i-image" data-click="importIntoNewLayer" data-a0="s:">Choose files</button>
      <button class="button glyph i-plus" data-click="addAct">New act</button>
    </div>
  </div>
</div>`);

/** The whole board, collapsed acts without their layers. */
export function renderActs(acts: readonly BoardAct[], anchors = anchorLabels(acts)): Piece[] {
  // An act without layers gets a single piece that offers to fill it, so an open act never has an
  // empty list of parts.
  const layersOf = (act: BoardAct) =>
    act.layers.length
      ? act.layers.map((layer) => renderLayer(layer, layer.shots.map((shot) => renderCard(shot, anchors))))
      : [noLayers(act)];
  // For a collapsed act `layersOf` is not even called, which saves making the content of all its
  // cards. The act itself keeps its header and its place in the colours.
  return acts.length === 0 ? [NO_ACTS] : acts.map((act, index) => renderAct(act, index, act.collapsed ? [] : layersOf(act)));
}
