/** A picture that can be drawn; none when it can't be shown. */
export async function loadPicture(address: string): Promise<HTMLImageElement | undefined> {
  if (!address) return undefined;
  const image = new Image();
  // Whatever comes from elsewhere would else lock the canvas it is drawn on.
  image.crossOrigin = 'anonymous';
  image.src = address;
  return image.decode().then(() => image, () => undefined);
}

/** A picture as the data of a JPEG whose longer side is no longer than `edge`; none when it can't be shown. */
export async function drawSmaller(address: string, edge: number, quality: number): Promise<string | undefined> {
  const image = await loadPicture(address);
  if (!image) return undefined;
  const scaled = (side: number): number => Math.max(1, Math.round(side * Math.min(1, edge / Math.max(image.naturalWidth, image.naturalHeight))));
  const canvas = document.createElement('canvas');
  canvas.width = scaled(image.naturalWidth);
  canvas.height = scaled(image.naturalHeight);
  const context = canvas.getContext('2d')!;
  // What is transparent would turn black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', quality);
}
