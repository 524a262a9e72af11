let marked: Element | undefined;
let mark = '';

/** Shows where a drop would land: at one place of the board at most, or nowhere. */
export function highlight(place?: Element, name = ''): void {
  if (place === marked && name === mark) return;
  marked?.classList.remove(mark);
  if (name) place?.classList.add(name);
  [marked, mark] = [place, name];
}

/** Whether a drag goes on outside of an element, not merely over something in it. */
export const isLeaving = ({ relatedTarget }: DragEvent, element: Element): boolean =>
  !(relatedTarget instanceof Node && element.contains(relatedTarget));
