import { html, type Markup } from '../../../../../core/escape.ts';
import { messageOf } from '../../../../../core/answers.ts';
import { timeStamp } from '../../../../../core/ids.ts';
import { withReading } from '../../../../../film/shots/sketchReadings.ts';
import { api } from '../../../common/api.ts';
import { closeDialog, openDialog, topDialog, type Dialog } from '../../../common/dialog.ts';
import { publish } from '../../../common/operations.ts';
import { toast } from '../../../common/toast.ts';
import { editCard } from '../../editCard.ts';
import { findShot } from '../../lookups.ts';
import { toSrc } from '../../media.ts';
import { openProject } from '../../state.ts';
import { noteNow, readingFields } from '../reading.ts';
import { readPicture } from '../readPicture.ts';
import { boardPictures, type BoardPicture } from './boardPictures.ts';
import { controlOf, type Asking } from './form.ts';
import { showSending, showSendingIfOpen } from './showSending.ts';

/** The references that only this shot has. They are the film's own at once, whatever becomes of the dialog. */

const KINDS = Object.freeze({ sketch: '◈ sketch', ref: 'ref', still: 'still' });

const choice = ({ path, thumb, code, kind }: BoardPicture, shotId: string): Markup => html`
  <button class="thumb" data-click="attachBoardPicture" data-a0="s:${shotId}" data-a1="s:${path}">
    <img src="${toSrc(thumb ?? path)}" alt="" loading="lazy" decoding="async" data-error="zemroAddClass" data-a0="@t" data-a1="s:broken">
    <span data-kind="${kind}">${code || '—'} · ${KINDS[kind]}</span>
  </button>`;

function openBoardPictures(shotId: string): void {
  const found = boardPictures(openProject(), shotId);
  openDialog({
    title: 'FROM STORYBOARD',
    body: found.length
      ? html`
        <p class="hint">Click an image to attach it as a reference for this shot. The file is shared, not copied — removing it
          here never deletes the original.</p>
        <div class="thumbs">${found.map((picture) => choice(picture, shotId))}</div>`
      : html`<p class="hint">No other images in this project yet.</p>`,
    footer: html`<button class="button" data-click="closeDialog">Cancel</button>`,
    size: 'wide',
  });
}

function attachBoardPicture(shotId: string, path: string): void {
  closeDialog();
  const shot = findShot(shotId);
  if (!shot || shot.references.includes(path)) return;
  editCard('Attach reference', shot, { references: [...shot.references, path] });
  showSendingIfOpen();
  toast('✓ Reference attached from the storyboard');
}

const pickShotRef = (): void => topDialog()!.element.querySelector<HTMLElement>('input[type=file]')!.click();

async function addShotRef(input: HTMLInputElement, shotId: string): Promise<void> {
  const dialog = topDialog<Asking>()!;
  const [file] = input.files ?? [];
  const before = findShot(shotId);
  if (!file || !before) return;
  const name = `${before.code || 'ref'}_ref_${before.references.length}_${timeStamp()}`;
  try {
    const saved = await api.saveImageFromDataUrl(await readPicture(file), name, shotId, 'refs');
    if (!saved.ok) throw new Error(saved.error);
    const shot = findShot(shotId);
    if (!shot) return;
    editCard('Add reference', shot, { references: [...shot.references, saved.relativePath] });
    showSending(dialog);
  } catch (error) {
    toast(`Add reference failed: ${messageOf(error)}`);
  } finally {
    // The same file can be chosen again.
    input.value = '';
  }
}

function removeShotRef(shotId: string, index: number): void {
  const shot = findShot(shotId);
  if (!shot?.references[index]) return;
  const dialog = topDialog<Asking>()!;
  // Whatever comes next was never meant as the layout.
  const isLayout = index === 0;
  editCard('Remove reference', shot, { references: shot.references.toSpliced(index, 1), ...(isLayout && { compositionLock: undefined }) });
  if (isLayout) controlOf(dialog, 'comp-lock').checked = false;
  showSending(dialog);
  controlOf(dialog, 'add-ref').focus();
}

type Noting = { shotId: string; path: string; below: Dialog<Asking> };

function editRefNote(shotId: string, index: number): void {
  const shot = findShot(shotId);
  const path = shot?.references[index];
  if (!path) return;
  openDialog<Noting>({
    title: 'WHAT DOES THIS REFERENCE SHOW?',
    body: html`
      <div class="ref-noting">
        <img class="picture" src="${toSrc(path)}" alt="">
        <p>The model sees this as just another picture. Without a word about it, it reads it as a <b>style reference</b> — which is
          why an unexplained sketch has no effect. Say what it is and how to use it; it then travels with this image into every
          generation of this shot, <b>including batch runs</b>.</p>
      </div>
      ${readingFields(shot.refNotes?.[path])}`,
    footer: html`
      <button class="button" data-click="closeDialog">Cancel</button>
      <button class="button accent" data-saves data-click="saveRefNote">✓ Save note</button>`,
    data: { shotId, path, below: topDialog<Asking>()! },
  });
}

function saveRefNote(): void {
  const { shotId, path, below } = topDialog<Noting>()!.data;
  const note = noteNow();
  closeDialog();
  const shot = findShot(shotId);
  if (!shot) return;
  const { [path]: _before, ...others } = shot.refNotes ?? {};
  const refNotes = note ? { ...others, [path]: note } : others;
  const references = withReading(shot.references, path, note);
  editCard('Reference note', shot, { references, refNotes: Object.keys(refNotes).length ? refNotes : undefined });
  showSending(below);
  toast(note ? '✓ Note saved — it now travels with this image' : 'Note removed');
}

publish({ openBoardPictures, attachBoardPicture, pickShotRef, addShotRef, removeShotRef, editRefNote, saveRefNote });
