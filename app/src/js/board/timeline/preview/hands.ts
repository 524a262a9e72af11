import { thousandths } from '../../../../../core/rounding.ts';
import { byId } from '../../../common/elements.ts';
import { publish } from '../../../common/operations.ts';
import { readPreference, writePreference } from '../../../common/preferences.ts';
import { change, desk, editNow, isLocked } from '../desk.ts';
import { drag } from '../../../common/dragging.ts';
import { laneOf } from '../lanes.ts';
import { changeClips } from '../model/changes.ts';
import { covers } from '../model/clips.ts';

/** What the hand does in the preview: it moves pictures that lie above the film, and gives the preview its size. */

const HEIGHT = 'zemro-timeline-preview';
const LOWEST = 20;
const HIGHEST = 75;

const showHeight = (percent: number): void => byId('tl-overlay').style.setProperty('--top', `${percent}%`);

export const restoreHeight = (): void => {
  const percent = Number(readPreference(HEIGHT));
  if (percent) showHeight(percent);
};

publish({
  tlGrabPicture(press: PointerEvent) {
    const clip = editNow().clips.find((one) => one.track > 0 && desk.selection.has(one.id) && covers(one, desk.playhead));
    if (!clip || press.button !== 0 || isLocked(laneOf(clip))) return;
    const { width, height } = byId('tl-screen').getBoundingClientRect();
    const within = (value: number): number => Math.min(1, Math.max(0, thousandths(value)));
    let step: ReturnType<typeof change>;
    drag(press, {
      move({ clientX, clientY }) {
        const [x, y] = [within(clip.x + (clientX - press.clientX) / width), within(clip.y + (clientY - press.clientY) / height)];
        step = change('Move picture', (edit) => changeClips(edit, new Set([clip.id]), (one) => ({ ...one, x, y })), step);
      },
      end: () => undefined,
    });
  },
  tlResizeTop(press: PointerEvent) {
    const { top, height } = byId('tl-overlay').getBoundingClientRect();
    let percent = 0;
    drag(press, {
      move({ clientY }) {
        percent = Math.round(Math.min(HIGHEST, Math.max(LOWEST, ((clientY - top) / height) * 100)));
        showHeight(percent);
      },
      end: () => percent && writePreference(HEIGHT, String(percent)),
    });
  },
});
