import { api } from '../../common/api.ts';
import { topDialog } from '../../common/dialog.ts';
import { byId, typeInto } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { chooseMedia } from '../chooseMedia.ts';
import { toSrc } from '../media.ts';
import type { Editing } from './editing.ts';

/** The picture and the sound in the open editor. Neither reaches the shot before the form is saved. */

const READING_MS = 5000;

const fill = (id: string, value: string): void => typeInto(byId<HTMLInputElement>(id), value);

function updatePreview(path: string): void {
  const image = byId<HTMLImageElement>('modal-thumb-preview');
  image.classList.remove('broken');
  image.src = toSrc(path.trim());
  image.parentElement!.hidden = !path.trim();
  byId('dz').hidden = Boolean(path.trim());
}

async function modalPickFile(): Promise<void> {
  const editor = topDialog<Editing>();
  const chosen = await chooseMedia();
  // The editor may have been closed while a frame was taken.
  if (!chosen || !editor?.isOpen()) return;
  editor.data.picked = chosen;
  if (chosen.seconds) fill('sf-duration', String(chosen.seconds));
  fill('sf-src', chosen.src);
  const length = chosen.seconds ? ` · ${chosen.seconds}s` : '';
  toast(`✓ ${chosen.video ? 'VIDEO' : 'IMAGE'} SELECTED${length} — click SAVE to apply`, READING_MS);
}

/** Follows the path of the sound with what can be done with it. */
export function renderShotAudioRow(): void {
  const path = byId<HTMLInputElement>('sf-audio').value.trim();
  byId('sf-audio-clear').hidden = !path;
  const player = byId<HTMLAudioElement>('sf-audio-player');
  player.pause();
  player.hidden = !path;
  if (path) player.src = toSrc(path);
}

async function pickShotAudio(): Promise<void> {
  const editor = topDialog<Editing>();
  const sound = await api.pickAudio(editor?.data.shotId ?? 'new');
  if (!sound || !editor?.isOpen()) return;
  if (!sound.ok) return toast(`AUDIO ERROR: ${sound.error}`);
  fill('sf-audio', sound.relativePath);
  toast('✓ AUDIO ATTACHED — save to apply');
}

function clearShotAudio(): void {
  fill('sf-audio', '');
  toast('AUDIO REMOVED — save to apply');
}

publish({ updatePreview, modalPickFile, renderShotAudioRow, pickShotAudio, clearShotAudio });
