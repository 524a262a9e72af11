import { clampNumber } from '../../core/values.ts';
import { readStill } from '../../render/film/stills.ts';
import type { Corrections } from './types.ts';

/** What is read from the colours of pictures. Lists hold red, green and blue. */

/** How bright each colour is, and how far its points lie apart, from 0 to 255. */
export type ChannelStats = { mean: number[]; std: number[] };

export async function measureColours(path: string): Promise<ChannelStats> {
  const { default: sharp } = await import('sharp');
  const { data, info } = await readStill(path);
  const { width, height } = info;
  const { channels } = await sharp(data, { raw: { width, height, channels: 3 } }).stats();
  return { mean: channels.map(({ mean }) => mean), std: channels.map(({ stdev }) => stdev) };
}

const LIVELIER = 12;

/** Brings a picture to a middle brightness and spread, and takes its cast away. */
export function balance({ mean, std }: ChannelStats): Corrections {
  const [red = 0, green = 0, blue = 0] = mean;
  const average = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length / 255;
  // Adding 0 turns -0 into 0.
  const within = (value: number, low: number, high: number): number => clampNumber(Math.round(value), low, high, 0) + 0;
  return {
    exposure: within((0.5 - average(mean)) * 120, -80, 80),
    contrast: within((0.2 - average(std)) * 300, -30, 60),
    saturation: LIVELIER,
    temperature: within((-(red - blue) / 255) * 160, -80, 80),
    tint: within(((green - (red + blue) / 2) / 255) * 160, -60, 60),
  };
}

/** Each colour becomes `gain` times itself and `offset` more, on a scale from 0 to 1. */
export type Curve = { gain: number; offset: number }[];

/** Gives a picture the brightness and spread of another. */
export const curveTowards = (still: ChannelStats, reference: ChannelStats): Curve =>
  still.mean.map((mean, i) => {
    const gain = clampNumber((reference.std[i] || 1) / (still.std[i] || 1), 0.3, 3, 1);
    return { gain, offset: (reference.mean[i]! - gain * mean) / 255 };
  });

/** A LUT of `size` points along each colour, as text; values from 0 to 1. */
export function cubeText(title: string, size: number, look: (red: number, green: number, blue: number) => readonly number[]): string {
  const steps = Array.from({ length: size }, (_, i) => i / (size - 1));
  const written = (value: number): string => Math.min(1, Math.max(0, value)).toFixed(5);
  const points = steps.flatMap((blue) => steps.flatMap((green) => steps.map((red) => look(red, green, blue).map(written).join(' '))));
  return `TITLE "${title.replaceAll('"', '')}"\nLUT_3D_SIZE ${size}\n\n${points.join('\n')}\n`;
}

const FINE = 33;

/**
 * A curve as a LUT. Its eight corners say it all as long as none of them has to be cut; a line between cut corners
 * would run too flat.
 */
export function cubeOf(curve: Curve, title: string): string {
  const isCut = curve.some(({ gain, offset }) => [offset, gain + offset].some((end) => end < 0 || end > 1));
  return cubeText(title, isCut ? FINE : 2, (...colours) => curve.map(({ gain, offset }, i) => gain * colours[i]! + offset));
}
