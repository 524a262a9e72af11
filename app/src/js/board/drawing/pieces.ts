/** A part of the board: one element, and the parts that fill that element's last child. */
export type Piece = {
  key: string;
  /** Tells one appearance of the piece from another; as long as it stays, so does the element. */
  look: string;
  markup(): string;
  parts?: Piece[];
};

type Drawn = { element: Element; look: string };

let drawn = new Map<string, Drawn>();

function elementsFrom(markup: string): Element[] {
  const scratch = document.createElement('div');
  scratch.innerHTML = markup;
  return [...scratch.children];
}

/** Puts the wanted children in their order, moving no more than was moved, added or deleted. */
function place(parent: Element, wanted: readonly Element[]): void {
  const staying = new Set(wanted);
  for (const child of [...parent.children]) if (!staying.has(child)) child.remove();
  let next = parent.firstElementChild;
  for (const element of wanted) {
    if (next && next !== element && next.nextElementSibling === element) {
      // The one in between has its place further down and comes back there.
      next.remove();
      next = element;
    }
    if (next === element) next = element.nextElementSibling;
    else parent.insertBefore(element, next);
  }
}

function fill(parent: Element, pieces: readonly Piece[]): void {
  place(parent, pieces.map(({ key }) => drawn.get(key)!.element));
  for (const { key, parts } of pieces) if (parts) fill(drawn.get(key)!.element.lastElementChild!, parts);
}

/**
 * Draws pieces into an element. Whatever looks as before stays the same element, with its loaded
 * picture, its place when scrolled, and the marks that other screens gave it.
 */
export function draw(root: Element, pieces: readonly Piece[]): void {
  const before = drawn;
  drawn = new Map();
  const fresh: Piece[] = [];
  const collect = (piece: Piece): void => {
    // A damaged film may name two shots alike; both are shown.
    while (drawn.has(piece.key)) piece.key += '+';
    const old = before.get(piece.key);
    if (old?.look === piece.look) drawn.set(piece.key, old);
    else {
      drawn.set(piece.key, { element: root, look: piece.look });
      fresh.push(piece);
    }
    piece.parts?.forEach(collect);
  };
  pieces.forEach(collect);
  const made = elementsFrom(fresh.map((piece) => piece.markup()).join(''));
  fresh.forEach(({ key }, index) => (drawn.get(key)!.element = made[index]!));
  fill(root, pieces);
}

export const elementOf = (key: string): Element | undefined => drawn.get(key)?.element;

/** Replaces the element of one piece without parts; false when it isn't on the page. */
export function redraw({ key, look, markup }: Piece): boolean {
  const old = drawn.get(key);
  const [element] = old ? elementsFrom(markup()) : [];
  if (!old || !element) return false;
  old.element.replaceWith(element);
  drawn.set(key, { element, look });
  return true;
}

/** Has a piece drawn anew next time, because it was changed on the page itself. */
export function forgetLook(key: string): void {
  const old = drawn.get(key);
  if (old) old.look = '';
}
