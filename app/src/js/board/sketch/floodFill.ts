import type { Point } from './places.ts';

type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>;

/** How far a pixel's channels may differ from where the fill began: edges are soft, and photographs grainy. */
const TOLERANCE = 12;

/** An opaque colour, written as "#" and six digits, in the form a pixel has in memory. */
const pixelOf = (colour: string): number =>
  new Uint32Array(Uint8Array.of(...[1, 3, 5].map((at) => parseInt(colour.slice(at, at + 2), 16)), 255).buffer)[0]!;

/** Fills what belongs together around a point. */
export function floodFill({ data, width, height }: Pixels, { x, y }: Point, colour: string): void {
  if (x < 0 || y < 0 || x >= width || y >= height) return;
  const pixels = new Uint32Array(data.buffer);
  const first = Math.floor(y) * width + Math.floor(x);
  const target = pixels[first]!;
  const paint = pixelOf(colour);
  if (target === paint) return;

  const [red, green, blue, alpha] = data.slice(first * 4, first * 4 + 4) as unknown as [number, number, number, number];
  const isNear = (pixel: number): boolean => {
    const at = pixel * 4;
    return (
      Math.abs(data[at]! - red) <= TOLERANCE && Math.abs(data[at + 1]! - green) <= TOLERANCE &&
      Math.abs(data[at + 2]! - blue) <= TOLERANCE && Math.abs(data[at + 3]! - alpha) <= TOLERANCE
    );
  };
  // Nothing is allocated for a single pixel: there are more than a million.
  const seen = new Uint8Array(pixels.length);
  const waiting = new Int32Array(pixels.length);
  let count = 0;
  const visit = (pixel: number): void => {
    if (seen[pixel]) return;
    seen[pixel] = 1;
    if (pixels[pixel] === target || isNear(pixel)) waiting[count++] = pixel;
  };
  visit(first);
  while (count) {
    const pixel = waiting[--count]!;
    pixels[pixel] = paint;
    const column = pixel % width;
    if (column > 0) visit(pixel - 1);
    if (column < width - 1) visit(pixel + 1);
    if (pixel >= width) visit(pixel - width);
    if (pixel < pixels.length - width) visit(pixel + width);
  }
}
