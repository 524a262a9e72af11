/*
 * Draws the dialog that cuts a finished clip into shots: the form, its footer and the strip of
 * scenes. The form and the footer are built once, when the module loads, whereas the strip is
 * built from the segments it is handed. Buttons name their operation in data-click, and the places
 * for progress, result and scenes start out empty or hidden under cs- ids.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { hundredths } from '../../../../core/rounding.ts';
import { clock } from '../../../../core/lengths.ts';
import type { SplitSegment } from '../../../../generation/types.ts';
import { ic } from '../../common/icons.ts';
import { options, picker, type Choice } from '../../common/options.ts';

/**
 * Pairs of value and label. The lower the value, the softer the change that counts as a cut, so
 * 0.2 gives more shots than 0.45. The form starts with '0.3', which therefore has to stay among
 * the values.
 */
const SENSITIVITIES = [
  ['0.2', 'Fine — catches soft cuts (more shots)'], ['0.3', 'Normal — clean hard cuts'], ['0.45', 'Coarse — only strong scene changes'],
] as const;
const LENGTHS = [['0.5', '0.5 s'], ['1', '1 s'], ['2', '2 s'], ['3', '3 s']] as const;

/**
 * Both pickers call csForget, so a change of either setting ends up in the same operation.
 */
const choice = (id: string, label: string, choices: readonly Choice[], chosen: string): Markup =>
  picker(id, label, options(choices, chosen), { calls: 'csForget' });

/**
 * Nothing of a particular clip may go in here, as the markup is the same for each opening.
 * csPickClip hangs on two buttons: the one in the field and the large one where the picture goes.
 */
export const splitForm = html`
  <div class="split-form with-picture">
    <div>
      <p class="hint">Load a finished edit (any length) — every cut is detected automatically and becomes its own shot on this layer:
        poster image + playable segment + real duration. Runs locally via ffmpeg, no API cost.</p>
      <div class="field">
        <span>1 · Long clip</span>
        <div class="with-button">
          <output class="split-name" id="cs-name">none selected</output>
          <button class="button" data-click="csPickClip" autofocus>${ic('film')} Choose clip…</button>
        </div>
      </div>
      <div class="fields">
        ${choice('cs-threshold', 'Cut sensitivity', SENSITIVITIES, '0.3')}
        ${choice('cs-shortest', 'Minimum shot length', LENGTHS, '1')}
      </div>
      <div class="split-told">
        <div class="progress" id="cs-progress" hidden><output></output><progress></progress></div>
        <output class="cut-status" id="cs-result"></output>
      </div>
    </div>
    <div>
      <div id="cs-clip"><button class="picture" data-click="csPickClip">${ic('film')} Choose clip…</button></div>
      <div class="split-scenes" id="cs-scenes"></div>
    </div>
  </div>`;

export const splitFooter = html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button" data-click="csDetect" data-a0="@t">${ic('search')} Detect cuts</button>
  <button class="button accent" data-click="csSplit" data-a0="@t">${ic('scissors')} Split &amp; create shots</button>`;

/** The clip as a strip, parted at its cuts. */
export const sceneStrip = (scenes: readonly SplitSegment[]): Markup => html`${scenes.map(({ start, duration }, index) => html`
  <button tabindex="-1" style="flex-grow:${duration}" data-start="${start}" data-click="csPlayScene" data-a0="n:${start}"
    title="Shot ${index + 1} · ${clock(start)} · ${hundredths(duration)} s"></button>`)}`;
