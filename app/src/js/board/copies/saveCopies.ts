/*
 * Looks up a shot, has its still or its clip exported, and tells the user where it went.
 */
import { CANCELLED, type Answer } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { findShot } from '../lookups.ts';

/** A shot's still or clip, copied to wherever the user wants it. */

const READING_MS = 5000;

/**
 * `name` is put directly before the next word and so brings its own space: 'VIDEO ' gives “✓ VIDEO
 * EXPORTED”, and an empty name “✓ EXPORTED”. Cancelling is passed over in silence.
 */
function tell(name: string, answer: Answer<{ path: string }>): void {
  if (answer.ok) toast(`✓ ${name}EXPORTED — ${answer.path}`, READING_MS);
  else if (answer.error !== CANCELLED) toast(`${name}EXPORT FAILED: ${answer.error}`);
}

export async function exportShotImage(shotId: string): Promise<void> {
  // An unknown shot ends like one without a still, in “NO IMAGE”. A shot without a code is
  // exported with an empty one.
  const { src, code: shotCode = '' } = findShot(shotId) ?? {};
  if (!src) return toast('NO IMAGE');
  tell('', await api.exportShotImage({ src, shotCode }));
}

export async function exportShotVideo(shotId: string): Promise<void> {
  const { video, code: shotCode = '' } = findShot(shotId) ?? {};
  if (!video) return toast('NO VIDEO');
  tell('VIDEO ', await api.exportShotVideo({ video, shotCode }));
}

// The clip's export is not published here; it is reached by import.
publish({ exportShotImage });
