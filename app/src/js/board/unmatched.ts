import { isUnmatched, UNMATCHED } from '../../../generation/shotGen/history.ts';
import type { Shot } from '../../../project/records.ts';
import { toast } from '../common/toast.ts';

const READING_MS = 7000;

/** Says so where a new still has cost a shot the match that was measured on the old one. */
export function tellUnmatched(had: Pick<Shot, 'grade'>, now: Pick<Shot, 'grade'> | null): void {
  if (now && isUnmatched(had, now)) toast(`⚠ ${UNMATCHED}`, READING_MS);
}
