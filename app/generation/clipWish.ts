import { distanceOf, ratioOf, shapeCalled, sizeCalled } from '../film/shape.ts';
import type { Project, Shot } from '../project/records.ts';
import { cheapestOf } from '../providers/models.ts';
import { clipRatioFor } from '../providers/sizes.ts';
import type { VideoModelEntry } from '../providers/types.ts';
import { readSetting } from '../settings/settings.ts';
import type { Machine } from '../studio.ts';
import { sizeBehind } from './shotGen/clip.ts';

/** Whether a model can make the clips that somebody asks for, told before anything is paid for. */

export type WantedClip = {
  /** Seconds. */
  duration?: number;
  resolution?: string;
  ratio?: string;
};

type Model = Pick<VideoModelEntry, 'mode'> & {
  readonly durations?: readonly number[] | null;
  readonly resolutions?: readonly string[] | null;
  readonly defaultResolution?: string | null;
  readonly ratios?: readonly string[] | null;
};

/** Scope is called 2.35, 2.39 or 2.4 to 1, and whoever says one of them means any. */
const SAME_SHAPE = 0.03;

const isAlike = (one: number, other: number): boolean => distanceOf(one, other) <= SAME_SHAPE;

/** What a model gives unless it is told otherwise. */
const LEFT_TO_IT = /^(adaptive|auto|)$/i;

/** What to order, where that has to be said, or why it can't be had. */
type Choice = { value?: string; why?: string };

/** Many models take the shape of the still, so a ratio that they don't know is no reason to refuse what comes out in it anyway. */
function ratioFor(model: Model, ratio: string, sizes: readonly string[]): Choice {
  if (LEFT_TO_IT.test(ratio.trim())) return {};
  const shape = shapeCalled(ratio);
  const own = (model.ratios ?? []).filter((one) => ratioOf(one));
  if (own.includes(ratio)) return { value: ratio };
  // From words alone it makes whatever shape it likes, unless it takes one.
  const isOpen = model.mode === 't2v' && !own.length;
  const shapeFrom = (size: string): number => ratioOf(clipRatioFor(model, size) ?? '') ?? ratioOf(size) ?? NaN;
  if (shape && sizes.every((size) => !isOpen && isAlike(shapeFrom(size), shape))) return {};
  const close = own.find((one) => shape && isAlike(ratioOf(one)!, shape));
  if (close) return { value: close };
  if (own.length) return { why: `its ratios are ${own.join(', ')}` };
  if (isOpen) return { why: 'it decides by itself in which shape' };
  return { why: 'its clips have the shape of their still, which is another one, so leave `ratio` out to keep that' };
}

function resolutionFor({ resolutions, defaultResolution }: Model, wanted: string): Choice {
  if (!wanted.trim()) return { value: defaultResolution ?? undefined };
  const value = sizeCalled(resolutions ?? [], wanted);
  return value ? { value } : { why: resolutions?.length ? `its sizes are ${resolutions.join(', ')}` : 'it has one size of its own, so leave `resolution` out' };
}

const whyNotSoLong = ({ durations }: Model, seconds: number): string | undefined => {
  if (!seconds || durations?.includes(seconds)) return undefined;
  return durations?.length ? `its clips are ${durations.join(', ')} s long` : 'it decides by itself how long a clip is, so leave `duration` out';
};

/**
 * The sizes that clips take their shapes from unless a ratio is asked for, each once. Looking at the stills takes a while,
 * and whoever asks for no ratio needs none of them.
 */
export async function sizesBehind(
  machine: Pick<Machine, 'database'>,
  film: { folder: string; proj: Project },
  shots: readonly Shot[],
  mode: VideoModelEntry['mode'],
  ratio = '',
): Promise<string[]> {
  if (LEFT_TO_IT.test(ratio.trim())) return [];
  const usualSize = readSetting(machine, 'defaultImageSize');
  return [...new Set(await Promise.all(shots.map((shot) => sizeBehind({ ...film, shot, usualSize }, mode))))];
}

type Settled = { settings: WantedClip; error?: undefined } | { error: string };

function settle(model: Model, wanted: WantedClip, sizes: readonly string[]): { settings: WantedClip; reasons: string[] } {
  const { duration = 0, resolution = '', ratio = '' } = wanted;
  const size = resolutionFor(model, resolution);
  const shape = ratioFor(model, ratio, sizes);
  return {
    settings: { ...(duration && { duration }), ...(size.value && { resolution: size.value }), ...(shape.value && { ratio: shape.value }) },
    reasons: [whyNotSoLong(model, duration), size.why, shape.why].filter((why) => why !== undefined),
  };
}

/** `sizes` are those that the clips take their shapes from unless a ratio is asked for. */
export const canMake = (model: Model, wanted: WantedClip, sizes: readonly string[]): boolean => !settle(model, wanted, sizes).reasons.length;

/** Whether a ratio that was asked for makes wide clips from upright stills, or the other way round: it is often sent along unasked. */
export function isTurned(ratio = '', sizes: readonly string[]): boolean {
  const wide = (size: string): number => Math.sign((ratioOf(size) ?? 1) - 1);
  return sizes.some((size) => wide(ratio) * wide(size) < 0);
}

/** What is asked for as the model calls it, or why it can't make that, and who could; `others` are the models that can be paid for. */
export function settleClip(
  model: Model & Pick<VideoModelEntry, 'label' | 'family'>,
  wanted: WantedClip,
  sizes: readonly string[],
  others: readonly VideoModelEntry[],
): Settled {
  const { settings, reasons } = settle(model, wanted, sizes);
  if (!reasons.length) return { settings };
  const those = others.filter((other) => other.mode === model.mode && canMake(other, wanted, sizes));
  const able = cheapestOf(those.filter(({ family }) => family === model.family)) ?? cheapestOf(those);
  const instead = able ? ` ${able.label} could: pass "${able.key}" if the user agrees.` : ' No model that there is a key for could.';
  return { error: `${model.label} can't make such a clip: ${reasons.join('; ')}. Nothing was ordered.${instead}` };
}
