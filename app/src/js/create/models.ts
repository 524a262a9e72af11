import { filmsModel } from '../../../generation/shotGen/orders.ts';
import type { VideoModelEntry } from '../../../providers/types.ts';
import { api } from '../common/api.ts';
import { loadOffer } from '../common/modelOffer.ts';
import { S } from './state.ts';

/** What a film's pictures are made with when nobody chooses, as long as there is nothing to show the model. */
export const pickModelKey = (): string =>
  filmsModel(S.project ?? { ai: {} }, { models: S.models, usual: S.usualModel }, false)?.key ?? '';

/** A shot with a still is set in motion; one without can only be made up. */
export function pickVideoModelKey(hasStill: boolean): string {
  const mode = hasStill ? 'i2v' : 't2v';
  return (S.videoModels.find((model: VideoModelEntry) => model.mode === mode) ?? S.videoModels[0])?.key ?? '';
}

/** Asked for at the start, and again after a key was accepted. */
export async function loadModels(): Promise<void> {
  const [{ models, settings }, videoModels] = await Promise.all([loadOffer(), api.listVideoModels().catch(() => [])]);
  Object.assign(S, { models, usualModel: settings.defaultImageModel, usualSize: settings.defaultImageSize });
  S.modelKey = pickModelKey();
  S.videoModels = videoModels.filter(({ provider }) => settings.providers[provider]);
}
