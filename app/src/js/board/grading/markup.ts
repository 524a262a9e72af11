import { html, type Markup } from '../../../../core/escape.ts';
import type { LutLibrary } from '../../../../generation/grading/types.ts';
import { CORRECTIONS, EFFECTS, HIGHEST, lowestOf, type GradeAmount } from '../../../../project/gradeAmounts.ts';
import { ic } from '../../common/icons.ts';
import { option } from '../../common/options.ts';

const slider = (name: string, label: string, lowest: number): Markup => html`
  <label class="slider"><span>${label}</span>
    <input type="range" name="${name}" min="${lowest}" max="${HIGHEST}" ${name === 'exposure' && html`autofocus`}>
    <output></output></label>`;

const sliders = (names: readonly GradeAmount[]): Markup[] =>
  names.map((name) => slider(name, name.charAt(0).toUpperCase() + name.slice(1), lowestOf(name)));

/** A grade may name a LUT of another computer, which must not be lost when anything else is changed. */
export function lutOptions({ bundled, user }: LutLibrary, chosen: string): Markup {
  const isKnown = !chosen || [...bundled, ...user].some(({ name }) => name === chosen);
  return html`
    ${option('', '— No LUT —', chosen)}
    ${bundled.map(({ name, label }) => option(name, label, chosen))}
    ${user.map(({ name, label }) => option(name, `★ ${label}`, chosen))}
    ${!isKnown && option(chosen, `${chosen} (not in the library)`, chosen)}`;
}

const action = (calls: string, label: Markup | string, tip?: string): Markup => html`
  <button class="button" data-click="${calls}" ${tip && html`data-tip="${tip}"`}>${label}</button>`;

export const gradingBody = (base: string): Markup => html`
  <div class="grading">
    <div class="grading-stage">
      <div class="graded-still"><img src="${base}" alt=""><div></div></div>
      <p class="hint grading-status" role="status"></p>
    </div>
    <div class="grading-controls" data-input="gpUpdate">
      <section><h3>Correction</h3>${sliders(CORRECTIONS)}</section>
      <section>
        <h3>LUT</h3>
        <div class="with-button">
          <select class="input" name="lut" aria-label="LUT"></select>
          ${action('gpImportLUT', '＋ .cube', 'Import a .cube file')}
        </div>
        ${slider('lutAmount', 'LUT amount', 0)}
      </section>
      <section>
        <h3>Overlays</h3>${sliders(EFFECTS)}
        <label class="tick"><input type="checkbox" name="vhs"> VHS look</label>
      </section>
      <section>
        <h3>Look transfer</h3>
        <div class="grading-actions">
          ${action('gpAuto', html`${ic('sparkles')} Auto`, 'Auto colour + brightness')}
          ${action('gpMatch', html`${ic('target')} Match…`, 'Match the look of another image')}
          ${action('gpCopy', 'copy', 'Copy this grade')}${action('gpPaste', 'paste', 'Paste copied grade')}${action('gpReset', 'reset')}
        </div>
      </section>
    </div>
  </div>`;

export const fullscreenCaption = (isFull: boolean): Markup => html`${ic('expand')} ${isFull ? 'Exit fullscreen' : 'Fullscreen'}`;

export const gradingFooter = html`
  <button class="button apart" data-click="gpToggleFullscreen" data-a0="@t" data-tip="Enlarge the grading window">${fullscreenCaption(false)}</button>
  <button class="button" data-click="closeDialog">Cancel</button>
  ${action('gpApplySelection', 'Apply to selection', 'Apply this grade to all selected shots')}
  ${action('gpSetProjectLook', 'Set as project look', 'Use as the project-wide overall look')}
  <button class="button accent" data-saves data-click="gpSave">Save grade</button>`;
