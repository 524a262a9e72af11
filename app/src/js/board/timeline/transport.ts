import { html } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { change, desk, deskChanged, editNow, playheadMoved, shotsNow } from './desk.ts';
import { drag } from '../../common/dragging.ts';
import { clipAt } from './model/changes.ts';
import { filmLength, isRemapped, sourceAt, type Clip } from './model/clips.ts';
import { showInPoint } from './model/remap.ts';
import { timecode } from './model/time.ts';
import { chosenPoint } from './side/points.ts';

/** The figures beside the buttons: where the playhead stands, and in which second of the footage. */

const PIXELS_PER_SECOND = 60;

let total = '';

/** The selected clip, when the playhead is over it, else the one of the main track. */
const shownClip = (): Clip | undefined =>
  editNow().clips.find((clip) => desk.selection.has(clip.id) && clip.startTime <= desk.playhead && desk.playhead < clip.startTime + clip.duration) ??
  clipAt(editNow(), desk.playhead);

function drawClock(): void {
  byId('tl-clock').innerHTML = html`${timecode(desk.playhead)} <small>/ ${total}</small>`.toString();
  const clip = shownClip();
  const readout = byId('tl-source');
  readout.textContent = clip ? `◷ ${sourceAt(clip, desk.playhead - clip.startTime).toFixed(2)} s` : '';
  readout.classList.toggle('draggable', Boolean(clip && isRemapped(clip)));
}

function drawStills(): void {
  const shots = shotsNow();
  const { clips } = editNow();
  total = timecode(filmLength(editNow()));
  const stills = clips.filter(({ shotId }) => !shots.get(shotId)?.video).length;
  const count = byId('tl-stills');
  count.textContent = stills ? `${stills} IMG` : '';
  count.dataset.tip = `${stills} of ${clips.length} clips have no video yet: the film shows their stills`;
}

deskChanged.follow(() => {
  if (!desk.isOpen) return;
  drawStills();
  drawClock();
});
playheadMoved.follow(() => desk.isOpen && drawClock());

publish({
  /** Dragging the second of the footage has the selected point of a time curve show another one. */
  tlDragSource(press: PointerEvent) {
    const clip = shownClip();
    if (!clip || !isRemapped(clip)) return;
    const index = chosenPoint(clip);
    const from = clip.remapKeyframes[index]!.s;
    let step: ReturnType<typeof change>;
    drag(press, {
      move(event) {
        const source = from + (event.clientX - press.clientX) / PIXELS_PER_SECOND;
        step = change('Time-remap', (edit) => ({ ...edit, clips: edit.clips.map((one) => (one.id === clip.id ? showInPoint(one, index, source) : one)) }), step);
      },
      end: () => undefined,
    }, 0);
  },
});
