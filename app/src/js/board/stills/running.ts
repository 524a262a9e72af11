import { html, type Markup } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import type { Dialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import type { Making } from '../drawing/index.ts';

/** What a dialog shows while it waits for a provider, and how the user stops that. */

type Run = {
  making: Making;
  shotId: string;
  /** Stands in place of the main button. */
  caption: string;
  /** Comes back afterwards, for another try. */
  footer: Markup;
};

const nameOf = (making: Making, shotId: string): string => `${making} ${shotId}`;

/** What was stopped, perhaps while the film was still being saved and nothing was asked for yet. */
const stopped = new Set<string>();

/**
 * The answer comes also when the dialog was closed meanwhile. `isWanted` tells the work, right before it orders, whether
 * anybody still wants that.
 */
export async function whileMaking<T>(
  dialog: Dialog,
  { making, shotId, caption, footer }: Run,
  work: (isWanted: () => boolean) => Promise<T>,
): Promise<T> {
  const name = nameOf(making, shotId);
  stopped.delete(name);
  dialog.update({
    footer: html`
      <button class="button danger" data-click="stopMaking" data-a0="s:${making}" data-a1="s:${shotId}" data-a2="@t">CANCEL GENERATION</button>
      <button class="button accent" disabled>⏳ ${caption}</button>`,
  });
  try {
    return await work(() => dialog.isOpen() && !stopped.has(name));
  } finally {
    stopped.delete(name);
    dialog.update({ footer });
  }
}

/** The work itself then answers that it was cancelled. */
function cancel(making: Making, shotId: string): Promise<unknown> {
  stopped.add(nameOf(making, shotId));
  return (making === 'still' ? api.cancelImage(shotId) : api.cancelVideo(shotId)).catch(() => undefined);
}

async function stopMaking(making: Making, shotId: string, button: HTMLButtonElement): Promise<void> {
  button.disabled = true;
  button.textContent = 'CANCELLING…';
  await cancel(making, shotId);
}

publish({ stopMaking });
