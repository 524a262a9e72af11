/*
 * Lays the licence text out as a numbered list in the shared dialog; its CLOSE button names
 * `closeEula`, which is the plain closing of that dialog.
 */
import { html } from '../../../core/escape.ts';
import { closeModal, openModal, setModalData } from '../common/dialog.ts';
import { byId } from '../common/elements.ts';
import { AGREEMENT } from './agreementText.ts';

export function openEula(): void {
  const { title, updated, sections, closing } = AGREEMENT;
  openModal(
    'END USER LICENSE AGREEMENT',
    html`
      <div class="agreement">
        <h3>${title}</h3>
        <p class="quiet">${updated}</p>
        <ol>${sections.map(({ title, text }) => html`<li><h4>${title}</h4><p>${text}</p></li>`)}</ol>
        <p>${closing}</p>
      </div>`,
    html`<button class="button" id="close-agreement" data-click="closeEula">CLOSE</button>`,
  );
  // Comes after `openModal`, as it concerns the dialog just opened: besides the button, Escape is
  // named as a way out.
  setModalData({ closesBy: ['escape'] });
  byId('close-agreement').focus();
}

export const closeEula = closeModal;
