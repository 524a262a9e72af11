/** Share of a picture's width that its paper is smaller on each side, or white would show along the edges. */
const MARGIN = 0.002;

/**
 * Puts white behind a picture, only where it is drawn, as its place may have another shape: transparent paper would be as
 * dark as the lines on it.
 */
export function layOnPaper(image: HTMLImageElement): void {
  Object.assign(image.style, { backgroundPosition: 'center', backgroundRepeat: 'no-repeat', backgroundSize: 'contain' });
  image.addEventListener('load', () => {
    const { naturalWidth: width, naturalHeight: height } = image;
    const edge = width * MARGIN;
    const sheet = `<rect x="${edge}" y="${edge}" width="${width - 2 * edge}" height="${height - 2 * edge}" fill="white"/>`;
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${sheet}</svg>`;
    image.style.backgroundImage = `url("data:image/svg+xml,${encodeURIComponent(svg)}")`;
  });
}
