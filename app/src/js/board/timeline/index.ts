import { byId } from '../../common/elements.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { openSurface } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { afterRender } from '../drawing/index.ts';
import { layerInventory } from '../finalCut/shots.ts';
import { openProject } from '../state.ts';
import { change, desk, deskChanged, editNow, takeOver } from './desk.ts';
import { drawEdit } from './lanes.ts';
import { askLayers } from './layers.ts';
import { DESK } from './markup.ts';
import { chooseLayers } from './model/storyboard.ts';
import { tracksUsed } from './model/changes.ts';
import { drawMarks, drawPlayhead, drawRuler, fitFilm } from './view.ts';

/** The editing timeline: it fills the window, and the storyboard waits behind it. */

const overlay = document.createElement('div');
overlay.id = 'tl-overlay';
overlay.className = 'tl';
overlay.hidden = true;
overlay.setAttribute('role', 'dialog');
overlay.setAttribute('aria-modal', 'true');
overlay.setAttribute('aria-label', 'Editing timeline');
overlay.innerHTML = DESK.toString();
document.body.append(overlay);

let leave: (() => void) | undefined;

const openTimeline = oneAtATime(async (): Promise<void> => {
  if (!layerInventory(openProject().acts).length) return toast('No shots with a clip or image to edit yet');
  const layers = await askLayers();
  if (!layers || desk.isOpen) return;
  const { acts } = openProject();
  const all = layerInventory(acts).flatMap((act) => act.layers).length;
  const before = editNow();
  Object.assign(desk, { isOpen: true, layers, selection: new Set(), tracks: tracksUsed(before), soloed: new Set() });
  change('Choose the layers of the cut', (edit) => chooseLayers(edit, acts, layers));
  desk.areCuesForeign = layers.size < all && (!before.clips.length || editNow() !== before);
  overlay.hidden = false;
  leave = openSurface({ element: overlay, onEscape: closeTimeline });
  takeOver();
  fitFilm();
});

function closeTimeline(): void {
  if (!desk.isOpen) return;
  desk.isOpen = false;
  overlay.hidden = true;
  leave?.();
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
window.addEventListener('resize', whenOpen(drawRuler));
byId('tl-scroll').addEventListener('scroll', () => {
  drawRuler();
  drawPlayhead();
}, { passive: true });

publish({ openEditingTimeline: openTimeline, closeTimeline });
