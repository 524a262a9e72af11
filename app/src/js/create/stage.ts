import { byId } from '../common/elements.ts';

/** Where an element stands on the stage, in the units of the stage. */
export function inStage(element: Element): DOMRect {
  const stage = byId('panel');
  const origin = stage.getBoundingClientRect();
  const scale = origin.width / stage.offsetWidth;
  const { x, y, width, height } = element.getBoundingClientRect();
  return new DOMRect((x - origin.x) / scale, (y - origin.y) / scale, width / scale, height / scale);
}
