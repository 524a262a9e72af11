import {
  box, brushed, chalk, dot, edged, fill, glow, group, line, lit, oneOf, picture, random, round, shadow, solid, stroke,
  times, within, type Point,
} from './brush.ts';
import { fist, mitten } from './hands.ts';
import {
  BEAM, BOARD, BRASS, DARK_BOARD, DAYLIGHT, DUSK, EMBER, FLAME, FROST, INK, IRON, LAMP, MIST, NIGHT, PINE, PITCH,
  SKIN, SLATE, SNOW, SOOT, STEAM, STEEL, TIMBER, UMBER, WHITE,
} from './palette.ts';
import { lantern, nela, tobias } from './people.ts';
import { engine, forest, rail, snowfall, snowfield, spruce, steam } from './scenery.ts';
import { hook, roomWindow, signalRoom } from './signalRoom.ts';

function roundTheBend(): string {
  const light: Point = [1010, 250];
  const ray = (turn: number, reach: number): Point => [
    light[0] + Math.cos(turn) * reach, light[1] + Math.sin(turn) * reach * 0.7,
  ];
  return picture(
    NIGHT,
    brushed([640, 240, 1500, 700, 18], [90, 500, 50], [INK, SLATE, NIGHT]),
    glow(light, 900, LAMP, 0.85),
    snowfield(
      round([-100, 470], [300, 430], [700, 400], [1000, 360], [1400, 330], [1400, 900], [-100, 900]), SLATE,
      brushed([640, 600, 1500, 420, -10], [80, 460, 36], [MIST, FROST, NIGHT, SLATE]),
      glow([1000, 380], 620, LAMP, 0.9, 0.5),
    ),
    chalk(times(40, (i) => {
      const turn = Math.PI * (0.55 + (i / 40) * 0.95) + random(-0.03, 0.03);
      return stroke(
        [ray(turn, random(80, 160)), ray(turn, random(500, 1100))], [6, random(20, 60)], BEAM, random(0.1, 0.34),
      );
    })),
    solid(
      rail([[960, 372], [800, 420], [640, 520], [560, 780]], [4, 30], FLAME),
      rail([[1010, 376], [900, 440], [860, 540], [900, 780]], [4, 30], FLAME),
    ),
    solid(
      [
        [60, 92], [210, 54], [330, 70], [450, 34], [548, 28], [640, 18], [700, 13], [1130, 46], [1215, 84],
      ].map(([x, thick]) => [
        stroke(
          [[x!, 430 + thick! * 1.6], [x! + random(-14, 14), 200], [x! + random(-14, 14), -40]],
          [thick! * 1.3, thick!, thick! * 0.8], INK,
        ),
        times(4, () => {
          const [y, side] = [random(20, 300), oneOf([-1, 1])];
          return stroke([[x!, y], [x! + side * thick! * 1.5, y + thick! * 0.5]], [thick! * 0.2, 1], INK);
        }),
      ]),
    ),
    dot(light, 40, FLAME), glow(light, 260, WHITE),
    snowfall(170, -1.2, 26, 8),
    lit([8, -6], LAMP, mitten([330, 330], 1.9, 58)),
    lantern([392, 296], 8.5),
  );
}

function herSignal(): string {
  const light: Point = [770, 210];
  const ground = round(
    [-80, 470], [250, 446], [620, 428], [900, 428], [1150, 446], [1360, 480], [1360, 860], [-80, 860],
  );
  const hand: Point = [852, 252];
  return picture(
    DUSK,
    brushed([640, 200, 1600, 640, -24], [110, 560, 56], [NIGHT, INK, SLATE, STEEL]),
    glow(light, 760, LAMP, 0.8),
    chalk(times(46, (i) => {
      const turn = (i / 46) * Math.PI * 2 + random(-0.05, 0.05);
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
    engine([770, 434], 1.75),
    solid(fill(edged([716, 660], [822, 660], [1000, 790], [590, 790]), NIGHT, 0.5)),
    chalk(stroke([[560, 470], [580, 270], [700, 150], [800, 170], hand], [2, 16, 34, 34, 14], EMBER, 0.9)),
    lit([0, -5], FLAME, nela({
      at: [770, 668], size: 3.5, wind: -1, arms: [[[-19, -60], [-25, -48]], [[17, -92], [24, -117]]],
      legs: [[[-10, -20], [-15, -2]], [[10, -20], [15, -2]]],
    })),
    lantern(hand, 3.2),
    snowfall(170, -0.9, 30, 8),
  );
}

function lockedWheels(): string {
  const [hub, reach]: [Point, number] = [[470, 300], 290];
  const on = (turn: number, away: number): Point => [hub[0] + Math.cos(turn) * away, hub[1] + Math.sin(turn) * away];
  const touch: Point = [hub[0], hub[1] + reach + 20];
  return picture(
    INK,
    brushed([640, 200, 1500, 600, 3], [90, 640, 50], [NIGHT, SLATE, INK], 0.8),
    solid(
      fill(box(-40, -40, 1400, 120), SOOT), fill(edged([760, 60], [1360, 60], [1360, 300], [900, 300]), SOOT),
    ),
    glow(touch, 900, EMBER, 0.75),
    lit([-4, 9], LAMP, solid(
      dot(hub, reach + 22, IRON), dot(hub, reach - 14, INK),
      times(
        12, (i) => stroke([on((i / 12) * 6.283 + 0.1, 60), on((i / 12) * 6.283 + 0.1, reach - 8)], [34, 22], IRON),
      ),
      dot(hub, 78, IRON), dot(hub, 34, INK),
      fill(round(on(-0.5, 200), on(0, reach + 8), on(0.5, 200), on(0.25, 250), on(0, 258), on(-0.25, 250)), IRON),
    )),
    lit([-4, 8], LAMP, solid(
      stroke([[470, 404], [900, 330], [1340, 300]], [52, 46, 46], SLATE), dot([470, 404], 44, MIST),
      dot([470, 404], 18, INK),
      fill(round([772, 150], [820, 180], [838, 300], [822, 430], [778, 460], [790, 300]), MIST),
      stroke([[810, 170], [900, 90], [980, 60]], [26, 22, 22], SLATE),
    )),
    solid(
      fill(edged([-40, 628], [1330, 628], [1330, 656], [-40, 656]), MIST), line([-40, 630], [1330, 630], 8, FLAME),
      fill(edged([-40, 654], [1330, 654], [1330, 780], [-40, 780]), SOOT),
      stroke([[-20, 716], [300, 690], [700, 712], [1320, 694]], [30, 60, 40, 60], SLATE),
    ),
    glow(touch, 320, FLAME),
    solid(times(90, () => {
      const [turn, away] = [random(-0.62, 0.04), random(40, 760)];
      const spark = (d: number): Point => [
        touch[0] + Math.cos(turn) * d, touch[1] + Math.sin(turn) * d + (d * d) / 5200,
      ];
      return stroke(
        [spark(away), spark(away + 20), spark(away + random(40, 110))], [1, random(3, 9), 1],
        oneOf([LAMP, FLAME, EMBER]),
      );
    })),
  );
}

function twoPaces(): string {
  return picture(
    NIGHT,
    brushed([640, 240, 1600, 640, 88], [100, 460, 60], [INK, SLATE, NIGHT, DUSK]),
    forest([640, 500], [1330, 480], 16, [250, 330], [PITCH, NIGHT, NIGHT]),
    snowfield(
      round([-100, 540], [500, 528], [900, 520], [1400, 508], [1400, 900], [-100, 900]), SLATE,
      brushed([800, 640, 1300, 300, -2], [80, 420, 34], [MIST, FROST, SLATE]),
    ),
    times(6, (i) => fill(edged([590, 160], [1400, 30 + i * 36], [1400, 640 - i * 50], [590, 182]), BEAM, 0.045)),
    glow([600, 170], 820, LAMP, 0.85),
    glow([900, 600], 420, LAMP, 0.6, 0.3),
    solid(line([-60, 622], [1360, 600], 10, LAMP)),
    lit([6, -2], LAMP, solid(
      fill(round([-80, 40], [360, 44], [520, 60], [566, 130], [574, 300], [556, 430], [420, 470], [-80, 470]), INK),
      fill(edged([-80, 420], [590, 420], [590, 500], [-80, 520]), SOOT),
      fill(edged([330, 50], [340, -40], [440, -40], [430, 54]), INK),
      fill(edged([560, 130], [606, 134], [606, 206], [562, 208]), NIGHT),
      fill(edged([580, 440], [642, 440], [642, 484], [580, 484]), NIGHT), line([646, 424], [646, 500], 14, INK),
      [60, 300].map((x) => dot([x, 520], 104, INK)), dot([500, 566], 56, INK),
    )),
    solid(
      [60, 300].map((x) => [dot([x, 520], 74, IRON), times(10, (i) => {
        const turn = (i / 10) * 6.283;
        return line(
          [x + Math.cos(turn) * 16, 520 + Math.sin(turn) * 16], [x + Math.cos(turn) * 88, 520 + Math.sin(turn) * 88], 9,
          INK,
        );
      }), dot([x, 520], 24, INK)]),
      line([60, 560], [500, 556], 20, SLATE),
      stroke([[100, 90], [330, 96], [530, 130]], [4, 14, 4], SLATE),
      stroke([[240, 60], [246, 250], [236, 420]], [8, 8, 8], NIGHT),
    ),
    dot([606, 170], 26, FLAME),
    steam(
      [[[640, 590], 40], [[560, 600], 58], [[450, 606], 66], [[330, 612], 72], [[180, 612], 80], [[40, 610], 80]],
      [MIST, FROST, STEAM],
    ),
    group('transform="rotate(84 1030 612)"', solid(spruce([1030, 612], 460, INK, SNOW))),
    solid(stroke([[990, 606], [1070, 604]], [34, 28], INK), dot([986, 606], 18, PINE, 1)),
    lit([-5, -2], FLAME, nela({
      at: [850, 622], size: 1.75, seen: 'side', mirrored: true, headBack: 22,
      arms: [[[-12, -60], [-12, -46]], [[16, -90], [22, -112]]],
    })),
    lantern([812, 426], 1.7),
    snowfall(110, 0.05, 18, 7),
  );
}

function heComes(): string {
  const girl = nela({
    at: [600, 668], size: 4.1, seen: 'side', neck: [7, -72], headBack: -8,
    arms: [[[14, -62], [30, -66]], [[16, -60], [32, -74]]],
  });
  return picture(
    SLATE,
    brushed([640, 300, 900, 1500, 90], [90, 620, 34], [MIST, SLATE, STEEL, NIGHT], 0.5),
    glow([1010, 250], 900, LAMP, 0.7),
    engine([1010, 690], 3.3),
    steam(
      [[[180, 560], 150], [[1180, 560], 190], [[400, 640], 110], [[930, 650], 150], [[1200, 300], 130]],
      [FROST, MIST, STEAM],
    ),
    snowfield(
      round([-100, 610], [400, 630], [900, 616], [1400, 600], [1400, 900], [-100, 900]), FROST,
      brushed([640, 690, 1500, 200, 0], [50, 420, 30], [SNOW, MIST, SLATE]),
    ),
    lit([6, -6], LAMP, tobias({
      at: [745, 668], size: 4.1, seen: 'side', mirrored: true, hip: [-6, -46], neck: [10, -98], hem: 1.45,
      headBack: -24,
      arms: [[[26, -74], [34, -62]], [[30, -76], [44, -52]]], legs: [[[10, -8], [-30, -4]], [[26, -34], [26, -4]]],
    })),
    lit([5, -6], LAMP, girl),
    lit([3, -6], LAMP, solid(
      stroke([[712, 330], [650, 420], [560, 440]], [70, 56, 44], INK),
      stroke([[706, 326], [640, 410], [566, 430]], [6, 14, 6], SLATE),
      dot([552, 442], 22, SKIN, 0.85),
    )),
    lantern([330, 560], 4.2),
    snowfall(90, 0.1, 18, 8),
  );
}

function secondHook(): string {
  const post = edged([690, -40], [1180, -40], [1188, 780], [682, 780]);
  return picture(
    MIST,
    brushed([640, 360, 760, 1500, 90], [90, 520, 60], [FROST, MIST, STEAM, DAYLIGHT]),
    solid(fill(post, TIMBER)),
    within(post, brushed([935, 360, 780, 500, 90], [60, 460, 26], [UMBER, PINE, BRASS, BOARD], 0.7)),
    glow([120, 40], 1100, DAYLIGHT, 0.6),
    solid(
      stroke([[696, -40], [692, 360], [688, 780]], [12, 16, 12], DAYLIGHT),
      // The mark of how far she reaches.
      stroke([[740, 508], [860, 502], [970, 508]], [3, 8, 3], INK),
      line([1000, 520], [1002, 476], 6, INK), line([1002, 476], [1028, 520], 6, INK),
      line([1028, 520], [1030, 474], 6, INK),
    ),
    solid(
      stroke([[712, 330], [600, 332], [566, 376], [590, 416], [540, 424]], [26, 26, 24, 20, 10], INK),
      stroke([[690, 324], [606, 324], [574, 356]], [3, 6, 2], FROST),
    ),
    group(
      'transform="translate(1094 0) scale(-1 1)"',
      lit([7, -7], DAYLIGHT, solid(
        stroke([[690, 350], [820, 388], [1000, 434]], [30, 30, 34], BOARD),
        fill(edged([556, 262], [664, 286], [720, 300], [700, 402], [640, 388], [534, 364]), SLATE),
        fill(edged([534, 262], [562, 264], [540, 366], [512, 362]), MIST),
      )),
      lit([6, -7], DAYLIGHT, fist([910, 414], 1.9, -62)),
    ),
    chalk(times(7, (i) => {
      const turn = -1.1 + i * 0.34;
      const ray = (reach: number): Point => [590 + Math.cos(turn) * reach, 322 + Math.sin(turn) * reach];
      return stroke([ray(50), ray(120)], [10, 2], SNOW, 0.9);
    })),
  );
}

function herLantern(): string {
  const girl = nela({
    at: [556, 676], size: 3.25, seen: 'side', neck: [4, -73], headBack: 4,
    arms: [[[-10, -58], [-14, -44]], [[18, -66], [34, -76]]],
  });
  const lamp: Point = [250, 240];
  return picture(
    MIST,
    signalRoom({ lamp, strength: 0.9, morning: true }),
    roomWindow(130, 150, 270, 230, true),
    fill(edged([130, 380], [400, 380], [760, 720], [380, 720]), DAYLIGHT, 0.3),
    shadow(lamp, 1.12, girl),
    hook([692, 128], 3, DAYLIGHT), hook([692, 418], 3, DAYLIGHT),
    solid(
      fill(edged([872, 506], [992, 506], [992, 526], [872, 526]), DARK_BOARD),
      line([884, 520], [874, 674], 12, DARK_BOARD), line([980, 520], [990, 674], 12, DARK_BOARD),
      line([880, 350], [876, 520], 12, DARK_BOARD),
    ),
    lit([-5, -3], DAYLIGHT, tobias({
      at: [924, 676], size: 3.25, seen: 'side', hip: [0, -58], neck: [-2, -112], hem: 1.12,
      arms: [[[12, -84], [22, -82]], [[18, -88], [34, -92]]], legs: [[[26, -52], [28, -4]], [[30, -50], [34, -4]]],
    })),
    lantern([668, 426], 3),
    lit([-4, -4], DAYLIGHT, girl),
  );
}

export const actThree = {
  S09: roundTheBend, S10: herSignal, S10A: lockedWheels, S11: twoPaces, S12: heComes, S12A: secondHook, S13: herLantern,
};
