import { isUnmatched, letGoOf, UNMATCHED } from '../../../generation/shotGen/history.ts';
import type { Shot } from '../../../project/records.ts';
import { toast } from '../common/toast.ts';

const READING_MS = 7000;

const GONE = {
  clip: 'Old video removed — it was from the previous image. Generate the video again when ready. The old one is kept in “Video versions…”.',
  'last frame': 'Old last frame removed — it belonged to the previous image. It is kept in “Image versions…”.',
};

type Had = Pick<Shot, 'src' | 'srcLast' | 'video' | 'grade'>;

/** Says what a new picture has cost a shot: what was made from the old one, or measured on it. */
export function tellGone(had: Had, now: Had | null): void {
  if (!now) return;
  const lost = [...letGoOf(had, now).map((what) => GONE[what]), ...(isUnmatched(had, now) ? [UNMATCHED] : [])];
  if (lost.length) toast(lost.map((words) => `⚠ ${words}`).join('\n'), READING_MS);
}
