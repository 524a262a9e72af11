import { rowsTooMany } from '../../../../film/speech/dialogue.ts';
import { openDialog, pressMainButton, topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { cardOf, reveal } from '../drawing/index.ts';
import { edit } from '../edit.ts';
import { editCard } from '../editCard.ts';
import { findLayer, findShot } from '../lookups.ts';
import { openProject } from '../state.ts';
import { forgetDraft, keepDraft, takeDraft } from './draft.ts';
import type { Editing } from './editing.ts';
import { readForm } from './fields.ts';
import { shotForm, shotFormFooter } from './markup.ts';
import { renderShotAudioRow } from './media.ts';
import { addedShot, editsOf, formOf, type ShotForm } from './shotForm.ts';

export { deleteShot } from './deleting.ts';
export { refreshShotEditGrade } from './gradeState.ts';

const READING_MS = 5000;

const tellGone = (what: 'shot' | 'layer'): void =>
  toast(`⚠ This ${what} was deleted meanwhile, so nothing was saved. What you typed stays here: copy what you need.`, READING_MS);

function open(editing: Editing, form = editing.opened): void {
  const { shotId = '', layerId = '' } = editing;
  const shot = findShot(shotId);
  const footer = shot ? shotFormFooter('edit', shotId) : shotFormFooter('add', layerId);
  openDialog<Editing>({
    title: shot ? 'SHOT EDIT' : 'SHOT ADD',
    body: shotForm(form, shot),
    footer,
    size: 'wide',
    data: { ...editing },
    onClose: forgetDraft,
  });
  renderShotAudioRow();
}

export const openAddShot = (layerId: string): void => open({ layerId, opened: formOf() });

export function editShot(shotId: string): void {
  const shot = findShot(shotId);
  if (shot) open({ shotId, opened: formOf(shot) });
}

/** Opens the editor as an earlier page left it, unless its shot or layer is gone. */
export function reopenEditor(): void {
  const draft = takeDraft();
  if (!draft || !(findShot(draft.shotId ?? '') ?? findLayer(draft.layerId ?? ''))) return;
  const { form, ...editing } = draft;
  open(editing, form);
  keepDraft();
  toast('✓ What you were typing is back. It is not saved yet.', READING_MS);
}

/** Says that the form has reached the shot, and what of it has not. */
function confirmSaved(done: string, { spoken }: ShotForm): void {
  const tooMany = 'dialogue' in spoken ? rowsTooMany(spoken.dialogue) : 0;
  toast(tooMany ? `⚠ ${done}, but a dialogue holds 12 lines: the last ${tooMany} were left out` : done);
}

function confirmAddShot(layerId: string): void {
  const layer = findLayer(layerId);
  if (!layer) return tellGone('layer');
  const editor = topDialog<Editing>()!;
  const { opened, picked } = editor.data;
  const form = readForm(opened);
  editor.close();
  const shot = addedShot(form, openProject().characters, picked);
  edit('Add shot', () => layer.shots.push(shot));
  reveal(cardOf(shot.id));
  confirmSaved('SHOT ADDED', form);
}

function confirmEditShot(shotId: string): void {
  const shot = findShot(shotId);
  if (!shot) return tellGone('shot');
  const editor = topDialog<Editing>()!;
  const { opened, picked } = editor.data;
  const form = readForm(opened);
  editor.close();
  editCard('Edit shot', shot, editsOf(form, opened, shot, openProject().characters, picked));
  confirmSaved('SAVED', form);
}

/** Ctrl+Enter in any field does what the dialog's main button does. */
function saveShotByKey({ key, ctrlKey, metaKey }: KeyboardEvent): void {
  if (key === 'Enter' && (ctrlKey || metaKey)) pressMainButton();
}

publish({ openAddShot, editShot, confirmAddShot, confirmEditShot, saveShotByKey });
