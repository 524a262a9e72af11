/*
 * Paints two kinds of hand, a mitten and a fist, around a palm at the origin and in small units of
 * their own. Both then pass their finished marks to one helper, which scales, turns and moves them
 * as a whole. Shapes can therefore be changed without regard to where a picture puts them.
 */
import { brushed, dot, group, fill, round, solid, stroke, times, within, type Point } from './brush.ts';
import { BRIGHT_RED, DARK_RED, DARK_SKIN, INK, NIGHT, RED, SKIN, SLATE } from './palette.ts';

/** `middle` is the palm; at 0 degrees the fingers point up. One unit is a hundredth of the hand's length. */
const turned = ([x, y]: Point, size: number, angle: number, mirrored: boolean, marks: string): string =>
  group(`transform="translate(${x} ${y}) rotate(${angle}) scale(${mirrored ? -size : size} ${size})"`, marks);

export function mitten(middle: Point, size: number, angle: number, mirrored = false): string {
  const palm = round([-26, 34], [-30, 0], [-25, -38], [-4, -56], [20, -46], [28, -10], [24, 34]);
  const thumb = round([20, 22], [30, -2], [46, -22], [57, -18], [52, 4], [32, 30]);
  const cuff = round([-29, 30], [0, 26], [28, 30], [30, 60], [0, 64], [-31, 60]);
  // The strokes are spread over a field larger than either shape, so they are clipped to the
  // outline. Each call takes new chance, which gives thumb and palm different strokes.
  const knitted = (outline: string): string =>
    fill(outline, RED) +
    within(outline, brushed([8, 0, 130, 130, 8], [34, 70, 5], [DARK_RED, BRIGHT_RED], 0.55));
  // The palm follows the thumb and hides its root, and the cuff then covers the lower edge of the
  // palm and the top of the sleeve.
  return turned(middle, size, angle, mirrored,
    solid(
      fill(round([-34, 56], [34, 56], [44, 150], [52, 420], [-52, 420], [-44, 150]), INK),
      times(5, (i) => stroke([[-30 + i * 14, 62], [-36 + i * 17, 160], [-40 + i * 19, 400]], [2, 7, 5], NIGHT, 0.9)),
      knitted(thumb), knitted(palm), fill(cuff, DARK_RED),
      times(7, (i) => stroke([[-24 + i * 8, 31], [-25 + i * 8.4, 60]], [2, 4], RED)),
    ),
  );
}

/** A closed hand in a fingerless glove, seen from the back; what it holds is painted before or after it. */
export function fist(middle: Point, size: number, angle: number, mirrored = false): string {
  // The fingers stand 17 units apart, their left edges at -33, -16, 1 and 18, and overlap the top
  // of the glove. The thumb comes after them, so it lies across the last one.
  return turned(middle, size, angle, mirrored,
    solid(
      fill(round([-30, 40], [30, 40], [46, 150], [60, 420], [-60, 420], [-42, 150]), INK),
      times(4, (i) => stroke([[-20 + i * 13, 50], [-26 + i * 18, 160], [-32 + i * 22, 400]], [2, 8, 5], SLATE, 0.7)),
      fill(round([-30, 46], [-36, 6], [-28, -22], [0, -28], [28, -20], [35, 8], [30, 46]), NIGHT),
      times(4, (i) => [
        fill(
          round([-33 + i * 17, -12], [-31 + i * 17, -34], [-22 + i * 17, -38], [-16 + i * 17, -32], [-17 + i * 17, -8]),
          SKIN,
        ),
        stroke([[-17 + i * 17, -32], [-17 + i * 17, -10]], [1.5, 2.5], DARK_SKIN),
      ].join('')),
      fill(round([24, 12], [38, -4], [44, -24], [36, -32], [24, -20], [14, 4]), SKIN),
      dot([34, -24], 4, DARK_SKIN, 0.6),
    ),
  );
}
