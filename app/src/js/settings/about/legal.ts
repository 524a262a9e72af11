import { html } from '../../../../core/escape.ts';
import '../../common/agreement.ts';
import { openDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';

type LegalText = { title: string; text: string };

/** Whoever ships the studio fills in the texts, paragraphs apart by an empty line. */
export const LEGAL_TEXTS: Readonly<Record<string, LegalText>> = {
  IMPRESSUM: { title: 'IMPRESSUM', text: '' },
  DATENSCHUTZ: { title: 'DATENSCHUTZERKLÄRUNG', text: '' },
  AGB: { title: 'ALLGEMEINE GESCHÄFTSBEDINGUNGEN (AGB)', text: '' },
  WIDERRUF: { title: 'WIDERRUFSBELEHRUNG', text: '' },
};

const MISSING = 'This build of ZEMRO comes without this text. It is up to whoever distributes the build to add it.';

publish({
  openLegal(name: string) {
    const { title, text } = LEGAL_TEXTS[name]!;
    openDialog({
      title,
      body: html`${(text || MISSING).split('\n\n').map((paragraph) => html`<p>${paragraph}</p>`)}`,
      footer: html`<button class="button" data-click="closeDialog" autofocus>CLOSE</button>`,
    });
  },
});
