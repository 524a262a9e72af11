import { begunWith, isDrawnOn, stepped, withState, type History } from './history.ts';
import type { Box, Point, Shape, Size } from './places.ts';

/** One flat picture being drawn, and whatever lies on top of it and has yet to be placed. */

export type Tool = 'move' | 'brush' | 'eraser' | Shape | 'fill' | 'text';

/** Something lifted off the sheet, or typed. */
type Float = Point & { canvas: HTMLCanvasElement };

export type Sketch = {
  readonly shotId: string;
  readonly desk: HTMLElement;
  /** What is seen. It is only drawn on: a canvas that is read from becomes slow to draw on. */
  readonly picture: CanvasRenderingContext2D;
  /** Where copies of the picture are read. */
  readonly copy: CanvasRenderingContext2D;
  /** Missing until the shot's still is on the sheet. */
  history?: History<ImageData>;
  float?: Float;
  /** A stroke is being drawn, or the sketch is being saved. */
  isBusy: boolean;
  tool: Tool;
  colour: string;
  size: number;
  isFilled: boolean;
};

const CLEAN = Object.freeze({ tool: 'brush', colour: '#000000', size: 4, isFilled: false } as const);

export const newCanvas = (width: number, height: number): HTMLCanvasElement =>
  Object.assign(document.createElement('canvas'), { width, height });

export function newSketch(shotId: string, desk: HTMLElement): Sketch {
  const picture = desk.querySelector('canvas')!.getContext('2d')!;
  const copy = newCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  return { shotId, desk, picture, copy, isBusy: false, ...CLEAN };
}

/** Lays out an empty sheet. A canvas of another size has forgotten how it was to be drawn on. */
export function layOut({ desk, picture, copy }: Sketch, { width, height }: Size): void {
  for (const { canvas } of [picture, copy]) Object.assign(canvas, { width, height });
  picture.imageSmoothingQuality = 'high';
  picture.lineCap = picture.lineJoin = 'round';
  // Otherwise erased parts would show what was copied before.
  copy.globalCompositeOperation = 'copy';
  const sheet = desk.querySelector<HTMLElement>('.sketch-sheet')!;
  sheet.style.setProperty('--ratio', String(width / height));
  sheet.querySelector('svg')!.setAttribute('viewBox', `0 0 ${width} ${height}`);
  sheet.hidden = false;
}

/** The browser would keep the pixels until it next clears up. */
export function letGoOf({ picture, copy, desk }: Sketch): void {
  for (const canvas of [copy.canvas, picture.canvas, ...desk.querySelectorAll('canvas')]) canvas.width = 0;
}

export function pixelsOf({ picture, copy }: Sketch): ImageData {
  copy.drawImage(picture.canvas, 0, 0);
  return copy.getImageData(0, 0, copy.canvas.width, copy.canvas.height);
}

/** Makes what is on the sheet a step that can be undone. */
export function record(sketch: Sketch, pixels = pixelsOf(sketch)): void {
  sketch.history = sketch.history ? withState(sketch.history, pixels) : begunWith(pixels);
}

export const isUnsaved = ({ history, float }: Sketch): boolean => Boolean(float ?? (history && isDrawnOn(history)));

export function cover({ picture }: Sketch, colour: string, region?: Box): void {
  const { x, y, width, height } = region ?? { x: 0, y: 0, width: picture.canvas.width, height: picture.canvas.height };
  picture.fillStyle = colour;
  picture.fillRect(x, y, width, height);
}

/* What floats */

export function moveFloat({ float, picture }: Sketch, { x, y }: Point): void {
  if (!float) return;
  Object.assign(float, { x, y });
  float.canvas.style.left = `${(Math.round(x) / picture.canvas.width) * 100}%`;
  float.canvas.style.top = `${(Math.round(y) / picture.canvas.height) * 100}%`;
}

export function letFloat(sketch: Sketch, canvas: HTMLCanvasElement, at: Point): void {
  sketch.float = { canvas, ...at };
  canvas.className = 'sketch-float';
  canvas.style.width = `${(canvas.width / sketch.picture.canvas.width) * 100}%`;
  moveFloat(sketch, at);
  sketch.picture.canvas.after(canvas);
}

/** Picks up a part of the sheet and leaves a hole in the colour of the ground. */
export function lift(sketch: Sketch, region: Box, ground: string): void {
  const { x, y, width, height } = region;
  const canvas = newCanvas(width, height);
  canvas.getContext('2d')!.drawImage(sketch.picture.canvas, x, y, width, height, 0, 0, width, height);
  cover(sketch, ground, region);
  letFloat(sketch, canvas, region);
}

function endFloat(sketch: Sketch): void {
  sketch.float?.canvas.remove();
  delete sketch.float;
}

/** Places what floats where it lies. */
export function commitFloat(sketch: Sketch): void {
  const { float, picture } = sketch;
  if (!float) return;
  picture.drawImage(float.canvas, Math.round(float.x), Math.round(float.y));
  endFloat(sketch);
  record(sketch);
}

/* Steps */

/** Undoing what floats is a step of its own: it has not been placed yet. */
export function step(sketch: Sketch, direction: 1 | -1): void {
  const { history, float, picture } = sketch;
  if (!history) return;
  if (!float || direction > 0) sketch.history = stepped(history, direction);
  endFloat(sketch);
  picture.putImageData(sketch.history!.states[sketch.history!.at]!, 0, 0);
}

/** Paints over everything. */
export function startOver(sketch: Sketch, ground: string): void {
  endFloat(sketch);
  cover(sketch, ground);
  record(sketch);
}
