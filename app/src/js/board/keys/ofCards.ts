/*
 * Handles keys pressed while cards are selected: adding a shot, deleting, and moving a single shot
 * with Alt and the arrows. The key listener first rules out typing, covered boards and Ctrl or
 * Meta, then actionOf picks what to do from the key and the number of selected shots. Moves within
 * a layer change the film's data first and then swap two cards on the page, while moves between
 * layers go through edit and moveShots.
 */
import type { Layer, Shot } from '../../../../project/records.ts';
import { shotPlaces } from '../../../../project/boardOrder.ts';
import { isTyping } from '../../common/elements.ts';
import { letterOf } from '../../common/keys.ts';
import { isCovered } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { moveShots } from '../structure/arranging.ts';
import { cardOf, patchBadges, render, renumberLayer } from '../drawing/index.ts';
import { edit } from '../edit.ts';
import { pushHistory } from '../history.ts';
import { save } from '../persistence/index.ts';
import { bulkDelete, selectedShots } from '../selection/index.ts';
import { deleteShot, openAddShot } from '../shotEditor/index.ts';
import { board, openProject } from '../state.ts';

/** Quick keys for the selected cards. They know nothing of Ctrl, whose keys belong to the page. */

const placeOf = (shotId: string) => shotPlaces(openProject()).find(({ shot }) => shot.id === shotId);

/** Changes two neighbours on the page as well, which on a long film is much faster than drawing it. */
function swapCards(shot: Shot, { shots }: Layer, step: 1 | -1): void {
  const card = cardOf(shot.id);
  const neighbour = step > 0 ? card?.nextElementSibling : card?.previousElementSibling;
  // The data has been changed already, so if either card is not on the page, a full drawing brings
  // the two back in line.
  if (!card || !neighbour) return render();
  // The neighbour moves, so that the card keeps the focus and a clip in it goes on.
  if (step > 0) card.before(neighbour);
  else card.after(neighbour);
  renumberLayer(shots);
  patchBadges(card.parentElement!, shots);
}

function moveInLayer(shotId: string, step: 1 | -1): void {
  const place = placeOf(shotId);
  if (!place) return;
  const { shot, layer } = place;
  const from = layer.shots.indexOf(shot);
  // At either end the index points outside the array, at -1 or past the last shot, and gives
  // undefined. Leaving here, before pushHistory, means a key at the edge adds no step to undo.
  if (!layer.shots[from + step]) return;
  pushHistory(`Move shot ${step > 0 ? '→' : '←'} "${shot.code}"`);
  layer.shots.splice(from, 1);
  // The index counts in the row without the shot. In A, B, C, moving B by 1 starts from 1, leaves
  // A, C and inserts at 2, which gives A, C, B.
  layer.shots.splice(from + step, 0, shot);
  void save();
  swapCards(shot, layer, step);
}

function moveAcrossLayers(shotId: string, step: 1 | -1): void {
  const place = placeOf(shotId);
  // Only layers of the same act are reached: above the first and below the last there is no
  // target, and the key does nothing.
  const target = place?.act.layers[place.li + step];
  if (!target) return;
  const kept = edit(`Move shot ${step > 0 ? '↓' : '↑'} to ${target.title || 'layer'}`, () =>
    moveShots(openProject().acts, new Set([shotId]), target),
  );
  if (kept) toast(`${kept} insert anchor(s) kept in place`);
}

const MOVES: Readonly<Record<string, (shotId: string) => void>> = {
  ArrowLeft: (shotId) => moveInLayer(shotId, -1),
  ArrowRight: (shotId) => moveInLayer(shotId, 1),
  ArrowUp: (shotId) => moveAcrossLayers(shotId, -1),
  ArrowDown: (shotId) => moveAcrossLayers(shotId, 1),
};

/** What a key does to the selected shots. */
function actionOf(event: KeyboardEvent): (() => void) | undefined {
  const { key, altKey } = event;
  // The first of the selected shots decides where a new shot goes; whether there are others
  // decides how to delete and whether moving is possible.
  const [first, ...others] = selectedShots().map(({ id }) => id);
  if (!first) return undefined;
  if (letterOf(event) === 'n') {
    const layer = placeOf(first)?.layer;
    return layer && (() => openAddShot(layer.id));
  }
  if (key === 'Delete' || key === 'Backspace') {
    return () => (others.length ? void bulkDelete() : void deleteShot(first));
  }
  // Arrows without Alt, or with several shots selected, give no action and keep what they
  // otherwise do.
  const move = altKey && others.length === 0 ? MOVES[key] : undefined;
  return move && (() => move(first));
}

document.addEventListener('keydown', (event) => {
  if (!board.selection.size || event.ctrlKey || event.metaKey || isTyping() || isCovered()) return;
  // Found before the event is cancelled, so a key that means nothing here still works in the
  // browser.
  const action = actionOf(event);
  if (!action) return;
  event.preventDefault();
  action();
});
