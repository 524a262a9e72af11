import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import { request, type Ask } from './channel.ts';

/** Clips and the tools that work on them. */
export const CLIPS_REQUESTS = {
  listVideoModels: request<Ask>('video:listModels'),
  generateVideo: request<Ask>('video:generateForShot'),
  cancelVideo: request<(shotId: string) => Answer<Dict>>('video:cancel'),
  generateVideoBatch: request<Ask>('video:generateBatch'),
  cancelVideoBatch: request<Ask>('video:cancelBatch'),
  restoreVideoVersion: request<Ask>('video:restoreVersion'),
  pickVideo: request<Ask>('file:pickVideo'),
  extractFrame: request<Ask>('video:extractFrame'),
  splitClipToShots: request<Ask>('video:splitClipToShots'),
  compositePreview: request<Ask>('video:compositePreview'),
  compositeRender: request<Ask>('video:composite'),
  aiMatte: request<Ask>('video:aiMatte'),
  aiMerge: request<Ask>('video:aiMerge'),
};
