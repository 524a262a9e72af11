/** A part of the board: one element, and the parts that fill that element's last child. */
export type Piece = {
  key: string;
  /** Tells one appearance of the piece from another; as long as it stays, so does the element. */
  look: string;
  markup(): string;
  parts?: Piece[];
};

type Drawn = { look: string; element?: Element };

/** When more pieces than this have changed, they keep their old elements until somebody needs them or there is time. */
const MOST_AT_ONCE = 100;

let drawn = new Map<string, Drawn>();
const waiting = new Map<string, Piece>();

/** The element of a piece as it stands on the page, which may still show how the piece looked before. */
export const standingElementOf = (key: string): Element | undefined => drawn.get(key)?.element;

export function elementOf(key: string): Element | undefined {
  const piece = waiting.get(key);
  if (piece) redraw(piece);
  return standingElementOf(key);
}

/** The pieces that still show how they looked before. */
export const waitingKeys = (): string[] => [...waiting.keys()];

/** Takes note of a piece and its parts, with their elements as far as these look as they should. */
function enrol(piece: Piece, before: ReadonlyMap<string, Drawn>): void {
  // A damaged film may name two shots alike; both are shown.
  while (drawn.has(piece.key)) piece.key += '+';
  const old = before.get(piece.key);
  const isSame = old?.look === piece.look;
  if (old?.element && !isSame && !piece.parts) waiting.set(piece.key, piece);
  drawn.set(piece.key, isSame ? old : { look: piece.look });
  piece.parts?.forEach((part) => enrol(part, before));
}

/** Adds elements for a run of new pieces in one go, which is how a browser is fastest. */
function insert(parent: Element, pieces: readonly Piece[], next: Element | null): void {
  const markup = pieces.reduce((whole, piece) => whole + piece.markup(), '');
  const last = next ? next.previousElementSibling : parent.lastElementChild;
  if (next) next.insertAdjacentHTML('beforebegin', markup);
  else parent.insertAdjacentHTML('beforeend', markup);
  let element = last ? last.nextElementSibling : parent.firstElementChild;
  for (const { key } of pieces) {
    drawn.get(key)!.element = element!;
    element = element!.nextElementSibling;
  }
}

/** Puts the pieces in their order, moving no more than was moved, added or deleted. */
function fill(parent: Element, pieces: readonly Piece[]): void {
  const staying = new Set(pieces.map(({ key }) => standingElementOf(key)));
  for (const child of [...parent.children]) if (!staying.has(child)) child.remove();
  let next = parent.firstElementChild;
  for (let index = 0; index < pieces.length; index++) {
    const element = standingElementOf(pieces[index]!.key);
    if (!element) {
      const end = pieces.findIndex(({ key }, later) => later > index && standingElementOf(key));
      const run = pieces.slice(index, end < 0 ? undefined : end);
      insert(parent, run, next);
      index += run.length - 1;
      continue;
    }
    if (next && next !== element && next.nextElementSibling === element) {
      // The one in between has its place further down and comes back there.
      next.remove();
      next = element;
    }
    if (next === element) next = element.nextElementSibling;
    else parent.insertBefore(element, next);
  }
  for (const { key, parts } of pieces) if (parts) fill(standingElementOf(key)!.lastElementChild!, parts);
}

/**
 * Draws pieces into an element. Whatever looks as before stays the same element, with its loaded
 * picture, its place when scrolled, and the marks that other screens gave it.
 */
export function draw(root: Element, pieces: readonly Piece[]): void {
  const before = drawn;
  drawn = new Map();
  waiting.clear();
  for (const piece of pieces) enrol(piece, before);
  if (waiting.size > MOST_AT_ONCE) for (const key of waiting.keys()) drawn.set(key, before.get(key)!);
  else waiting.clear();
  fill(root, pieces);
}

/** Replaces the element of one piece without parts; false when it isn't on the page. */
export function redraw({ key, look, markup }: Piece): boolean {
  waiting.delete(key);
  const old = standingElementOf(key);
  if (!old) return false;
  old.insertAdjacentHTML('beforebegin', markup());
  drawn.set(key, { look, element: old.previousElementSibling! });
  old.remove();
  return true;
}

/** Has a piece drawn anew next time, because it was changed on the page itself. */
export function forgetLook(key: string): void {
  const old = drawn.get(key);
  if (old) old.look = '';
}
