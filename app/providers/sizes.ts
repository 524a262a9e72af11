import { distanceOf, ratioOf } from '../film/shape.ts';
import { familyForId, type KnownFamily } from './models.ts';
import type { ImageModelEntry, SizeOption, SizeScheme, VideoModel } from './types.ts';

/** Pixel sizes as people read them: "2848*1600" with the note "16:9 (2K)" reads "2848×1600 · 16:9 (2K)". */
const pixels = (sizes: Record<string, string>): SizeOption[] =>
  Object.entries(sizes).map(([v, note]) => ({ v, t: `${v.replace(/[*x]/, '×')} · ${note}` }));

const ratios = (sizes: Record<string, string>): SizeOption[] =>
  Object.entries(sizes).map(([v, note]) => ({ v, t: `${v} ${note}`.trim() }));

/** The sizes each family of models accepts; providers refuse any other. */
export const SIZE_CONFIGS = Object.freeze({
  seedream: {
    mode: 'size',
    def: '2848*1600',
    list: pixels({
      '2848*1600': '16:9 (2K)',
      '4096*2304': '16:9 (4K)',
      '4704*2016': '21:9 scope',
      '3136*1344': '21:9',
      '2304*1728': '4:3',
      '2048*2048': '1:1',
      '3072*3072': '1:1 (3K)',
      '1600*2848': '9:16',
      '2304*4096': '9:16 (4K)',
    }),
  },
  flux: {
    mode: 'size',
    def: '1344*768',
    list: pixels({
      '1344*768': '16:9',
      '1536*864': '16:9',
      '1024*1024': '1:1',
      '1024*1536': '2:3',
      '1024*1280': '4:5 (Instagram)',
      '768*1344': '9:16',
    }),
  },
  gpt2: {
    mode: 'sizeX',
    def: '2560x1440',
    list: pixels({
      '2560x1440': '16:9',
      '3840x2160': '16:9 (4K)',
      '1536x1024': '3:2',
      '1024x1024': '1:1',
      '1440x2560': '9:16',
    }),
  },
  imagen: {
    mode: 'aspect',
    res: '2k',
    def: '16:9',
    list: ratios({ '16:9': 'Widescreen (2K)', '4:3': '', '1:1': 'Square', '3:4': '', '9:16': 'Vertical' }),
  },
  nano: {
    mode: 'aspect',
    res: '4k',
    def: '16:9',
    list: ratios({ '16:9': 'Widescreen (4K)', '4:3': '', '1:1': 'Square', '3:4': '', '9:16': 'Vertical' }),
  },
  grok: {
    mode: 'aspect',
    res: '2k',
    def: '16:9',
    list: ratios({ '16:9': 'Widescreen (2K)', '4:3': '', '3:2': '', '1:1': 'Square', '9:16': 'Vertical' }),
  },
} satisfies Record<string, SizeScheme>);

const SCHEMES: Readonly<Record<KnownFamily, SizeScheme>> = Object.freeze({
  seedream: SIZE_CONFIGS.seedream,
  flux: SIZE_CONFIGS.flux,
  'gpt-image': SIZE_CONFIGS.gpt2,
  'nano-banana': SIZE_CONFIGS.nano,
  imagen: SIZE_CONFIGS.imagen,
  grok: SIZE_CONFIGS.grok,
  qwen: SIZE_CONFIGS.flux,
  // Most models of the first provider are Seedream's.
  other: SIZE_CONFIGS.seedream,
});

/** The sizes of a model, by the provider's own id for it. */
export const sizeConfigForId = (modelId: string): SizeScheme => SCHEMES[familyForId(modelId)];

/** The size to submit: the one asked for when the model takes it, else the model's default. */
export function resolveSizeForId(modelId: string, requested?: string): { cfg: SizeScheme; value: string } {
  const cfg = sizeConfigForId(modelId);
  return { cfg, value: cfg.list.find(({ v }) => v === requested)?.v ?? cfg.def };
}

/** Nobody sees a smaller difference. */
const SAME_SHAPE = 0.02;

/** The first of some sizes that is shaped like the wanted one, or else comes closest to that. */
export function nearestShape(sizes: readonly string[], wanted: string): string {
  const ratio = ratioOf(wanted) ?? 1;
  const distances = sizes.map((size) => distanceOf(ratioOf(size) ?? 1, ratio));
  const closest = Math.min(...distances);
  return sizes[distances.findIndex((distance) => distance <= closest + SAME_SHAPE)]!;
}

type Sizes = Pick<ImageModelEntry, 'sizes' | 'defaultSize'>;

export const offersSize = ({ sizes }: Sizes, size: string): boolean => sizes.some(({ v }) => v === size);

/**
 * A size that was meant for another model, or that a picture or a film has, as this model calls it. Pixels tell a shape
 * more surely than words: "1.85:1" would read as 85:1. What has no shape leaves the model its usual size.
 */
export function sizeFor(model: Sizes, size: string): string {
  if (offersSize(model, size)) return size;
  const { defaultSize, sizes } = model;
  if (!ratioOf(size)) return defaultSize;
  // Some sizes name a resolution behind their shape, and the usual one stays.
  const resolutionOf = (value: string): string | undefined => value.split('|')[1];
  const usual = sizes.map(({ v }) => v).filter((value) => resolutionOf(value) === resolutionOf(defaultSize));
  return nearestShape([defaultSize, ...usual], size);
}

/** What a picker of sizes shows: what was chosen, as long as its model has that, else the shape of what is made. */
export const sizeChosen = (model: Sizes, chosen: string, usual: string): string => (offersSize(model, chosen) ? chosen : sizeFor(model, usual));

type Ratios = Pick<VideoModel, 'mode'> & { readonly ratios?: readonly string[] | null };

/** Such a ratio keeps the shape of the picture that a clip begins with. */
const AS_THE_STILL = /^(adaptive|auto)$/;

/** The ratio of a clip whose still has a size, as the model of the clip calls it; nothing where that knows none. */
export function clipRatioFor({ mode, ratios }: Ratios, size: string): string | undefined {
  const own = mode === 't2v' ? undefined : ratios?.find((ratio) => AS_THE_STILL.test(ratio));
  const shaped = (ratios ?? []).filter(ratioOf);
  return own ?? (ratioOf(size) && shaped.length ? nearestShape(shaped, size) : undefined);
}
