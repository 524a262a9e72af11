/*
 * Turns presses and drags on the drawn curves into changes of the selected clip or sound. A press
 * on a point drags it, and one beside the points adds a point first. Places in the drawing arrive
 * as shares from 0 to 1 and are multiplied by the length or the source span to get seconds. During
 * a drag, the step answered by one change is handed to the next, so the moves belong together.
 */
import type { Keyframe } from '../../../../../project/records.ts';
import { publish } from '../../../common/operations.ts';
import type { Step } from '../../history.ts';
import { change, desk, deskChanged, goTo } from '../desk.ts';
import { changeClips, changeSounds } from '../model/changes.ts';
import { FRAME, isRemapped, valueAt, type Clip, type Sound } from '../model/clips.ts';
import { addPoint, endRemap, movePoint, removePoint, showInPoint, startRemap } from '../model/remap.ts';
import { dragPoint, pointAt } from './curve.ts';
import { sourceSpan } from './markup.ts';
import { choosePoint } from './points.ts';
import { selected } from './selected.ts';

/** What the hand does to the curves of a clip or sound: its opacity or volume, and the seconds of its footage. */

const onClip = (action: string, to: (clip: Clip) => Clip, begun?: Step): Step | undefined => {
  // The selected clip only lends its id: the function gets the clip out of the edit being changed,
  // so values that have changed since the press are not written back.
  const { clip } = selected();
  return clip && change(action, (edit) => changeClips(edit, new Set([clip.id]), to), begun);
};

/** Has the preview show the frame of a point. Where the clip ends, the next one is seen already. */
function lookAt(index: number): void {
  const { clip } = selected();
  const point = clip?.remapKeyframes[index];
  if (clip && point) goTo(clip.startTime + Math.min(point.t, clip.duration - FRAME));
}

function pickPoint(index: number): void {
  const { clip } = selected();
  if (!clip) return;
  choosePoint(clip.id, index);
  lookAt(index);
  deskChanged.tell();
}

/**
 * A press beside the points adds one at that moment and ends there, without a drag.
 */
function pressRemap(press: PointerEvent, clip: Clip, index: number | undefined): void {
  if (index === undefined) {
    const { x } = pointAt(press.currentTarget as Element, press);
    return void onClip('Time-remap', (one) => addPoint(one, x * one.duration));
  }
  pickPoint(index);
  const isFrame = press.button === 2;
  // Taken once for the whole drag. Moving the frame of a point can change the largest source
  // second, and with it the span, so that the same height would suddenly mean another second.
  const span = sourceSpan(clip);
  dragPoint(press, 'remap', ({ x, y }, begun) => {
    const step = onClip('Time-remap', (one) => (isFrame ? showInPoint(one, index, y * span) : movePoint(one, index, x * one.duration)), begun);
    lookAt(index);
    return step;
  });
}

/** Changes the points of the envelope that is drawn. */
function setKeys(keysTo: (keys: readonly Keyframe[], duration: number) => Keyframe[], begun?: Step): Step | undefined {
  // The selection decides which envelope is meant: the volume if it is a sound, else the opacity
  // of the clip.
  const { sound } = selected();
  if (!sound) return onClip('Opacity', (one) => ({ ...one, opacityKeyframes: keysTo(one.opacityKeyframes, one.duration) }), begun);
  return change('Volume', (edit) => changeSounds(edit, new Set([sound.id]), (one) => ({ ...one, volumeKeyframes: keysTo(one.volumeKeyframes, one.duration) })), begun);
}

/** A point where there was none, on the line as it is. */
function withKey(keys: readonly Keyframe[], duration: number, time: number): Keyframe[] {
  // The first point alone would leave nothing to change between.
  const begun = keys.length ? keys : [{ time: 0, value: 1 }, { time: duration, value: 1 }];
  // The order by time matters: pressEnvelope takes the entries beside an index for the neighbours
  // in time.
  return [...begun, { time, value: valueAt(begun, time) }].sort((a, b) => a.time - b.time);
}

function pressEnvelope(press: PointerEvent, item: Clip | Sound, found: number | undefined): void {
  if (press.button !== 0) return;
  const [name, keys] = 'opacityKeyframes' in item ? ['opacity', item.opacityKeyframes] as const : ['volume', item.volumeKeyframes] as const;
  let index = found ?? 0;
  let step: Step | undefined;
  // The new point is put into the edit before the drag begins, so a mere click leaves it there.
  if (found === undefined) {
    const time = pointAt(press.currentTarget as Element, press).x * item.duration;
    const made = withKey(keys, item.duration, time);
    index = made.findIndex((key) => key.time === time);
    step = setKeys(() => made);
  }
  // The first move may come without a step of its own; it then continues the one that made the
  // point.
  dragPoint(press, name, ({ x, y }, later) => {
    step = setKeys((now, duration) => {
      // A point stays between its neighbours, so its index holds during the drag: between points
      // at 1 s and 3 s, a pointer at 3.4 s gives 3 s. The outer points are held by 0 and the
      // length.
      const [before, after] = [now[index - 1]?.time ?? 0, now[index + 1]?.time ?? duration];
      return now.with(index, { time: Math.min(after, Math.max(before, x * duration)), value: y });
    }, later ?? step);
    return step;
  });
}

const indexAt = ({ target }: Event): number | undefined => {
  const found = (target as Element).closest<SVGElement>('[data-point]')?.dataset.point;
  // Point 0 is a real one, so only undefined may stand for a press beside the points.
  return found === undefined ? undefined : Number(found);
};

const isRemap = ({ currentTarget }: Event): boolean => (currentTarget as SVGElement).dataset.curve === 'remap';

publish({
  tlCurvePress(press: PointerEvent) {
    const { clip, sound } = selected();
    const item = clip ?? sound;
    if (clip && isRemap(press)) pressRemap(press, clip, indexAt(press));
    else if (item) pressEnvelope(press, item, indexAt(press));
  },
  tlCurveRemove(event: MouseEvent) {
    const index = indexAt(event);
    if (index === undefined) return;
    if (isRemap(event)) onClip('Time-remap', (one) => removePoint(one, index));
    else setKeys((keys) => keys.toSpliced(index, 1));
  },
  tlRemap: () => onClip('Time-remap', (one) => (isRemapped(one) ? endRemap(one) : startRemap(one))),
  // The curve counts from the start of the clip: with the playhead at 7 s and a clip from 5 s, the
  // point lies at 2 s.
  tlAddPoint: () => onClip('Time-remap', (one) => addPoint(one, desk.playhead - one.startTime)),
  tlDropPoint: (index: number) => onClip('Time-remap', (one) => removePoint(one, index)),
  tlPickPoint: pickPoint,
});
