/*
 * Puts the outcome of collecting a film's files into one line, in which the counts of files and
 * images stand even at 0 and the other parts drop out when there is nothing to tell.
 */
import type { CollectStats } from '../../../project/types.ts';

const counted = (count: number, what: string): string => `${count} ${what}${count === 1 ? '' : 's'}`;

export function collectSummary(stats: CollectStats): string {
  const { filesCopied, imagesCopied, videosCopied, audioCopied, storyVideos, absoluteFixed, skippedOld = 0, missing } = stats;
  // A count of 0 is falsy and is filtered out before joining.
  return [
    `✓ COLLECTED — ${filesCopied} files — ${counted(imagesCopied, 'image')}`,
    videosCopied && counted(videosCopied, 'video'),
    audioCopied && `${audioCopied} audio`,
    storyVideos && `🎬 ${storyVideos} clip(s) → “Storyboard Videos” (in order)`,
    absoluteFixed && `${absoluteFixed} external file(s) pulled in`,
    skippedOld && `${skippedOld} old version(s) skipped`,
    missing.length && `⚠ ${missing.length} not found`,
  ]
    .filter(Boolean)
    .join(' · ');
}
