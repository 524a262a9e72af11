import type { KeyWish } from '../../../../generation/types.ts';

/** The colours of screens, as colour fields hold them. */
export const SCREENS = Object.freeze({ green: '#00d800', blue: '#0047ab' });

const partsOf = (colour: string): number[] => [1, 3, 5].map((at) => parseInt(colour.slice(at, at + 2), 16));

export const colourOf = (parts: Iterable<number>): string =>
  `#${[...parts].map((part) => part.toString(16).padStart(2, '0')).join('')}`;

/** The screen's colour as it is sent, with the tint that such a screen throws on what stands before it. */
export function screenOf(colour: string): Required<Pick<KeyWish, 'color' | 'spillType'>> {
  const [red, green, blue] = partsOf(colour) as [number, number, number];
  return { color: `0x${colour.slice(1).toLowerCase()}`, spillType: blue > green && blue > red ? 'blue' : 'green' };
}
