import { html, type Markup } from '../../../../core/escape.ts';
import { ic } from '../../common/icons.ts';
import { option, options } from '../../common/options.ts';
import { SCREENS } from './key.ts';

/**
 * The first of each pair is the value of the option, the second what the user reads.
 */
const MERGE_MODELS = [
  ['omni-flash-edit', 'Gemini Omni Flash · Video Edit (best follow)'],
  ['kling-o3-edit', 'Kling O3 · Video Edit (cheaper · ≤10s)'],
  ['wan-2.7-edit', 'Wan 2.7 · Video Edit'],
] as const;

const MATTE = 'AI matte: cut the subject out of ANY footage automatically — no greenscreen, no painting (runs on fal, costs credits)';
const ALPHA =
  'Use a clip already keyed in another keying or compositing program. It must carry an alpha channel (ProRes4444 .mov or .webm).';

/**
 * The button for the shot's own clip is there only if the shot had one when the dialog was opened.
 * `vcAiMatte` gets its button so that it can show the progress on it.
 */
const foreground = (hasClip: boolean): Markup => html`
  <section>
    <h3>1 · Foreground clip <small>your footage</small></h3>
    <output class="comp-name" id="vc-fg-name">none selected</output>
    <div class="comp-buttons">
      <button class="button" data-click="vcPickFg" autofocus>${ic('film')} Choose clip…</button>
      ${hasClip && html`<button class="button" data-click="vcUseShotAsFg" data-tip="Use this shot's own clip as the foreground">Use shot clip</button>`}
      <button class="button" data-click="vcExternalAlpha" data-tip="${ALPHA}">${ic('layers')} External alpha clip</button>
      <button class="button" data-click="vcAiMatte" data-a0="@t" data-tip="${MATTE}">${ic('sparkles')} AI Matte — auto cutout</button>
    </div>
    <p class="hint">An evenly lit green or blue screen is keyed out. Real footage, no greenscreen → AI Matte (clean cutout) or AI merge
      (generative background swap).</p>
  </section>`;

/**
 * Note the order of the numbers: most, value, least. Similarity runs from 0.02 to 0.6 and starts
 * at 0.15; edge softness starts at 0.05 and, without a least value, goes down to 0. The output's
 * id is passed to the input handler, so the two have to agree.
 */
const slider = (name: string, label: string, tip: string, most: number, value: number, least = 0): Markup => html`
  <label class="field" data-tip="${tip}">
    <span class="with-button"><span>${label}</span><output id="vc-${name}-now">${value}</output></span>
    <input type="range" id="vc-${name}" min="${least}" max="${most}" step="0.01" value="${value}"
      data-input="zemroMirrorVal" data-a0="@t" data-a1="s:vc-${name}-now"></label>`;

/**
 * `kind` serves both as the key into `SCREENS` and as the handler's argument. Green is pressed at
 * first, which has to match the initial value of the colour field.
 */
const screen = (kind: keyof typeof SCREENS, label: string): Markup => html`
  <button class="chip" style="--colour:${SCREENS[kind]}" data-click="vcPreset" data-a0="s:${kind}" aria-pressed="${String(kind === 'green')}">${label}</button>`;

/**
 * A constant, since nothing in it depends on the shot. The fieldset is there so that all of the
 * key can be disabled at once for a foreground that is cut out already; the note in the heading is
 * rewritten at the same time.
 */
const key = html`
  <section>
    <h3>3 · Key <small id="vc-key-note">the screen behind the subject</small></h3>
    <fieldset id="vc-key" data-input="vcKeyChanged">
      <div class="chips">
        ${screen('green', 'Green')}${screen('blue', 'Blue')}
        <label class="any-colour" data-tip="Any color"><input type="color" id="vc-colour" value="${SCREENS.green}" aria-label="Any color"></label>
        <button class="button" id="vc-eyedropper" data-click="vcToggleEyedrop" aria-pressed="false"
          data-tip="Then click the green area in the preview">${ic('target')} Pick from image</button>
      </div>
      <div class="fields">
        ${slider('similarity', 'Similarity', 'Higher removes more', 0.6, 0.15, 0.02)}
        ${slider('blend', 'Edge softness', 'Higher lets more shine through at the edges', 0.4, 0.05)}
      </div>
      <label class="tick"><input type="checkbox" id="vc-despill" checked> Spill reduction (remove green edge tint)</label>
    </fieldset>
  </section>`;

/**
 * The model field holds a single option with an empty value, and the size field none, until
 * `loadModels` fills them. A change of model calls `vcBgSizes`, because the sizes on offer depend
 * on it. The improve button passes “bg-prompt”, which is both the name of the field and the key of
 * its direction in `KINDS`.
 */
const generator = html`
  <details>
    <summary>${ic('sparkles')} Generate a background</summary>
    <textarea class="input" id="vc-bg-prompt" rows="3" aria-label="Background"
      placeholder="Describe the background — e.g. city street at night passing by, rain-wet asphalt, neon reflections…"></textarea>
    <div class="fields">
      <select class="input" id="vc-bg-model" aria-label="Image model" data-change="vcBgSizes">${option('', 'Loading models…', '')}</select>
      <select class="input" id="vc-bg-size" aria-label="Size"></select>
    </div>
    <div class="comp-buttons">
      <button class="button" data-click="vcImprove" data-a0="@t" data-a1="s:bg-prompt"
        data-tip="Claude polishes your rough notes into a clean English background prompt">${ic('sparkles')} Improve prompt</button>
      <button class="button accent" data-click="vcBgGenerate" data-a0="@t">${ic('image')} Generate → use as BG</button>
    </div>
  </details>`;

/**
 * `vc-board` is left empty here: `showBackgrounds` puts the cards in and redraws them with each
 * choice. The name above it is set there as well.
 */
const background = (hasClip: boolean): Markup => html`
  <section>
    <h3>2 · Background</h3>
    <output class="comp-name" id="vc-bg-name">none selected</output>
    <div class="comp-buttons">
      <button class="button" data-click="vcPickBg">${ic('image')} Choose file… (video or image)</button>
      ${hasClip && html`<button class="button" data-click="vcUseShotVideoBg" data-tip="Use this shot's generated AI video">This shot's AI video</button>`}
    </div>
    <div class="thumbs comp-board" id="vc-board"></div>
    <p class="hint">Backgrounds you generate land on the BACKGROUNDS layer. Generate a video for such a card, and it moves here too. The
      shorter of the two clips ends the composite.</p>
    ${generator}
  </section>`;

/**
 * The shot's id is needed only for cancelling, which names the shot whose clip is being made. A
 * click on the summary calls `vcMergeOpen` besides unfolding the part, and the line with the
 * progress is hidden at first.
 */
const merge = (shotId: string): Markup => html`
  <details>
    <summary data-click="vcMergeOpen" data-a0="@t">${ic('film')} AI merge <small>footage + background, no keying</small></summary>
    <p class="hint">Feeds the foreground clip and this instruction, with a still background as a visual reference, to a generative
      video-edit model. It re-renders the shot with the new background, relit and coherent. Runs on your Atlas key, costs credits per
      clip. Faces may shift slightly, so keep it for wide and medium shots.</p>
    <textarea class="input" id="vc-merge-prompt" rows="4" aria-label="Instruction"
      placeholder="Describe the merge — e.g. Replace what is visible outside the car windows with the nighttime city street from the reference image. Keep the people, their faces and the car interior exactly, and keep the EXACT same camera angle, framing and perspective — do not rotate or reframe the shot. Match the moving reflections and lighting."></textarea>
    <select class="input" id="vc-merge-model" aria-label="Model"
      data-tip="Gemini Omni Flash follows the reference best; Kling O3 is cheaper but caps at 10s clips">
      ${options(MERGE_MODELS)}</select>
    <div class="comp-buttons">
      <button class="button" data-click="vcImprove" data-a0="@t" data-a1="s:merge-prompt"
        data-tip="Claude turns your rough notes into a precise edit instruction">${ic('sparkles')} Improve</button>
      <button class="button accent" data-click="vcMergeRun" data-a0="@t">${ic('film')} Merge → shot clip</button>
    </div>
    <p class="progress" id="vc-merge-status" hidden><output></output><progress></progress>
      <button class="link" data-click="stopMaking" data-a0="s:clip" data-a1="s:${shotId}" data-a2="@t">Cancel generation</button></p>
  </details>`;

/**
 * Footage is the view that is pressed at first, as the dialog's data also starts with it; the two
 * have to be changed together.
 */
const view = (name: string, label: string, isHidden = false): Markup => html`
  <button data-click="vcShow" data-a0="s:${name}" aria-pressed="${String(name === 'footage')}" ${isHidden && html`hidden`}>${label}</button>`;

/**
 * `hasClip` is taken once, at opening, so buttons don't come or go when the shot's clip changes
 * later; their handlers look the clip up themselves. The picture starts hidden with a hint in its
 * place. A click on it passes the event as well as the element, since picking a colour needs the
 * spot that was hit. The matte view is hidden until a foreground with alpha is chosen.
 */
export const compositeForm = (shotId: string, hasClip: boolean): Markup => html`
  <div class="composite with-picture">
    <div>
      ${foreground(hasClip)}${background(hasClip)}
      <label class="tick"><input type="checkbox" id="vc-audio" checked> Keep foreground audio (dialogue)</label>
      ${merge(shotId)}
    </div>
    <div class="comp-preview">
      <div class="comp-stage" id="vc-stage">
        <img id="vc-frame" alt="" hidden data-click="vcPickColour" data-a0="@e" data-a1="@t" data-error="vcFrameFailed">
        <p id="vc-hint">Pick a foreground clip to start</p>
      </div>
      <div class="switch" id="vc-views">${view('footage', 'FOOTAGE')}${view('key', 'PREVIEW KEY')}${view('matte', 'MATTE', true)}</div>
      ${key}
    </div>
  </div>`;

/**
 * Kept apart from the form because `openDialog` takes the footer on its own. The render button
 * hands itself over to show that the work is running.
 */
export const compositeFooter = html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" data-click="vcRender" data-a0="@t">${ic('layers')} Render composite</button>`;
