import { html, type Markup } from '../../../core/escape.ts';
import { api } from '../common/api.ts';
import { inSlices } from '../common/slices.ts';
import { toSrc } from './media.ts';

/** Small copies of pictures, for screens that show many: a few in full size take longer than all of these. */

const small = new Map<string, string>();

export const picture = (path = ''): Markup => html`
  <img data-picture="${path}" alt="" loading="lazy" decoding="async" data-error="zemroAddClass" data-a0="@t" data-a1="s:broken">`;

/** Fills in the pictures of a box, which stays as it is: whoever is at one of its controls stays there. */
export async function showPictures(box: HTMLElement): Promise<void> {
  const images = [...box.querySelectorAll<HTMLImageElement>('[data-picture]')].map((image) => ({ image, path: image.dataset.picture! }));
  const show = (): void => {
    for (const { image, path } of images) if (small.has(path) && !image.src) image.src = toSrc(small.get(path));
  };
  show();
  const wanted = images.flatMap(({ path }) => (small.has(path) ? [] : path));
  const make = async (paths: readonly string[]): Promise<void> => {
    const made: Record<string, string> = await api.ensureThumbs(paths.map((path) => ({ id: path, src: path }))).catch(() => ({}));
    for (const path of paths) small.set(path, made[path] ?? path);
    show();
  };
  await inSlices(wanted, make, () => box.isConnected);
}
