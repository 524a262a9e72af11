/*
 * Draws three pictures of the film, each by a function that lists its marks from the background to
 * the foreground. Points that several marks must agree on, such as a lamp or a spark, are named
 * first and reused, so moving one moves what depends on it. The random spreads are drawn while the
 * marks are being built. The exported record hands out the functions themselves, so nothing is
 * drawn until one is called.
 */
import {
  brushed, chalk, dot, edged, fill, glow, group, lit, oneOf, picture, random, round, shadow, solid, stroke, times,
  type Mark, type Point,
} from './brush.ts';
import { mitten } from './mitten.ts';
import {
  DARK_BOARD, DARK_RED, EMBER, FLAME, FROST, INK, LAMP, MIST, NIGHT, SLATE, SNOW, STEEL, WHITE,
} from './palette.ts';
import { lantern, nela, tobias } from './people.ts';
import { pole, rail, signalBox, snowfall, snowfield, spruce } from './scenery.ts';
import { backWall, hook, lever, roomWindow } from './signalRoom.ts';

function pass(): string {
  const valley = round([-80, 300], [200, 250], [520, 215], [900, 190], [1360, 240], [1360, 800], [-80, 800]);
  // Runs from the near end to the far one. Its seven points pair with the seven widths of the
  // track bed below, which shrink from 80 to 4.
  const course: Point[] = [[250, 780], [400, 610], [690, 530], [880, 440], [800, 345], [850, 270], [1010, 215]];
  // Shifts the course sideways by less and less, so that the rails draw together with distance.
  // For 17 the first point moves 17 to the right and the last about 2.4; dividing by 7 while `i`
  // ends at 6 keeps the two rails from meeting.
  const railAt = (away: number): Point[] => course.map(([x, y], i) => [x + away * (1 - i / 7), y + away * 0.1]);
  // Scatters spruces along a line. Sorting by the foot's height puts the lower, nearer trees last,
  // so they cover those behind. Nearness also scales them: a foot at 280 gives the factor 0.8, one
  // at 630 gives 1.3.
  const trees = (from: Point, to: Point, count: number, tall: number): Mark =>
    times(count, (): Point => {
      // One share serves both coordinates, or the trees would fill a rectangle instead of
      // following the line.
      const share = random();
      return [
        from[0] + (to[0] - from[0]) * share + random(-60, 60), from[1] + (to[1] - from[1]) * share + random(-26, 26),
      ];
    })
      .sort((a, b) => a[1] - b[1])
      .map((foot) => spruce(foot, tall * random(0.7, 1.2) * (0.4 + foot[1] / 700), oneOf([INK, NIGHT]), FROST));
  // Far hills come before the valley, then the woods, the track and the poles, and the falling
  // snow goes over everything. The poles shrink from 90 to 34 as they climb the picture, in step
  // with the track.
  return picture(
    NIGHT,
    brushed([640, 90, 1500, 300, -14], [70, 520, 46], [SLATE, INK, NIGHT, MIST]),
    snowfield(
      round(
        [-80, 260], [90, 150], [250, 170], [410, 70], [560, 150], [760, 120], [900, 170], [1120, 70], [1360, 190],
        [1360, 420], [-80, 420],
      ),
      SLATE,
      brushed([390, 190, 360, 300, 44], [44, 260, 44], [MIST, STEEL, SLATE, FROST], 0.5),
      brushed([1140, 190, 360, 340, 40], [44, 260, 44], [MIST, STEEL, SLATE, FROST], 0.5),
    ),
    snowfield(
      valley, MIST,
      brushed([420, 430, 1300, 420, -16], [100, 420, 40], [FROST, SNOW, SLATE, FROST]),
      brushed([1040, 660, 700, 260, -4], [30, 360, 40], [SLATE, MIST, FROST]),
    ),
    solid(trees([40, 300], [620, 250], 34, 90), trees([1000, 270], [1260, 330], 22, 100)),
    solid(
      stroke(course, [80, 52, 30, 22, 14, 8, 4], SLATE, 0.55),
      rail(railAt(-17), [16, 1], SNOW), rail(railAt(17), [16, 1], SNOW),
    ),
    solid(pole([560, 545], 90), pole([770, 470], 70), pole([740, 360], 48), pole([800, 292], 34)),
    signalBox([985, 470], 0.95),
    solid(spruce([1120, 520], 330, INK, SNOW)),
    solid(trees([40, 640], [260, 420], 22, 150), trees([1220, 620], [1000, 730], 12, 180)),
    snowfall(170, -0.8, 26),
  );
}

function highHook(): string {
  const lamp: Point = [600, 170];
  // The first arm ends at [27, -88], where the stick begins, so that he holds it; change both
  // together.
  const grandfather = tobias({
    at: [930, 968], size: 5.3, seen: 'side', mirrored: true, headBack: -6, stick: [[27, -88], [31, 0]],
    neck: [8, -131], arms: [[[20, -112], [27, -88]], [[30, -150], [59, -166]]],
  });
  const girl = nela({
    at: [390, 968], size: 5.3, seen: 'side', neck: [4, -76], hip: [0, -44], headBack: 26,
    arms: [[[-10, -60], [-14, -46]], [[-8, -58], [-13, -42]]],
  });
  // A mitten of its own between her and the hook, since both arms of the figure hang down.
  const reaching = mitten([514, 388], 0.62, 30);
  // The figures and the mitten are built beforehand because each is used twice: for the shadow the
  // lamp throws, and lit in front of it. The first number given to `lit` follows the lamp's side:
  // negative for him, who stands to its right, positive for her on its left.
  return picture(
    INK,
    backWall(94),
    glow(lamp, 900, LAMP, 0.62),
    roomWindow(54, 70, 270, 250),
    solid(
      [1096, 1168, 1240].map((x, i) => lever([x, 478], 5, i === 2 ? DARK_RED : INK)),
      fill(edged([640, -20], [742, -20], [746, 740], [636, 740]), DARK_BOARD),
      stroke([[649, -20], [646, 320], [644, 740]], [10, 8, 3], EMBER, 0.8),
    ),
    shadow(lamp, 1.2, grandfather, reaching, girl),
    hook([648, 72], 4.4),
    lit([-6, -4], LAMP, grandfather),
    lantern([608, 94], 5.3),
    lit([5, -7], LAMP, reaching), lit([5, -7], LAMP, girl),
  );
}

function wireSnaps(): string {
  const spark: Point = [700, 360];
  // Turns an angle in radians and a distance into a point about the spark: 0 and 100 give [800,
  // 360], a quarter turn gives [700, 460], which is below, as y grows downwards.
  const around = (turn: number, reach: number): Point => [
    spark[0] + Math.cos(turn) * reach, spark[1] + Math.sin(turn) * reach,
  ];
  // The two ends of the wire stop at [680, 352] and [722, 380], which leaves the gap where the
  // spark sits. The star over it alternates a fixed reach of 36 with a random one of 90 to 180,
  // and that makes its spikes uneven.
  return picture(
    FROST,
    brushed([640, 360, 1500, 900, -32], [90, 700, 70], [SNOW, WHITE, MIST, FROST], 0.8),
    chalk(times(44, (i) => {
      // The rays lie about 0.143 apart, and a shift of at most 0.06 is less than half of that, so
      // neighbours never change places.
      const turn = (i / 44) * Math.PI * 2 + random(-0.06, 0.06);
      return stroke(
        [around(turn, random(60, 140)), around(turn, random(340, 820))], [random(14, 34), 2],
        i % 3 ? WHITE : LAMP, 0.95,
      );
    })),
    // The crown of the spruce comes down on the wire.
    group('transform="translate(1560 -410) rotate(228) scale(3.3)"', solid(spruce([0, 0], 352, INK, SNOW))),
    solid(
      stroke([[-40, 596], [200, 584], [470, 570]], [112, 112, 104], INK),
      stroke([[290, 560], [290, 400]], [40, 36], INK),
      dot([290, 408], 104, NIGHT, 0.62), dot([290, 330], 84, SLATE, 0.74), dot([290, 262], 52, SLATE, 0.8),
      stroke([[226, 296], [250, 276], [290, 268]], [4, 14, 4], FROST),
      stroke([[-40, 250], [120, 296], [214, 338], [290, 350], [372, 336]], [20, 20, 20, 20, 20], INK),
      stroke([[364, 338], [470, 300], [580, 330], [680, 352]], [20, 18, 16, 8], INK),
      stroke([[722, 380], [800, 520], [930, 560], [1040, 500], [1180, 560], [1340, 740]], [8, 16, 18, 18, 20], INK),
    ),
    glow(spark, 380, FLAME),
    solid(fill(edged(...times(18, (i) => around((i / 18) * Math.PI * 2, i % 2 ? 36 : random(90, 180)))), WHITE)),
    chalk(times(34, () => {
      // Embers start 80 to 340 below the spark, and more of them to its right than to its left.
      const [x, fall] = [spark[0] + random(-200, 300), random(80, 340)];
      return stroke(
        [[x, spark[1] + fall], [x + random(-10, 20), spark[1] + fall + random(16, 56)]], [random(6, 14), 1], EMBER,
      );
    })),
  );
}

export const actOne = { S01: pass, S02: highHook, S03: wireSnaps };
