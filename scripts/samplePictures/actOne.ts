import {
  brushed, chalk, dot, edged, fill, glow, group, haze, lit, oneOf, picture, random, round, shadow, solid, stroke, times,
  type Mark, type Point,
} from './brush.ts';
import { mitten } from './hands.ts';
import {
  DARK_BOARD, DUSK, EMBER, FLAME, FROST, INK, LAMP, MIST, NIGHT, PINE, SLATE, SNOW, STEEL, UMBER, WHITE,
} from './palette.ts';
import { lantern, nela, tobias } from './people.ts';
import { forest, pole, rail, signalBox, snowfall, snowfield, spruce } from './scenery.ts';
import { hook, roomWindow, signalRoom } from './signalRoom.ts';

function pass(): string {
  const valley = round([-80, 300], [200, 250], [520, 215], [900, 190], [1360, 240], [1360, 800], [-80, 800]);
  const course: Point[] = [[250, 780], [400, 610], [690, 530], [880, 440], [800, 345], [850, 270], [1010, 215]];
  const railAt = (away: number): Point[] => course.map(([x, y], i) => [x + away * (1 - i / 7), y + away * 0.1]);
  const trees = (from: Point, to: Point, count: number, tall: number): Mark =>
    times(count, (): Point => {
      const share = random();
      return [
        from[0] + (to[0] - from[0]) * share + random(-60, 60), from[1] + (to[1] - from[1]) * share + random(-26, 26),
      ];
    })
      .sort((a, b) => a[1] - b[1])
      .map((foot) => spruce(foot, tall * random(0.7, 1.2) * (0.4 + foot[1] / 700), oneOf([INK, NIGHT]), FROST));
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
  const lamp: Point = [688, 190];
  const grandfather = tobias({
    at: [880, 672], size: 3.25, seen: 'side', mirrored: true, headBack: -8,
    neck: [8, -131], arms: [[[22, -112], [20, -88]], [[26, -148], [52, -163]]],
  });
  const girl = nela({
    at: [560, 676], size: 3.25, seen: 'side', neck: [4, -76], hip: [0, -44], headBack: 26,
    arms: [[[-10, -60], [-14, -46]], [[14, -92], [25, -112]]], legs: [[[-5, -24], [-7, -6]], [[5, -24], [4, -6]]],
  });
  return picture(
    INK,
    signalRoom({ lamp, strength: 1 }),
    roomWindow(130, 150, 270, 230),
    shadow(lamp, 1.22, grandfather, girl),
    hook([700, 128], 3),
    lit([-5, -3], LAMP, grandfather),
    lantern([688, 140], 3.4),
    lit([4, -5], LAMP, girl),
  );
}

function outOfReach(): string {
  return picture(
    DARK_BOARD,
    brushed([640, 360, 760, 1500, 90], [70, 480, 60], [UMBER, DARK_BOARD, INK]),
    glow([900, 150], 900, LAMP, 0.75),
    lantern([905, -190], 15),
    lit([7, -8], LAMP, mitten([470, 500], 2.7, 36)),
  );
}

function spruceFalls(): string {
  const foot: Point = [330, 560];
  return picture(
    NIGHT,
    group(
      'transform="rotate(-8 640 360) translate(-90 -60) scale(1.14)"',
      brushed([640, 200, 1700, 700, 24], [130, 560, 50], [INK, SLATE, NIGHT, MIST]),
      forest([-20, 470], [1340, 440], 26, [190, 150], [NIGHT, DUSK]),
      signalBox([1120, 462], 0.7),
      snowfield(
        round([-100, 470], [300, 500], [800, 455], [1400, 470], [1400, 900], [-100, 900]), MIST,
        brushed([640, 620, 1500, 380, -3], [90, 460, 40], [FROST, SLATE, SNOW, MIST]),
      ),
      solid(
        rail([[-60, 640], [600, 600], [1380, 575]], [12, 12], SNOW),
        rail([[-60, 700], [600, 650], [1380, 614]], [14, 14], SNOW),
        pole([980, 560], 360),
      ),
      group(`transform="rotate(57 ${foot[0]} ${foot[1]})"`, solid(spruce(foot, 760, INK, SNOW))),
      solid(
        fill(edged([290, 590], [296, 520], [312, 548], [322, 500], [336, 540], [352, 512], [364, 590]), PINE),
        fill(edged([262, 600], [288, 566], [330, 590], [372, 568], [400, 604]), SNOW),
        // The wires are about to go.
        stroke([[850, 236], [800, 300], [700, 300]], [4, 4, 3], INK),
        stroke([[1100, 236], [1200, 300], [1400, 250]], [4, 4], INK),
      ),
      // What lay on the branches stays behind in the air.
      times(7, (i) => haze([foot[0] + 40 + i * 88, foot[1] - 150 - i * 62], 150 - i * 9, [FROST, MIST], 0.35)),
      solid(times(130, () => {
        const [along, up] = [random(0.05, 1), random(0, 1) ** 2 * 190];
        const clump: Point = [foot[0] + along * 640 - up * 0.3, foot[1] - 90 - along * 400 - up];
        return dot(clump, random(2, 15) * (1 - up / 260), oneOf([SNOW, FROST, SNOW]), random(0.6, 1));
      })),
      chalk(times(60, () => {
        const [along, up] = [random(0.1, 1), random(20, 190)];
        const [x, y] = [foot[0] + along * 640 - up * 0.4, foot[1] - along * 410 - up];
        return stroke([[x, y], [x + random(4, 26), y + random(10, 44)]], [1, random(4, 12)], SNOW, random(0.5, 1));
      })),
    ),
    snowfall(150, -1.6, 30, 8),
  );
}

function wireSnaps(): string {
  const spark: Point = [700, 270];
  return picture(
    FROST,
    brushed([640, 360, 1500, 900, -32], [90, 700, 70], [SNOW, WHITE, MIST, FROST], 0.8),
    chalk(times(44, (i) => {
      const turn = (i / 44) * Math.PI * 2 + random(-0.06, 0.06);
      const ray = (reach: number): Point => [spark[0] + Math.cos(turn) * reach, spark[1] + Math.sin(turn) * reach];
      return stroke([ray(random(50, 120)), ray(random(240, 620))], [random(10, 26), 2], i % 3 ? WHITE : LAMP, 0.95);
    })),
    solid(
      stroke([[300, 800], [330, 300], [344, -60]], [96, 84, 78], INK),
      stroke([[60, 214], [340, 190], [640, 176]], [44, 44, 40], INK),
      [110, 560].map((x) => [
        stroke([[x, 190], [x + 2, 120]], [16, 14], INK),
        dot([x + 2, 112], 34, NIGHT, 0.7),
        dot([x + 2, 78], 26, SLATE, 0.8),
      ]),
      stroke([[-40, 40], [60, 70], [112, 82]], [9, 9], INK),
      stroke([[562, 84], [650, 120], [690, 250]], [9, 9, 8], INK),
      stroke(
        [
          [720, 290], [800, 410], [920, 420], [1000, 320], [1110, 300], [1170, 410], [1130, 540], [1210, 660],
          [1340, 690],
        ],
        [7, 9, 9, 9, 8], INK,
      ),
    ),
    glow(spark, 260, FLAME),
    solid(fill(edged(...times(18, (i): Point => {
      const [turn, reach] = [(i / 18) * Math.PI * 2, i % 2 ? 26 : random(70, 130)];
      return [spark[0] + Math.cos(turn) * reach, spark[1] + Math.sin(turn) * reach];
    })), WHITE)),
    chalk(times(30, () => {
      const [x, fall] = [spark[0] + random(-160, 260), random(60, 380)];
      return stroke(
        [[x, spark[1] + fall], [x + random(-10, 20), spark[1] + fall + random(12, 40)]], [random(4, 10), 1], EMBER,
      );
    })),
  );
}

export const actOne = { S01: pass, S02: highHook, S02A: outOfReach, S03: spruceFalls, S03A: wireSnaps };
