import type { Answer } from '../../core/answers.ts';
import type {
  BatchAnswer, ClipBatch, ClipFrame, ClipWish, CompositeResult, CompositeWish, ForShot, KeyWish, MatteWish, MergeResult, MergeWish,
  ShotVideoResult, SplitClip, SplitWish, TakenFrame,
} from '../../generation/types.ts';
import type { VideoModelEntry } from '../../providers/types.ts';
import { request } from './channel.ts';

/** Clips and the tools that work on them. */
export const CLIPS_REQUESTS = {
  listVideoModels: request<() => VideoModelEntry[]>('video:listModels'),
  /** How long the spoken lines of shots need as the film is cut, by the ids of the shots. */
  lineSeconds: request<(shotIds: readonly string[]) => Record<string, number>>('video:lineSeconds'),
  generateVideo: request<(wish: ClipWish) => ForShot<ShotVideoResult>>('video:generateForShot'),
  cancelVideo: request<(shotId: string) => Answer>('video:cancel'),
  generateVideoBatch: request<(batch: ClipBatch) => BatchAnswer>('video:generateBatch'),
  cancelVideoBatch: request<() => { ok: boolean }>('video:cancelBatch'),
  restoreVideoVersion: request<(wish: { shotId: string; relPath: string }) => Answer<{ video: string }>>('video:restoreVersion'),
  pickVideo: request<() => { path: string; name: string } | null>('file:pickVideo'),
  extractFrame: request<(wish: { src: string; atSec?: number; alpha?: boolean }) => TakenFrame>('video:extractFrame'),
  splitClipToShots: request<(wish: SplitWish) => SplitClip>('video:splitClipToShots'),
  compositePreview: request<(wish: KeyWish & { previewSec?: number }) => ClipFrame>('video:compositePreview'),
  compositeRender: request<(wish: CompositeWish) => CompositeResult>('video:composite'),
  aiMatte: request<(wish: MatteWish) => Answer<{ mattePath: string }>>('video:aiMatte'),
  aiMerge: request<(wish: MergeWish) => MergeResult>('video:aiMerge'),
};
