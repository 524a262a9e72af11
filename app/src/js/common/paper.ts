/**
 * Puts white behind pictures that may be transparent: a drawing's paper would else be as dark as the lines on it, and other
 * than in the film. Only where the picture is drawn, as its place may have another shape.
 */

const MAY_BE_TRANSPARENT = /\.(png|webp|gif|avif)$/i;
/** Share of a picture that its paper is smaller on each side, or white would show along the edges. */
const MARGIN = 0.002;

const SIZES: Readonly<Record<string, string>> = { contain: 'contain', cover: 'cover' };

function paperFor({ naturalWidth: width, naturalHeight: height }: HTMLImageElement): string {
  const edge = width * MARGIN;
  const sheet = `<rect x="${edge}" y="${edge}" width="${width - 2 * edge}" height="${height - 2 * edge}" fill="white"/>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${sheet}</svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(svg)}")`;
}

// On its way down: pictures tell nobody above them that they are there.
document.addEventListener('load', ({ target }) => {
  if (!(target instanceof HTMLImageElement)) return;
  const isPaper = MAY_BE_TRANSPARENT.test(new URL(target.src, location.href).pathname);
  target.style.backgroundImage = isPaper ? paperFor(target) : '';
  if (!isPaper) return;
  const size = SIZES[getComputedStyle(target).objectFit] ?? '100% 100%';
  Object.assign(target.style, { backgroundPosition: 'center', backgroundRepeat: 'no-repeat', backgroundSize: size });
}, true);
