/** Where things lie on the sheet, in its own pixels. */

export const SHEET = Object.freeze({ width: 1600, height: 900 });

export type Point = { x: number; y: number };
export type Size = { width: number; height: number };
export type Box = Point & Size;

const SMALLEST_REGION = 4;

/** A picture of any size: whole, as large as possible, and in the middle. */
export function fitted({ width, height }: Size): Box {
  const scale = Math.min(SHEET.width / width, SHEET.height / height);
  const size = { width: width * scale, height: height * scale };
  return { x: (SHEET.width - size.width) / 2, y: (SHEET.height - size.height) / 2, ...size };
}

const within = (value: number, most: number): number => Math.min(most, Math.max(0, Math.round(value)));

/** What lies on the sheet between two corners; nothing where a press was rather a click. */
export function regionBetween(one: Point, other: Point): Box | undefined {
  const [left, right] = [one.x, other.x].map((x) => within(x, SHEET.width)).sort((a, b) => a - b) as [number, number];
  const [top, bottom] = [one.y, other.y].map((y) => within(y, SHEET.height)).sort((a, b) => a - b) as [number, number];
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
