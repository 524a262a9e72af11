/*
 * Puts the counts of a finished copy into one line of text, leaving out whatever is zero.
 */
import { count } from '../../../../core/count.ts';
import type { CollectStats } from '../../../../project/types.ts';

export function collectSummary(stats: CollectStats): string {
  const { filesCopied, imagesCopied, videosCopied, audioCopied, storyVideos, absoluteFixed, skippedOld = 0, missing } = stats;
  // A count of zero makes its entry 0, which `filter(Boolean)` removes. Three files with one
  // image, one video and no audio give “3 files — 1 image · 1 video”. The first entry stays even
  // when everything is zero.
  return [
    `✓ COLLECTED — ${filesCopied} files — ${count(imagesCopied, 'image')}`,
    videosCopied && count(videosCopied, 'video'),
    audioCopied && `${audioCopied} audio`,
    storyVideos && `🎬 ${storyVideos} clip(s) → “Storyboard Videos” (in order)`,
    absoluteFixed && `${absoluteFixed} external file(s) pulled in`,
    skippedOld && `${skippedOld} old version(s) skipped`,
    missing.length && `⚠ ${missing.length} not found`,
  ]
    .filter(Boolean)
    .join(' · ');
}
