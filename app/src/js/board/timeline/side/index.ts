import { html, type Markup } from '../../../../../core/escape.ts';
import { readNumber } from '../../../../../core/values.ts';
import type { Keyframe } from '../../../../../project/records.ts';
import { byId } from '../../../common/elements.ts';
import { ic } from '../../../common/icons.ts';
import { option } from '../../../common/options.ts';
import { publish } from '../../../common/operations.ts';
import type { Step } from '../../history.ts';
import { findShot } from '../../lookups.ts';
import { change, desk, deskChanged, editNow, goTo, isLocked, shotsNow } from '../desk.ts';
import { itemsOf, switchOwnSound } from '../gestures.ts';
import { laneName, laneOf } from '../lanes.ts';
import { changeClips, changeCues, changeSounds, move, MOST_TRACKS, setLock, tracksUsed, trim } from '../model/changes.ts';
import { filmLength, FRAME, isRemapped, valueAt, withLength, withSpeed, type Clip, type Edit, type Sound } from '../model/clips.ts';
import { fadesIn, withFades } from '../model/fades.ts';
import { isSpoken } from '../model/mainTrack.ts';
import { addPoint, endRemap, movePoint, removePoint, showInPoint, speeds, startRemap } from '../model/remap.ts';
import { timecode } from '../model/time.ts';
import { lineOf } from '../model/voices.ts';
import { isSpeaking, voiceChoice } from '../voicing.ts';
import { curveMarkup, dragPoint, pointAt } from './curve.ts';
import { choosePoint, chosenPoint } from './points.ts';

/** The properties of what is selected. */

const plain = (value: number, digits = 2): string => String(Number(value.toFixed(digits)));

const field = (name: string, label: string, value: string, more?: Markup): Markup => html`
  <label class="field"><span>${label}</span><input class="input" inputmode="decimal" value="${value}" data-change="tlSet" data-a0="s:${name}" data-a1="@tv" ${more}></label>`;

const toggle = (label: string | Markup, calls: string, isOn: boolean, tip = ''): Markup => html`
  <button class="button" data-click="${calls}" aria-pressed="${String(isOn)}" ${tip && html`data-tip="${tip}"`}>${label}</button>`;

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
const sourceSpan = ({ remapKeyframes, duration }: Clip): number => Math.max(duration, ...remapKeyframes.map(({ s }) => s)) * 1.1;

function remapFields(clip: Clip): Markup {
  if (!isRemapped(clip)) return html`<button class="button" data-click="tlRemap" data-tip="Ramps and freezes: say when which second of the footage is shown">${ic('clock')} Time-Remap</button>`;
  const { remapKeyframes: curve, duration } = clip;
  const chosen = chosenPoint(clip);
  const pace = speeds(curve);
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

const SPEEDS = [[0.5, '½×'], [1, '1×'], [2, '2×'], [4, '4×']] as const;

function clipFields(clip: Clip): Markup {
  const shot = findShot(clip.shotId);
  const tracks = Math.min(MOST_TRACKS, Math.max(desk.tracks, tracksUsed(editNow())) + 1);
  return html`
    <h3>${shot?.code ?? 'Missing shot'} <small>${laneName(`v${clip.track}`)}</small></h3>
    ${shot && !shot.video && html`<p class="notice warning">No clip yet: the film shows the still.</p>`}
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

function soundFields(sound: Sound): Markup {
  const { text, speaker } = lineOf(sound, shotsNow());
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

const cueFields = ({ text, speaker, start, end }: NonNullable<Edit['subtitles']>[number]): Markup => html`
  <h3>Subtitle</h3>
  <label class="field"><span>Text</span><textarea class="input" rows="3" maxlength="600" data-change="tlSet" data-a0="s:text" data-a1="@tv">${text}</textarea></label>
  <div class="fields">${field('speaker', 'Speaker', speaker, html`inputmode="text" maxlength="80"`)}${field('start', 'Start (s)', plain(start))}${field('length', 'Length (s)', plain(end - start))}</div>`;

const nothing = (edit: Edit): Markup => {
  const { size } = desk.selection;
  const [words, hint] = size
    ? [`${size} selected`, 'The bar below changes all of them at once.']
    : [
        `${timecode(filmLength(edit), false)} · ${edit.clips.length} clips`,
        'Select a clip to change its length, speed, fades and sound. Drag its right edge to trim, and everything after it follows.',
      ];
  return html`<div class="empty-state">${ic('scissors')}<strong>${words}</strong><p>${hint}</p></div>`;
};

type Selected = { clip?: Clip; sound?: Sound; cue?: NonNullable<Edit['subtitles']>[number] };

function selected(): Selected {
  if (desk.selection.size !== 1) return {};
  const { clips, audioTracks, subtitles } = editNow();
  const isChosen = ({ id }: { id: string }): boolean => desk.selection.has(id);
  return { clip: clips.find(isChosen), sound: audioTracks.find(isChosen), cue: subtitles?.find(isChosen) };
}

let drawn = '';
let shownId: string | undefined;
/** A field is left by a press on a button, which must still be there when the press ends. */
let isPressed = false;

function draw(): void {
  if (isPressed) return;
  const { clip, sound, cue } = selected();
  const [item] = itemsOf(editNow(), desk.selection);
  const fields = clip ? clipFields(clip) : sound ? soundFields(sound) : cue ? cueFields(cue) : nothing(editNow());
  const isFixed = item && desk.selection.size === 1 && isLocked(laneOf(item));
  const markup = html`<fieldset class="tl-form" ${isFixed && html`disabled`}>${fields}</fieldset>`.toString();
  if (markup === drawn) return;
  drawn = markup;
  const side = byId('tl-side');
  // A field that was left by the Tab key hands the keys on to the next one, which is drawn anew.
  const fieldsOf = (): HTMLElement[] => [...side.querySelectorAll<HTMLElement>('input, select, textarea, button')];
  const focused = fieldsOf().indexOf(document.activeElement as HTMLElement);
  side.innerHTML = markup;
  if (focused >= 0) fieldsOf()[focused]?.focus();
  if (item?.id !== shownId) side.scrollTop = 0;
  shownId = item?.id;
}

const numberIn = (text: string): number => readNumber(text.replace(',', '.').replace(/[^\d.+-]/g, ''));

function setClip(clip: Clip, name: string, text: string): (edit: Edit) => Edit {
  const value = numberIn(text);
  const ids = new Set([clip.id]);
  if (Number.isNaN(value)) return (edit) => edit;
  if (name === 'track') return (edit) => move(edit, { ids, by: 0, up: value - clip.track });
  const share = (low: number, high: number): number => Math.min(high, Math.max(low, value / 100));
  const changes: Readonly<Record<string, (one: Clip) => Clip>> = {
    length: (one) => withLength(one, value),
    speed: (one) => withSpeed(one, value),
    scale: (one) => ({ ...one, scale: share(0.05, 3) }),
    x: (one) => ({ ...one, x: share(0, 1) }),
    y: (one) => ({ ...one, y: share(0, 1) }),
    in: (one) => ({ ...one, opacityKeyframes: withFades(one.opacityKeyframes, one.duration, { in: value }) }),
    out: (one) => ({ ...one, opacityKeyframes: withFades(one.opacityKeyframes, one.duration, { out: value }) }),
  };
  return (edit) => changeClips(edit, ids, changes[name] ?? ((one) => one));
}

function setSound(sound: Sound, name: string, text: string): (edit: Edit) => Edit {
  const ids = new Set([sound.id]);
  if (name === 'line') return (edit) => changeSounds(edit, ids, (one) => ({ ...one, voText: text.trim().slice(0, 4000) }));
  if (name === 'voice') return (edit) => changeSounds(edit, ids, (one) => ({ ...one, voiceId: text }));
  const value = numberIn(text);
  if (Number.isNaN(value)) return (edit) => edit;
  if (name === 'start') return (edit) => move(edit, { ids, by: value - sound.startTime });
  if (name === 'length') return (edit) => trim(edit, sound.id, 'end', value - sound.duration);
  if (name === 'gain') return (edit) => changeSounds(edit, ids, (one) => ({ ...one, gain: Math.min(4, Math.max(0, value / 100)) }));
  return (edit) => changeSounds(edit, ids, (one) => ({ ...one, volumeKeyframes: withFades(one.volumeKeyframes, one.duration, { [name]: value }) }));
}

function tlSet(name: string, text: string): void {
  const { clip, sound, cue } = selected();
  if (clip) change(name === 'length' ? 'Change clip length' : 'Edit clip', setClip(clip, name, text));
  else if (sound) change('Edit sound', setSound(sound, name, text));
  else if (cue) {
    const ids = new Set([cue.id]);
    desk.areCuesForeign = false;
    if (name === 'text' || name === 'speaker') change('Edit subtitle', (edit) => changeCues(edit, ids, (one) => ({ ...one, [name]: text.replace(/\s+/g, ' ').trim() })));
    else if (name === 'start') change('Move subtitle', (edit) => move(edit, { ids, by: (numberIn(text) || 0) - cue.start }));
    else change('Trim subtitle', (edit) => trim(edit, cue.id, 'end', (numberIn(text) || 0) - (cue.end - cue.start)));
  }
  // What could not be read shows again what holds.
  drawn = '';
  draw();
}

const onClip = (action: string, to: (clip: Clip) => Clip, begun?: Step): Step | undefined => {
  const { clip } = selected();
  return clip && change(action, (edit) => changeClips(edit, new Set([clip.id]), to), begun);
};

/** Has the preview show the frame of a point. Where the clip ends, the next one is seen already. */
function lookAt(index: number): void {
  const { clip } = selected();
  const point = clip?.remapKeyframes[index];
  if (clip && point) goTo(clip.startTime + Math.min(point.t, clip.duration - FRAME));
}

/** The points of the envelope that is drawn, with one of them somewhere else. */
function setKeys(keysTo: (keys: readonly Keyframe[], duration: number) => Keyframe[], begun?: Step): Step | undefined {
  const { sound } = selected();
  if (!sound) return onClip('Opacity', (one) => ({ ...one, opacityKeyframes: keysTo(one.opacityKeyframes, one.duration) }), begun);
  return change('Volume', (edit) => changeSounds(edit, new Set([sound.id]), (one) => ({ ...one, volumeKeyframes: keysTo(one.volumeKeyframes, one.duration) })), begun);
}

function tlCurvePress(press: PointerEvent): void {
  const svg = press.currentTarget as SVGElement;
  const name = svg.dataset.curve!;
  const found = (press.target as Element).closest<SVGElement>('[data-point]')?.dataset.point;
  const { clip, sound } = selected();
  if (name === 'remap' && clip) {
    if (found === undefined) return void onClip('Time-remap', (one) => addPoint(one, pointAt(svg, press).x * one.duration));
    const index = Number(found);
    choosePoint(clip.id, index);
    deskChanged.tell();
    lookAt(index);
    const isFrame = press.button === 2;
    const span = sourceSpan(clip);
    return dragPoint(press, name, ({ x, y }, begun) => {
      const step = onClip('Time-remap', (one) => (isFrame ? showInPoint(one, index, y * span) : movePoint(one, index, x * one.duration)), begun);
      lookAt(index);
      return step;
    });
  }
  const item = clip ?? sound;
  if (!item || press.button !== 0) return;
  const keys = clip ? clip.opacityKeyframes : sound!.volumeKeyframes;
  let index = Number(found);
  let step: Step | undefined;
  if (found === undefined) {
    const { x } = pointAt(svg, press);
    const time = x * item.duration;
    // The first point alone would leave nothing to change between.
    const begun = keys.length ? keys : [{ time: 0, value: 1 }, { time: item.duration, value: 1 }];
    const made = [...begun, { time, value: valueAt(begun, time) }].sort((a, b) => a.time - b.time);
    index = made.findIndex((key) => key.time === time);
    step = setKeys(() => made);
  }
  dragPoint(press, name, ({ x, y }, later) => {
    step = setKeys((now, duration) => {
      const [before, after] = [now[index - 1]?.time ?? 0, now[index + 1]?.time ?? duration];
      return now.with(index, { time: Math.min(after, Math.max(before, x * duration)), value: y });
    }, later ?? step);
    return step;
  });
}

function tlCurveRemove(event: MouseEvent): void {
  const found = (event.target as Element).closest<SVGElement>('[data-point]')?.dataset.point;
  if (found === undefined) return;
  const index = Number(found);
  if ((event.currentTarget as SVGElement).dataset.curve === 'remap') onClip('Time-remap', (one) => removePoint(one, index));
  else setKeys((keys) => keys.toSpliced(index, 1));
}

publish({
  tlSet,
  tlCurvePress,
  tlCurveRemove,
  tlLock() {
    const { clip } = selected();
    if (clip) change(clip.lockDur ? 'Unlock length' : 'Lock length', (edit) => setLock(edit, new Set([clip.id]), !clip.lockDur));
  },
  tlOwnSound: () => switchOwnSound(selected().clip?.id ?? ''),
  tlRemap: () => onClip('Time-remap', (one) => (isRemapped(one) ? endRemap(one) : startRemap(one))),
  tlAddPoint: () => onClip('Time-remap', (one) => addPoint(one, desk.playhead - one.startTime)),
  tlDropPoint: (index: number) => onClip('Time-remap', (one) => removePoint(one, index)),
  tlPickPoint(index: number) {
    const { clip } = selected();
    if (!clip) return;
    choosePoint(clip.id, index);
    lookAt(index);
    deskChanged.tell();
  },
});

byId('tl-side').addEventListener('pointerdown', ({ target }) => {
  if (!(target as Element).closest('button')) return;
  isPressed = true;
  const letGo = (): unknown => setTimeout(() => {
    isPressed = false;
    if (desk.isOpen) draw();
  });
  for (const type of ['pointerup', 'pointercancel']) document.addEventListener(type, letGo, { once: true });
});
deskChanged.follow(() => desk.isOpen && draw());
