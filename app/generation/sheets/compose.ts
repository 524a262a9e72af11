/*
 * Lays two or more pictures out in a grid of at most three columns, under a title bar and each
 * above its label, and renders the result as one JPEG. Title and labels are drawn as small SVG
 * images, and the pictures are shrunk to fit a square cell. All of them become layers with pixel
 * positions, which are put onto a plain background in one go at the end.
 */
import type { OutputInfo, OverlayOptions } from 'sharp';
import { escapeMarkup } from '../../core/escape.ts';
import { openPicture } from '../../files/picture.ts';

/** All views of a sheet on one labelled picture. */

const CELL = 1024;
const GAP = 28;
const LABEL = 46;
const TITLE = 88;
const COLUMNS = 3;
const PAPER = { r: 236, g: 237, b: 240 };
const FONT = 'font-family="Arial, Helvetica, sans-serif"';

export type LabelledView = { path: string; label: string };

const drawing = (width: number, height: number, shapes: string): Buffer =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${shapes}</svg>`);

async function fitted(path: string): Promise<{ data: Buffer; info: OutputInfo }> {
  // Small pictures keep their size, so the result may be smaller than the cell on both sides; the
  // returned info gives the real size for centring.
  return (await openPicture(path))
    .resize({ width: CELL, height: CELL, fit: 'inside', withoutEnlargement: true })
    .toBuffer({ resolveWithObject: true });
}

/** The sheet as a JPEG; a single view needs none. A picture that can't be read leaves its place empty. */
export async function composeSheet(views: readonly LabelledView[], title: string): Promise<Buffer | undefined> {
  if (views.length < 2) return undefined;
  const { default: sharp } = await import('sharp');
  const columns = Math.min(COLUMNS, views.length);
  const rows = Math.ceil(views.length / columns);
  const width = GAP + columns * (CELL + GAP);
  // Four views take 3 columns and 2 rows: 28 + 3 × 1052 = 3184 wide, 88 + 28 + 2 × 1098 = 2312
  // high.
  const height = TITLE + GAP + rows * (CELL + LABEL + GAP);

  const heading = `<rect width="${width}" height="${TITLE}" fill="#141b27"/>
    <text x="36" y="55" ${FONT} font-size="42" font-weight="bold" fill="#5FE8FF">${escapeMarkup(title)}</text>`;
  const layers: OverlayOptions[] = [{ input: drawing(width, TITLE, heading), left: 0, top: 0 }];
  for (const [index, { path, label }] of views.entries()) {
    const left = GAP + (index % columns) * (CELL + GAP);
    const top = TITLE + GAP + Math.floor(index / columns) * (CELL + LABEL + GAP);
    const words = `<text x="${CELL / 2}" y="32" text-anchor="middle" ${FONT} font-size="30" fill="#2a2f3a">${escapeMarkup(label)}</text>`;
    // Pushed before the picture is read, so that a view whose picture fails still shows its label.
    layers.push({ input: drawing(CELL, LABEL, words), left, top: top + CELL + 4 });
    const picture = await fitted(path).catch(() => undefined);
    if (!picture) continue;
    const { data: input, info } = picture;
    // sharp takes whole pixels only: a picture 683 high in a cell of 1024 moves down by 170, not
    // 170.5.
    layers.push({ input, left: left + Math.floor((CELL - info.width) / 2), top: top + Math.floor((CELL - info.height) / 2) });
  }
  return sharp({ create: { width, height, channels: 3, background: PAPER } })
    .composite(layers)
    .jpeg({ quality: 94 })
    .toBuffer();
}
