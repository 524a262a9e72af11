import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import { request, type Ask } from './channel.ts';

/** Stills. */
export const IMAGES_REQUESTS = {
  listImageModels: request<Ask>('image:listModels'),
  generateImage: request<Ask>('image:generateForShot'),
  editImage: request<Ask>('image:editImage'),
  flipImage: request<Ask>('image:flip'),
  commitVariant: request<Ask>('image:commitVariant'),
  generateAsset: request<Ask>('image:generateAsset'),
  cancelImage: request<(shotId: string) => Answer<Dict>>('image:cancel'),
  generateBatch: request<Ask>('image:generateBatch'),
  cancelBatch: request<Ask>('image:cancelBatch'),
};
