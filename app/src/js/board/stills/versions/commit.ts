import { hadBy } from '../../../../../generation/shotGen/history.ts';
import type { Slot, VariantMode } from '../../../../../generation/types.ts';
import { api } from '../../../common/api.ts';
import { topDialog } from '../../../common/dialog.ts';
import { publish } from '../../../common/operations.ts';
import { toast } from '../../../common/toast.ts';
import { theLookOf } from '../../../common/film/asked.ts';
import { patchCard } from '../../drawing/index.ts';
import { writeThroughMain } from '../../persistence/throughMain.ts';
import { findShot } from '../../lookups.ts';
import { bumpCacheVer } from '../../thumbnails.ts';
import { tellGone } from '../../goneWithStill.ts';
import { tellGenError } from '../../../common/failures.ts';

/** Pictures and clips that are there already, put where they are wanted. What they replace stays in the shot's history. */

const READING_MS = 6000;

export function showAnew(shotId: string): void {
  bumpCacheVer(shotId);
  patchCard(shotId);
}

const STEPS: Readonly<Record<VariantMode, string>> = Object.freeze({ replace: 'Set image', first: 'Set first frame', last: 'Set last frame' });

const PLACED: Readonly<Record<VariantMode, string>> = Object.freeze({
  replace: '✓ Image updated',
  first: '✓ FIRST frame set',
  last: '✓ LAST frame set',
});

/** Closes the dialog that the picture was chosen in. */
async function useEditImageResult(shotId: string, relPath: string, mode: VariantMode, model?: string): Promise<void> {
  const dialog = topDialog();
  const before = findShot(shotId);
  const had = before && hadBy(before);
  const placed = await writeThroughMain(STEPS[mode], theLookOf(shotId), () => api.commitVariant({ shotId, relPath, mode, model }));
  if (!placed.ok) return tellGenError(placed.error);
  showAnew(shotId);
  dialog?.close();
  if (placed.clearedLast) toast('✓ Bild übernommen — das gesetzte Endbild (First+Last) wurde dabei entfernt', READING_MS);
  else toast(PLACED[mode]);
  // Of the last frame its user has just read.
  if (had) tellGone({ ...had, srcLast: '' }, findShot(shotId));
}

async function flipShotImage(shotId: string, axis?: 'horizontal' | 'vertical', source?: Slot): Promise<void> {
  const before = findShot(shotId);
  const had = before && hadBy(before);
  const mirrored = await writeThroughMain('Mirror image', theLookOf(shotId), () => api.flipImage({ shotId, axis, source }));
  if (!mirrored.ok) return tellGenError(mirrored.error);
  showAnew(shotId);
  const done = `✓ ${mirrored.field === 'srcLast' ? 'Last frame' : 'Image'} mirrored — the original is kept in Image versions`;
  toast([done, mirrored.note].filter(Boolean).join('\n'), READING_MS);
  if (had) tellGone(had, findShot(shotId));
}

async function useVideoVersion(shotId: string, relPath: string): Promise<void> {
  const dialog = topDialog();
  const restored = await writeThroughMain('Use earlier clip', theLookOf(shotId), () => api.restoreVideoVersion({ shotId, relPath }));
  if (!restored.ok) return toast(`Could not restore clip: ${restored.error || 'unknown error'}`);
  showAnew(shotId);
  dialog?.close();
  toast('✓ Clip restored');
}

publish({ useEditImageResult, flipShotImage, useVideoVersion });
