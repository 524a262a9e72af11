import { html, type Markup } from '../../../../core/escape.ts';
import type { DetectedFilm } from '../../../../intake/script/script-chunker.ts';
import { ic } from '../../common/icons.ts';
import { options, picker, type Choice } from '../../common/options.ts';
import { cutOptions } from '../finalCut/markup.ts';
import { ANGLES, CLAUDE_MODELS, COVERAGE, isOpenai, LANGUAGES, OPENAI_MODELS } from './choices.ts';
import { styleOfFilm, type Input, type Offer } from './input.ts';
import { ALL_FILMS, countWords, formatSec } from './rules.ts';

export const privacyNote = (model: string): Markup => html`
  ${ic('info')} Your script text is sent to <b>${isOpenai(model) ? 'OpenAI' : 'Anthropic (Claude)'}</b> using
  <b>your own API key</b>, so it is billed to your account and covered by your agreement with them. API input is not used to
  train their models. It is never sent to ZEMRO — there is no ZEMRO server.
  <span>The shot descriptions this produces later go to your image provider, and spoken lines to your voice provider.</span>`;

export const promptButton = (isOwn: boolean): string => (isOwn ? 'RESET TO PRESET' : 'EDIT PROMPT FOR THIS RUN');

const scriptSide = ({ script, isSplit }: Input): Markup => html`
  <div class="script-side">
    <label class="field">
      <span>Script Text (paste here OR upload a file below)</span>
      <textarea class="input" id="ai-script" data-input="updateAiStats" spellcheck="false"
        placeholder="Paste your script here — or use the file picker below...">${script}</textarea>
    </label>
    <div class="script-sources">
      <button class="button" data-click="pickScriptFile">${ic('folder')} CHOOSE SCRIPT FILE (TXT/PDF/DOCX)</button>
      <output id="ai-stats" for="ai-script"></output>
    </div>
    <div id="ai-film-wrap" class="notice warning" hidden></div>
    <label class="tick">
      <input type="checkbox" id="ai-autosplit" ${isSplit && html`checked`} data-change="updateAiStats">
      <span>Auto-split long scripts into multiple parts <b>(recommended for features)</b>
        <small>A feature-length script is too large for a single request and would get cut off. With this on, ZEMRO splits it by
          scenes, generates each part, then merges them into one storyboard. Tip: put recurring characters &amp; the visual look
          into "Additional Context": it is sent with every part.</small></span>
    </label>
    <fieldset id="ai-parts-wrap" hidden>
      <legend class="label">Parts to generate</legend>
      <div class="with-button">
        <input class="input" id="ai-parts" data-input="aiPartsNamed" placeholder="e.g. 2, 5-7" aria-label="Parts by their numbers">
        <button class="button" data-click="aiPartsAll" data-a0="b:true">All</button>
        <button class="button" data-click="aiPartsAll" data-a0="b:false">None</button>
      </div>
      <div id="ai-parts-list" data-change="aiUpdatePartsSel"></div>
      <output id="ai-parts-sel"></output>
      <small class="hint">Tick the parts to generate — untick the rest to re-run only some. (These are the auto-split parts of
        your script.)</small>
    </fieldset>
    <div class="drawn-instead">
      <button class="button" data-click="importStoryboardPdf"
        data-tip="Import an already-drawn storyboard PDF (hand sketches). Each drawing becomes a shot — visible on the board AND used as a composition reference for later AI generation.">
        ${ic('image')} STORYBOARD-PDF (Skizzen) →</button>
      <small class="hint"><b>STORYBOARD-PDF (Skizzen)</b> reads a pre-drawn storyboard (hand-drawn panels + captions), detects
        each drawing, orders them, and makes a NEW project — one shot per panel with its text, the drawing kept as the shot image
        AND as a composition reference so a later REF/Edit generation follows your sketch. This creates its own project (pick an
        empty folder).</small>
    </div>
  </div>`;

/** A film may name a style that only its maker has. Another one in its place would tell the story in another way. */
const stylesFor = (presets: Offer['presets'], chosen: string): Markup => {
  const known = presets.map(({ id, name, custom }): Choice => [id, name + (custom ? ' (custom)' : '')]);
  const isHere = !chosen || presets.some(({ id }) => id === chosen);
  return options(isHere ? known : [['', `— “${chosen}” is not on this computer. Choose a style —`], ...known], isHere ? chosen : '');
};

const choiceSide = (input: Input, { presets, styles }: Offer): Markup => html`
  <div class="choice-side">
    ${picker('ai-preset', 'Director Preset', stylesFor(presets, input.preset), {
      calls: 'onPresetChange',
      hint: html`<span id="ai-preset-hint">${presets.find(({ id }) => id === input.preset)?.description}</span>`,
    })}
    ${picker('ai-model', 'Model', html`
      <optgroup label="Claude · Anthropic">${options(CLAUDE_MODELS, input.model)}</optgroup>
      <optgroup label="ChatGPT · OpenAI (needs OpenAI key)">${options(OPENAI_MODELS, input.model)}</optgroup>`, { calls: 'onAiModelChange' })}
    <p class="hint" id="ai-privacy">${privacyNote(input.model)}</p>
    ${picker('ai-lang', 'Output Language — shot prompts', options(LANGUAGES, input.lang))}
    ${picker('ai-detail', 'Shot Coverage — how closely to follow the script', options(COVERAGE, input.detail), { calls: 'updateAiStats' })}
    ${picker('ai-angles', 'Angle coverage — camera angles per beat (cut variety)', options(ANGLES, input.angles))}
    <label class="field">
      <span>Target film length — the AI plans shot count &amp; durations to hit it</span>
      <span class="film-length">
        <input class="input" id="ai-targetlen" value="${input.length}" placeholder="1:00  or  60" data-input="updateAiStats">
        <span class="hint">mm:ss or seconds — leave <b>empty</b> for no limit</span>
      </span>
      <small class="hint">Takes priority over Shot Coverage when they clash: the AI merges beats and trims angle variants so the sum
        of all shot durations lands on your target (±10%) — instead of a 1-minute brief becoming 71 shots at 3:43.</small>
    </label>
    ${picker('ai-cutgenre', html`${ic('film')} Cut genre — steers shot pacing &amp; cut feel (adds to the Director Preset)`, cutOptions(input.cutStyle || styleOfFilm(), styles), {
      hint: "Influences the AI's shot durations & cutting; the same genre is the default in Editing (transitions + audio).",
    })}
    <div class="field">
      <div class="with-button">
        <label class="label" for="ai-ctx">Additional Context (optional — e.g. character descriptions, setting info)</label>
        <button class="button" id="ai-bible-btn" data-click="aiRunScriptBible"
          data-tip="Read the whole script and write down what must look the same in every shot">${ic('sparkles')} ANALYSE SCRIPT → BIBLE</button>
      </div>
      <textarea class="input" id="ai-ctx" rows="5" placeholder="Optional. Prepended to the script before analysis.">${input.notes}</textarea>
      <small class="hint">Most scripts describe the action, not the look — no character sheet, no set, nothing about the car.
        <b>ANALYSE SCRIPT → BIBLE</b> reads the whole script once and writes short anchors for the recurring people, vehicles, places
        and the mood. You can edit or delete every line before generating. It steers the breakdown AND is saved as the project's
        Continuity Bible, which rides on every image prompt.</small>
    </div>
    <details ${input.customPrompt !== null && html`open`}>
      <summary class="label">System Prompt (from Director Preset)</summary>
      <button class="button" id="ai-prompt-btn" data-click="toggleAiPromptEdit">${promptButton(input.customPrompt !== null)}</button>
      <textarea class="input" id="ai-prompt" rows="12" spellcheck="false" aria-label="System Prompt"
        ${input.customPrompt === null && html`readonly`}>${input.customPrompt ?? presets.find(({ id }) => id === input.preset)?.systemPrompt}</textarea>
    </details>
  </div>`;

export const inputForm = (input: Input, offer: Offer): Markup =>
  html`<div class="script-import" id="ai-input">${scriptSide(input)}${choiceSide(input, offer)}</div><div id="ai-run" hidden></div>`;

export const inputFooter = (hasRun: boolean): Markup => html`
  <output class="hint apart" id="ai-cost"></output>
  ${hasRun && html`<button class="button" data-click="renderAiRun">LAST RESULT →</button>`}
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" id="ai-go" data-click="runAiGeneration">GENERATE →</button>`;

export function filmPicker(films: readonly DetectedFilm[], preamble: string, chosen: string): Markup {
  const choices = films.map(({ title, durationSec }, index): Choice => [
    String(index), title + (durationSec ? ` — target ${formatSec(durationSec)}` : ''),
  ]);
  const all: Choice = [ALL_FILMS, `All ${films.length} films together — one storyboard (not recommended)`];
  return html`
    ${picker('ai-film', `This document contains ${films.length} separate films — which one do you want?`, options([all, ...choices], chosen), {
      calls: 'onAiFilmChange',
      hint:
        'Each film is its own spot with its own runtime. Generated together they end up in one storyboard, and a target length ' +
        'gets divided between them instead of applying to each. Pick one film per run.',
    })}
    ${preamble && html`
      <label class="tick">
        <input type="checkbox" id="ai-film-ctx" checked>
        <span>Send the intro/approach section (${countWords(preamble)} words) as context, not as shots
          <small>The pages before the first film are the director's approach — tone, not shootable action. As context they steer the
            look; as script they become nonsense shots.</small></span>
      </label>`}`;
}

export const partTick = (index: number, isTicked: boolean): Markup =>
  html`<label class="tick"><input type="checkbox" ${isTicked && html`checked`}> Part ${index + 1}</label>`;
