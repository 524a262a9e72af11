/** How large the cards of the wall are. The drawing follows the same numbers, or rows would overlap. */

export type Size = {
  name: string;
  /** Where the search for the number of columns begins. */
  cols: number;
  /** The highest picture a card may have. */
  maxh: number;
  /** The bar below the picture. */
  chrome: number;
  /** Room below the card. */
  gapv: number;
  /** What a row with inserts is higher. */
  ins: number;
  /** The bar shows more than the number. */
  bar: boolean;
};

export const SB_SIZES: readonly Size[] = Object.freeze([
  { name: 'GROSS', cols: 3, maxh: 300, chrome: 35, gapv: 55, ins: 76, bar: true },
  { name: 'MITTEL', cols: 5, maxh: 190, chrome: 35, gapv: 43, ins: 60, bar: true },
  { name: 'KLEIN', cols: 8, maxh: 118, chrome: 22, gapv: 40, ins: 54, bar: false },
]);

type Aspect = {
  /** What films keep it as. */
  key: string;
  label: string;
  ratio: number;
};

/** How cards can be cropped. */
export const SB_ASPECTS: readonly Aspect[] = Object.freeze([
  { key: '169', label: '16:9', ratio: 16 / 9 },
  { key: '219', label: '21:9', ratio: 21 / 9 },
  { key: '235', label: '2.35:1', ratio: 2.35 },
  { key: '239', label: '2.39:1', ratio: 2.39 },
  { key: '185', label: '1.85:1', ratio: 1.85 },
  { key: '43', label: '4:3', ratio: 4 / 3 },
  { key: '143', label: '1.43:1', ratio: 1.43 },
  { key: '11', label: '1:1', ratio: 1 },
  { key: '916', label: '9:16', ratio: 9 / 16 },
]);

export type Geometry = {
  cols: number;
  /** Height of a picture. */
  img: number;
  /** Width of a card. */
  w: number;
  gap: number;
  rowh: number;
  rowhIns: number;
};

/** The stage without the wall's margins, its padding and its scroll bar. */
const SB_W = 1920 - 2 * 34 - 2 * 28 - 11;
const MOST_COLS = 40;

export function sbGeom({ cols: fewest, maxh, chrome, gapv, ins, bar }: Size, ratio: number): Geometry {
  const gap = bar ? 18 : 10;
  for (let cols = fewest; ; cols++) {
    const width = (SB_W - gap * (cols - 1)) / cols;
    const img = Math.round(width / ratio);
    if (img > maxh && cols < MOST_COLS) continue;
    const rowh = img + chrome + gapv;
    return { cols, img, w: Math.round(width), gap, rowh, rowhIns: rowh + ins };
  }
}
