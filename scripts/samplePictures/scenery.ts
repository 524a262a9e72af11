/*
 * Draws the outdoor scenery of the pictures: trees, snow, rails, poles, the signal box, the engine
 * and steam. Each function takes places and sizes in picture pixels, works out points from them
 * and hands these to the brush functions, whose marks the caller puts into a picture. Marks may be
 * nested lists, and their order matters, since what comes later is meant to lie over what came
 * before. Shapes that vary, such as branches and flakes, take their variation from `random` while
 * they are built.
 */
import {
  chalk, dot, edged, fill, glow, haze, HEIGHT, line, oneOf, random, round, solid, stroke, times, WIDTH, within,
  type Mark, type Point,
} from './brush.ts';
import { FLAME, FROST, INK, LAMP, MIST, NIGHT, SLATE, SNOW } from './palette.ts';

/**
 * `x`, `y` is the foot of the trunk. Trunk and branches are measured as shares of `tall`, so one
 * shape serves for near and far trees.
 */
export function spruce([x, y]: Point, tall: number, colour: string, snow = ''): string {
  // Taller trees get more rows, but not in proportion: 140 high gives 14, 280 high gives 19.
  const rows = Math.round(9 + tall / 28);
  const branches = times(rows, (row) => {
    const up = row / rows;
    // Branches shorten towards the top. At a height of 280 the lowest reach 46 to 71 pixels, the
    // topmost of 19 rows only about 6 to 9. Both sides of a row share this draw; only their droop
    // differs.
    const reach = tall * 0.22 * (1 - up * 0.92) * random(0.75, 1.15);
    // `up` stays below 1, so the rows begin at 6 % of the height and end below 96 %, which leaves
    // the tip of the trunk bare.
    const from = y - tall * (0.06 + up * 0.9);
    return [-1, 1].map((side) => {
      const spine: Point[] = [
        [x, from - tall * 0.05],
        [x + side * reach * 0.5, from - tall * 0.01],
        [x + side * reach, from + tall * 0.045 * random(0.6, 1.4)],
      ];
      // The cap of 26 takes hold from a height of about 473, so that the branches of very tall
      // trees don't run into one mass.
      const thick = Math.min(tall * 0.055, 26) * (1 - up * 0.6);
      // Snow follows the same spine, raised by about a third of the thickness, so it lies on the
      // branch and not along its middle.
      const load = spine.map(([a, b]): Point => [a, b - thick * 0.35]);
      return [
        stroke(spine, [tall * 0.02, thick, 1], colour),
        snow && random() < 0.75 ? stroke(load, [1, thick * 0.45, 1], snow, 0.9) : '',
      ];
    });
  });
  // The trunk goes first, so that the branches cover it.
  return [stroke([[x, y], [x + random(-4, 4), y - tall]], [tall * 0.035, 1], colour), ...branches.flat(2)].join('');
}

/** A row of trees between two points of their feet, the first in the list painted first. */
export const forest = (
  from: Point, to: Point, count: number, tall: [number, number], colours: readonly string[],
): Mark =>
  solid(
    times(count, (i) => {
      // Each tree strays by up to 0.3 of a gap. Of five trees the last gets a share between 0.925
      // and 1.075, so the outer ones may stand a little beyond the two points. The `Math.max`
      // keeps a single tree from dividing by zero.
      const share = (i + random(-0.3, 0.3)) / Math.max(1, count - 1);
      const foot: Point = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share];
      // Chance touches only what is added to `tall[0]`: from 100 to 300, a tree halfway is 185 to
      // 215 high, while one at the start hardly varies.
      return spruce(foot, tall[0] + (tall[1] - tall[0]) * share * random(0.85, 1.15), oneOf(colours));
    }),
  );

/** Snow in the air: `drift` is how far a flake travels sideways for each pixel it falls. */
export const snowfall = (count: number, drift: number, length: number, thick = 6): string =>
  chalk(
    times(count, () => {
      // A flake falls 0.3 to 1 times `length`. With a drift of -0.7 and a length of 22 that is 6.6
      // to 22 pixels down and 4.6 to 15.4 to the left.
      const [x, y, fall] = [random(0, WIDTH), random(0, HEIGHT), random(0.3, 1) * length];
      return stroke([[x, y], [x + drift * fall, y + fall]], [random(2, thick), 1], SNOW, random(0.45, 1));
    }),
  );

/** Snow on the ground, with the light and the wind brushed into it. */
export const snowfield = (outline: string, colour: string, ...light: Mark[]): string =>
  solid(fill(outline, colour)) + within(outline, ...light);

/** A rail from far to near, lit along its upper edge. */
export const rail = (spine: Point[], widths: [number, number], shine: string): Mark => [
  stroke(spine, [widths[0], (widths[0] + widths[1]) * 0.4, widths[1]], INK),
  stroke(
    spine.map(([x, y]): Point => [x, y - widths[0] * 0.3]), [widths[0] * 0.3, widths[1] * 0.1, widths[1] * 0.28], shine,
  ),
];

/**
 * The mast leans by a hundredth of its height: at 200 its top stands 2 pixels right of the foot,
 * with the crossbars about 180 and 158 up.
 */
export const pole = ([x, y]: Point, tall: number, colour = INK): Mark => [
  line([x, y], [x + tall * 0.01, y - tall], tall * 0.035, colour),
  line([x - tall * 0.13, y - tall * 0.9], [x + tall * 0.14, y - tall * 0.91], tall * 0.025, colour),
  line([x - tall * 0.1, y - tall * 0.79], [x + tall * 0.11, y - tall * 0.8], tall * 0.022, colour),
];

/** The signal box as it stands beside the line, by the middle of its foot. */
export function signalBox([x, y]: Point, size: number): Mark {
  const on = (dx: number, dy: number): Point => [x + dx * size, y + dy * size];
  return [
    solid(
      fill(edged(on(-26, 0), on(-26, -52), on(26, -52), on(26, 0)), INK),
      fill(edged(on(-30, -50), on(-30, -82), on(30, -82), on(30, -50)), NIGHT),
      fill(edged(on(-27, -54), on(-27, -75), on(-10, -75), on(-10, -54)), LAMP),
      fill(edged(on(-7, -54), on(-7, -75), on(8, -75), on(8, -54)), FLAME),
      fill(edged(on(11, -54), on(11, -75), on(27, -75), on(27, -54)), LAMP),
      fill(edged(on(-37, -81), on(-22, -102), on(24, -102), on(37, -81)), SNOW),
      fill(edged(on(12, -98), on(12, -116), on(19, -116), on(19, -98)), INK),
      line(on(28, -50), on(58, 0), 6 * size, INK), line(on(30, -62), on(60, -14), 2 * size, INK),
    ),
    glow(on(0, -64), 120 * size, LAMP, 0.75),
  ];
}

/** The engine head-on: one lamp above, two below. */
export function engine([x, y]: Point, size: number): Mark {
  // Shapes are given in units from the foot, with negative `dy` upwards; `size` turns units into
  // pixels.
  const on = (dx: number, dy: number): Point => [x + dx * size, y + dy * size];
  // The places are in pixels already, the radii still in units, so only the radii are multiplied
  // by `size` below.
  const lamps: [Point, number][] = [[on(0, -118), 9], [on(-36, -34), 6], [on(36, -34), 6]];
  return [
    solid(
      fill(round(on(-42, -20), on(-40, -80), on(-24, -108), on(0, -116), on(24, -108), on(40, -80), on(42, -20)), INK),
      line(on(0, -108), on(0, -142), 15 * size, INK),
      fill(edged(on(-56, -30), on(56, -30), on(52, -14), on(-52, -14)), INK),
      fill(edged(on(-46, -14), on(46, -14), on(30, 4), on(-30, 4)), NIGHT),
      dot(on(-38, -20), 8 * size, NIGHT),
      dot(on(38, -20), 8 * size, NIGHT),
      stroke([on(-30, -84), on(0, -98), on(30, -84)], [1, 3 * size, 1], SLATE),
    ),
    lamps.map(([middle, radius]) => [glow(middle, radius * 9 * size, LAMP, 0.75), dot(middle, radius * size, FLAME)]),
  ];
}

export const steam = (puffs: [Point, number][], colours: readonly string[] = [FROST, MIST, SNOW]): Mark =>
  puffs.map(([middle, radius]) => haze(middle, radius * 1.7, colours, 0.75));
