import { frameOf } from '../../../../film/shape.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { openSurface } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { afterRender } from '../drawing/index.ts';
import { layerInventory } from '../finalCut/shots.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { openProject } from '../state.ts';
import { thumbnailsCame } from '../thumbnails.ts';
import { desk, deskChanged, musicIn, select, storedEdit, takeLayers, takeOver } from './desk.ts';
import { cancelDrag } from '../../common/dragging.ts';
import { drawEdit } from './lanes.ts';
import { askLayers } from './layers.ts';
import './commands.ts';
import { loadStyles } from './cutting.ts';
import './exporting.ts';
import './group.ts';
import { measure } from './lengths.ts';
import { tracksUsed } from './model/changes.ts';
import { drawOptions } from './options.ts';
import { restoreHeight } from './preview/hands.ts';
import { player } from './preview/player.ts';
import { closeSheet } from './screenplay.ts';
import './side/index.ts';
import './sounds.ts';
import './transport.ts';
import { drawMarks, drawPlayhead, drawRuler, fitFilm, sightChanged, timeAt, zoomBy } from './view.ts';

/** The editing timeline: it fills the window, and the storyboard waits behind it. */

const overlay = byId('tl-overlay');

let leave: (() => void) | undefined;

const openTimeline = oneAtATime(async (): Promise<void> => {
  if (!layerInventory(openProject().acts).length) return toast('No shots with a clip or image to edit yet');
  // Where layers are left out, music ends sooner, if it is known how long it is.
  const [layers, { defaultImageSize }] = await Promise.all([askLayers(), api.getSettings(), measure(musicIn(storedEdit()))]);
  if (!layers || desk.isOpen) return;
  const frame = frameOf(openProject(), defaultImageSize);
  Object.assign(desk, { isOpen: true, frame, selection: new Set(), tracks: tracksUsed(storedEdit()), soloed: new Set() });
  takeLayers(layers);
  overlay.hidden = false;
  overlay.style.setProperty('--ratio', String(frame[0] / frame[1]));
  restoreHeight();
  leave = openSurface({ element: overlay, onEscape: stepBack, keys: KEYS.editing });
  takeOver();
  fitFilm();
  drawOptions();
  void loadStyles();
});

function closeTimeline(): void {
  if (!desk.isOpen) return;
  desk.isOpen = false;
  player.close();
  overlay.hidden = true;
  leave?.();
}

/** Escape gives up one thing after the other, and the desk last. */
function stepBack(): void {
  if (cancelDrag() || closeSheet()) return;
  if (desk.selection.size) select([]);
  else closeTimeline();
}

const whenOpen = (work: () => void) => (): void => {
  if (desk.isOpen) work();
};

deskChanged.follow(whenOpen(() => {
  drawEdit();
  drawMarks();
  drawPlayhead();
}));
// An undo, the assistant or another program may have changed the film.
afterRender(whenOpen(takeOver));
thumbnailsCame.follow(whenOpen(drawEdit));
window.addEventListener('resize', whenOpen(() => zoomBy(0)));
byId('tl-scroll').addEventListener('scroll', () => {
  drawRuler();
  drawPlayhead();
  sightChanged.tell();
}, { passive: true });
byId('tl-scroll').addEventListener('wheel', (event) => {
  const element = byId('tl-scroll');
  const isZoom = event.ctrlKey || event.altKey;
  // Where all tracks are in sight, the wheel goes through the film.
  if (!isZoom && (event.shiftKey || event.deltaX || element.scrollHeight > element.clientHeight)) return;
  event.preventDefault();
  if (isZoom) zoomBy(-Math.sign(event.deltaY) / 2, timeAt(event.clientX));
  else element.scrollLeft += event.deltaY;
}, { passive: false });
// A button that was clicked must not take the next space bar, which plays the film.
overlay.addEventListener('click', ({ detail, target }) => {
  if (detail > 0 && (target as Element).closest('button')) overlay.focus({ preventScroll: true });
});

publish({ openTimeline, closeTimeline });
