import { html, type Markup } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import { toSrc } from '../media.ts';

/** Small copies of the cast's pictures: sheets in full size take longer to show than the whole library. */

const small = new Map<string, string>();

export const picture = (path = ''): Markup => html`
  <img data-picture="${path}" alt="" decoding="async" data-error="zemroAddClass" data-a0="@t" data-a1="s:broken">`;

/** Fills in the pictures of a box, which stays as it is: whoever is at one of its controls stays there. */
export async function showPictures(box: HTMLElement): Promise<void> {
  const images = [...box.querySelectorAll<HTMLImageElement>('[data-picture]')].map((image) => ({ image, path: image.dataset.picture! }));
  const show = (): void => {
    for (const { image, path } of images) if (small.has(path)) image.src = toSrc(small.get(path));
  };
  show();
  const wanted = images.flatMap(({ path }) => (small.has(path) ? [] : path));
  if (!wanted.length) return;
  const made: Record<string, string> = await api.ensureThumbs(wanted.map((path) => ({ id: path, src: path }))).catch(() => ({}));
  for (const path of wanted) small.set(path, made[path] ?? path);
  show();
}
