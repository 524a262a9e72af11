import { loadPicture } from '../../../common/loadPicture.ts';
import { toSrc } from '../../media.ts';
import type { BoardShot } from '../../state.ts';

/** The stills of the animatic as its film shows them: whole, with the shot's code and number along the foot. */

const FONT = 'Helvetica, Arial, sans-serif';
const QUALITY = 0.92;

export type Size = { width: number; height: number };

/** The frame with its long edge, in even numbers, as encoders need them. */
export function sizeOf(ratio: number, longEdge: number): Size {
  const even = (length: number): number => 2 * Math.floor(Math.round(length) / 2);
  return ratio >= 1
    ? { width: even(longEdge), height: even(longEdge / ratio) }
    : { width: even(longEdge * ratio), height: even(longEdge) };
}

type Context = CanvasRenderingContext2D;

function drawPicture(context: Context, image: HTMLImageElement, { width, height }: Size): void {
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.min(width / naturalWidth, height / naturalHeight);
  const [w, h] = [naturalWidth * scale, naturalHeight * scale];
  const place = [(width - w) / 2, (height - h) / 2, w, h] as const;
  // Transparent paper would be as black as the lines on it.
  context.fillStyle = 'white';
  context.fillRect(...place);
  context.drawImage(image, ...place);
}

function drawPlaceholder(context: Context, code: string, { width, height }: Size): void {
  context.fillStyle = '#1a1a1c';
  context.fillRect(0, 0, width, height);
  context.fillStyle = '#444';
  context.font = `bold ${Math.round(width * 0.025)}px ${FONT}`;
  context.textAlign = 'center';
  context.fillText(`NO IMAGE — ${code}`, width / 2, height / 2, width * 0.9);
}

function drawBand(context: Context, code: string, counter: string, { width, height }: Size): void {
  const margin = Math.round(width * 0.018);
  const band = Math.round(height * 0.075);
  const middle = height - band / 2;
  context.fillStyle = 'rgb(0 0 0 / 60%)';
  context.fillRect(0, height - band, width, band);
  context.fillStyle = '#5fe8ff';
  context.font = `700 ${Math.round(height * 0.028)}px ${FONT}`;
  context.textAlign = 'left';
  context.fillText(code, margin, middle, width * 0.7);
  context.fillStyle = 'white';
  context.font = `500 ${Math.round(height * 0.02)}px ${FONT}`;
  context.textAlign = 'right';
  context.fillText(counter, width - margin, middle);
}

/** Draws one shot after the other on the same canvas; each comes as a JPEG in Base64. */
export function stillDrawer(size: Size, count: number): (shot: BoardShot, position: number) => Promise<string> {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, size);
  // In main memory: what some graphics cards give back is black.
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.textBaseline = 'middle';
  context.imageSmoothingQuality = 'high';
  return async (shot, position) => {
    const image = shot.src ? await loadPicture(toSrc(shot)) : undefined;
    context.fillStyle = 'black';
    context.fillRect(0, 0, size.width, size.height);
    if (image) drawPicture(context, image, size);
    else drawPlaceholder(context, shot.code, size);
    drawBand(context, shot.code, `${position} / ${count}`, size);
    return canvas.toDataURL('image/jpeg', QUALITY).split(',')[1]!;
  };
}
