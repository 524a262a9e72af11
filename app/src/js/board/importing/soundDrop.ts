/*
 * Lets a sound file be dropped on a card and attaches it to the shot of that card. While the drag
 * goes on, the card claims the event only if an audio file is in it; on the drop, the first sound
 * found is imported through the main process and its relative path is written to the shot. Events
 * without a sound are left to bubble on.
 */
import { forwardSlashes } from '../../../../core/fileNames.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { editCard } from '../editCard.ts';
import { findShot } from '../lookups.ts';
import { save } from '../persistence/index.ts';
import { highlight, isLeaving } from './highlight.ts';
import { droppedFiles, isSound } from './sources.ts';

/** A sound dropped on a card becomes the sound of its shot; everything else goes on to the layer around it. */

const IMPORTING_MS = 4000;

function handleShotDragOver(event: DragEvent, card: Element): void {
  // A drag tells the types of its files before the drop, but not their names.
  const hasSound = [...(event.dataTransfer?.items ?? [])].some(({ kind, type }) => kind === 'file' && type.startsWith('audio/'));
  if (!hasSound) return;
  event.preventDefault();
  // Without this the layer around the card would handle the same event and take the highlight for
  // itself.
  event.stopPropagation();
  highlight(card, 'audio-drop');
}

function handleShotDragLeave(event: DragEvent, card: Element): void {
  if (isLeaving(event, card)) highlight();
}

async function attachSound(shotId: string, file: File): Promise<void> {
  const path = await api.getFilePath(file);
  if (!path) return toast('AUDIO: could not resolve the file path');
  toast('Importing audio…', IMPORTING_MS);
  const sound = await api.importAudio(shotId, forwardSlashes(path));
  if (!sound?.ok) return toast(`AUDIO ERROR: ${sound?.error || 'import failed'}`);
  // Looked up only now, because the shot may have been deleted during the two waits above.
  const shot = findShot(shotId);
  if (!shot) return toast('AUDIO: shot no longer exists');
  editCard('Attach audio', shot, { audio: sound.relativePath });
  void save(true);
  toast('✓ AUDIO ATTACHED');
}

function handleShotAudioDrop(event: DragEvent, shotId: string): Promise<void> | undefined {
  // Names are known by now, so a file without an audio type can still count by its extension. Only
  // the first sound is used, and other files in the same drop are ignored, as the event stops
  // here.
  const sound = droppedFiles(event).find(({ file, isFolder }) => !isFolder && isSound(file));
  if (!sound) return undefined;
  event.preventDefault();
  event.stopPropagation();
  highlight();
  // A missing shot still uses up the drop, so the layer does not import anything in its place.
  return findShot(shotId) ? attachSound(shotId, sound.file) : undefined;
}

publish({ handleShotDragOver, handleShotDragLeave, handleShotAudioDrop });
