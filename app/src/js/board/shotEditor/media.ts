import { api } from '../../common/api.ts';
import { modalData } from '../../common/dialog.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { chooseMedia } from '../chooseMedia.ts';
import { toSrc } from '../media.ts';
import type { Editing } from './editing.ts';

/** The picture and the sound in the open editor. Neither reaches the shot before the form is saved. */

const READING_MS = 5000;

function updatePreview(path: string): void {
  const image = byId<HTMLImageElement>('modal-thumb-preview');
  image.classList.remove('broken');
  image.src = toSrc(path.trim());
  image.parentElement!.hidden = !path.trim();
  byId('dz').hidden = Boolean(path.trim());
}

async function modalPickFile(): Promise<void> {
  const editing = modalData<Editing>();
  const chosen = await chooseMedia();
  // The editor may have been closed while a frame was taken.
  if (!chosen || modalData() !== editing) return;
  editing.picked = chosen;
  byId<HTMLInputElement>('sf-src').value = chosen.src;
  if (chosen.seconds) byId<HTMLInputElement>('sf-duration').value = String(chosen.seconds);
  updatePreview(chosen.src);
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

function setAudio(path: string): void {
  byId<HTMLInputElement>('sf-audio').value = path;
  renderShotAudioRow();
}

async function pickShotAudio(): Promise<void> {
  const editing = modalData<Editing>();
  const sound = await api.pickAudio(editing.shotId ?? 'new');
  if (!sound || modalData() !== editing) return;
  if (!sound.ok) return toast(`AUDIO ERROR: ${sound.error}`);
  setAudio(sound.relativePath);
  toast('✓ AUDIO ATTACHED — save to apply');
}

function clearShotAudio(): void {
  setAudio('');
  toast('AUDIO REMOVED — save to apply');
}

publish({ updatePreview, modalPickFile, renderShotAudioRow, pickShotAudio, clearShotAudio });
