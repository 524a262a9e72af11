/** A picture that can be drawn; none when it can't be shown. */
export async function loadPicture(address: string): Promise<HTMLImageElement | undefined> {
  if (!address) return undefined;
  const image = new Image();
  // Whatever comes from elsewhere would else lock the canvas it is drawn on.
  image.crossOrigin = 'anonymous';
  image.src = address;
  return image.decode().then(() => image, () => undefined);
}
