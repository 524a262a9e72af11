/** How a picture lies in its area: how much larger than fitted, and how far from the middle. */
export type View = { scale: number; x: number; y: number };
type Size = { width: number; height: number };
type Point = { x: number; y: number };

export const FITTED: View = Object.freeze({ scale: 1, x: 0, y: 0 });

const MOST = 8;
/** So far from the edge of its area a picture can be pushed. */
const MARGIN = 40;

/** Keeps a picture from being pushed out of its area. */
export function held({ scale, x, y }: View, picture: Size, area: Size): View {
  const hold = (offset: number, length: number, room: number): number => {
    const most = Math.max(0, (length * scale - room) / 2 + MARGIN);
    return Math.min(most, Math.max(-most, offset));
  };
  return { scale, x: hold(x, picture.width, area.width), y: hold(y, picture.height, area.height) };
}

/** What lies under the pointer stays there. The pointer is measured from the middle of the fitted picture. */
export function zoomedAt(view: View, pointer: Point, factor: number): View {
  const scale = Math.min(MOST, view.scale * factor);
  if (scale <= 1.001) return FITTED;
  const ratio = scale / view.scale;
  return { scale, x: pointer.x + (view.x - pointer.x) * ratio, y: pointer.y + (view.y - pointer.y) * ratio };
}
