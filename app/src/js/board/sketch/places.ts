/** Where things lie on the sheet, in its own pixels. */

export type Point = { x: number; y: number };
export type Size = { width: number; height: number };
export type Box = Point & Size;

const SMALLEST_REGION = 4;

/** Every sheet has as many pixels as one of 1600 × 900: each undo step keeps them all. */
const PIXELS = 1600 * 900;

/** The sheet for a picture of this shape. */
export function sheetLike({ width, height }: Size): Size {
  const ratio = width / height;
  const side = (length: number): number => 4 * Math.max(1, Math.round(length / 4));
  return { width: side(Math.sqrt(PIXELS * ratio)), height: side(Math.sqrt(PIXELS / ratio)) };
}

const within = (value: number, most: number): number => Math.min(most, Math.max(0, Math.round(value)));

/** What lies on a sheet between two corners; nothing where a press was rather a click. */
export function regionBetween(sheet: Size, one: Point, other: Point): Box | undefined {
  const [left, right] = [one.x, other.x].map((x) => within(x, sheet.width)).sort((a, b) => a - b) as [number, number];
  const [top, bottom] = [one.y, other.y].map((y) => within(y, sheet.height)).sort((a, b) => a - b) as [number, number];
  const region = { x: left, y: top, width: right - left, height: bottom - top };
  return Math.min(region.width, region.height) < SMALLEST_REGION ? undefined : region;
}

export type Shape = 'line' | 'rect' | 'circle';

/** A shape from one corner to the other, as the data of a path. */
export function shapePath(shape: Shape, from: Point, to: Point): string {
  if (shape === 'line') return `M${from.x} ${from.y}L${to.x} ${to.y}`;
  if (shape === 'rect') return `M${from.x} ${from.y}H${to.x}V${to.y}H${from.x}Z`;
  const radii = `${Math.abs(to.x - from.x) / 2} ${Math.abs(to.y - from.y) / 2}`;
  const middle = (from.y + to.y) / 2;
  return `M${from.x} ${middle}A${radii} 0 1 0 ${to.x} ${middle}A${radii} 0 1 0 ${from.x} ${middle}Z`;
}

export const middleOf = (one: Point, other: Point): Point => ({ x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 });

type Press = Pick<PointerEvent, 'pointerType' | 'pressure'>;

/** A pen draws from a third of the chosen width to a little more than all of it; whatever tells no pressure draws as chosen. */
export const strokeWidth = (size: number, { pointerType, pressure }: Press): number =>
  pointerType === 'pen' ? Math.max(0.5, size * (0.3 + pressure)) : size;
