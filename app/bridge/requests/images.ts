import type { Answer } from '../../core/answers.ts';
import type {
  AssetWish, BatchAnswer, CommittedVariant, EditedImage, EditWish, FlippedImage, FlipWish, ForShot, MadeAsset,
  ShotImageResult, StillBatch, StillWish, VariantWish,
} from '../../generation/types.ts';
import type { ImageModelEntry } from '../../providers/types.ts';
import { request } from './channel.ts';

/** Stills. */
export const IMAGES_REQUESTS = {
  listImageModels: request<() => ImageModelEntry[]>('image:listModels'),
  /** Which of these paths, as the film names them, lead to no file. */
  missingFiles: request<(paths: string[]) => string[]>('image:missingFiles'),
  generateImage: request<(wish: StillWish) => ForShot<ShotImageResult>>('image:generateForShot'),
  editImage: request<(wish: EditWish) => EditedImage>('image:editImage'),
  flipImage: request<(wish: FlipWish) => FlippedImage>('image:flip'),
  commitVariant: request<(wish: VariantWish) => CommittedVariant>('image:commitVariant'),
  generateAsset: request<(wish: AssetWish) => MadeAsset>('image:generateAsset'),
  cancelImage: request<(shotId: string) => Answer>('image:cancel'),
  generateBatch: request<(batch: StillBatch) => BatchAnswer>('image:generateBatch'),
  cancelBatch: request<() => { ok: boolean }>('image:cancelBatch'),
};
