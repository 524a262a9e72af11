/*
 * Changes the media of a shot: a picked image or clip, its first and last frame, and the removal
 * of the last two kinds of link. The pickers wait for the choice first and look the shot up by id
 * afterwards, so the change is built from the shot as it is then. The with… helpers work out what
 * changes, and editCard takes it under a label. Publishing at the end makes the operations
 * callable by name.
 */
import { isAbsolutePath } from '../../../core/fileNames.ts';
import { emptyClip, emptyEndFrame } from '../../../generation/shotGen/history.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { toast } from '../common/toast.ts';
import { chooseMedia } from './chooseMedia.ts';
import { editCard } from './editCard.ts';
import { findShot } from './lookups.ts';
import { withFirstFrame, withLastFrame, withMedia, withPicked } from './pickedMedia.ts';

/** Files put into a shot, or taken out, on its card or in its menu. The shot may be gone once a file is chosen. */

const READING_MS = 5000;

async function pickImg(shotId: string): Promise<void> {
  const chosen = await chooseMedia();
  const shot = findShot(shotId);
  if (!chosen || !shot) return;
  const { src, video, seconds } = chosen;
  // Seconds that are missing or 0 spread nothing, so no duration is added here; a clip of 8
  // seconds adds duration 8, and the toast says 8s.
  editCard(video ? 'Set video' : 'Set image', shot, { ...withPicked(shot, chosen), ...(seconds && { duration: seconds }) });
  if (video) toast(`✓ VIDEO SET${seconds ? ` · ${seconds}s` : ''} — click ▶ to play`, READING_MS);
  else toast(`BILD GESETZT (${isAbsolutePath(src) ? 'absolute' : 'relativ'})`);
}

async function pickFirstFrame(shotId: string): Promise<void> {
  const chosen = await chooseMedia();
  const shot = findShot(shotId);
  if (!chosen || !shot) return;
  editCard('Set first frame', shot, withFirstFrame(shot, chosen.src));
  toast('✓ FIRST FRAME SET');
}

async function pickLastFrame(shotId: string): Promise<void> {
  const chosen = await chooseMedia();
  const shot = findShot(shotId);
  if (!chosen || !shot) return;
  editCard('Set last frame', shot, withLastFrame(shot, chosen.src));
  toast('✓ LAST FRAME SET');
}

function clearLastFrame(shotId: string): void {
  const shot = findShot(shotId);
  // Covers a shot that is gone as well as one without a last frame: neither gets an edit or a
  // toast.
  if (!shot?.srcLast) return;
  editCard('Clear last frame', shot, withMedia(shot, emptyEndFrame));
  toast('✓ Last frame cleared');
}

const REMOVE_VIDEO =
  'The card becomes an image shot again (the ▶ disappears) and the lightbox shows ' +
  'the still. The video FILE stays on disk — only the link is removed. Undo with Ctrl+Z.';

async function removeShotVideo(shotId: string): Promise<void> {
  if (!findShot(shotId)?.video) return;
  if (!(await ask({ title: 'Remove the video from this shot?', message: REMOVE_VIDEO, yes: 'Remove', danger: true }))) return;
  // Looked up again, since the shot or its video may have gone while the question stood open; the
  // first check only spares a needless question.
  const shot = findShot(shotId);
  if (!shot?.video) return;
  editCard('Remove video', shot, withMedia(shot, emptyClip));
  toast('✓ Video removed — image kept (file stays on disk)');
}

publish({ pickImg, pickFirstFrame, pickLastFrame, clearLastFrame, removeShotVideo });
