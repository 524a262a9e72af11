/*
 * Composes two still studies from the brush, the people and the scenery: a lantern over snow at
 * night, and two people beside a post with two hooks. Each function lists its marks from the
 * background to the front and returns the finished picture as a string.
 */
import {
  brushed, dot, edged, fill, glow, line, lit, picture, round, solid, stroke, times,
} from './brush.ts';
import { EMBER, FROST, INK, LAMP, MIST, NIGHT, PINE, SLATE, SNOW, TIMBER } from './palette.ts';
import { lantern, nela, tobias } from './people.ts';
import { snowfall, snowfield } from './scenery.ts';
import { hook } from './signalRoom.ts';

/** How far one small flame carries on snow. */
function lamplight(): string {
  // The dots follow the glows, so that they stay dark upon the lit snow. They climb towards the
  // light and shrink with distance, from radius 20 at 150, 690 to 11.6 at 522, 582.
  return picture(
    INK,
    brushed([640, 200, 1500, 500, -6], [60, 620, 60], [NIGHT, INK, SLATE], 0.7),
    snowfield(
      round([-100, 430], [400, 400], [900, 420], [1400, 390], [1400, 900], [-100, 900]), SLATE,
      brushed([640, 600, 1500, 420, -3], [110, 420, 34], [MIST, NIGHT, SLATE, FROST]),
    ),
    glow([640, 560], 720, EMBER, 0.7, 0.45), glow([640, 540], 420, LAMP, 0.9, 0.5),
    solid(times(7, (i) => dot([150 + i * 62, 690 - i * 18], 20 - i * 1.4, NIGHT, 0.45))),
    lantern([640, 330], 8),
    snowfall(120, -0.3, 20),
  );
}

/** Both of them at the post, with the two heights the film is about. */
function heights(): string {
  // The lines belong to the hooks below: at size 3.4 a hook's lowest bend lies 4 units, or 13.6
  // pixels, under its `y`, so 88 gives about 102 and 312 about 326. Move a hook and its line
  // together.
  const mark = (y: number): string => stroke([[120, y], [640, y - 3], [1160, y]], [2, 4, 2], INK, 0.55);
  return picture(
    FROST,
    brushed([640, 360, 1500, 800, 0], [60, 700, 70], [SNOW, FROST, SNOW], 0.6),
    solid(fill(round([-60, 668], [640, 660], [1340, 668], [1340, 800], [-60, 800]), MIST)),
    mark(102), mark(326),
    solid(
      fill(edged([606, -40], [674, -40], [678, 680], [602, 680]), TIMBER),
      line([612, -20], [608, 670], 6, PINE),
    ),
    hook([604, 88], 3.4), hook([604, 312], 3.4),
    lit(
      [-4, -4], SNOW,
      tobias({
        at: [860, 672], size: 3.5, seen: 'side', mirrored: true, stick: [[24, -82], [32, 0]],
        arms: [[[8, -104], [10, -80]], [[12, -104], [24, -84]]],
      }),
    ),
    lit([-4, -4], SNOW, nela({ at: [380, 672], size: 3.5, seen: 'side' })),
  );
}

export const studies = { lamplight, heights };
