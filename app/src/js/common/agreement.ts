/*
 * Shows the license agreement from AGREEMENT in a dialog that its CLOSE button or Escape closes.
 */
import { html } from '../../../core/escape.ts';
import { closeDialog, openDialog } from './dialog.ts';
import { AGREEMENT } from './agreementText.ts';
import { publish } from './operations.ts';

function openEula(): void {
  const { title, updated, sections, closing } = AGREEMENT;
  openDialog({
    title: 'END USER LICENSE AGREEMENT',
    body: html`
      <div class="agreement">
        <h3>${title}</h3>
        <p class="quiet">${updated}</p>
        <ol>${sections.map(({ title, text }) => html`<li><h4>${title}</h4><p>${text}</p></li>`)}</ol>
        <p>${closing}</p>
      </div>`,
    footer: html`<button class="button" data-click="closeEula" autofocus>CLOSE</button>`,
    closesBy: ['escape'],
  });
}

// The button names closeEula in its data-click; behind that name is the general closeDialog, which
// is not tied to this dialog.
publish({ openEula, closeEula: closeDialog });
