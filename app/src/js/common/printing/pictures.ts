import { limited } from '../../../../core/limited.ts';
import type { Shot } from '../../../../project/records.ts';
import { api } from '../api.ts';
import { drawSmaller } from '../loadPicture.ts';
import { toast } from '../toast.ts';

/** The stills of a film as they go into its PDF: as data, and no larger than they are printed. */

const EDGE = 1280;
const QUALITY = 80;
const READING_MS = 6000;

/** A picture in memory takes as much as fifty of those printed. */
const inTurn = limited(4);

/** For what lies outside the film's folder, and for kinds of pictures that only the window reads. */
const drawn = (address: string): Promise<string | undefined> => drawSmaller(address, EDGE, QUALITY / 100);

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
