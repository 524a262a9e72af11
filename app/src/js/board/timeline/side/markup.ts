/*
 * Builds the markup of the side panel from a clip, a sound, a subtitle or the whole edit, without
 * changing them. The inputs carry the name of a value and call tlSet, while buttons and curves
 * call operations published elsewhere. Seconds are shown as they are kept, but shares such as
 * size, position and gain are shown in percent and divided by 100 again when they are set. Clips
 * and sounds share the drawing of an envelope, and a clip whose shot has a video also gets its
 * time curve.
 */
import { count } from '../../../../../core/count.ts';
import { html, type Markup } from '../../../../../core/escape.ts';
import type { Keyframe, SubtitleCue } from '../../../../../project/records.ts';
import { ic } from '../../../common/icons.ts';
import { option } from '../../../common/options.ts';
import { findShot } from '../../lookups.ts';
import { desk, editNow, shotsNow } from '../desk.ts';
import { insteadOfClip, laneName, laneOf } from '../lanes.ts';
import { MOST_TRACKS, tracksUsed } from '../model/changes.ts';
import { filmLength, isRemapped, type Clip, type Edit, type Sound } from '../model/clips.ts';
import { fadesIn } from '../model/fades.ts';
import { isSpoken } from '../model/mainTrack.ts';
import { speeds } from '../model/remap.ts';
import { timecode } from '../model/time.ts';
import { lineOf } from '../model/voices.ts';
import { isSpeaking, voiceChoice } from '../voicing.ts';
import { curveMarkup } from './curve.ts';
import { chosenPoint } from './points.ts';

/** The fields of what is selected. */

const plain = (value: number, digits = 2): string => String(Number(value.toFixed(digits)));

/**
 * The name has to be one that the setters know. For a clip an unknown one changes nothing, but for
 * a sound it is taken for the fade out and for a subtitle for the length. What is given as more
 * lands inside the input tag, so it has to be attributes.
 */
const field = (name: string, label: string, value: string, more?: Markup): Markup => html`
  <label class="field"><span>${label}</span><input class="input" inputmode="decimal" value="${value}" data-change="tlSet" data-a0="s:${name}" data-a1="@tv" ${more}></label>`;

const toggle = (label: string | Markup, calls: string, isOn: boolean, tip = ''): Markup => html`
  <button class="button" data-click="${calls}" aria-pressed="${String(isOn)}" ${tip && html`data-tip="${tip}"`}>${label}</button>`;

/**
 * Keyframes count seconds from the start of the item, while the drawing wants shares of its
 * length: in an item of 4 s, a point at 1 s lies at x 0.25. The two fade fields are read from the
 * same keyframes, so moving a point can change their numbers as well.
 */
function envelope(name: 'opacity' | 'volume', keys: readonly Keyframe[], duration: number): Markup {
  const fades = fadesIn(keys, duration);
  return html`
  <fieldset><legend class="label">${name === 'opacity' ? 'Opacity' : 'Volume'}</legend>
    ${curveMarkup(name, { points: keys.map(({ time, value }) => ({ x: time / duration, y: value })), label: `${name} over the clip` })}
    <small class="hint">Click to add a point, double-click to remove it.</small>
    <div class="fields">${field('in', 'Fade in (s)', plain(fades.in))}${field('out', 'Fade out (s)', plain(fades.out))}</div>
  </fieldset>`;
}

/** How much of the source the drawing of a curve shows. */
export const sourceSpan = ({ remapKeyframes, duration }: Clip): number => Math.max(duration, ...remapKeyframes.map(({ s }) => s)) * 1.1;

/**
 * Without a curve there is only the button that starts one. With a curve, each point also has a
 * row in the table, and the index of the row is what picking and dropping hand on. The first point
 * can't be dropped, nor can one of the last two.
 */
function remapFields(clip: Clip): Markup {
  if (!isRemapped(clip)) return html`<button class="button" data-click="tlRemap" data-tip="Ramps and freezes: say when which second of the footage is shown">${ic('clock')} Time-Remap</button>`;
  const { remapKeyframes: curve, duration } = clip;
  const chosen = chosenPoint(clip);
  // Read by the index of the point; where the pace is missing or zero, the table says "hold".
  const pace = speeds(curve);
  // Both axes are shares. In a clip of 4 s whose latest source second is 6, the span is 6.6, so
  // that point lies at y 0.91 and leaves some room above it. Dragging multiplies by the same span
  // to get back to seconds.
  const points = curve.map(({ t, s }) => ({ x: t / duration, y: s / sourceSpan(clip) }));
  return html`<fieldset><legend class="label">Time-Remap</legend>
    ${curveMarkup('remap', { points, chosen, label: 'Seconds of the footage over the clip' })}
    <small class="hint">Drag a point sideways for its moment, with the right button for its frame. After the last one its frame is held.</small>
    <table class="tl-points"><thead><tr><th>Time</th><th>Source</th><th>Speed</th><th></th></tr></thead><tbody>
      ${curve.map(({ t, s }, index) => html`<tr class="${index === chosen && 'chosen'}" data-click="tlPickPoint" data-a0="n:${index}">
        <td>${plain(t)}</td><td>${plain(s)} s</td><td>${pace[index] ? `${plain(pace[index])}×` : 'hold'}</td>
        <td>${index > 0 && curve.length > 2 && html`<button class="link" data-click="tlDropPoint" data-a0="n:${index}" data-stop aria-label="Remove this point">✕</button>`}</td></tr>`)}
    </tbody></table>
    <div class="chips"><button class="button" data-click="tlAddPoint">Add at playhead</button><button class="button" data-click="tlRemap">Remove curve</button></div>
  </fieldset>`;
}

/**
 * A button is shown as pressed only if its number equals the speed of the clip exactly: at 1.25
 * none is, and neither is one while a time curve sets the pace.
 */
const SPEEDS = [[0.5, '½×'], [1, '1×'], [2, '2×'], [4, '4×']] as const;

/**
 * The shot may be gone while its clip is still there, so what depends on it is left out then and a
 * notice is shown. Whether the clip sound is on is read from the shot, so two clips of one shot
 * show the same state.
 */
export function clipFields(clip: Clip): Markup {
  const shot = findShot(clip.shotId);
  // Offers one track more than there are, so that a clip can be moved to a new one: with 2 on the
  // desk and 3 used there are 4 choices, unless MOST_TRACKS is lower.
  const tracks = Math.min(MOST_TRACKS, Math.max(desk.tracks, tracksUsed(editNow())) + 1);
  return html`
    <h3>${shot?.code ?? 'Missing shot'} <small>${laneName(`v${clip.track}`)}</small></h3>
    ${shot && !shot.video && html`<p class="notice warning">${insteadOfClip(shot)}</p>`}
    ${!shot && html`<p class="notice danger">Its shot is no longer in the storyboard.</p>`}
    <div class="fields">${field('length', 'Length (s)', plain(clip.duration))}${field('speed', 'Speed', plain(clip.speed))}</div>
    <div class="switch" role="group" aria-label="Speed">${SPEEDS.map(([value, label]) => html`
      <button data-click="tlSet" data-a0="s:speed" data-a1="s:${value}" aria-pressed="${String(!isRemapped(clip) && clip.speed === value)}">${label}</button>`)}</div>
    <div class="tl-buttons">
      ${toggle(html`${ic('lock')} Lock length`, 'tlLock', clip.lockDur, 'Auto Cut and Fit to VO leave it alone')}
      <button class="button" data-click="tlFitSelected">Fit to VO</button>
      ${shot?.video && toggle(html`${ic('volume')} Clip sound`, 'tlOwnSound', !shot.muteClipAudio)}
    </div>
    ${clip.track > 0 && html`<div class="fields">
      <label class="field"><span>Track</span><select class="input" data-change="tlSet" data-a0="s:track" data-a1="@tv">
        ${Array.from({ length: tracks }, (_, track) => option(String(track), laneName(`v${track}`), String(clip.track)))}</select></label>
      ${field('scale', 'Size (%)', plain(clip.scale * 100, 0))}${field('x', 'Pos X (%)', plain(clip.x * 100, 1))}${field('y', 'Pos Y (%)', plain(clip.y * 100, 1))}
    </div>`}
    ${envelope('opacity', clip.opacityKeyframes, clip.duration)}
    ${shot?.video && remapFields(clip)}`;
}

/**
 * The text and speaker come from lineOf, which is given the shots too, not from the sound alone.
 */
export function soundFields(sound: Sound): Markup {
  const { text, speaker } = lineOf(sound, shotsNow());
  // A sound without a file counts as a voice still to be made, so it gets the line and the button
  // to generate it. The other title can therefore rely on a path, of which it shows the last part.
  const isVoice = isSpoken(sound) || !sound.src;
  return html`
    <h3>${isVoice ? speaker || 'NARRATOR' : sound.src.split('/').at(-1)} <small>${laneName(laneOf(sound))}</small></h3>
    ${isVoice && html`
      <label class="field"><span>Line</span><textarea class="input" rows="3" data-change="tlSet" data-a0="s:line" data-a1="@tv">${text}</textarea></label>
      ${voiceChoice(sound)}
      ${isSpeaking(sound.id)
        ? html`<button class="button" disabled>⏳ Generating…</button>`
        : html`<button class="button" id="tl-speak" data-click="tlSpeak">${ic('mic')} ${sound.src ? 'Regenerate voice' : 'Generate voice'}</button>`}`}
    <div class="fields">${field('start', 'Start (s)', plain(sound.startTime))}${field('length', 'Length (s)', plain(sound.duration))}${field('gain', 'Volume (%)', plain(sound.gain * 100, 0))}</div>
    ${envelope('volume', sound.volumeKeyframes, sound.duration)}`;
}

/**
 * A subtitle keeps its end, not its length: from 3 to 5 the field says 2, and typing there moves
 * the end.
 */
export const cueFields = ({ text, speaker, start, end }: SubtitleCue): Markup => html`
  <h3>Subtitle</h3>
  <label class="field"><span>Text</span><textarea class="input" rows="3" maxlength="600" data-change="tlSet" data-a0="s:text" data-a1="@tv">${text}</textarea></label>
  <div class="fields">${field('speaker', 'Speaker', speaker, html`inputmode="text" maxlength="80"`)}${field('start', 'Start (s)', plain(start))}${field('length', 'Length (s)', plain(end - start))}</div>`;

/**
 * Also drawn when several items are selected, or when the selected one is in none of the lists of
 * the edit.
 */
export const nothing = (edit: Edit): Markup => {
  const { size } = desk.selection;
  const [words, hint] = size
    ? [`${size} selected`, 'The bar below changes all of them at once.']
    : [
        `${timecode(filmLength(edit), false)} · ${count(edit.clips.length, 'clip')}`,
        'Select a clip to change its length, speed, fades and sound. Drag its right edge to trim, and everything after it follows.',
      ];
  return html`<div class="empty-state">${ic('scissors')}<strong>${words}</strong><p>${hint}</p></div>`;
};
