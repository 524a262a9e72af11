/*
 * Paints the two figures, a face that can also be used alone, and a lantern. A pose in units of
 * the body is merged with the build of the person, and figure turns it into placed limbs and two
 * functions that find points on the body. The painters then add coat, head and clothing through
 * those functions and stack everything from back to front. Units become pixels in the innermost
 * place function, so widths and radii, which don't pass through it, have to be multiplied by the
 * size separately.
 */
import { brushed, dot, edged, fill, glow, round, solid, stroke, within, type Mark, type Point } from './brush.ts';
import {
  BRIGHT_RED, DARK_BOARD, DARK_RED, DARK_SKIN, EMBER, FLAME, FROST, HAIR, INK, LAMP, LIT_SKIN, MIST, NIGHT, RED, SKIN,
  SLATE, SNOW, STEEL,
} from './palette.ts';

/** Nela is 100 units tall from her boots to her cap, and her grandfather 160. Upwards is negative. */
type Joints = {
  /**
   * Neck and hip must not coincide: beside divides by the distance between them.
   */
  hip: Point;
  neck: Point;
  /** Elbow and hand, the arm farther from us first. */
  arms: [[Point, Point], [Point, Point]];
  /** Knee and foot. */
  legs: [[Point, Point], [Point, Point]];
};

/**
 * Joints given here replace those of the build whole: to move one hand, both arms have to be
 * written out.
 */
export type Pose = Partial<Joints> & {
  /**
   * The origin of the units, on the ground between the feet, in pixels of the picture.
   */
  at: Point;
  /** Pixels to a unit. */
  size: number;
  /**
   * Flips x about the origin. Joints and wind are still written as for the figure that faces
   * right.
   */
  mirrored?: boolean;
  /** From behind, unless from elsewhere. */
  seen?: 'side' | 'front';
  /** Which way scarf and coat blow, and how far. */
  wind?: number;
  /** How far the head is thrown back, in degrees. */
  headBack?: number;
  /** Where the coat ends, in lengths of the back. */
  hem?: number;
};

/**
 * Takes units and gives pixels.
 */
type Place = (x: number, y: number) => Point;

/**
 * With at [930, 1180] and size 8.6, the neck at [0, -72] comes to [930, 560.8].
 */
const placing =
  ({ at, size, mirrored }: Pose): Place =>
  (x, y) => [at[0] + (mirrored ? -x : x) * size, at[1] + y * size];

/** Points beside the spine: `along` runs from 0 at the neck to 1 at the hip. */
const beside =
  (place: Place, [neckX, neckY]: Point, [hipX, hipY]: Point) =>
  (along: number, aside: number): Point => {
    // The spine's direction turned by a quarter gives the way aside, so coat and shoulders lean
    // with the body. For Nela upright, (0.5, 8) is [8, -56]. Along is a share and may leave 0 to
    // 1, as for hem and head; aside is in units.
    const [dx, dy] = [hipX - neckX, hipY - neckY];
    const length = Math.hypot(dx, dy);
    return place(neckX + dx * along + (dy / length) * aside, neckY + dy * along - (dx / length) * aside);
  };

const mixed = (from: Point, to: Point, share: number): Point => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
];

/** The head as a place of its own, turned about the neck. */
function headOn(pose: Pose, place: Place, middle: Point): Place {
  // The minus sign makes a positive headBack lift the side where the profile has its nose.
  // Mirroring comes later, in place, so this also holds for a figure that faces left.
  const turn = (-(pose.headBack ?? 0) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  // The middle arrives in pixels, but place expects units, so size, origin and mirroring are
  // undone first. Without this they would be applied twice.
  const x0 = ((middle[0] - pose.at[0]) / pose.size) * (pose.mirrored ? -1 : 1);
  const y0 = (middle[1] - pose.at[1]) / pose.size;
  return (x, y) => place(x0 + x * cos - y * sin, y0 + x * sin + y * cos);
}

/** A coat with folds that follow the body. */
function coat(outline: string, neck: Point, hem: Point, size: number): string {
  // The field of folds is centred 0.6 of the way from neck to hem and turned along that line;
  // atan2 gives radians, while brushed wants degrees.
  const [middle, angle] = [mixed(neck, hem, 0.6), Math.atan2(hem[1] - neck[1], hem[0] - neck[0])];
  const long = Math.hypot(hem[0] - neck[0], hem[1] - neck[1]);
  // The clip keeps the folds inside the coat. Neck and hem are already pixels, so only the width
  // of the strokes still needs the size.
  return (
    fill(outline, INK) +
    within(
      outline,
      brushed([...middle, long, long * 0.8, (angle * 180) / Math.PI], [26, long, 5 * size], [NIGHT, SLATE, NIGHT], 0.9),
    )
  );
}

/**
 * What belongs to the person and not to the pose. Measures are in units, and a pose can replace
 * only the joints.
 */
type Build = {
  joints: Joints;
  /** Half the distance between the shoulders, and between the legs. */
  shoulders: number;
  hips: number;
  /** Widths of a sleeve from shoulder to cuff, and of a leg from hip to ankle. */
  sleeve: [number, number, number];
  leg: [number, number, number];
  /**
   * The colour of the hand, which is a plain dot.
   */
  hand: string;
};

/** What every figure has: a place for each point of its body, its arms and its legs. */
function figure(pose: Pose, build: Build) {
  const { size, seen } = pose;
  // The pose is spread last, so its joints win. One that is not wanted must be left out, because
  // an explicit undefined would win as well.
  const { neck, hip, arms, legs } = { ...build.joints, ...pose };
  const place = placing(pose);
  const body = beside(place, neck, hip);
  const scaled = (widths: readonly number[]): number[] => widths.map((width) => width * size);

  // Starts 6 units below the hip, where the coat painted later hides the top. From the side both
  // toes point ahead; otherwise each points to its own side.
  const leg = ([knee, foot]: [Point, Point], side: number): string => {
    const toe = seen === 'side' ? build.leg[2] : side * 6;
    return (
      stroke([place(hip[0] + side * build.hips, hip[1] + 6), place(...knee), place(...foot)], scaled(build.leg), INK) +
      stroke([place(foot[0] - 4, foot[1]), place(foot[0] + toe, foot[1])], scaled([7.5, 6.5]), INK)
    );
  };
  const arm = ([elbow, hand]: [Point, Point], side: number): string => {
    // From the side both shoulders fall on the spine, so the arms differ only by their joints.
    const shoulder = body(0.11, seen === 'side' ? 0 : side * build.shoulders);
    // The sleeve stops at 0.9 of the forearm and the hand covers its end: Nela's near cuff is at
    // [17.7, -45.4] and her hand at [18, -44].
    const spine = [shoulder, place(...elbow), place(...mixed(elbow, hand, 0.9))];
    // The dot rounds off the blunt beginning of the sleeve.
    return (
      dot(shoulder, (build.sleeve[0] * size) / 2, INK) +
      stroke(spine, scaled(build.sleeve), INK) +
      stroke(spine, scaled([3.5, 2.5, 2]), SLATE, 0.65) +
      dot(place(...hand), 4.9 * size, build.hand)
    );
  };
  // The arms stay separate so that the caller can put the coat between them.
  return {
    place, body, neck,
    farArm: arm(arms[0], -1),
    nearArm: arm(arms[1], 1),
    legs: leg(legs[0], -1) + leg(legs[1], 1),
  };
}

/**
 * Her back is 32 units long, so a hem of 1.4 ends at -27.2, a little above the knees.
 */
const NELA: Build = {
  joints: {
    neck: [0, -72],
    hip: [0, -40],
    arms: [[[-15, -58], [-18, -44]], [[15, -58], [18, -44]]],
    legs: [[[-6, -20], [-8, -2]], [[6, -20], [9, -2]]],
  },
  shoulders: 8, hips: 5, sleeve: [12, 10, 8], leg: [11, 9, 8], hand: RED,
};

/**
 * His neck is 2 units ahead of his hip, a slight stoop. The back is about 54 long, and a hem of
 * 1.62 ends near -42.5.
 */
const TOBIAS: Build = {
  joints: {
    neck: [2, -130],
    hip: [0, -76],
    arms: [[[-20, -106], [-22, -80]], [[20, -106], [23, -80]]],
    legs: [[[-7, -38], [-8, -2]], [[8, -38], [10, -2]]],
  },
  shoulders: 13, hips: 6, sleeve: [16, 13, 10], leg: [15, 12, 10], hand: SKIN,
};

/** Nela's face as she looks at us, ten units from its middle to its edge. */
export const openFace = (on: Place, s: number): Mark => [
  fill(round(on(-10.6, -5), on(0, -11), on(10.6, -5), on(11.4, 3), on(9, 7.5), on(-9, 7.5), on(-11.4, 3)), HAIR),
  fill(
    round(
      on(-10, -2.7), on(-7.7, -8.5), on(0, -10.2), on(7.7, -8.5), on(10, -2.7), on(8.3, 5), on(0, 9.8), on(-8.3, 5),
    ),
    LIT_SKIN,
  ),
  fill(round(on(-10, -2.7), on(-7.7, -7.5), on(-4.8, -0.8), on(-3.8, 6.9), on(-8.3, 5)), SKIN),
  [-4.2, 4.2].map((x) => [
    dot(on(x, -0.8), 1.25 * s, INK, 1.25), dot(on(x + 0.3, -1.6), 0.48 * s, FLAME),
    stroke([on(x * 1.5, -3.4), on(x, -4.9), on(x * 0.55, -4.8)], [0.3 * s, 0.8 * s, 0.3 * s], HAIR),
  ]),
  stroke([on(-1, 1.9), on(0, 2.9), on(1.2, 2.1)], [0.3 * s, 0.7 * s, 0.3 * s], DARK_SKIN),
  fill(round(on(-1, 5.8), on(0.2, 5.3), on(1.3, 5.8), on(0.2, 6.7)), DARK_SKIN),
  [-6.9, 6.9].map((x) => fill(round(on(x - 1.5, 2.9), on(x, 1.9), on(x + 1.5, 2.9), on(x, 3.8)), RED, 0.3)),
];

/** And from the side. */
const profile = (on: Place, s: number): Mark => [
  fill(
    round(
      on(-6, -4), on(2, -7), on(8.5, -4), on(9.5, 0), on(11.8, 2.4), on(9.4, 4), on(8.4, 8), on(2, 10.5),
      on(-4, 7),
    ),
    SKIN,
  ),
  fill(round(on(-9, -4), on(-1, -5), on(0.5, 3), on(-2, 10), on(-8, 8)), HAIR),
  dot(on(6.4, 0.4), 1.1 * s, INK, 1.5),
  stroke([on(4.4, -2.6), on(7.6, -2.4)], [0.7 * s, 0.9 * s], INK),
  stroke([on(5.2, 5.2), on(6.8, 6.6), on(9, 6.2)], [0.3 * s, 0.8 * s, 0.6 * s], DARK_RED),
  fill(round(on(2.4, 3.6), on(4, 2.6), on(5.6, 3.6), on(4, 4.6)), RED, 0.3),
];

export function nela(pose: Pose): string {
  const { size: s, seen, wind = 0, hem = 1.4 } = pose;
  const { place, body, neck, farArm, nearArm, legs } = figure(pose, NELA);
  // A negative share goes up past the neck: the middle of the head is at about -87.4 from the
  // front and -83.5 otherwise.
  const on = headOn(pose, place, body(seen === 'front' ? -0.48 : -0.36, 0));
  // The open face is made a little smaller and lowered by 3.4 to sit under the cap. With no side
  // given, only hair is seen.
  const face =
    seen === 'front' ? openFace((x, y) => on(x * 0.95, y * 0.9 + 3.4), s * 0.95)
    : seen === 'side' ? profile(on, s)
    : dot(on(0, 0), 10 * s, HAIR, 1.05);
  // Seen from the front, the brim leaves her brows free.
  const raised = seen === 'front' ? 2.6 : 0;
  const cap = round(
    on(-11.5, 1 - raised), on(-10.5, -9), on(0, -15), on(10.5, -9), on(11.5, -1 - raised), on(0, -3.5 - raised),
  );
  // The stronger the wind, the less the end drops: at 0 it hangs straight below the neck, at 1 its
  // tip is 38 units aside and only 2 down. Beyond 1 the drop would turn into a rise.
  const scarfEnd = (reach: number, drop: number): Point[] => [
    body(0, 0),
    place(neck[0] + wind * 12, neck[1] + 3 - Math.abs(wind)),
    place(neck[0] + wind * 24, neck[1] + 8 + drop * (1 - Math.abs(wind))),
    place(neck[0] + wind * reach, neck[1] + 2 + drop * (1 - Math.abs(wind))),
  ];

  // The coat hides the far shoulder and the tops of the legs, the cap covers the top of the head,
  // and the scarf comes last to cover the join at the neck.
  return solid(
    farArm,
    legs,
    coat(
      round(
        body(-0.05, -8), body(-0.05, 8), body(0.5, 13), body(hem - 0.05, 18 - wind * 5), body(hem + 0.05, 0),
        body(hem - 0.05, -18 - wind * 5), body(0.5, -13),
      ),
      body(0, 0), body(hem, 0), s,
    ),
    nearArm,
    face,
    fill(cap, RED),
    within(cap, brushed([...on(0, -7), 14 * s, 22 * s, 80], [12, 12 * s, 2 * s], [DARK_RED], 0.8)),
    stroke([on(-11.5, -1 - raised), on(0, -4 - raised), on(11.5, -1.5 - raised)], [5 * s, 5.5 * s, 5 * s], BRIGHT_RED),
    dot(on(0, -17), 5.4 * s, BRIGHT_RED),
    stroke([body(-0.04, -9), body(0.06, 0), body(-0.04, 9)], [8 * s, 9 * s, 8 * s], DARK_RED),
    stroke(scarfEnd(38, 22), [7 * s, 7 * s, 8 * s, 4 * s], RED),
  );
}

/**
 * The narrower type leaves out the front, for which there is no face here. The stick goes from its
 * first point to its second, in the same units as the joints.
 */
export function tobias(pose: Pose & { seen?: 'side'; stick?: [Point, Point] }): string {
  const { size: s, seen, wind = 0, hem = 1.62, stick } = pose;
  const { place, body, farArm, nearArm, legs } = figure(pose, TOBIAS);
  const on = headOn(pose, place, body(-0.27, 0));
  // From the side the beard comes after skin and hair and covers the jaw. From behind there are
  // the head, the hair at the nape and two ears.
  const face: Mark[] =
    seen === 'side'
      ? [
          fill(
            round(on(-8, -6), on(4, -8), on(9.4, -4), on(9.6, -1), on(13.5, 2.6), on(9.6, 4.4), on(6, 12), on(-6, 10)),
            SKIN,
          ),
          fill(round(on(-10, -6), on(-2, -6), on(-1, 3), on(-3, 11), on(-9, 10)), STEEL),
          dot(on(6.6, -0.6), 1.1 * s, INK, 1.3),
          stroke([on(3.8, -3.4), on(9, -3.8)], [1.4 * s, 2 * s], FROST),
          fill(round(on(11, 4.4), on(11.4, 8), on(8, 17), on(1, 20), on(-4, 13), on(-2, 6), on(4, 5)), FROST),
          stroke([on(0, 8), on(4, 13), on(5, 19)], [1, 2 * s, 1], MIST),
          stroke([on(5, 5), on(12.5, 5.4)], [2 * s, 4 * s], SNOW),
        ]
      : [
          dot(on(0, 0), 10.5 * s, STEEL, 1.15),
          fill(round(on(-9, 4), on(0, 7), on(9, 4), on(8, 11), on(0, 13), on(-8, 11)), SLATE),
          dot(on(-10.5, 1), 2.4 * s, DARK_SKIN, 1.5),
          dot(on(10.5, 1), 2.4 * s, DARK_SKIN, 1.5),
        ];
  // The stick lies over the coat but under the near arm, so that hand closes over it. Unlike
  // Nela's scarf, his comes before the face, which lets the beard hang over it. The peak of the
  // cap shows only from the side.
  return solid(
    farArm,
    legs,
    coat(
      round(
        body(-0.06, -12), body(-0.06, 12), body(0.4, 16), body(hem * 0.6, 17), body(hem, 20 - wind * 6),
        body(hem + 0.05, 0),
        body(hem, -20 - wind * 6), body(hem * 0.6, -17), body(0.4, -16),
      ),
      body(0, 0), body(hem, 0), s,
    ),
    stick ? stroke([place(...stick[0]), place(...stick[1])], [3.4 * s, 3 * s], DARK_BOARD) : '',
    nearArm,
    stroke([body(-0.05, -11), body(0.03, 0), body(-0.05, 11)], [8 * s, 9 * s, 8 * s], NIGHT),
    face,
    fill(round(on(-12, -6), on(-13, -14), on(-4, -17), on(10, -16), on(13, -11), on(11, -5), on(0, -6)), INK),
    stroke([on(-12, -6.5), on(0, -6.5), on(11.5, -6)], [5 * s, 5 * s, 5 * s], SLATE),
    seen === 'side' ? stroke([on(8, -5.6), on(14, -4.4), on(18, -2.6)], [4 * s, 3.4 * s, 1.5 * s], INK) : '',
  );
}

/** A lantern by the top of its handle; `spill` is how much of its light falls on what was painted before. */
export function lantern([x, y]: Point, size: number, spill = 1): string {
  // Measured from the top of the handle downwards, 28 units to the base: with size 3.6 at y 92 the
  // lantern ends at 192.8.
  const on = (dx: number, dy: number): Point => [x + dx * size, y + dy * size];
  // The glow comes first, so it lightens what is behind and leaves the lantern's own colours
  // alone. A spill of 0 removes the glow but not the flame.
  return (
    glow(on(0, 16), 62 * size, EMBER, spill) +
    solid(
      stroke([on(-5, 8), on(-4, 1), on(0, 0), on(4, 1), on(5, 8)], [1.4 * size, 1.4 * size], INK),
      fill(edged(on(-3, 5), on(3, 5), on(7.5, 10), on(-7.5, 10)), INK),
      fill(edged(on(-6, 10), on(6, 10), on(6.5, 23), on(-6.5, 23)), FLAME),
      fill(round(on(0, 11), on(3, 17), on(1.6, 21.5), on(-1.6, 21.5), on(-3, 17)), EMBER),
      fill(round(on(0, 14.5), on(1.6, 18), on(0, 21), on(-1.6, 18)), LAMP),
      stroke([on(-6.4, 10), on(-6.8, 23)], [1.2 * size, 1.2 * size], INK),
      stroke([on(6.4, 10), on(6.8, 23)], [1.2 * size, 1.2 * size], INK),
      fill(edged(on(-8, 23), on(8, 23), on(7, 28), on(-7, 28)), INK),
    )
  );
}
