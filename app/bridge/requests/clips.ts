import type { Answer } from '../../core/answers.ts';
import type {
  BatchAnswer, ClipBatch, ClipFrame, ClipWish, ForShot, ShotVideoResult, SplitClip, SplitWish,
} from '../../generation/types.ts';
import type { VideoModelEntry } from '../../providers/types.ts';
import { request, type Ask } from './channel.ts';

/** Clips and the tools that work on them. */
export const CLIPS_REQUESTS = {
  listVideoModels: request<() => VideoModelEntry[]>('video:listModels'),
  generateVideo: request<(wish: ClipWish) => ForShot<ShotVideoResult>>('video:generateForShot'),
  cancelVideo: request<(shotId: string) => Answer>('video:cancel'),
  generateVideoBatch: request<(batch: ClipBatch) => BatchAnswer>('video:generateBatch'),
  cancelVideoBatch: request<() => { ok: boolean }>('video:cancelBatch'),
  restoreVideoVersion: request<(wish: { shotId: string; relPath: string }) => Answer<{ video: string }>>('video:restoreVersion'),
  pickVideo: request<() => { path: string; name: string } | null>('file:pickVideo'),
  extractFrame: request<(wish: { src: string; atSec?: number; alpha?: boolean }) => ClipFrame>('video:extractFrame'),
  splitClipToShots: request<(wish: SplitWish) => SplitClip>('video:splitClipToShots'),
  compositePreview: request<Ask>('video:compositePreview'),
  compositeRender: request<Ask>('video:composite'),
  aiMatte: request<Ask>('video:aiMatte'),
  aiMerge: request<Ask>('video:aiMerge'),
};
