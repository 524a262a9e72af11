import type { ImageModelEntry, VideoModelEntry } from '../../../providers/types.ts';
import { api } from '../common/api.ts';
import { loadOffer } from '../common/modelOffer.ts';
import { S } from './state.ts';

/** For a film without a model of its own, the first that is there. */
const MODEL_PREFERENCE = ['gpt-image-2', 'gpt-image', 'nano-banana-pro', 'seedream'];

export function pickModelKey(models: readonly ImageModelEntry[]): string {
  const own = S.project?.ai.image?.modelAnchor?.key;
  const preferred = [
    models.find(({ key }) => key === own),
    ...MODEL_PREFERENCE.map((part) => models.find(({ key }) => key.includes(part))),
    models[0],
  ];
  return preferred.find(Boolean)?.key ?? '';
}

/** A shot with a still is set in motion; one without can only be made up. */
export function pickVideoModelKey(hasStill: boolean): string {
  const mode = hasStill ? 'i2v' : 't2v';
  return (S.videoModels.find((model: VideoModelEntry) => model.mode === mode) ?? S.videoModels[0])?.key ?? '';
}

/** Asked for at the start, and again after a key was accepted. */
export async function loadModels(): Promise<void> {
  const [{ models, settings }, videoModels] = await Promise.all([loadOffer(), api.listVideoModels().catch(() => [])]);
  S.models = models;
  S.modelKey = pickModelKey(models);
  S.videoModels = videoModels.filter(({ provider }) => settings.providers[provider]);
}
