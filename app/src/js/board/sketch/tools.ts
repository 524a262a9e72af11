/*
 * Turns a press of the pointer on the sheet into a change of the sketch, according to the chosen
 * tool. `press` converts positions to canvas pixels and asks the tool for a stroke, which it
 * follows until the pointer is released or cancelled, with `isBusy` raised meanwhile. Filling and
 * typing return no stroke, so their work is not followed. Brush, eraser, shapes and fill end in
 * `record`, which makes each a step to undo; words and lifted regions float above the sheet first,
 * and are recorded when they are placed.
 */
import { askText } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { choose, groundColour } from './choices.ts';
import { floodFill } from './floodFill.ts';
import { middleOf, regionBetween, shapePath, strokeWidth, type Point, type Shape } from './places.ts';
import { commitFloat, letFloat, lift, moveFloat, newCanvas, pixelsOf, record, type Sketch, type Tool } from './sketch.ts';

/** What the pointer does to a sketch, tool by tool. */

type Press = {
  sketch: Sketch;
  event: PointerEvent;
  /** Where on the sheet the pointer is. */
  place(event: PointerEvent): Point;
};
type Stroke = { follow(event: PointerEvent): void; end(): void };

const WORDS_MS = 4500;
const WIDEST_WORDS = 16_000;

const guideOf = ({ desk }: Sketch): SVGPathElement => desk.querySelector('.sketch-guide path')!;

const freehand = (mode: GlobalCompositeOperation) => ({ sketch, event, place }: Press): Stroke => {
  const { picture, colour, size } = sketch;
  let last = place(event);
  let drawnTo = last;
  // Bends towards the last place told of. With places at x = 0, 10 and 20 it draws from 0 to 5,
  // then from 5 to 15 bent towards 10; `end` adds the rest, from 15 to 20.
  const drawTo = (to: Point): void => {
    picture.beginPath();
    picture.moveTo(drawnTo.x, drawnTo.y);
    picture.quadraticCurveTo(last.x, last.y, to.x, to.y);
    picture.stroke();
    drawnTo = to;
  };
  // Through the middles between the places the pointer tells of, a quick stroke has no corners.
  const followTo = (sample: PointerEvent): void => {
    const next = place(sample);
    picture.lineWidth = strokeWidth(size, sample);
    drawTo(middleOf(last, next));
    last = next;
  };
  picture.globalCompositeOperation = mode;
  picture.strokeStyle = picture.fillStyle = colour;
  // A click leaves a mark too.
  picture.beginPath();
  picture.arc(last.x, last.y, strokeWidth(size, event) / 2, 0, 2 * Math.PI);
  picture.fill();
  return {
    // Browsers may merge several moves into one event. The list of merged ones can be empty, and
    // then the event itself counts.
    follow: (moved) => (moved.getCoalescedEvents().length ? moved.getCoalescedEvents() : [moved]).forEach(followTo),
    end() {
      drawTo(last);
      // Everything that draws on the sheet shares this context: left at 'destination-out', the
      // next shape or placed float would erase instead of paint.
      picture.globalCompositeOperation = 'source-over';
      record(sketch);
    },
  };
};

const drawShape = (shape: Shape) => ({ sketch, event, place }: Press): Stroke => {
  const { picture, colour, size, isFilled } = sketch;
  const guide = guideOf(sketch);
  const from = place(event);
  // A line encloses no area, so it is stroked even while filling is on.
  const isSolid = isFilled && shape !== 'line';
  let path = '';
  Object.assign(guide.style, isSolid ? { fill: colour } : { stroke: colour, strokeWidth: size });
  return {
    follow(moved) {
      // The guide's viewBox has the canvas's size, so the same path serves as preview and, at the
      // end, as what is painted.
      path = shapePath(shape, from, place(moved));
      guide.setAttribute('d', path);
    },
    end() {
      for (const name of ['d', 'style']) guide.removeAttribute(name);
      picture.fillStyle = picture.strokeStyle = colour;
      picture.lineWidth = size;
      if (isSolid) picture.fill(new Path2D(path));
      else picture.stroke(new Path2D(path));
      record(sketch);
    },
  };
};

function fill({ sketch, event, place }: Press): undefined {
  const pixels = pixelsOf(sketch);
  floodFill(pixels, place(event), sketch.colour);
  sketch.picture.putImageData(pixels, 0, 0);
  record(sketch, pixels);
}

function drawWords(words: string, { size, colour }: Sketch): { canvas: HTMLCanvasElement; margin: number } {
  // At size 4 the letters are 24 pixels high and the margin is 6, which makes the canvas 33 + 12 =
  // 45 high.
  const height = size * 6;
  const margin = Math.ceil(height * 0.25);
  const canvas = newCanvas(1, 1);
  const context = canvas.getContext('2d')!;
  const font = `bold ${height}px Helvetica, Arial, sans-serif`;
  context.font = font;
  const width = Math.ceil(context.measureText(words).width) + 2 * margin;
  // Words wider than this are cut off at the right.
  canvas.width = Math.min(WIDEST_WORDS, width);
  canvas.height = Math.ceil(height * 1.35) + 2 * margin;
  // A canvas of another size has forgotten it.
  Object.assign(context, { font, fillStyle: colour, textBaseline: 'top' });
  context.fillText(words, margin, margin);
  return { canvas, margin };
}

async function type(sketch: Sketch, { x, y }: Point): Promise<void> {
  const words = await askText({ title: 'ADD TEXT', label: 'Type your text…', yes: '✓ ADD' });
  // The key that confirms the text would place it as well.
  await new Promise((resolve) => setTimeout(resolve));
  // The desk may have left the page while the question was open.
  if (!words || !sketch.desk.isConnected) return;
  const { canvas, margin } = drawWords(words, sketch);
  choose(sketch, { tool: 'move' });
  // Moved back by the margin, so that the words and not their canvas begin where the pointer was
  // pressed.
  letFloat(sketch, canvas, { x: x - margin, y: y - margin });
  toast('Drag the text · arrow keys nudge · Enter places it', WORDS_MS);
}

function move({ sketch, event, place }: Press): Stroke {
  const from = place(event);
  const { float } = sketch;
  if (float && event.target === float.canvas) {
    // Keeps the float from jumping to the pointer: pressed at 130 with the float at 100, the grip
    // is 30, and a pointer at 150 puts the float at 120.
    const grip = { x: from.x - float.x, y: from.y - float.y };
    return {
      follow(moved) {
        const { x, y } = place(moved);
        moveFloat(sketch, { x: x - grip.x, y: y - grip.y });
      },
      end: () => undefined,
    };
  }
  // A press beside the float places it before a new region is chosen, so the region can include
  // what has just been placed.
  commitFloat(sketch);
  const guide = guideOf(sketch);
  let to = from;
  return {
    follow(moved) {
      to = place(moved);
      guide.setAttribute('d', shapePath('rect', from, to));
    },
    end() {
      guide.removeAttribute('d');
      const region = regionBetween(sketch.picture.canvas, from, to);
      if (region) lift(sketch, region, groundColour());
    },
  };
}

const TOOLS: Readonly<Record<Tool, (press: Press) => Stroke | undefined>> = {
  move,
  brush: freehand('source-over'),
  eraser: freehand('destination-out'),
  line: drawShape('line'),
  rect: drawShape('rect'),
  circle: drawShape('circle'),
  fill,
  text: ({ sketch, event, place }) => void type(sketch, place(event)),
};

/** Follows the pointer that was pressed, and no other, until it is let go. */
export function press(sketch: Sketch, event: PointerEvent): void {
  const sheet = event.currentTarget as HTMLElement;
  const { left, top, width, height } = sheet.getBoundingClientRect();
  const { canvas } = sketch.picture;
  // On a sheet shown 500 wide for a canvas of 1000, a pointer 60 from the left edge is at x = 120.
  // The sheet's rectangle is measured once per press.
  const place = ({ clientX, clientY }: PointerEvent): Point => ({
    x: ((clientX - left) * canvas.width) / width,
    y: ((clientY - top) * canvas.height) / height,
  });
  event.preventDefault();
  // The keys for what floats are the sheet's, not those of the button pressed last.
  sketch.desk.focus();
  const stroke = TOOLS[sketch.tool]({ sketch, event, place });
  if (!stroke) return;
  sketch.isBusy = true;
  // The sheet goes on getting this pointer's events when it leaves the sheet.
  sheet.setPointerCapture(event.pointerId);
  const over = new AbortController();
  const listen = (name: 'pointermove' | 'pointerup' | 'pointercancel', work: (event: PointerEvent) => void): void =>
    sheet.addEventListener(name, (later) => later.pointerId === event.pointerId && work(later), { signal: over.signal });
  const end = (): void => {
    // Removes all three listeners at once, so the stroke ends only once.
    over.abort();
    sketch.isBusy = false;
    stroke.end();
  };
  listen('pointermove', stroke.follow);
  listen('pointerup', end);
  listen('pointercancel', end);
}
