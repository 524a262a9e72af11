import { joinedParts } from '../../../../ai/storyboard/breakDown.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { safeColour } from '../../../../core/values.ts';
import type { GeneratedAct, GeneratedShot, GeneratedStoryboard } from '../../../../project/generated.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import type { Project } from '../../../../project/records.ts';
import { isUnwritten } from '../../../../project/unwritten.ts';
import { ic } from '../../common/icons.ts';
import { openProject } from '../state.ts';
import { isOpenai, modelName } from './choices.ts';
import { countTokens, formatSec, parseTargetSec } from './rules.ts';
import { missingParts, partsOf, partUnderWay, unreadParts, type Run, type UnderWay } from './run.ts';

/** What a breakdown looks like: under way, failed, and ready to be looked through. */
export type View = { title: string; body: Markup; footer: Markup };

const FIRST_SHOTS = 3;
const DESC_LENGTH = 80;

const back = html`<button class="button apart" data-click="renderAiImportStep1">← BACK</button>`;

const partNumbers = (indexes: readonly number[]): string => indexes.map((index) => index + 1).join(', ');

const elapsed = (since: number): string => formatSec(Math.round((Date.now() - since) / 1000));

export function progressView({ input }: Run, { index, done, total, since, isForOthers }: UnderWay): View {
  const parts = partsOf(input);
  const isLong = parts.length > 1;
  const writer = isOpenai(input.model) ? 'ChatGPT' : 'Claude';
  const selected = total < parts.length ? ' selected' : '';
  const state = isLong ? `${done}/${total} done` : `Preset: ${input.preset}`;
  return {
    title: 'GENERATING STORYBOARD…',
    body: html`
      <div class="empty-state reading">
        ${ic('refresh')}
        <strong>${isLong
          ? `${writer} — generating part ${done + 1} of ${total}${selected} (script part ${index + 1}/${parts.length})…`
          : `${writer} is analysing your script...`}</strong>
        <progress ${isLong && html`value="${done}" max="${total}"`}></progress>
        <p>Model: ${modelName(input.model)} · ${state} · ~${countTokens(parts[index]!.text)} input tokens · <span id="ai-elapsed">${elapsed(since)}</span></p>
        <p>A model may think for minutes. You can close this and go on working: what it writes waits here.</p>
      </div>`,
    footer: html`
      ${isLong && !isForOthers && html`<button class="button danger" data-click="cancelChunkGen">✕ CANCEL</button>`}
      <button class="button" data-click="closeDialog" autofocus>GO ON WORKING</button>`,
  };
}

/** Shows that time passes while nothing else does. */
export function tick(): void {
  const [clock, part] = [document.querySelector('#ai-elapsed'), partUnderWay()];
  if (clock && part) clock.textContent = elapsed(part.since);
}

const errorView = ({ error }: Run): View => ({
  title: 'ERROR',
  body: html`<p class="notice danger">${error || 'No parts were generated.'}</p>`,
  footer: html`${back}<button class="button accent" data-click="retryFailedChunks">${ic('refresh')} TRY AGAIN</button>`,
});

function partialView(run: Run, failed: readonly number[]): View {
  const made = run.storyboards.filter(Boolean).length;
  return {
    title: 'PARTIAL RESULT',
    body: html`
      <p class="notice warning">Part(s) <b>${partNumbers(failed)}</b> of ${run.storyboards.length} failed:
${run.error || 'The board was left before they were read.'}</p>
      <p><b>${made}</b> part(s) generated OK. Retry just the failed part(s), continue with what you have, or go back.</p>`,
    footer: html`
      ${back}
      <button class="button" data-click="finishChunkGen">CONTINUE WITH ${made} →</button>
      <button class="button accent" data-click="retryFailedChunks">${ic('refresh')} RETRY FAILED (${failed.length})</button>`,
  };
}

const shotLine = ({ code, desc }: GeneratedShot): Markup =>
  html`<li><b>${code}</b> — ${desc.slice(0, DESC_LENGTH)}${desc.length > DESC_LENGTH && '...'}</li>`;

const actBlock = ({ title, subtitle, layers }: GeneratedAct, colour: string): Markup => html`
  <section class="story-act" style="--colour:${colour}">
    <h3>${title}</h3>
    ${subtitle && html`<p class="hint">${subtitle}</p>`}
    ${layers.map(({ title, name, shots }) => html`
      <h4>${[title, name, `${shots.length} Shots`].filter(Boolean).join(' · ')}</h4>
      <ul>${shots.slice(0, FIRST_SHOTS).map(shotLine)}</ul>
      ${shots.length > FIRST_SHOTS && html`
        <details>
          <summary>...and ${shots.length - FIRST_SHOTS} more</summary>
          <ul>${shots.slice(FIRST_SHOTS).map(shotLine)}</ul>
        </details>`}`)}
  </section>`;

export const shotsOf = ({ acts }: GeneratedStoryboard): GeneratedShot[] => boardShots({ acts } as unknown as Project) as unknown as GeneratedShot[];

function previewView(run: Run): View {
  const unread = unreadParts(run);
  const storyboard = joinedParts(run);
  const { name, subtitle, description, acts, color } = storyboard;
  const shots = shotsOf(storyboard);
  const isFilmEmpty = isUnwritten(openProject());
  const target = parseTargetSec(run.input.length);
  const seconds = Math.round(shots.reduce((sum, { duration }) => sum + duration, 0));
  return {
    title: `PREVIEW — ${acts.length} Acts · ${shots.length} Shots (Step 2/3)`,
    body: html`
      ${unread.length > 0 && html`
        <div class="notice warning with-button">
          <span>Part(s) <b>${partNumbers(unread)}</b> of ${run.storyboards.length} are not in it.</span>
          <button class="button" data-click="retryFailedChunks">${ic('refresh')} GENERATE THEM</button>
        </div>`}
      <div class="story">
        <strong>${name || 'Untitled'}</strong> <span>${subtitle}</span>
        <p class="hint">${description}</p>
        <p class="hint">Length: ${formatSec(seconds)}${target > 0 && ` (target ${formatSec(target)})`} ·
          Tokens: ${run.usage.input_tokens} in / ${run.usage.output_tokens} out</p>
      </div>
      ${acts.map((act) => actBlock(act, safeColour(color, '#00F8FF')))}`,
    footer: html`
      ${back}
      <button class="button danger" data-click="applyAi" data-a0="s:replace" data-a1="@t">⚠ REPLACE CURRENT</button>
      <button class="button ${isFilmEmpty && 'accent'}" data-click="applyAi" data-a0="s:append" data-a1="@t">+ ADD TO CURRENT PROJECT</button>
      <button class="button ${!isFilmEmpty && 'accent'}" data-click="applyAi" data-a0="s:newProject" data-a1="@t">${ic('plus')} NEW PROJECT</button>`,
  };
}

/** What has become of a breakdown that is not under way. */
export function outcomeView(run: Run): View {
  const missing = missingParts(run);
  if (!run.storyboards.some(Boolean)) return errorView(run);
  return missing.length ? partialView(run, missing) : previewView(run);
}
