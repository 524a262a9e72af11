/*
 * Paints a knitted mitten with its sleeve around a palm at the origin, then places the whole with
 * a single transform, so the shapes keep their own small units at any size.
 */
import { brushed, group, fill, round, solid, stroke, times, within, type Point } from './brush.ts';
import { BRIGHT_RED, DARK_RED, INK, NIGHT, RED } from './palette.ts';

/** Nela's mitten by its palm, with her sleeve; at 0 degrees it points up. */
export function mitten([x, y]: Point, size: number, angle: number, mirrored = false): string {
  const palm = round([-26, 34], [-30, 0], [-25, -38], [-4, -56], [20, -46], [28, -10], [24, 34]);
  const thumb = round([20, 22], [30, -2], [46, -22], [57, -18], [52, 4], [32, 30]);
  const cuff = round([-29, 30], [0, 26], [28, 30], [30, 60], [0, 64], [-31, 60]);
  const knitted = (outline: string): string =>
    fill(outline, RED) +
    within(outline, brushed([8, 0, 130, 130, 8], [34, 70, 5], [DARK_RED, BRIGHT_RED], 0.55));
  // The scale acts first, then the turn, then the move. A negative width therefore swaps the
  // thumb's side before turning, and the angle still counts clockwise on the picture.
  return group(
    `transform="translate(${x} ${y}) rotate(${angle}) scale(${mirrored ? -size : size} ${size})"`,
    solid(
      fill(round([-34, 56], [34, 56], [44, 150], [52, 420], [-52, 420], [-44, 150]), INK),
      times(5, (i) => stroke([[-30 + i * 14, 62], [-36 + i * 17, 160], [-40 + i * 19, 400]], [2, 7, 5], NIGHT, 0.9)),
      knitted(thumb), knitted(palm), fill(cuff, DARK_RED),
      times(7, (i) => stroke([[-24 + i * 8, 31], [-25 + i * 8.4, 60]], [2, 4], RED)),
    ),
  );
}
