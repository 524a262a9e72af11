import { html, type Markup } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import type { Dialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { setAtWork, type Making } from '../drawing/index.ts';

/** What a dialog shows while it waits for a provider, and how the user stops that. */

type Run = {
  making: Making;
  shotId: string;
  /** Stands in place of the main button. */
  caption: string;
  /** Comes back afterwards, for another try. */
  footer: Markup;
};

/** The answer comes also when the dialog was closed meanwhile. */
export async function whileMaking<T>(dialog: Dialog, { making, shotId, caption, footer }: Run, work: () => Promise<T>): Promise<T> {
  dialog.update({
    footer: html`
      <button class="button danger" data-click="stopMaking" data-a0="s:${making}" data-a1="s:${shotId}" data-a2="@t">CANCEL GENERATION</button>
      <button class="button accent" disabled>⏳ ${caption}</button>`,
  });
  setAtWork(making, shotId, true);
  try {
    return await work();
  } finally {
    setAtWork(making, shotId, false);
    dialog.update({ footer });
  }
}

/** The work itself then answers that it was cancelled. */
async function stopMaking(making: Making, shotId: string, button: HTMLButtonElement): Promise<void> {
  button.disabled = true;
  button.textContent = 'CANCELLING…';
  await (making === 'still' ? api.cancelImage(shotId) : api.cancelVideo(shotId)).catch(() => undefined);
}

publish({ stopMaking });
