/** Where a menu opens. All lengths are those of the screen, whatever the page's zoom. */

type Size = { width: number; height: number };
type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;
export type Placing = (menu: Size, window: Size) => { left: number; top: number };

const BESIDE_GAP = 4;
const ABOVE_GAP = 8;
const MARGIN = 10;
const POINTER_MARGIN = 8;
const BELOW_GAP = 6;

/** Moved back as far as the end of the window asks, but never past its start. */
const within = (start: number, length: number, room: number, margin = MARGIN): number =>
  Math.max(margin, Math.min(start, room - length - margin));

export const atPoint = (x: number, y: number): Placing => (menu, window) => ({
  left: within(x, menu.width, window.width, POINTER_MARGIN),
  top: within(y, menu.height, window.height, POINTER_MARGIN),
});

export const above = (button: Box): Placing => (menu, window) => {
  const top = button.top - ABOVE_GAP - menu.height;
  return {
    left: within(button.left, menu.width, window.width),
    top: within(top < MARGIN ? button.bottom + ABOVE_GAP : top, menu.height, window.height),
  };
};

export const beside = (button: Box): Placing => (menu, window) => {
  const right = button.right + BESIDE_GAP;
  const fits = right + menu.width <= window.width - MARGIN;
  return {
    left: within(fits ? right : button.left - BESIDE_GAP - menu.width, menu.width, window.width),
    top: within(button.top, menu.height, window.height),
  };
};

/** Under a button, ending where it ends or beginning where it begins. */
export const below = (button: Box, end: 'left' | 'right'): Placing => (menu, window) => ({
  left: within(end === 'left' ? button.left : button.right - menu.width, menu.width, window.width, BELOW_GAP),
  top: button.bottom + BELOW_GAP,
});
