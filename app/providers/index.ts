/** The one table of providers: whoever needs a list of them, their models or their keys asks here. */
import type { ImageAdapter, Provider, VideoAdapter } from './adapters.ts';
import { atlas } from './atlas/index.ts';
import { fal } from './fal/index.ts';
import { freepik } from './freepik/index.ts';
import { kie } from './kie/index.ts';
import { splitModelKey } from './modelKeys.ts';
import { cheapestOf } from './models.ts';
import type { ImageModel, ImageModelEntry, VideoModel, VideoModelEntry } from './types.ts';

export { splitModelKey } from './modelKeys.ts';
export { familyForId } from './models.ts';

/** In the order lists show them; of equally cheap models the earlier provider's is chosen. */
const PROVIDERS: readonly Provider[] = [atlas, fal, freepik, kie];

const byId = <A extends { readonly id: string }>(adapters: A[]): ReadonlyMap<string, A> =>
  new Map(adapters.map((adapter) => [adapter.id, adapter]));

export const ADAPTERS = byId(PROVIDERS.map(({ image }) => image));
/** Apart from the others, so that no choice of a picture's model can meet a video model. */
export const VIDEO_ADAPTERS = byId(PROVIDERS.flatMap(({ video }) => video ?? []));

export const getAdapter = (id: string): ImageAdapter | undefined => ADAPTERS.get(id);
export const allAdapters = (): ImageAdapter[] => [...ADAPTERS.values()];
export const adapterIds = (): string[] => [...ADAPTERS.keys()];

export const providerForModelKey = (modelKey?: string): ImageAdapter | undefined =>
  ADAPTERS.get(splitModelKey(modelKey).providerId);

export const modelDefForKey = (modelKey?: string): ImageModel | undefined =>
  providerForModelKey(modelKey)?.MODELS.get(splitModelKey(modelKey).localKey);

/** The models of the given providers, in their order; of all providers when none are given. */
export const allModels = (configuredIds: readonly string[] = adapterIds()): ImageModelEntry[] =>
  configuredIds.flatMap((id) => ADAPTERS.get(id)?.listModels() ?? []);

export const cheapestForFamily = (
  family: string,
  { requiresReference = false }: { requiresReference?: boolean } = {},
  configuredIds?: readonly string[],
): ImageModelEntry | undefined =>
  cheapestOf(
    allModels(configuredIds).filter(
      (model) => model.family === family && model.requiresReference === requiresReference,
    ),
  );

/** The provider a pasted key seems to belong to. */
export function detectProviderFromKey(key: string): string | undefined {
  const trimmed = key.trim();
  return allAdapters().find(({ keyPrefixes }) => keyPrefixes.some((prefix) => trimmed.startsWith(prefix)))?.id;
}

/** The file of a provider's encrypted key, also of providers that make no pictures. */
export const keyStorageFile = (id: string): string => ADAPTERS.get(id)?.keyStorageFile ?? `${id}-key.bin`;

export const videoAdapter = (id: string): VideoAdapter | undefined => VIDEO_ADAPTERS.get(id);
export const videoAdapterIds = (): string[] => [...VIDEO_ADAPTERS.keys()];

export const videoProviderForModelKey = (modelKey?: string): VideoAdapter | undefined =>
  VIDEO_ADAPTERS.get(splitModelKey(modelKey).providerId);

export const videoModelDefForKey = (modelKey?: string): VideoModel | undefined =>
  videoProviderForModelKey(modelKey)?.VIDEO_MODELS.get(splitModelKey(modelKey).localKey);

export const allVideoModels = (configuredIds: readonly string[] = videoAdapterIds()): VideoModelEntry[] =>
  configuredIds.flatMap((id) => VIDEO_ADAPTERS.get(id)?.listVideoModels() ?? []);
