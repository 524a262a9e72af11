/*
 * Draws two pictures of the last act, listing the marks from the background to the foreground. In
 * the first, the light, the rails and the sparks are arranged around the engine's middle at x 770,
 * and the girl stands on the same axis before it. The second is a close view of the room from S02,
 * with larger figures and a blurred background. The exported record holds the functions, to be
 * called by whoever wants a picture.
 */
import {
  box, brushed, chalk, edged, fill, glow, group, line, lit, oneOf, picture, random, round, solid, stroke, times,
  within, type Point,
} from './brush.ts';
import { mitten } from './mitten.ts';
import {
  BEAM, BOARD, BRASS, DARK_RED, DAYLIGHT, DUSK, EMBER, FLAME, FROST, INK, LAMP, MIST, NIGHT, PINE, PITCH, SLATE, SNOW,
  STEEL, TIMBER, UMBER,
} from './palette.ts';
import { lantern, nela, tobias } from './people.ts';
import { engine, forest, rail, snowfall, snowfield, steam } from './scenery.ts';
import { backWall, hook, lever, roomWindow } from './signalRoom.ts';

function herSignal(): string {
  const light: Point = [770, 210];
  const ground = round(
    [-80, 470], [250, 446], [620, 428], [900, 428], [1150, 446], [1360, 480], [1360, 860], [-80, 860],
  );
  // Shared by the lantern and the end of the ember-coloured arc it has swung. It must also fit the
  // girl's raised arm: her place plus 3.5 times [24, -117] comes to about [854, 258].
  const hand: Point = [852, 252];
  // The rails begin 42 to either side of the engine's middle and spread towards the viewer. The
  // dark shape under the girl widens likewise, from 106 to 410, as a shadow does with the light
  // behind her.
  return picture(
    DUSK,
    brushed([640, 200, 1600, 640, -24], [110, 560, 56], [NIGHT, INK, SLATE, STEEL]),
    glow(light, 760, LAMP, 0.8),
    chalk(times(46, (i) => {
      const turn = (i / 46) * Math.PI * 2 + random(-0.05, 0.05);
      // Both ends of a ray use the same turn, so it points straight away from the light. It starts
      // 90 to 160 out and ends at 300 or beyond, so it cannot shrink to nothing.
      const ray = (reach: number): Point => [light[0] + Math.cos(turn) * reach, light[1] + Math.sin(turn) * reach];
      return stroke(
        [ray(random(90, 160)), ray(random(300, 680))], [random(4, 10), random(12, 36), 2], BEAM, random(0.1, 0.32),
      );
    })),
    steam([[[700, -10], 90], [[560, -30], 120], [[400, 10], 100]], [STEEL, STEEL, SLATE]),
    forest([-30, 470], [360, 440], 8, [520, 210], [INK, PITCH]),
    forest([1310, 470], [1000, 440], 7, [560, 230], [INK, PITCH]),
    snowfield(
      ground, MIST,
      brushed([250, 600, 800, 420, -16], [70, 420, 34], [FROST, SLATE, MIST, SNOW]),
      brushed([1160, 600, 600, 420, 18], [50, 420, 34], [SLATE, MIST, NIGHT, FROST]),
      glow([770, 430], 560, LAMP, 0.8, 0.6),
    ),
    solid(
      rail([[728, 432], [590, 560], [330, 790]], [6, 36], LAMP),
      rail([[812, 432], [960, 560], [1230, 790]], [6, 36], LAMP),
    ),
    engine([770, 444], 2.1),
    // The wheels are locked: sparks fly from both rails.
    [-1, 1].map((side) => [
      glow([770 + side * 76, 440], 190, EMBER),
      solid(times(64, () => {
        // The power crowds the sparks near the wheel: a draw of 0.5 starts one about 68 out,
        // although 218 is possible. Negative turns point upwards, so most sparks fly up first.
        const [turn, away] = [random(-0.5, 0.1), 8 + random() ** 1.8 * 210];
        // `side` mirrors the path for the left rail. The squared term is the fall: it adds 1 at a
        // reach of 30 and 64 at 240, which bends the path down.
        const spark = (reach: number): Point => [
          770 + side * (76 + Math.cos(turn) * reach), 440 + Math.sin(turn) * reach + (reach * reach) / 900,
        ];
        // Chosen once, so that the middle point lies halfway along the streak and the stroke
        // follows the curve.
        const long = random(24, 60);
        return stroke(
          [spark(away), spark(away + long / 2), spark(away + long)], [1, random(3, 6), 1], oneOf([LAMP, FLAME, EMBER]),
        );
      })),
    ]),
    solid(fill(edged([716, 660], [822, 660], [1000, 790], [590, 790]), NIGHT, 0.5)),
    chalk(stroke([[548, 430], [576, 240], [690, 112], [804, 132], hand], [2, 16, 34, 34, 14], EMBER, 0.9)),
    lit([0, -5], FLAME, nela({
      at: [770, 668], size: 3.5, wind: -1, arms: [[[-19, -60], [-25, -48]], [[17, -92], [24, -117]]],
      legs: [[[-10, -20], [-15, -2]], [[10, -20], [15, -2]]],
    })),
    lantern(hand, 3.2),
    snowfall(170, -0.9, 30, 8),
  );
}

/** She stands where she stood in S02, and the lantern hangs where she can reach it. */
function herHook(): string {
  const girl = nela({
    at: [300, 1480], size: 13, seen: 'side', headBack: 2, arms: [[[-4, -58], [-6, -42]], [[-4, -56], [-6, -40]]],
  });
  // The timber fill and the grain both take this outline, so that the brushwork ends at the post's
  // edges.
  const post = edged([856, -40], [1040, -40], [1046, 760], [850, 760]);
  // The post comes after the blurred group to stand before it, and the hook, lantern, mitten and
  // girl follow in front. The three short lines join end to end into an N on the post.
  return picture(
    MIST,
    backWall(200, true),
    glow([260, 100], 900, DAYLIGHT, 0.5),
    roomWindow(-60, -200, 560, 520, true),
    // Beyond the post he is at his levers, and does not turn round.
    group(
      'style="filter:blur(4px)"',
      [1216, 1254].map((x, i) => lever([x, 470], 5, i ? DARK_RED : INK)),
      tobias({
        at: [1120, 960], size: 5, seen: 'side', hip: [0, -58], neck: [-2, -112], hem: 1.12,
        arms: [[[12, -84], [20, -92]], [[14, -84], [20, -94]]],
      }),
    ),
    solid(fill(post, TIMBER)),
    within(post, brushed([948, 360, 780, 220, 90], [46, 460, 22], [UMBER, PINE, BRASS, BOARD], 0.7)),
    solid(
      stroke([[862, -40], [858, 360], [854, 780]], [12, 16, 12], DAYLIGHT),
      stroke([[886, 142], [924, 138], [962, 142]], [3, 8, 3], INK),
      line([978, 156], [980, 114], 6, INK), line([980, 114], [1004, 156], 6, INK),
      line([1004, 156], [1006, 112], 6, INK),
    ),
    hook([858, 134], 10, DAYLIGHT),
    lantern([760, 174], 12.5, 0.6),
    lit([5, -6], DAYLIGHT, within(box(260, 0, 700, 720), mitten([700, 212], 1.6, 62))),
    lit([6, -6], LAMP, girl),
  );
}

export const actThree = { S07: herSignal, S08: herHook };
