import { rowsTooMany } from '../../../../film/dialogue.ts';
import { closeModal, modalData, openModal, setModalData } from '../../common/dialog.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { edit } from '../edit.ts';
import { editCard } from '../editCard.ts';
import { findLayer, findShot } from '../lookups.ts';
import type { BoardShot } from '../state.ts';
import type { Editing } from './editing.ts';
import { readForm } from './fields.ts';
import { shotForm, shotFormFooter } from './markup.ts';
import { renderShotAudioRow } from './media.ts';
import { addedShot, editsOf, formOf, type ShotForm } from './shotForm.ts';

export { deleteShot } from './deleting.ts';
export { refreshShotEditGrade } from './gradeState.ts';

function open(title: string, shot: BoardShot | undefined, footer: ReturnType<typeof shotFormFooter>): void {
  openModal(title, shotForm(shot), footer, 'wide');
  setModalData({ shotId: shot?.id, opened: formOf(shot) } satisfies Editing);
  renderShotAudioRow();
}

export const openAddShot = (layerId: string): void => open('SHOT ADD', undefined, shotFormFooter('add', layerId));

export function editShot(shotId: string): void {
  const shot = findShot(shotId);
  if (shot) open('SHOT EDIT', shot, shotFormFooter('edit', shotId));
}

/** Says that the form has reached the shot, and what of it has not. */
function confirmSaved(done: string, { spoken }: ShotForm): void {
  const tooMany = 'dialogue' in spoken ? rowsTooMany(spoken.dialogue) : 0;
  toast(tooMany ? `⚠ ${done}, but a dialogue holds 12 lines: the last ${tooMany} were left out` : done);
}

function confirmAddShot(layerId: string): void {
  const layer = findLayer(layerId);
  if (!layer) return;
  const { opened, picked } = modalData<Editing>() as Editing;
  const form = readForm(opened);
  closeModal();
  edit('Add shot', () => layer.shots.push(addedShot(form, picked)));
  confirmSaved('SHOT ADDED', form);
}

function confirmEditShot(shotId: string): void {
  const shot = findShot(shotId);
  if (!shot) return;
  const { opened, picked } = modalData<Editing>() as Editing;
  const form = readForm(opened);
  closeModal();
  editCard('Edit shot', shot, editsOf(form, opened, shot, picked));
  confirmSaved('SAVED', form);
}

/** Ctrl+Enter in any field does what the dialog's main button does. */
function saveShotByKey({ key, ctrlKey, metaKey }: KeyboardEvent): void {
  if (key === 'Enter' && (ctrlKey || metaKey)) byId('modal-ftr').querySelector<HTMLElement>('.accent')!.click();
}

publish({ openAddShot, editShot, confirmAddShot, confirmEditShot, saveShotByKey });
