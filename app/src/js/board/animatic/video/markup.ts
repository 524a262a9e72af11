/*
 * Builds the markup of the dialog that exports the animatic as a video: the form of choices, the
 * progress display, a footer for either, and the text shown after a failure. Only the form and the
 * failure text depend on what they are given; the other pieces are constants, built once when the
 * module loads. Nothing here handles an event: controls name their operation in `data-click` or
 * `data-change`, so those names and the `av-` ids have to change together with the code that uses
 * them.
 */
import { count } from '../../../../../core/count.ts';
import { html, type Markup } from '../../../../../core/escape.ts';
import { options, picker, type Choice } from '../../../common/options.ts';
import type { BoardAct, BoardLayer } from '../../state.ts';

/**
 * The first of each pair is the value, the second what the user reads. The same three values are
 * the keys of `ENCODING` in rendering.ts, so another format needs its label there too.
 */
const FORMATS: readonly Choice[] = [
  ['mp4', 'H.264 / MP4 (universal · YouTube, players, NLEs)'],
  ['webm', 'WebM (VP9 · for web embedding; slower to encode)'],
  ['mov', 'ProRes / MOV (editing master · Premiere, Resolve, FCP)'],
];

/** By the long edge of the picture, so that an upright film is as sharp. */
const SIZES: readonly Choice[] = [['1280', '720p (HD)'], ['1920', '1080p (Full HD)'], ['2560', '1440p (QHD)']];
const RATES: readonly Choice[] = [['24', '24 fps (cinematic)'], ['25', '25 fps (PAL)'], ['30', '30 fps']];
const QUALITIES: readonly Choice[] = [['8', 'Best (larger file)'], ['4', 'Standard'], ['2', 'Compact (smaller file)']];

/**
 * The box carries the id of the layer, since titles may be empty. A layer without a title and with
 * `lt` B reads "LAYER B".
 */
const layerTick = ({ id, title, lt, name, shots }: BoardLayer, isTicked: boolean): Markup => html`
  <label class="tick"><input type="checkbox" value="${id}" ${isTicked && html`checked`}>
    <span><b>${title || `LAYER ${lt}`}</b> ${name} · ${count(shots.length, 'shot')}</span></label>`;

/**
 * The index starts again in each act, so the first layer of every act begins ticked: three acts
 * with two layers each open with three of six ticked.
 */
const layers = (acts: readonly BoardAct[]): Markup[] => acts.map((act) => html`<div>
  <h4>${(act.title || 'ACT').toUpperCase()}</h4>
  ${act.layers.map((layer, li) => layerTick(layer, li === 0))}
  ${act.layers.length === 0 && html`<span class="hint">— no layers —</span>`}</div>`);

/**
 * Resolution and quality name the value they start with, 1920 and 4; format and frame rate name
 * none. `avRecount` stands on the container of the layers, not on the single boxes, because their
 * change events bubble up to it.
 */
export const choices = (acts: readonly BoardAct[]): Markup => html`
  <p class="explained">Renders the animatic to a video using your shot durations and attached audio, then lets you choose where to save it.
    Pick exactly which layers to include below.</p>
  ${picker('av-format', 'Format', options(FORMATS))}
  <div class="fields">
    ${picker('av-res', 'Resolution', options(SIZES, '1920'))}
    ${picker('av-fps', 'Frame Rate', options(RATES))}
    ${picker('av-quality', 'Quality', options(QUALITIES, '4'))}
    <small class="hint whole">Quality applies to MP4 &amp; WebM — ProRes is always full quality.</small>
  </div>
  <section class="av-layers">
    <div class="with-button">
      <span class="label">Layers to include</span>
      <button class="link" data-click="avTick" data-a0="s:all">All</button>
      <button class="link" data-click="avTick" data-a0="s:main">Main only</button>
      <button class="link" data-click="avTick" data-a0="s:none">None</button>
    </div>
    <div class="cut-layers" data-change="avRecount">${layers(acts)}</div>
  </section>
  <small class="hint">ℹ Per-shot audio is mixed in if attached. Each shot is rendered as a frame and assembled with the built-in encoder. MP4
    encodes several times faster than the film runs; WebM takes markedly longer.</small>`;

/**
 * Both figures begin empty, as they depend on which layers are ticked.
 */
export const choicesFooter = html`
  <p class="cut-figures apart"><b id="av-cnt-shots"></b><span><b id="av-cnt-time"></b> total runtime</span></p>
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" id="av-go" data-click="renderAnimatic">START RENDER</button>`;

/**
 * The bar runs to 100, the scale of `pct` in rendering.ts.
 */
export const progress = html`
  <div class="progress" id="av-progress">
    <p class="with-button"><output id="av-progress-label"></output><output id="av-progress-pct"></output></p>
    <progress max="100" value="0"></progress>
  </div>`;

export const progressFooter = html`<button class="button danger" data-click="cancelAnimatic">Cancel</button>`;

export const failure = (error: string): Markup => html`
  <p>The video could not be saved. You can select the text below and copy it for support.</p>
  <textarea class="input av-error" readonly data-click="zemroSelectSelf" data-a0="@t">${error}</textarea>`;
