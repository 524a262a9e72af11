import { html } from '../../../../core/escape.ts';
import type { KeptSheet } from '../../../../generation/sheets/types.ts';
import { api } from '../../common/api.ts';
import { openDialog, type Dialog } from '../../common/dialog.ts';
import { afterRender, reveal } from '../drawing/index.ts';
import { openProject } from '../state.ts';
import { LIBRARY_FOOTER, libraryBody } from './markup.ts';
import { showPictures } from '../smallPictures.ts';

/** The dialog that shows the cast, as the board's film has it at any time. */

let dialog: Dialog | undefined;
let kept: KeptSheet[] = [];
let shown = '';

export const keptSheets = (): readonly KeptSheet[] => kept;

/** Gives the keys back to the control that had them, or to its neighbours when it is gone. */
function followFocus(box: HTMLElement, before: Element | null): void {
  const card = before?.closest<HTMLElement>('.person')?.dataset.person;
  const same = [...box.querySelectorAll('button')].find((button) => button.isEqualNode(before));
  (same ?? box.querySelector<HTMLElement>(`[data-person="${CSS.escape(card ?? '')}"] .photo-add`))?.focus({ preventScroll: true });
}

function draw(): void {
  if (!dialog?.isOpen()) return;
  const body = libraryBody(openProject().characters, kept);
  if (String(body) === shown) return;
  shown = String(body);
  const before = document.activeElement;
  const hadKeys = dialog.element.contains(before);
  dialog.update({ body });
  void showPictures(dialog.element);
  if (hadKeys) followFocus(dialog.element, before);
}

afterRender(draw);

/** Brings somebody into sight who may stand below the others. */
export const revealPerson = (id: string): void =>
  reveal(dialog?.element.querySelector(`[data-person="${CSS.escape(id)}"]`));

/** Looks for finished sheets that nobody has, and shows them with the cast. */
export async function refreshLibrary(): Promise<void> {
  kept = await api.listKeptSheets().catch(() => []);
  draw();
}

export function openCharactersLibrary(): void {
  if (dialog?.isOpen()) return;
  shown = '';
  dialog = openDialog({ title: 'CHARACTERS LIBRARY', size: 'wide', body: html``, footer: LIBRARY_FOOTER });
  draw();
  void refreshLibrary();
}
