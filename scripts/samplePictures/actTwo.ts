import {
  box, brushed, chalk, dot, edged, fill, glow, group, line, lit, picture, random, round, solid, stroke, times, within,
  type Mark, type Point,
} from './brush.ts';
import { fist, mitten } from './hands.ts';
import {
  BOARD, BRASS, BRIGHT_RED, DARK_BOARD, DARK_RED, DARK_SKIN, DAYLIGHT, DUSK, EMBER, FLAME, FROST, HAIR, INK, LAMP,
  LIT_SKIN, MIST, NIGHT, PINE, PITCH, RED, SKIN, SLATE, SNOW, STEEL, UMBER, WHITE,
} from './palette.ts';
import { lantern, nela, tobias } from './people.ts';
import { forest, pole, rail, snowfall, snowfield, spruce } from './scenery.ts';
import { roomWindow } from './signalRoom.ts';

function noAnswer(): string {
  return picture(
    DARK_BOARD,
    brushed([640, 360, 760, 1500, 90], [90, 520, 60], [UMBER, DARK_BOARD, INK]),
    roomWindow(60, 60, 360, 400),
    glow([330, 260], 560, MIST, 0.5),
    // He speaks into the horn on the wall; the earpiece hangs on its cord.
    solid(
      dot([518, 250], 24, BRASS), dot([574, 250], 24, BRASS), fill(box(486, 252, 120, 250), INK),
      fill(box(504, 400, 84, 80), DARK_BOARD),
      stroke([[600, 384], [640, 384], [672, 384]], [20, 30, 66], INK), dot([674, 384], 12, DARK_BOARD, 2.6),
      stroke([[546, 498], [560, 640], [760, 690], [960, 610], [926, 420]], [7, 7, 7, 7], INK),
    ),
    glow([1180, 60], 760, LAMP, 0.5),
    lit([9, -8], LAMP, tobias({
      at: [920, 1560], size: 8.6, seen: 'side', mirrored: true, headBack: -4,
      neck: [6, -126], arms: [[[8, -100], [8, -70]], [[-16, -100], [-5, -128]]],
    })),
    lit(
      [6, -8], LAMP, solid(stroke([[866, 372], [892, 380], [926, 396]], [62, 44, 34], INK)),
      fist([938, 412], 1.25, -38),
    ),
  );
}

function elevenMinutes(): string {
  const middle: Point = [640, 340];
  const on = (turn: number, reach: number): Point => [
    middle[0] + Math.sin(turn * 2 * Math.PI) * reach, middle[1] - Math.cos(turn * 2 * Math.PI) * reach,
  ];
  const hand = (turn: number, reach: number, thick: number): string =>
    stroke([on(turn + 0.5, 40), middle, on(turn, reach)], [thick * 0.6, thick, thick * 0.3], INK);
  return picture(
    INK,
    brushed([640, 360, 1400, 800, 60], [70, 600, 60], [NIGHT, SLATE, INK], 0.8),
    glow([980, 60], 800, LAMP, 0.6),
    group(
      'transform="rotate(-14 640 340)"',
      lit([8, -8], LAMP, solid(
        fill(
          round([330, 430], [270, 620], [300, 820], [930, 820], [990, 520], [1000, 250], [880, 190], [640, 400]),
          DARK_SKIN,
        ),
      )),
      solid(stroke([[640, 60], [700, -20], [900, -60], [1100, -40]], [12, 12, 12], MIST)),
      lit([7, -8], FLAME, solid(
        dot([640, 62], 30, BRASS), dot(middle, 262, BOARD), dot(middle, 240, INK),
      )),
      solid(dot(middle, 232, SNOW)),
      within(
        round([640, 108], [872, 340], [640, 572], [408, 340]),
        brushed([640, 340, 470, 470, 35], [26, 300, 34], [FROST, DAYLIGHT, SNOW], 0.5),
      ),
      solid(
        dot(middle, 238, 'none'),
        times(60, (i) => line(on(i / 60, i % 5 ? 208 : 186), on(i / 60, 222), i % 15 ? (i % 5 ? 3 : 8) : 15, INK)),
        // Seven minutes to seven.
        hand((6 + 53 / 60) / 12, 112, 22), hand(53 / 60, 184, 15),
        dot([640, 442], 40, FROST), dot([640, 442], 36, SNOW), line([640, 442], [662, 422], 4, DARK_RED),
        dot(middle, 14, INK),
      ),
      chalk(stroke([[470, 250], [520, 190], [600, 150]], [4, 30, 4], WHITE, 0.8)),
      // Four fingers come round the rim from behind, the thumb holds it from the front.
      lit([7, -7], LAMP, solid(times(4, (i) => {
        const [x, y] = [948 - Math.abs(i - 1.2) * 20, 250 + i * 78];
        return stroke(
          [[x + 10, y + 26], [x - 30, y + 6], [x - 92, y]], [76, 70, 50], SKIN,
        ) + dot([x - 96, y], 24, SKIN);
      }))),
      lit([6, -8], LAMP, solid(
        fill(
          round([250, 820], [262, 620], [318, 520], [420, 452], [470, 470], [466, 520], [400, 600], [400, 820]), SKIN,
        ),
        fill(round([400, 478], [440, 458], [462, 476], [448, 506], [414, 512]), LIT_SKIN),
      )),
    ),
  );
}

function acrossTheLine(): string {
  const pane = box(150, 40, 980, 560);
  const trunk: Point = [410, 470];
  return picture(
    INK,
    fill(pane, SLATE),
    within(
      pane,
      brushed([640, 130, 1300, 300, -8], [60, 460, 44], [NIGHT, MIST, SLATE, DUSK]),
      forest([120, 260], [1180, 240], 24, [150, 170], [DUSK, NIGHT]),
      snowfield(
        round([60, 270], [400, 250], [800, 260], [1240, 240], [1240, 700], [60, 700]), MIST,
        brushed([640, 440, 1200, 380, 8], [80, 380, 34], [FROST, SNOW, SLATE]),
      ),
      solid(
        rail([[930, 246], [790, 340], [380, 640]], [4, 20], SNOW),
        rail([[952, 246], [850, 340], [620, 640]], [4, 20], SNOW),
        pole([1010, 330], 190),
      ),
      group(`transform="rotate(82 ${trunk[0]} ${trunk[1]})"`, solid(spruce(trunk, 560, INK, SNOW))),
      snowfall(120, -0.6, 24),
      // Frost in the corners of the pane.
      [[1090, 90, 40], [200, 90, -40], [1090, 560, -40]].map(([x, y, angle]) =>
        brushed([x!, y!, 260, 150, angle!], [16, 170, 22], [FROST, SNOW], 0.45)),
    ),
    solid(
      [150, 640, 1130].map((x) => line([x, -20], [x, 620], 26, INK)),
      line([100, 330], [1180, 326], 18, INK), line([60, 606], [1220, 606], 40, DARK_BOARD),
      line([100, 30], [1180, 30], 40, INK),
      stroke([[166, 586], [330, 572], [470, 588]], [8, 34, 6], SNOW),
      stroke([[900, 588], [1010, 570], [1114, 584]], [6, 34, 12], SNOW),
    ),
    lit([7, -7], FROST, tobias({ at: [330, 1560], size: 7.6 })),
    lit([-6, -7], FROST, nela({ at: [905, 1130], size: 6.6 })),
  );
}

function icySteps(): string {
  const step = (i: number): [Point, Point] => {
    const up = i / 7;
    return [[250 + up * 470, 720 - up * 470], [1130 - up * 80, 740 - up * 480]];
  };
  return picture(
    NIGHT,
    brushed([500, 300, 1500, 900, -52], [120, 560, 50], [INK, SLATE, NIGHT, DUSK]),
    solid(
      fill(edged([640, -20], [1300, -20], [1300, 740], [1080, 740], [1040, 270], [690, 262]), DARK_BOARD),
      times(8, (i) => line([690 + i * 80, -20], [700 + i * 84, 300], 5, INK)),
      fill(edged([745, 22], [985, 12], [985, 262], [748, 262]), LAMP),
      fill(edged([775, 50], [955, 42], [955, 262], [778, 262]), FLAME),
    ),
    glow([865, 160], 520, LAMP, 0.8),
    nela({ at: [868, 262], size: 2.1, arms: [[[-17, -62], [-6, -76]], [[20, -64], [31, -60]]] }),
    solid(
      times(7, (i) => {
        const [[a, b], [c, d]] = [step(6 - i), step(7 - i)];
        return [
          fill(edged(a, b, d, c), i % 2 ? STEEL : SLATE),
          stroke([[a[0] - 6, a[1]], [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2 + 8], [b[0] + 6, b[1]]], [10, 22, 12], SNOW),
          times(5, (k) => {
            const x = a[0] + (b[0] - a[0]) * (k / 5 + random(0, 0.15));
            return stroke([[x, a[1] + 6], [x + 1, a[1] + random(20, 46)]], [8, 1], FROST);
          }),
        ];
      }),
    ),
    lit([5, -7], LAMP, tobias({
      at: [560, 640], size: 2.9, seen: 'side', mirrored: true, hip: [0, -26], neck: [-16, -72], hem: 1.25,
      headBack: -14,
      arms: [[[-30, -44], [-36, -12]], [[12, -52], [30, -40]]],
      legs: [[[24, -48], [34, -6]], [[30, -26], [62, 4]]],
    })),
    solid(
      stroke([[120, 640], [330, 700]], [13, 11], DARK_BOARD),
      stroke([[120, 640], [92, 618], [104, 592]], [13, 11, 9], DARK_BOARD),
    ),
    chalk(times(8, (i) => stroke([[330 + i * 10, 640 + i * 8], [400 + i * 14, 620 + i * 10]], [2, 7, 1], SNOW, 0.8))),
    snowfall(130, -1.2, 30, 8),
  );
}

function sheReachesIt(): string {
  const eye = (x: number): Mark => [
    dot([x, 420], 13, INK, 1.25), dot([x + 3, 411], 5, FLAME),
    stroke([[x - 22, 388], [x, 378], [x + 20, 386]], [3, 8, 3], HAIR),
  ];
  const face = round([536, 400], [560, 340], [640, 322], [720, 340], [744, 400], [726, 480], [640, 530], [554, 480]);
  const sleeve = (side: number): string =>
    stroke([[640 + side * 70, 590], [640 + side * 216, 480], [640 + side * 150, 310]], [56, 70, 84], INK) +
    stroke([[640 + side * 70, 590], [640 + side * 226, 480], [640 + side * 164, 310]], [6, 14, 12], SLATE);
  return picture(
    DARK_BOARD,
    // Floorboards fall away below her.
    solid(times(17, (i) => {
      const x = (i - 8) * 150;
      return fill(
        edged([640 + x, -40], [640 + x + 142, -40], [640 + (x + 142) * 0.32, 780], [640 + x * 0.32, 780]),
        i % 2 ? UMBER : DARK_BOARD,
      );
    })),
    brushed([640, 360, 760, 1400, 90], [60, 420, 30], [INK, DARK_BOARD, BOARD], 0.5),
    solid(
      fill(edged([440, 600], [840, 600], [790, 740], [490, 740]), BOARD),
      stroke([[440, 600], [640, 596], [840, 600]], [6, 12, 6], PINE),
      fill(edged([560, 640], [720, 640], [704, 720], [576, 720]), INK),
    ),
    glow([640, 150], 820, LAMP, 0.8),
    lit([0, -8], LAMP, solid(
      fill(round([556, 520], [724, 520], [760, 610], [712, 690], [640, 700], [568, 690], [520, 610]), INK),
      stroke([[600, 540], [586, 620], [600, 690]], [4, 12, 4], SLATE),
      stroke([[680, 540], [694, 620], [680, 690]], [4, 12, 4], SLATE),
    )),
    solid(
      stroke([[548, 500], [640, 556], [732, 500]], [44, 52, 44], DARK_RED),
      stroke([[556, 508], [640, 562], [724, 508]], [4, 10, 4], RED),
      fill(round([512, 410], [530, 300], [640, 244], [750, 300], [768, 410], [640, 360]), RED),
      fill(face, LIT_SKIN),
      fill(round([536, 400], [560, 350], [590, 420], [600, 500], [554, 480]), SKIN),
      eye(596), eye(684),
      stroke([[630, 448], [640, 458], [652, 450]], [3, 7, 3], DARK_SKIN),
      fill(round([630, 488], [642, 483], [654, 488], [642, 498]), DARK_SKIN),
      [568, 712].map((x) => fill(round([x - 16, 458], [x, 448], [x + 16, 458], [x, 468]), RED, 0.3)),
      stroke([[512, 404], [560, 334], [640, 312], [720, 334], [768, 404]], [34, 40, 42, 40, 34], BRIGHT_RED),
      dot([640, 232], 36, BRIGHT_RED),
    ),
    solid(sleeve(-1), sleeve(1)),
    solid(stroke([[640, -30], [640, 20], [600, 40], [610, 70]], [20, 18, 16, 8], INK)),
    lantern([640, 6], 9),
    lit([6, -4], LAMP, mitten([532, 238], 1.35, 30)),
    lit([-6, -4], LAMP, mitten([748, 238], 1.35, -30, true)),
  );
}

function running(): string {
  return picture(
    NIGHT,
    brushed([640, 220, 1600, 700, -10], [110, 620, 54], [INK, SLATE, NIGHT, DUSK]),
    forest([-40, 440], [1320, 400], 30, [230, 300], [INK, PITCH, NIGHT]),
    snowfield(
      round([-100, 440], [300, 452], [800, 418], [1400, 410], [1400, 900], [-100, 900]), SLATE,
      brushed([640, 600, 1500, 400, -2], [100, 460, 36], [MIST, FROST, SLATE, NIGHT]),
    ),
    glow([880, 560], 520, EMBER, 0.75, 0.5),
    glow([900, 540], 280, LAMP, 0.7, 0.6),
    solid(
      rail([[-60, 610], [640, 600], [1360, 590]], [9, 9], LAMP),
      rail([[-60, 668], [640, 654], [1360, 640]], [12, 12], LAMP),
      pole([240, 500], 400), pole([700, 470], 250, NIGHT), pole([1010, 450], 170, DUSK),
      stroke([[226, 140], [200, 330], [150, 470]], [5, 5, 4], INK),
      stroke([[274, 138], [420, 250], [676, 246]], [5, 4, 3], INK),
      stroke([[728, 244], [860, 290], [992, 298]], [3, 3, 2], NIGHT),
      times(9, (i) => dot([90 + i * 78, 634 + (i % 2) * 16], 13 - i * 0.3, NIGHT, 0.45)),
    ),
    lit([5, -2], LAMP, nela({
      at: [790, 638], size: 2.5, seen: 'side', wind: -1, hip: [0, -42], neck: [12, -70],
      arms: [[[-6, -52], [-20, -58]], [[26, -58], [44, -64]]], legs: [[[-10, -24], [-30, -18]], [[16, -28], [24, -3]]],
    })),
    lantern([904, 474], 2.2),
    snowfall(230, -2.4, 24, 9),
  );
}

export const actTwo = {
  S04: noAnswer, S04A: elevenMinutes, S05: acrossTheLine, S06: icySteps, S07: sheReachesIt, S08: running,
};
