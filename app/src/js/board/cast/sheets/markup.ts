import { html, type Markup } from '../../../../../core/escape.ts';
import { boardShots } from '../../../../../project/boardOrder.ts';
import { listedAs, refModels, sheetModels } from '../../../../../providers/modelChoice.ts';
import { isTextToImage } from '../../../../../providers/models.ts';
import type { ImageModelEntry } from '../../../../../providers/types.ts';
import { ic } from '../../../common/icons.ts';
import { option } from '../../../common/options.ts';
import { isVideoPath } from '../../clipFrames.ts';
import { toSrc, toThumbSrc } from '../../media.ts';
import { openProject, type BoardShot } from '../../state.ts';

/** A picture that the first view is taken from. */
export type Seed = { path: string; label: string };

const VIEWS: readonly (readonly [key: string, label: string, isUsual: boolean])[] = [
  ['front', 'Front (canonical)', true],
  ['three-quarter', '3/4 angle', true],
  ['side', 'Side profile', true],
  ['back', 'Back', true],
  ['full-body', 'Full body', true],
  ['face-closeup', 'Face close-up', true],
  ['expression-angry', 'Expression: angry', false],
  ['expression-smile', 'Expression: smile', false],
];

const EXAMPLE = 'e.g. weathered female detective, late 40s, short grey-streaked hair, charcoal trench coat, tired green eyes, 1970s noir';

const NO_REFERENCE =
  '⚠ No Reference/Edit model available — without one every other view would show somebody else, so only the front is made. Add an ' +
  'edit-capable provider (e.g. Seedream Edit) for the others.';

const modelOptions = (models: readonly ImageModelEntry[], chosen = models[0]): Markup => html`${models.map((model) =>
  option(model.key, listedAs(model), chosen?.key ?? ''))}`;

const view = ([key, label, isUsual]: (typeof VIEWS)[number], isAlone: boolean): Markup => html`
  <label class="tick"><input type="checkbox" id="csg-v-${key}" value="${key}" ${(key === 'front' || (isUsual && !isAlone)) && html`checked`}
    ${(key === 'front' || isAlone) && html`disabled`}> ${label}</label>`;

export const seedArea = (seed: Seed | undefined): Markup => seed
  ? html`
      <img class="picture" src="${toSrc(seed.path)}" alt="">
      <div class="with-button"><span>Front anchor: <b>${seed.label || 'reference'}</b></span>
        <button class="button danger icon" title="Remove the reference image" data-click="csgClearSeed">✕</button></div>
      <p class="hint">The front view is taken from this image; the other views are locked to it.</p>`
  : html`<div class="picture">${ic('user')}<span>No reference — ZEMRO generates the front from your concept.</span></div>`;

const isStill = ({ src }: BoardShot): boolean => src !== '' && !/^(data|https?):/i.test(src) && !isVideoPath(src);

export function stillTiles(): Markup {
  const stills = boardShots(openProject()).filter(isStill);
  if (!stills.length) return html`<p class="hint">No generated shot images in this project yet.</p>`;
  return html`<div class="thumbs">${stills.map((shot: BoardShot) => html`
    <button class="thumb" title="${shot.code || 'shot'}" data-click="csgPickShot" data-a0="s:${shot.id}">
      <img src="${toThumbSrc(shot)}" alt="" loading="lazy" decoding="async"><span>${shot.code || 'shot'}</span></button>`)}</div>`;
}

/** Whether any of these models can make a sheet. */
export const canMakeSheets = (models: readonly ImageModelEntry[]): boolean => models.some(({ mode }) => mode !== 'inpaint');

/** Begins with the film's own models, else with the user's usual one. */
export function sheetForm(models: readonly ImageModelEntry[], usual: string): Markup {
  const { key = '', refKey } = openProject().ai.image?.modelAnchor ?? {};
  const { front, others } = sheetModels({ models, wanted: [key, usual], refKey });
  const references = refModels(models);
  return html`
    <p class="hint">Describe a character (or drop in an existing image as the anchor). ZEMRO writes a locked look + one prompt per view,
      sets the <b>front</b>, then generates the other views <b>reference-locked to that front</b> so they stay the same person — saved
      as a new character with every view as a reference image.</p>
    <div class="with-picture">
      <div>
        <label class="field"><span>Character concept</span>
          <textarea class="input" id="csg-concept" rows="4" placeholder="${EXAMPLE}" autofocus></textarea></label>
        <section class="field">
          <h3 class="label">Views to generate</h3>
          <div class="sheet-views">${VIEWS.map((one) => view(one, !references.length))}</div>
        </section>
        <div class="fields">
          <label class="field" id="csg-front-wrap"><span>Front model (text-to-image)</span>
            <select class="input" id="csg-t2i">${modelOptions(models.filter(isTextToImage), front)}</select></label>
          ${references.length
            ? html`<label class="field"><span>Reference model (locks other views)</span>
                <select class="input" id="csg-edit">${modelOptions(references, others)}</select></label>`
            : html`<p class="notice warning whole">${NO_REFERENCE}</p>`}
        </div>
      </div>
      <section>
        <h3 class="label">Reference image (optional) — anchor the sheet to an existing image</h3>
        <div id="csg-seed-preview">${seedArea(undefined)}</div>
        <div class="sheet-sources">
          <button class="button" data-click="csgToggleShotGrid">Use storyboard shot…</button>
          <button class="button" data-click="csgPickFile">Browse file…</button>
        </div>
        <div id="csg-shotgrid" hidden></div>
      </section>
    </div>`;
}
