import {
  box, brushed, edged, fill, glow, line, lit, random, solid, stroke, times, within, type Mark, type Point,
} from './brush.ts';
import {
  BOARD, DARK_BOARD, DARK_RED, DAYLIGHT, EMBER, INK, LAMP, MIST, NIGHT, SLATE, SNOW, UMBER, WHITE,
} from './palette.ts';
import { snowfall } from './scenery.ts';

const MORNING = { wall: '#7d6a5c', boards: ['#8d7a69', '#a8937d', '#6d5a4e', MIST], floor: '#5d4a3f', post: BOARD };
const EVENING = { wall: UMBER, boards: [DARK_BOARD, BOARD, UMBER, INK], floor: DARK_BOARD, post: DARK_BOARD };

/** The one room of the film, always seen from the same place: window, post with the hook, levers. */
export function signalRoom({ lamp, strength, morning }: { lamp: Point; strength: number; morning?: boolean }): Mark {
  const wall = box(-20, -20, 1320, 660);
  const colours = morning ? MORNING : EVENING;
  return [
    fill(wall, colours.wall),
    within(
      wall,
      brushed([640, 300, 760, 1400, 90], [110, 460, 40], colours.boards),
      times(24, (i) => line([i * 56 + random(-4, 4), -20], [i * 56 + random(-4, 4), 660], random(1.5, 4), INK, 0.55)),
    ),
    solid(
      fill(edged([-20, 636], [1300, 636], [1300, 760], [-20, 760]), colours.floor),
      times(9, (i) => line([640 + (i - 4) * 130, 640], [640 + (i - 4) * 250, 760], 3, INK, 0.7)),
    ),
    glow(lamp, 760, LAMP, 0.62 * strength),
    solid(
      // The levers stand in a row along the right wall.
      times(6, (i) => [
        stroke(
          [[1030 + i * 44, 640], [1018 + i * 44, 520], [1000 + i * 44, 392]], [15, 11, 9], i === 2 ? DARK_RED : INK,
        ),
        stroke([[1004 + i * 44, 420], [996 + i * 44, 372]], [7, 9], MIST),
      ]),
      fill(edged([1000, 610], [1300, 610], [1300, 660], [990, 660]), INK),
      fill(edged([690, -20], [752, -20], [756, 660], [686, 660]), colours.post),
      stroke([[697, -20], [694, 320], [692, 660]], [7, 5, 2], EMBER, 0.8 * strength),
    ),
  ];
}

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

/** An iron hook driven into the left face of the post. */
export function hook([x, y]: Point, size: number, light = EMBER): string {
  const on = (dx: number, dy: number): Point => [x + dx * size, y + dy * size];
  return lit([-2, -3], light, solid(
    stroke(
      [on(5, -5), on(-5, -5), on(-8, 0), on(-5, 5), on(-12, 5)], [3.4, 3, 2.8, 2.6, 1.6].map((wide) => wide * size),
      INK,
    ),
  ));
}
