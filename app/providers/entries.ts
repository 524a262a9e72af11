/*
 * Turns a provider's table of models into the flat records of a model list. `modelEntry` builds
 * the fields that pictures and clips share; `imageEntries` and `videoEntries` spread it and add
 * their own. Options that a model leaves out get defaults there, so a reader of the list need not
 * know which were declared.
 */
import { modelKeyOf } from './modelKeys.ts';
import type {
  ImageModel,
  ImageModelEntry,
  ModelEntry,
  ProviderIdentity,
  SizeScheme,
  VideoModel,
  VideoModelEntry,
} from './types.ts';

/** A catalogue in the order it is written. Maps, since the keys looked up come from files and models. */
export const catalogue = <M>(rows: Record<string, M>): ReadonlyMap<string, M> => new Map(Object.entries(rows));

/** Every whole second from the first to the last. */
export const seconds = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

/**
 * The local key alone would not tell models apart: fal and Freepik both have a `flux-dev`. So
 * `key` is made from the provider's id as well.
 */
export const modelEntry = (
  provider: ProviderIdentity,
  localKey: string,
  { id, label, family, cost }: Pick<ModelEntry, 'id' | 'label' | 'family' | 'cost'>,
): ModelEntry => ({
  key: modelKeyOf(provider.id, localKey),
  localKey,
  provider: provider.id,
  providerLabel: provider.label,
  id,
  label,
  family,
  cost,
});

/**
 * Legacy models are left out of the list only. They stay in the map, so a lookup by local key
 * still finds them.
 */
export const imageEntries = <M extends ImageModel>(
  provider: ProviderIdentity,
  models: ReadonlyMap<string, M>,
  sizesOf: (model: M) => SizeScheme,
): ImageModelEntry[] =>
  [...models]
    .filter(([, model]) => !model.legacy)
    .map(([localKey, model]) => {
      // The size scheme is asked for per model, since `sizesOf` may answer differently for each.
      // Below, `supportsBatch` tells whether `maxBatch` is declared at all: left out, it gives
      // false and 1.
      const { mode, def, list } = sizesOf(model);
      return {
        ...modelEntry(provider, localKey, model),
        desc: model.desc,
        sizes: list,
        defaultSize: def,
        sizeMode: mode,
        supportsBatch: model.maxBatch !== undefined,
        maxBatch: model.maxBatch ?? 1,
        mode: model.mode ?? 'text2img',
        requiresReference: model.requiresReference ?? false,
        requiresLora: false,
        maxRefs: model.maxRefs ?? 0,
      };
    });

/**
 * Abilities are read from the request fields a model declares: `lastFrameParam` makes `firstLast`
 * true, `audioParam` makes `hasAudio` true. `audioDefault` is true also for a model without sound,
 * so it means something only together with `hasAudio`.
 */
export const videoEntries = (
  provider: ProviderIdentity,
  models: ReadonlyMap<string, VideoModel>,
  familyLabels: ReadonlyMap<string, string>,
): VideoModelEntry[] =>
  [...models].map(([localKey, model]) => ({
    ...modelEntry(provider, localKey, model),
    familyLabel: familyLabels.get(model.family) ?? model.family,
    kind: 'video',
    mode: model.mode,
    needsFirstFrame: model.mode === 'i2v',
    firstLast: model.lastFrameParam !== undefined,
    needsRefs: model.mode === 'ref2v',
    maxRefs: model.maxRefs ?? 0,
    durations: model.durations ?? null,
    defaultDuration: model.defaultDuration ?? null,
    resolutions: model.resolutions ?? null,
    defaultResolution: model.defaultResolution ?? null,
    ratios: model.ratios ?? null,
    defaultRatio: model.defaultRatio ?? null,
    hasAudio: model.audioParam !== undefined,
    audioDefault: model.audioDefault ?? true,
  }));
