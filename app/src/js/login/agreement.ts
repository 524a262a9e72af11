import { html } from '../../../core/escape.ts';
import { byId } from '../common/elements.ts';
import { AGREEMENT } from './agreementText.ts';
import { closeDialog, showDialog } from './dialog.ts';

export function openEula(): void {
  const { title, updated, sections, closing } = AGREEMENT;
  showDialog({
    name: 'agreement',
    title: 'END USER LICENSE AGREEMENT',
    close: 'closeEula',
    body: html`
      <div class="agreement">
        <h3>${title}</h3>
        <p class="quiet">${updated}</p>
        <ol>${sections.map(({ title, text }) => html`<li><h4>${title}</h4><p>${text}</p></li>`)}</ol>
        <p>${closing}</p>
      </div>`,
    foot: html`<button class="button" id="close-agreement" data-click="closeEula">CLOSE</button>`,
  });
  byId('close-agreement').focus();
}

export const closeEula = closeDialog;
