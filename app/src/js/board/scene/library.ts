/*
 * Fills the library with tiles and brings what they stand for into the scene. A tile carries its
 * origin in data attributes; a click reads it straight from there, while a drag takes it along as
 * JSON until the drop. Both end in placeAt, which picks a spot on the ground and leaves the making
 * to place. Imports and removals change the library through the api and then draw the current
 * category anew.
 */
import type { Vector3 } from 'three';
import { html, type Markup } from '../../../../core/escape.ts';
import { isDict } from '../../../../core/values.ts';
import type { ImportedPack, Lib3dItem } from '../../../../intake/types.ts';
import { CANCELLED } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { byId, showIn } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { assetUrl } from '../../common/mediaAddresses.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { place } from './editing.ts';
import type { Category } from './markup.ts';
import type { Origin } from './sceneFile.ts';
import { LIGHTS, PRIMITIVES } from './shapes.ts';
import { press, sheet } from './sheet.ts';
import { groundAt, stage, type Stage, type Thing } from './stage.ts';

/** What can be placed: dragged to where it belongs, or put into the middle of the view by a click or a key. */

const DRAGGED = 'zolt/libitem';
const READING_MS = 6000;
const FAILURES_MS = 10_000;
/** Lamps hang, they don't lie on the ground. */
const LAMP_HEIGHT = 2.5;

/**
 * The category asked for last, which may still be waiting for its list. Imports and removals use
 * it to draw the same tab again.
 */
let shown: Category = 'primitives';

type Tile = { origin: Origin; label: string; picture: Markup };

/**
 * Only a tile with a path gets data-path and the right click that removes it, so built-in shapes
 * and lamps offer no removal.
 */
const tile = ({ origin: { source, id, path }, label, picture }: Tile): Markup => html`
  <button class="thumb" draggable="true" data-source="${source}" data-id="${id}" ${path && html`data-path="${path}"`}
    data-click="placeLibItem" data-dragstart="onLibDragStart" data-a0="@e"
    ${path && html`data-contextmenu="removeLibItem" data-contextmenu-a0="s:${id}" title="${label} — right click removes it"`}>
    ${picture}<span>${label}</span></button>`;

const builtIn = (source: Origin['source'], rows: typeof LIGHTS): Markup => html`${rows.map(({ id, label, icon }) =>
  tile({ origin: { source, id }, label, picture: ic(icon) }))}`;

const modelTile = ({ name, path, thumb }: Lib3dItem): Markup =>
  tile({ origin: { source: 'glb', id: name, path }, label: name, picture: thumb ? html`<img src="${assetUrl(thumb)}" alt="">` : ic('box') });

const header = (title: Markup | string, words: string): Markup => html`<p class="hint"><strong>${title}</strong> ${words}</p>`;

const STARTER = html`
  ${header('★ FREE STARTER PACK', `${PRIMITIVES.length} built-in 3D primitives — included with ZEMRO. Drag any onto the canvas.`)}
  ${builtIn('prim', PRIMITIVES)}`;

const LAMPS = html`
  ${header(html`${ic('bulb')} LIGHTS`, 'Drag a light onto the canvas, then set color & intensity in the panel on the right. (No shadows — keeps the scene fast.)')}
  ${builtIn('light', LIGHTS)}`;

/**
 * The choice is stored and its button pressed before the wait, so a slow list can be recognised as
 * outdated when it arrives. Primitives need no list and are shown at once.
 */
export async function setLibCategory(category: Category): Promise<void> {
  shown = category;
  press('.scn-library > .switch', category);
  const tiles = byId('scn-tiles');
  if (category === 'primitives') return showIn(tiles, STARTER);
  const models = (await api.list3DLib()).filter((model) => model.category === category);
  // Another category may be wanted by now.
  if (shown !== category) return;
  // The built-in lamps stand before the user's own models, so this tab needs no note for an empty
  // library.
  if (category === 'lights') return showIn(tiles, html`${LAMPS}${models.map(modelTile)}`);
  const none = html`<p class="hint">No ${category} in the library<br>+ GLB IMPORT below</p>`;
  showIn(tiles, models.length ? html`${models.map(modelTile)}` : none);
}

async function removeLibItem(name: string): Promise<void> {
  if (!(await ask({ title: `Remove "${name}" from library?`, yes: 'REMOVE', danger: true }))) return;
  const removed = await api.remove3DLib(name);
  // Drawn again after a failure too, so that the tiles show what the library really holds.
  await setLibCategory(shown);
  if (!removed.ok) toast(`Could not remove "${name}" — ${removed.error || 'unknown error'}`);
}

/**
 * Names at most three failures and counts them all: with five, the text says "5 failed" and gives
 * the reasons of the first three.
 */
const failuresIn = (failed: readonly { name: string; error: string }[]): string =>
  failed.length
    ? ` · ⚠ ${failed.length} failed: ${failed.slice(0, 3).map(({ name, error }) => `${name} (${error})`).join('; ')}`
    : '';

async function importGLB(): Promise<void> {
  const imported = await api.import3DLib();
  if (!imported.ok) {
    // Whoever cancels the dialog knows it already and gets no message.
    if (imported.error !== CANCELLED) toast(imported.error);
    return;
  }
  const { count, failed } = imported;
  toast(`✓ ${count} model(s) imported${failuresIn(failed)}`, failed.length ? FAILURES_MS : 0);
  await setLibCategory(shown);
}

/**
 * Four new models and two known ones from a pack named Street give: ✓ "Street" — 4 Models
 * installed, 2 skipped (already exists).
 */
function reportOf({ manifest, folderName, count, skipped, failed }: Extract<ImportedPack, { ok: true }>): string {
  // A manifest may hold anything, so each value is checked before use. Without a usable name the
  // folder's name stands in, then "Pack"; without an author that part is left out.
  const { name, author } = isDict(manifest) ? manifest : {};
  const title = typeof name === 'string' && name ? name : folderName || 'Pack';
  const by = typeof author === 'string' && author ? ` by ${author}` : '';
  const known = skipped > 0 ? `, ${skipped} skipped (already exists)` : '';
  return `✓ "${title}"${by} — ${count} Models installed${known}${failuresIn(failed)}`;
}

async function importPack(): Promise<void> {
  toast('Choose pack folder...', 3000);
  const imported = await api.importPack3D();
  if (!imported.ok) {
    if (imported.error !== CANCELLED) toast(`ERROR: ${imported.error}`);
    return;
  }
  toast(reportOf(imported), imported.failed.length ? FAILURES_MS : READING_MS);
  await setLibCategory(shown);
}

/**
 * Reads back what tile wrote. Built-in things have no data-path, so their path is undefined.
 */
const originOf = ({ currentTarget }: Event): Origin => {
  const { source, id, path } = (currentTarget as HTMLElement).dataset;
  return { source, id, path } as Origin;
};

function onLibDragStart(event: DragEvent): void {
  event.dataTransfer!.setData(DRAGGED, JSON.stringify(originOf(event)));
  event.dataTransfer!.effectAllowed = 'copy';
}

const viewport = sheet.querySelector('.scn-viewport')!;

function onSceneDragOver(event: DragEvent): void {
  // While something is dragged over the page, the browser reveals the types of its data but not
  // the data. The type of its own therefore tells a tile from a file or a piece of text.
  if (!event.dataTransfer?.types.includes(DRAGGED)) return;
  // Without this the browser would not allow the drop.
  event.preventDefault();
  viewport.classList.add('drop');
}

const onSceneDragLeave = (): void => viewport.classList.remove('drop');

function placeAt(origin: Origin, findPlace: (mine: Stage) => Vector3): Promise<void> | void {
  if (!stage) return toast('The 3D scene is not running — reopen the 3D tool first.');
  // Found before the model loads, so it lands where it was dropped even if the view is turned
  // meanwhile.
  const ground = findPlace(stage);
  return place(origin, ({ node, lamp }: Thing) => {
    node.position.copy(ground);
    if (lamp) node.position.y = LAMP_HEIGHT;
  });
}

function handleSceneDrop(event: DragEvent): Promise<void> | void {
  event.preventDefault();
  // A drop is not followed by a dragleave, so the highlight has to be taken off here.
  onSceneDragLeave();
  const dragged = event.dataTransfer?.getData(DRAGGED);
  return dragged ? placeAt(JSON.parse(dragged) as Origin, () => groundAt(event)) : undefined;
}

/** The ground that is looked at, beside what stands there already. */
function freePlace({ orbit, things }: Stage): Vector3 {
  const place = orbit.target.clone().setY(0);
  // Measured on the ground without the height, so a lamp hanging over a spot takes it as well.
  const isTaken = ({ node: { position } }: Thing): boolean => Math.hypot(position.x - place.x, position.z - place.z) < 0.5;
  // Each step checks all things again, because the spot has moved. With things at x 0 and 1 in the
  // same row, a start at 0 ends at 2.
  while (things.some(isTaken)) place.x += 1;
  return place;
}

publish({
  setLibCategory, removeLibItem, importGLB, importPack, onLibDragStart, onSceneDragOver, onSceneDragLeave, handleSceneDrop,
  placeLibItem: (event: Event) => placeAt(originOf(event), freePlace),
});
