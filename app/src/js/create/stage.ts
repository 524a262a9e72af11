import { byId } from '../common/elements.ts';

type Place = { x: number; y: number };

/** A place in the window, in the units of the stage. */
function onStage({ x, y }: Place): Place & { scale: number } {
  const stage = byId('panel');
  const origin = stage.getBoundingClientRect();
  const scale = origin.width / stage.offsetWidth;
  return { x: (x - origin.x) / scale, y: (y - origin.y) / scale, scale };
}

/** Where an element stands on the stage. */
export function inStage(element: Element): DOMRect {
  const box = element.getBoundingClientRect();
  const { x, y, scale } = onStage(box);
  return new DOMRect(x, y, box.width / scale, box.height / scale);
}

/** Where the pointer is on the stage. */
export const pointerInStage = ({ clientX, clientY }: MouseEvent): Place => onStage({ x: clientX, y: clientY });
