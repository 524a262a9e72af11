import { box, brushed, fill, line, lit, random, solid, stroke, times, within, type Mark, type Point } from './brush.ts';
import { BOARD, DARK_BOARD, DAYLIGHT, EMBER, INK, MIST, NIGHT, SLATE, SNOW, UMBER, WHITE } from './palette.ts';
import { snowfall } from './scenery.ts';

const MORNING = { wall: '#7d6a5c', boards: ['#8d7a69', '#a8937d', '#6d5a4e', '#9a8f86'] };
const EVENING = { wall: UMBER, boards: [DARK_BOARD, BOARD, UMBER, INK] };

/** The one room of the film, always seen square to its back wall: window, post with the hook, levers. */
export function backWall(plank: number, morning = false): Mark {
  const colours = morning ? MORNING : EVENING;
  return [
    fill(box(-20, -20, 1320, 760), colours.wall),
    brushed([640, 360, 860, 1400, 90], [110, 560, 60], colours.boards),
    solid(times(Math.ceil(1280 / plank), (i) => {
      const x = (i + 0.5) * plank;
      return line([x + random(-5, 5), -20], [x + random(-5, 5), 740], random(2, 6), INK, 0.55);
    })),
  ];
}

/** A lever by the top of its grip. */
export const lever = ([x, y]: Point, size: number, colour = INK): Mark => [
  stroke(
    [[x + 1.5 * size, y + 11 * size], [x + 6 * size, y + 45 * size], [x + 12 * size, y + 90 * size]],
    [3 * size, 4 * size], colour,
  ),
  line([x, y], [x + 2 * size, y + 15 * size], 2.6 * size, MIST),
];

export function roomWindow(x: number, y: number, wide: number, tall: number, morning = false): Mark {
  const pane = box(x, y, wide, tall);
  return [
    fill(pane, morning ? DAYLIGHT : SLATE),
    within(
      pane,
      brushed(
        [x + wide / 2, y + tall / 2, wide * 1.4, tall * 1.4, -30], [30, wide, 30],
        morning ? [SNOW, DAYLIGHT, WHITE] : [NIGHT, MIST, SLATE],
      ),
      morning ? '' : snowfall(260, -0.7, 22),
    ),
    solid(
      [0, 0.5, 1].map((share) => [
        line([x + wide * share, y - 6], [x + wide * share, y + tall + 6], 13, INK),
        line([x - 6, y + tall * share], [x + wide + 6, y + tall * share], 12 + share * 8, INK),
      ]),
      stroke(
        [[x + 4, y + tall - 16], [x + wide * 0.3, y + tall - 12], [x + wide * 0.5, y + tall - 20]], [4, 16, 6], SNOW,
      ),
    ),
  ];
}

/** An iron hook driven into the left face of the post at `x`, `y`; what hangs on it hangs 9 units out and 5 down. */
export function hook([x, y]: Point, size: number, light = EMBER): string {
  const on = (dx: number, dy: number): Point => [x + dx * size, y + dy * size];
  return lit([-2, -3], light, solid(
    stroke(
      [on(1, -3), on(-3, -3), on(-6, 1), on(-9, 4), on(-12.5, 1), on(-12.5, -3)],
      [3.4, 3, 2.8, 2.6, 1.4].map((wide) => wide * size), INK,
    ),
  ));
}
