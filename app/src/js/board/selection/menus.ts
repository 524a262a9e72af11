/*
 * Opens the menus that act on marked shots, and the one that duplicates a single shot. The project
 * and the selection are read when a menu opens, for its title and rows. A row holds the name of a
 * published operation and its arguments, so choosing one leads to bulk.ts without an import of it.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { safeColour } from '../../../../core/values.ts';
import { SHOT_STATUSES } from '../../../../film/shots/shotChoices.ts';
import { shotPlaces } from '../../../../project/boardOrder.ts';
import type { Layer } from '../../../../project/records.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { openCtxMenu, type MenuRow } from '../../common/ctxMenu.ts';
import { above, beside } from '../../common/places.ts';
import { openProject } from '../state.ts';
import { castTag } from './cast.ts';
import { selectedShots } from './marking.ts';

const dot = (colour: string): Markup => html`<i class="ctx-dot" style="--colour:${colour}"></i>`;

/** The layers of the film; choosing one hands its id to the operation, after `args`. */
const layerRows = (calls: string, args: string[] = [], home?: Layer): MenuRow[] =>
  openProject().acts.flatMap(({ layers }, index) =>
    layers.map((layer) => ({
      mark: `ACT ${index + 1}`,
      label: `${layer.title} · ${layer.name}${layer === home ? ' (same)' : ''}`,
      side: layer.shots.length,
      look: layer === home ? 'same-layer' : '',
      calls,
      args: [...args, layer.id],
    })),
  );

/**
 * Called once for each verb on publishing; the function it returns runs with the button, so the
 * count and the layers are those of that moment. No home layer is passed, as marked shots may come
 * from several.
 */
const layerPicker = (verb: string, calls: string) => (button: Element): void =>
  openCtxMenu({
    title: `${verb} ${selectedShots().length} SHOT(S) → ...`,
    groups: [layerRows(calls)],
    placing: above(button.getBoundingClientRect()),
  });

export function showDuplicateMenu(shotId: string, button: Element): void {
  // Searched by place, because the shot's own layer is needed too: its row gets "(same)" and can
  // still be chosen. The shot's id comes before the layer's in the arguments, the order in which
  // duplicateShotTo takes them.
  const place = shotPlaces(openProject()).find(({ shot }) => shot.id === shotId);
  if (!place) return;
  openCtxMenu({
    title: `DUPLICATE — "${place.shot.code}"`,
    groups: [layerRows('duplicateShotTo', [shotId], place.layer)],
    placing: beside(button.getBoundingClientRect()),
  });
}

function bulkStatusMenu(button: Element): void {
  // The label is in capitals, but the status is passed on as it is stored.
  openCtxMenu({
    title: `STATUS FOR ${selectedShots().length} SHOT(S)`,
    groups: [SHOT_STATUSES.map((status) => ({
      mark: html`<i class="ctx-dot st-${status}"></i>`, label: status.toUpperCase(), calls: 'bulkSetStatus', args: [status],
    }))],
    placing: above(button.getBoundingClientRect()),
  });
}

function bulkCharMenu(button: Element): void {
  const { characters } = openProject();
  const shots = selectedShots();
  if (characters.length === 0) return toast('No characters yet — Header → CHARACTERS');
  // The tag at the side foretells what a click does: at "2/4" the character joins the two shots
  // that lack it, at "✓ all" it leaves all four. The colour passes through `safeColour` because it
  // ends up in a style attribute.
  openCtxMenu({
    title: `CHARACTER → ${shots.length} SHOT(S)`,
    groups: [characters.map(({ id, name, color }) => ({
      mark: dot(safeColour(color, 'var(--film-default)')), label: name, side: castTag(shots, id),
      calls: 'bulkToggleChar', args: [id],
    }))],
    placing: above(button.getBoundingClientRect()),
  });
}

publish({
  bulkMoveMenu: layerPicker('MOVE', 'bulkMoveTo'),
  bulkCopyMenu: layerPicker('COPY', 'bulkCopyTo'),
  bulkStatusMenu,
  bulkCharMenu,
  showDuplicateMenu,
});
