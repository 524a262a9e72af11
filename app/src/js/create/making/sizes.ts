import type { ImageModelEntry, SizeOption } from '../../../../providers/types.ts';

/** The sizes of stills as sheets offer them: first the aspect, then the size. Models list them in words of their own. */

type Sizes = Pick<ImageModelEntry, 'sizes' | 'defaultSize'>;

const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : a);

/** "16:9", as the size's text says or as its pixels amount to; empty for a size that has no shape. */
export function imRatioOf({ v, t }: SizeOption): string {
  const [, a, b] = /(\d+)\s*:\s*(\d+)/.exec(t) ?? [];
  if (a && b) return `${a}:${b}`;
  const [width = 0, height = 0] = (/(\d+)\s*[*x×]\s*(\d+)/i.exec(v) ?? []).slice(1).map(Number);
  const common = divisor(width, height);
  return common ? `${width / common}:${height / common}` : '';
}

export const imRatios = ({ sizes }: Sizes): string[] => [...new Set(sizes.map(imRatioOf))].filter(Boolean);

/** The sizes of an aspect, or all of them where none has it. */
export function imSizesFor({ sizes }: Sizes, ratio: string): readonly SizeOption[] {
  const shaped = sizes.filter((size) => imRatioOf(size) === ratio);
  return shaped.length ? shaped : sizes;
}

export const imSizeEntry = ({ sizes }: Sizes, value: string): SizeOption | undefined => sizes.find(({ v }) => v === value);
