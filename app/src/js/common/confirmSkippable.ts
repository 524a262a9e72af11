import { html, type Markup } from '../../../core/escape.ts';
import { closeModal, modalData, openModal, setModalData } from './dialog.ts';
import { byId } from './elements.ts';
import { publish } from './operations.ts';
import { readPreference, writePreference } from './preferences.ts';

type Question = { storageKey: string; onConfirm: () => void };

/** Asks before something is deleted, unless the user has had enough of the question on this computer. */
export function confirmSkippable(title: string, message: Markup, storageKey: string, onConfirm: () => void): void {
  if (readPreference(storageKey) === '1') return onConfirm();
  openModal(title, html`${message}
    <label class="tick"><input type="checkbox" id="cf-skip"> Don't ask me again on this computer</label>`, html`
    <button class="button" data-click="closeModal">Cancel</button>
    <button class="button danger" id="cf-ok" data-click="confirmDeletion">Delete</button>`);
  setModalData({ storageKey, onConfirm } satisfies Question);
}

publish({
  confirmDeletion() {
    const { storageKey, onConfirm } = modalData<Question>();
    if (storageKey && byId<HTMLInputElement>('cf-skip').checked) writePreference(storageKey, '1');
    closeModal();
    onConfirm?.();
  },
});
