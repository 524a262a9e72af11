/*
 * Builds the markup of the drawing desk: bar, tools, sheet and side panel. It holds no state.
 * Controls name the operation they call in data-click, data-input or data-pointerdown, with its
 * argument in data-a0, and index.ts or saving.ts publishes operations under those names. What can
 * be chosen also carries a data-choice, by which showChoices finds and marks it once the desk is
 * in the page.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import { ic } from '../../common/icons.ts';
import type { Tool } from './sketch.ts';

/**
 * Six digits after the "#" are needed: the flood fill reads red, green and blue from fixed places
 * in the text.
 */
const PALETTE = [
  '#000000', '#ffffff', '#FF4444', '#00C851', '#00F8FF', '#FFB300',
  '#BB44FF', '#FF8C00', '#888888', '#cccccc', '#5FE8FF', '#FF1493',
  '#8B4513', '#228B22', '#191970', '#660000', '#FFD700', '#FF00FF',
];
/**
 * The first one is also the ground that choices.ts starts with, so a swatch is marked from the
 * beginning.
 */
const GROUNDS = ['#ffffff', '#1a1a1a', '#000000', '#0a0a0a', '#fafafa', '#e8d8c8', '#2a3540', '#1a1422'];

/**
 * The name appears twice: in data-choice for the mark and in data-a0 as the argument of setTool.
 * Both must stay the same tool.
 */
const tool = (name: Tool, icon: IconName, tip: string): Markup => html`
  <button class="button quiet icon" data-tip="${tip}" aria-label="${tip}" data-choice="tool ${name}" data-click="setTool" data-a0="s:${name}">${ic(icon)}</button>`;

/**
 * Without data-choice, because undo and redo are actions and never stay pressed.
 */
const steps = (icon: IconName, tip: string, calls: string): Markup => html`
  <button class="button quiet icon" data-tip="${tip}" aria-label="${tip}" data-click="${calls}">${ic(icon)}</button>`;

/**
 * The kind keeps equal colours apart: #ffffff is in both lists, but as "colour #ffffff" and
 * "ground #ffffff", so choosing one does not mark the other.
 */
const swatches = (colours: readonly string[], kind: 'colour' | 'ground', calls: string): Markup => html`
  <div class="sketch-swatches">${colours.map((colour) => html`
    <button style="--colour:${colour}" aria-label="${colour}" data-choice="${kind} ${colour}" data-click="${calls}" data-a0="s:${colour}"></button>`)}</div>`;

/**
 * The value is spelled out as "true" or "false", since showChoices looks for "filled true" or
 * "filled false".
 */
const fillSwitch = (isFilled: boolean, label: string): Markup => html`
  <button data-choice="filled ${String(isFilled)}" data-click="setFilled" data-a0="b:${String(isFilled)}">${label}</button>`;

/**
 * Other files find parts of the desk by selector and take the first match: the status element for
 * size and messages, the colour and range inputs, the output, and the sample dot, whose parent
 * shows the ground. A second such element placed earlier would be filled instead. Status, output
 * and inputs have no values here; showChoices and layStill supply them. The keys named in the tips
 * are only text, and nothing here binds them. A shot without a code gets no bold label or dot
 * before the status.
 */
export const sketchDesk = (code: string): Markup => html`
  <header class="viewer-bar">
    <h2>${ic('pencil')} DRAWING MODE</h2>
    <p>${code && html`<b>${code}</b> · `}<span role="status"></span></p>
    <button class="button" data-click="saveDrawingAsReference"
      data-tip="Keep the shot's image and add this drawing as a REFERENCE — sketch the blocking and let the AI follow it (needs a REF/Edit model)">Save as reference</button>
    <button class="button accent" data-click="saveDrawing" data-tip="Replace the shot's image with this drawing [Ctrl+S]">${ic('save')} Save</button>
    <button class="button quiet icon" data-click="closeDrawingMode" data-tip="Cancel [ESC]" aria-label="Cancel">✕</button>
  </header>
  <div class="sketch-tools" role="toolbar" aria-label="Tools" aria-orientation="vertical">
    ${tool('move', 'select-box', 'Move — drag a box to pick something up, then move it. Arrow keys nudge, Enter places it. [V]')}
    <hr>
    ${tool('brush', 'pencil', 'Brush [B]')}
    ${tool('eraser', 'eraser', 'Eraser [E]')}
    <hr>
    ${tool('line', 'line', 'Line [L]')}
    ${tool('rect', 'rectangle', 'Rectangle [R]')}
    ${tool('circle', 'circle', 'Circle [C]')}
    <hr>
    ${tool('fill', 'bucket', 'Fill [F]')}
    ${tool('text', 'type', 'Text [T]')}
    <hr>
    ${steps('undo', 'Undo [Ctrl+Z]', 'undoDraw')}
    ${steps('redo', 'Redo [Ctrl+Y]', 'redoDraw')}
  </div>
  <div class="sketch-area">
    <div class="sketch-sheet" hidden data-pointerdown="pressSheet" data-a0="@e">
      <canvas></canvas>
      <svg class="sketch-guide"><path /></svg>
    </div>
  </div>
  <aside class="sketch-side">
    <section>
      <h3 class="label">Color</h3>
      ${swatches(PALETTE, 'colour', 'setColor')}
      <label class="any-colour"><input type="color" data-input="setColor" data-a0="@tv"> Any color</label>
    </section>
    <section>
      <label class="label" for="sketch-size">Size: <output></output></label>
      <input id="sketch-size" type="range" min="1" max="80" data-input="setSize" data-a0="@tv">
      <div class="sketch-sample"><i class="sketch-dot"></i></div>
    </section>
    <section>
      <h3 class="label">Shape Mode</h3>
      <div class="switch">${fillSwitch(false, 'OUTLINE')}${fillSwitch(true, 'FILLED')}</div>
    </section>
    <section>
      <h3 class="label">Canvas Background</h3>
      ${swatches(GROUNDS, 'ground', 'setBgColor')}
    </section>
    <button class="button danger" data-click="clearCanvas">Clear canvas</button>
  </aside>`;
