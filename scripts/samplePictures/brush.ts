/** Marks of a brush, as SVG: areas with an uneven edge, strokes that swell and thin out, bristle marks and light. */

export type Point = readonly [x: number, y: number];
export type Mark = string | readonly Mark[];

export const WIDTH = 1280;
export const HEIGHT = 720;

let chance = 1;
let clips = 0;

/** Every picture has a run of chance of its own, so that redrawing one leaves the others as they are. */
export function begin(name: string): void {
  chance = [...name].reduce((sum, letter) => Math.imul(sum, 31) + letter.charCodeAt(0), 7) >>> 0;
  clips = 0;
}

export function random(low = 0, high = 1): number {
  chance = (chance + 0x6d2b79f5) >>> 0;
  let mixed = Math.imul(chance ^ (chance >>> 15), chance | 1);
  mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
  return low + (((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * (high - low);
}

export const oneOf = <T>(list: readonly T[]): T => list[Math.floor(random(0, list.length))]!;

export const times = <T>(count: number, make: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => make(index));

const text = (mark: Mark): string => (typeof mark === 'string' ? mark : mark.map(text).join(''));
export const group = (attributes: string, ...marks: Mark[]): string => `<g ${attributes}>${text(marks)}</g>`;

const at = ([x, y]: Point): string => `${x.toFixed(1)} ${y.toFixed(1)}`;

/** A smooth closed outline through the points. */
export function round(...points: Point[]): string {
  const point = (index: number): Point => points[(index + points.length) % points.length]!;
  const handle = (on: Point, from: Point, to: Point): Point => [
    on[0] + (to[0] - from[0]) / 6,
    on[1] + (to[1] - from[1]) / 6,
  ];
  const pieces = points.map((start, i) => {
    const end = point(i + 1);
    return `C${at(handle(start, point(i - 1), end))} ${at(handle(end, point(i + 2), start))} ${at(end)}`;
  });
  return `M${at(points[0]!)}${pieces.join('')}Z`;
}

/** A closed outline with corners. */
export const edged = (...points: Point[]): string => `M${points.map(at).join('L')}Z`;

export const box = (x: number, y: number, width: number, height: number): string =>
  edged([x, y], [x + width, y], [x + width, y + height], [x, y + height]);

export const fill = (outline: string, colour: string, opacity = 1): string =>
  `<path d="${outline}" fill="${colour}" opacity="${opacity}"/>`;

export const dot = ([x, y]: Point, radius: number, colour: string, tall = 1): string =>
  `<ellipse cx="${x}" cy="${y}" rx="${radius}" ry="${radius * tall}" fill="${colour}"/>`;

/** Small steps along a smooth line through the points. */
function steps(points: readonly Point[]): Point[] {
  const point = (index: number): Point => points[Math.min(points.length - 1, Math.max(0, index))]!;
  const count = Math.max(6, points.length * 5);
  return times(count + 1, (step) => {
    const position = (step / count) * (points.length - 1);
    const i = Math.min(points.length - 2, Math.floor(position));
    const t = position - i;
    const on = (axis: 0 | 1): number => {
      const [a, b, c, d] = [point(i - 1)[axis], point(i)[axis], point(i + 1)[axis], point(i + 2)[axis]];
      return b + ((c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t ** 3) / 2;
    };
    return [on(0), on(1)];
  });
}

/** One stroke of the brush; `widths` are spread evenly from its beginning to its end. */
export function stroke(points: readonly Point[], widths: readonly number[], colour: string, opacity = 1): string {
  const spine = steps(points);
  const widthAt = (share: number): number => {
    const position = share * (widths.length - 1);
    const i = Math.min(widths.length - 2, Math.floor(position));
    return widths[i]! + (widths[i + 1]! - widths[i]!) * (position - i);
  };
  const side = (sign: number): Point[] =>
    spine.map(([x, y], i) => {
      const [from, to] = [spine[Math.max(0, i - 1)]!, spine[Math.min(spine.length - 1, i + 1)]!];
      const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
      const half = (widthAt(i / (spine.length - 1)) * sign) / 2 / (Math.hypot(dx, dy) || 1);
      return [x - dy * half, y + dx * half];
    });
  return fill(edged(...side(1), ...side(-1).reverse()), colour, opacity);
}

export const line = (from: Point, to: Point, width: number, colour: string, opacity = 1): string =>
  stroke([from, to], [width, width], colour, opacity);

/** What lies inside the outline; the rest is cut away. */
export function within(outline: string, ...marks: Mark[]): string {
  const id = `cut${clips++}`;
  return `<clipPath id="${id}"><path d="${outline}"/></clipPath>${group(`clip-path="url(#${id})"`, ...marks)}`;
}

export const solid = (...marks: Mark[]): string => group('filter="url(#solid)"', ...marks);
export const chalk = (...marks: Mark[]): string => group('filter="url(#chalk)"', ...marks);

/** The middle of the painted field, its size along and across the strokes, and their angle in degrees. */
type Field = readonly [x: number, y: number, along: number, across: number, angle: number];

/** Loose strokes side by side, with the marks of the bristles in them. */
export function brushed(
  [x, y, along, across, angle]: Field,
  [count, length, width]: readonly [count: number, length: number, width: number],
  colours: readonly string[],
  opacity = 0.6,
): string {
  const strokes = times(count, () => {
    const [left, top] = [x + random(-along, along) / 2, y + random(-across, across) / 2];
    const reach = (length * random(0.4, 1.2)) / 2;
    const points: Point[] = [[left - reach, top], [left, top + reach * random(-0.1, 0.1)], [left + reach, top]];
    const thick = width * random(0.5, 1.2);
    return stroke(points, [thick * 0.3, thick, thick * 0.2], oneOf(colours), opacity * random(0.5, 1));
  });
  return group(`transform="rotate(${angle} ${x} ${y})" filter="url(#bristles)"`, strokes);
}

/** A patch of colour that thins out from its middle. */
function faint([x, y]: Point, radius: number, colour: string, strength: number, tall: number): string {
  const id = `faint${clips++}`;
  const stops = [[0, 1], [0.15, 0.72], [0.4, 0.3], [0.7, 0.08], [1, 0]].map(
    ([offset, share]) => `<stop offset="${offset}" stop-color="${colour}" stop-opacity="${share! * strength}"/>`,
  );
  return `<radialGradient id="${id}">${stops.join('')}</radialGradient>${dot([x, y], radius, `url(#${id})`, tall)}`;
}

/** Light that spills over whatever is under it. */
export const glow = (middle: Point, radius: number, colour: string, strength = 1, tall = 1): string =>
  group('style="mix-blend-mode:screen"', faint(middle, radius, colour, strength, tall));

/** Fog, steam and powder snow: many faint patches around a point. */
export const haze = (middle: Point, radius: number, colours: readonly string[], strength = 0.8, tall = 0.7): Mark =>
  times(14, () => {
    const [turn, away] = [random(0, 6.3), random(0, radius * 0.7)];
    const patch: Point = [middle[0] + Math.cos(turn) * away, middle[1] + Math.sin(turn) * away * tall];
    return faint(patch, radius * random(0.4, 0.8), oneOf(colours), strength * random(0.5, 1), tall);
  });

/** Marks with a lit edge on the side the light comes from. */
export function lit([dx, dy]: Point, colour: string, ...marks: Mark[]): string {
  const id = `edge${clips++}`;
  return (
    `<filter id="${id}" x="-20%" y="-20%" width="140%" height="140%">` +
    `<feOffset in="SourceAlpha" dx="${-dx}" dy="${-dy}" result="moved"/>` +
    `<feComposite in="SourceAlpha" in2="moved" operator="out"/><feGaussianBlur stdDeviation="1" result="edge"/>` +
    `<feFlood flood-color="${colour}"/><feComposite in2="edge" operator="in"/>` +
    `<feComposite in2="SourceAlpha" operator="in" result="light"/>` +
    `<feMerge><feMergeNode in="SourceGraphic"/><feMergeNode in="light"/></feMerge></filter>` +
    group(`filter="url(#${id})"`, ...marks)
  );
}

/** The shadow that marks throw on the wall behind them from a lamp: the same shapes, larger by `growth`. */
export const shadow = ([x, y]: Point, growth: number, ...marks: Mark[]): string =>
  group(`transform="translate(${x} ${y}) scale(${growth}) translate(${-x} ${-y})" filter="url(#shadow)"`, ...marks);

const noise = (frequency: string, octaves: number, seed: number): string =>
  `<feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="${octaves}" seed="${seed}"/>`;
/** Keeps of the marks what the noise lets through. */
const through = (gain: number, offset: number): string =>
  `<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 ${gain} 0 0 0 ${offset}" result="holes"/>`;
const AREA = 'x="-5%" y="-5%" width="110%" height="110%"';

const BRUSHES =
  `<filter id="solid" ${AREA}>${noise('0.03', 4, 4)}<feDisplacementMap in="SourceGraphic" scale="8" ` +
  'xChannelSelector="R" yChannelSelector="G"/></filter>' +
  `<filter id="chalk" ${AREA}>${noise('0.12', 3, 9)}${through(7, -2.6)}` +
  '<feComposite in="SourceGraphic" in2="holes" operator="in"/></filter>' +
  `<filter id="bristles" ${AREA}>${noise('0.004 0.11', 2, 9)}${through(6, -2.1)}` +
  '<feComposite in="SourceGraphic" in2="holes" operator="in"/></filter>' +
  `<filter id="shadow" ${AREA}><feColorMatrix values="0 0 0 0 .07 0 0 0 0 .04 0 0 0 0 .04 0 0 0 .5 0"/>` +
  '<feGaussianBlur stdDeviation="3"/></filter>';

/** Uneven edges need something to take from beyond the frame; whoever renders a picture cuts this margin off. */
export const MARGIN = 16;

export const picture = (ground: string, ...marks: Mark[]): string => {
  const [wide, tall] = [WIDTH + 2 * MARGIN, HEIGHT + 2 * MARGIN];
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${wide}" height="${tall}" ` +
    `viewBox="${-MARGIN} ${-MARGIN} ${wide} ${tall}"><defs>${BRUSHES}</defs>` +
    `${fill(box(-MARGIN, -MARGIN, wide, tall), ground)}${text(marks)}</svg>`
  );
};
