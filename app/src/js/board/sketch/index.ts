/*
 * Runs the drawing mode: it opens a desk for one shot, lays the shot's picture or an empty ground
 * on the sheet, and passes what the controls call on to the sketch. The one open sketch is held in
 * a module variable, which the asynchronous steps check again after waiting. Operations that
 * change the sheet go through atRest, which drops them until the sketch has a history and while it
 * is busy. Savers receive close, so they can end the mode without the question about unsaved
 * changes.
 */
import { frameOf } from '../../../../film/shape.ts';
import { api } from '../../common/api.ts';
import { loadPicture } from '../../common/loadPicture.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { addSheet, openSurface } from '../../common/surfaces.ts';
import { findShot } from '../lookups.ts';
import { toSrc } from '../media.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { openProject, type BoardShot } from '../state.ts';
import { choose, chooseGround, groundColour, showChoices } from './choices.ts';
import { sketchDesk } from './markup.ts';
import { sheetLike, type Point, type Size } from './places.ts';
import { saveAsReference, saveAsStill } from './saving.ts';
import { commitFloat, cover, isUnsaved, layOut, letGoOf, moveFloat, newSketch, record, startOver, step, type Sketch, type Tool } from './sketch.ts';
import { press } from './tools.ts';

/** A shot's picture drawn by hand, or painted over. It fills the window; nothing of it stays once it is closed. */

let open: { sketch: Sketch; leave(): void } | undefined;

/** While somebody goes by Tab, the keys belong to the control they have reached. */
const areKeysForFloat = ({ desk, float }: Sketch): boolean => Boolean(float) && !desk.querySelector(':focus-visible');

/**
 * Gives the shape for a shot without a picture, or with one that could not be loaded.
 */
async function filmsShape(): Promise<Size> {
  const { defaultImageSize } = await api.getSettings();
  const [width, height] = frameOf(openProject(), defaultImageSize);
  return { width, height };
}

/** The sheet has the shape of the picture on it, or of the film: what is drawn becomes a still of it. */
async function layStill(sketch: Sketch, shot: BoardShot): Promise<void> {
  const image = shot.src ? await loadPicture(toSrc(shot)) : undefined;
  const sheet = sheetLike(image ? { width: image.naturalWidth, height: image.naturalHeight } : await filmsShape());
  // The drawing mode may have been closed, or opened anew for another shot, while the picture or
  // settings were loading; this sketch is then left alone.
  if (open?.sketch !== sketch) return;
  layOut(sketch, sheet);
  // The ground has to come before the picture, which it would otherwise hide; where the picture is
  // transparent, the ground shows through. Recording comes last, so that the first state holds
  // both.
  cover(sketch, groundColour());
  if (image) sketch.picture.drawImage(image, 0, 0, sheet.width, sheet.height);
  record(sketch);
  const told = image ? 'Image loaded as background' : shot.src ? '⚠ The shot’s image could not be loaded' : 'empty';
  sketch.desk.querySelector('[role=status]')!.textContent = `${sheet.width}×${sheet.height} · ${told}`;
}

async function openDrawingMode(shotId: string): Promise<void> {
  const shot = findShot(shotId);
  // One sketch at a time. Nothing is awaited between this check and the assignment to open, so two
  // quick calls cannot both get through.
  if (!shot || open) return;
  const desk = addSheet('viewer sketch', 'Drawing mode', sketchDesk(shot.code));
  const sketch = newSketch(shotId, desk);
  showChoices(sketch);
  const leave = openSurface({
    element: desk,
    onEscape: () => void closeDrawingMode(),
    // A getter, because the table depends on whether something floats and where the focus is at
    // the moment it is read; a plain value would be fixed on opening.
    get keys() {
      return areKeysForFloat(sketch) ? KEYS.sketchFloat : KEYS.sketch;
    },
    isUnsaved: () => isUnsaved(sketch),
  });
  // Must be set before the still is laid: layStill gives up when its sketch is not the open one.
  open = { sketch, leave };
  await layStill(sketch, shot);
}

function close(): void {
  if (!open) return;
  const { sketch, leave } = open;
  // Cleared before anything is taken down, so a second call finds nothing to close.
  open = undefined;
  sketch.desk.remove();
  leave();
  letGoOf(sketch);
}

const sure = (title: string, message: string, yes: string): Promise<boolean> => ask({ title, message, yes, danger: true });

async function closeDrawingMode(): Promise<void> {
  // While a save is running the sketch stays open, since the outcome decides whether it closes.
  if (!open || open.sketch.isBusy) return;
  if (isUnsaved(open.sketch) && !(await sure('Discard drawing?', 'Unsaved changes will be lost.', 'Discard'))) return;
  close();
}

/** For what changes the sheet: never before its still is there, during a stroke or while it is saved. */
const atRest = <Args extends unknown[], Answer>(work: (sketch: Sketch, ...args: Args) => Answer) => (...args: Args): Answer | undefined =>
  open?.sketch.history && !open.sketch.isBusy ? work(open.sketch, ...args) : undefined;

const COMES_BACK = 'Undo brings it back while the canvas is open.';

async function clearCanvas(sketch: Sketch): Promise<void> {
  if (await sure('Clear entire canvas?', COMES_BACK, 'Clear')) startOver(sketch, groundColour());
}

async function setBgColor(sketch: Sketch, colour: string): Promise<void> {
  if (!(await sure('Change background color?', `This overwrites the entire canvas. ${COMES_BACK}`, 'Change'))) return;
  // The ground is kept for later sketches too, so it changes only once the question is answered
  // with yes.
  chooseGround(sketch, colour);
  startOver(sketch, colour);
}

/**
 * Steps in sheet pixels, where y grows downwards.
 */
const NUDGES: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * Needs a float and one of the four arrow keys. With isFar, ArrowUp takes a float from 40, 25 to
 * 40, 15; without it, to 40, 24.
 */
function nudgeFloat(sketch: Sketch, key: string, isFar: boolean): void {
  const { x, y }: Point = sketch.float!;
  const [right, down] = NUDGES[key]!.map((pixels) => pixels * (isFar ? 10 : 1)) as [number, number];
  moveFloat(sketch, { x: x + right, y: y + down });
}

// The names are those the desk's markup calls. Opening and closing go without atRest, because they
// must also work while there is no history yet, such as when a picture is still loading.
publish({
  openDrawingMode,
  closeDrawingMode,
  pressSheet: atRest(press),
  setTool: atRest((sketch, tool: Tool) => choose(sketch, { tool })),
  setColor: atRest((sketch, colour: string) => choose(sketch, { colour })),
  setSize: atRest((sketch, size: string) => choose(sketch, { size: Number(size) })),
  setFilled: atRest((sketch, isFilled: boolean) => choose(sketch, { isFilled })),
  setBgColor: atRest(setBgColor),
  clearCanvas: atRest(clearCanvas),
  undoDraw: atRest((sketch) => step(sketch, -1)),
  redoDraw: atRest((sketch) => step(sketch, 1)),
  commitFloat: atRest(commitFloat),
  nudgeFloat: atRest(nudgeFloat),
  saveDrawing: atRest((sketch) => saveAsStill(sketch, close)),
  saveDrawingAsReference: atRest((sketch) => saveAsReference(sketch, close)),
});
