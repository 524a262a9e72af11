/*
 * Paints three storyboard pictures, each by a function that returns one whole SVG as text. Marks
 * lie over one another in the order of the arguments, so moving a mark changes what covers it.
 * Brushed marks take their chance from the one run kept in brush.ts, which index.ts starts anew by
 * calling begin before each picture. A brushed call added or moved therefore alters the loose
 * strokes that follow it in the same picture, but none in the others.
 */
import {
  box, brushed, chalk, dot, edged, fill, glow, group, line, lit, picture, round, solid, stroke, times, within,
  type Point,
} from './brush.ts';
import { mitten } from './mitten.ts';
import {
  BOARD, BRASS, BRIGHT_RED, DARK_BOARD, DARK_RED, DARK_SKIN, DAYLIGHT, DUSK, FLAME, FROST, INK, LAMP, LIT_SKIN, MIST,
  NIGHT, PINE, RED, SKIN, SLATE, SNOW, UMBER, WHITE,
} from './palette.ts';
import { lantern, nela, openFace, tobias } from './people.ts';
import { forest, pole, rail, snowfall, snowfield, spruce } from './scenery.ts';
import { backWall } from './signalRoom.ts';

/**
 * The half-clear INK darkens only the wall, because the pane comes after it. The window bars
 * follow the view and cover its cut edges, and the two figures come last. Their origins lie far
 * below the frame, so only their upper parts show: her neck is at 1180 - 72 * 8.6, about 561.
 */
function acrossTheLine(): string {
  // Reaches from 150 to 1130 across and from 40 to 600 down. The bars painted later repeat these
  // numbers by hand and must move with it.
  const pane = box(150, 40, 980, 560);
  // Both the place handed to the spruce and the centre of its turn, so this point stays put while
  // the tree goes over. A point 560 above it lands near (965, 392).
  const trunk: Point = [410, 470];
  return picture(
    INK,
    backWall(120),
    fill(box(-20, -20, 1320, 760), INK, 0.5),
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
        stroke([[1034, 158], [1064, 220], [1052, 290], [1092, 336]], [3, 4, 4, 3], INK),
      ),
      group(`transform="rotate(82 ${trunk[0]} ${trunk[1]})"`, solid(spruce(trunk, 560, INK, SNOW))),
      snowfall(120, -0.6, 24),
      // Frost in the corners of the pane.
      [[1090, 90, 40], [200, 90, -40], [1090, 560, -40]].map(([x, y, angle]) =>
        brushed([x!, y!, 260, 150, angle!], [16, 170, 22], [FROST, SNOW], 0.45)),
    ),
    solid(
      [150, 640, 1130].map((x) => line([x, 30], [x, 600], 26, INK)),
      line([150, 330], [1130, 326], 18, INK), line([110, 606], [1170, 606], 40, DARK_BOARD),
      line([137, 36], [1143, 36], 30, INK),
      stroke([[166, 586], [330, 572], [470, 588]], [8, 34, 6], SNOW),
      stroke([[900, 588], [1010, 570], [1114, 584]], [6, 34, 12], SNOW),
    ),
    // The lantern behind us hangs in the pane as well.
    group('opacity="0.7"', lantern([742, 92], 3.6)),
    // She has turned round to him.
    lit([-6, -7], LAMP, nela({ at: [930, 1180], size: 8.6, seen: 'front' })),
    lit([9, -8], FROST, tobias({ at: [170, 1890], size: 11 })),
  );
}

/**
 * Everything after the glow shares one group turned 14 degrees anticlockwise, so the clock and the
 * hands that hold it lean together.
 */
function elevenMinutes(): string {
  // The turn of the group and the outline cut for the dial repeat this point as plain numbers;
  // change them together.
  const middle: Point = [640, 340];
  // A turn of 0 is at the top and 1 is once round clockwise; the cosine is taken away because y
  // grows downwards. on(0.25, 232) gives [872, 340], and a turn above 1 simply goes round again.
  const on = (turn: number, reach: number): Point => [
    middle[0] + Math.sin(turn * 2 * Math.PI) * reach, middle[1] - Math.cos(turn * 2 * Math.PI) * reach,
  ];
  // Begins 40 beyond the middle on the opposite side, is thickest at the middle and thins towards
  // the tip: a thickness of 22 gives widths of 13.2, 22 and 6.6.
  const hand = (turn: number, reach: number, thick: number): string =>
    stroke([on(turn + 0.5, 40), middle, on(turn, reach)], [thick * 0.6, thick, thick * 0.3], INK);
  // Ticks divisible by 15 are 15 thick, the other fives 8 and the rest 3; the fives also start
  // further in, at 186 instead of 208. The hour hand gets about 0.574 of a turn, just short of the
  // seven at 0.583.
  return picture(
    INK,
    brushed([640, 360, 1400, 800, 60], [70, 600, 60], [NIGHT, SLATE, INK], 0.8),
    glow([980, 60], 800, LAMP, 0.6),
    group(
      'transform="rotate(-14 640 340)"',
      lit([8, -8], LAMP, solid(
        fill(round([330, 430], [270, 620], [300, 820], [930, 820], [990, 520], [960, 280], [640, 400]), DARK_SKIN),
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
      times(4, (i) => {
        // From the lowest finger upwards x is 938.4, 956.4, 945.6 and 927.6, so the tips form a
        // slight bow.
        const [x, y] = [960 - Math.abs(i - 1.2) * 18, 520 - i * 84];
        // Each finger has a light of its own: they are 84 apart and up to 88 thick, and in one
        // shared group the overlapping sides would lose their lit edge.
        return lit([6, -7], LAMP, solid(
          stroke([[x + 24, y + 34], [x - 40, y + 6], [x - 108, y]], [88, 78, 54], SKIN),
          dot([x + 24, y + 34], 44, SKIN), dot([x - 108, y], 27, SKIN),
          fill(
            round([x - 132, y - 2], [x - 112, y - 18], [x - 88, y - 12], [x - 90, y + 12], [x - 114, y + 14]), LIT_SKIN,
          ),
        ));
      }),
      lit([6, -8], LAMP, solid(
        fill(
          round([250, 820], [262, 620], [318, 520], [420, 452], [470, 470], [466, 520], [400, 600], [400, 820]), SKIN,
        ),
        fill(round([400, 478], [440, 458], [462, 476], [448, 506], [414, 512]), LIT_SKIN),
      )),
    ),
  );
}

/**
 * The mittens come last and cover the ends of the sleeves. The second is the first reflected about
 * x = 640: both palms are 108 away from it, and the angle changes sign along with the mirroring.
 */
function sheReachesIt(): string {
  // Turns the units of openFace into pixels. The 10.4 handed to openFace for its widths has to
  // stay equal to this one, or eyes and brows no longer fit the face.
  const face = (x: number, y: number): Point => [640 + x * 10.4, 428 + y * 10.4];
  // A side of -1 or 1 reflects the arm about x = 640. It widens from 56 at the shoulder to 84 at
  // the wrist, which brings the hands nearer to us.
  const sleeve = (side: number): string =>
    stroke([[640 + side * 70, 590], [640 + side * 216, 480], [640 + side * 150, 310]], [56, 70, 84], INK) +
    stroke([[640 + side * 70, 590], [640 + side * 226, 480], [640 + side * 164, 310]], [6, 14, 12], SLATE);
  return picture(
    DARK_BOARD,
    // Floorboards fall away below her.
    solid(times(17, (i) => {
      // Boards start every 150 but are 142 wide, so a strip of the ground shows between them.
      const x = (i - 8) * 150;
      // The lower corners keep 0.32 of their distance from the middle, which narrows a board from
      // 142 to about 45.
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
      openFace(face, 10.4),
      stroke([[512, 404], [560, 334], [640, 312], [720, 334], [768, 404]], [34, 40, 42, 40, 34], BRIGHT_RED),
      dot([640, 232], 36, BRIGHT_RED),
    ),
    solid(sleeve(-1), sleeve(1)),
    solid(stroke([[640, -30], [640, 20], [600, 40], [610, 70]], [20, 18, 16, 8], INK)),
    lantern([640, 6], 9, 0.3),
    lit([6, -4], LAMP, mitten([532, 238], 1.35, 30)),
    lit([-6, -4], LAMP, mitten([748, 238], 1.35, -30, true)),
  );
}

/**
 * The functions are handed over uncalled, since begin has to run before each. A key is the file
 * name, the seed of the picture's chance and the code for drawing it alone, so renaming one also
 * changes its brush marks.
 */
export const actTwo = { S04: acrossTheLine, S05: elevenMinutes, S06: sheReachesIt };
