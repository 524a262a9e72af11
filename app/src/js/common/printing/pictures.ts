import { limited } from '../../../../core/limited.ts';
import type { Shot } from '../../../../project/records.ts';
import { api } from '../api.ts';
import { loadPicture } from '../loadPicture.ts';
import { toast } from '../toast.ts';

/** The stills of a film as they go into its PDF: as data, and no larger than they are printed. */

const EDGE = 1280;
const QUALITY = 80;
const READING_MS = 6000;

/** A picture in memory takes as much as fifty of those printed. */
const inTurn = limited(4);

/** For what lies outside the film's folder, and for kinds of pictures that only the window reads. */
async function drawn(address: string): Promise<string | undefined> {
  const image = await loadPicture(address);
  if (!image) return undefined;
  const scale = Math.min(1, EDGE / Math.max(image.naturalWidth, image.naturalHeight));
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(image.naturalWidth * scale);
  canvas.height = Math.round(image.naturalHeight * scale);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', QUALITY / 100);
}

export async function printedPictures(shots: readonly Shot[], addressOf: (shot: Shot) => string): Promise<ReadonlyMap<string, string>> {
  const stills = new Map(shots.filter(({ src }) => src).map((shot) => [shot.src, shot]));
  const asked = stills.size ? api.pdfPrepareImages([...stills.keys()], { maxDim: EDGE, quality: QUALITY }) : Promise.resolve({});
  const pictures = new Map<string, string>(Object.entries(await asked.catch(() => ({}))));
  const isCompressed = pictures.size > 0;
  await Promise.all(
    [...stills].map(async ([path, shot]) => {
      const picture = pictures.has(path) ? undefined : await inTurn(() => drawn(addressOf(shot)));
      if (picture) pictures.set(path, picture);
    }),
  );
  // What the page has drawn itself prints as well.
  if (!isCompressed && pictures.size < stills.size) toast('⚠ Image compression unavailable — images are embedded downscaled.', READING_MS);
  return pictures;
}
