/*
 * Copies people from another project in two steps. importCharsFromProject has a project picked and
 * lists whom it found, which changes nothing in the film; runImportChars then sends the ticked ids
 * through changeCast. The folder travels from one step to the other in the dialog's data.
 */
import { CANCELLED, messageOf } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import type { FoundCharacter } from '../../../../generation/cast/types.ts';
import { api } from '../../common/api.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { changeCast } from './changing.ts';
import { shownColour } from './markup.ts';

/** People of another film, with their pictures. */

const DESCRIPTION_LENGTH = 90;
/**
 * The message stays longer when it also has to tell of missing pictures.
 */
const DONE_MS = 5000;
const MISSING_MS = 9000;

/**
 * Whoever has a namesake here starts unticked, so taking them over needs a deliberate click. The
 * ending follows the number: 1 gives "Referenzbild", 0 or 3 give "Referenzbilder". The colour
 * comes from a foreign project and goes into a style, hence shownColour.
 */
const row = ({ id, name, description, color, refCount, exists }: FoundCharacter): Markup => html`
  <li><label class="tick ${exists && 'known'}">
    <input type="checkbox" value="${id}" ${!exists && html`checked`}>
    <span style="color:${shownColour(color)}">●</span>
    <b>${name}</b>
    <small>${refCount} Referenzbild${refCount !== 1 && 'er'}${exists && html` · <b>Name schon vorhanden</b>`}</small>
    <span>${description.slice(0, DESCRIPTION_LENGTH)}</span>
  </label></li>`;

async function importCharsFromProject(): Promise<void> {
  // A call that throws is turned into an ordinary refusal, so the next line deals with both.
  const source = await api.pickCharSourceProject().catch((error: unknown) => ({ ok: false as const, error: messageOf(error) }));
  // Cancelling can arrive as this error or as `cancelled` on a good answer. Either way it ends
  // without a message.
  if (!source.ok) return source.error === CANCELLED ? undefined : toast(`⚠ ${source.error || 'Could not read that project'}`);
  if (source.cancelled) return;
  const { folder, projectName, characters } = source;
  if (!characters.length) return toast('That project has no characters.');
  openDialog<{ folder: string }>({
    title: `IMPORT CHARACTERS — ${projectName}`,
    body: html`
      <p class="hint">The selected characters are copied into this project <b>together with their reference images</b> — the image
        files are duplicated, the source project stays unchanged. Nobody is overwritten: whoever is here under the same name without
        pictures gets these, and beside one who has pictures the copy is added as “Name (2)”.</p>
      <ul class="found-people">${characters.map(row)}</ul>`,
    footer: html`
      <button class="button" data-click="closeDialog">Abbrechen</button>
      <button class="button accent" data-click="runImportChars" data-a0="@t">IMPORT</button>`,
    data: { folder },
  });
}

async function runImportChars(button: HTMLButtonElement): Promise<void> {
  const dialog = topDialog<{ folder: string }>()!;
  // Each box carries the character's id as its value, so the ticked boxes are the whole choice.
  const ids = [...dialog.element.querySelectorAll<HTMLInputElement>('input:checked')].map(({ value }) => value);
  if (!ids.length) return toast('Nothing selected.');
  // The work starts here, and `working` is handed the promise already under way together with the
  // button.
  const importing = changeCast(() => api.importCharsFromProject({ folder: dialog.data.folder, ids }), { action: 'Import characters', failed: 'Import failed', mark: '⚠' });
  const answer = await working(button, 'IMPORT…', importing);
  // A failure has been told by changeCast, and the dialog keeps its ticks for another try.
  if (!answer) return;
  dialog.close();
  const { imported, copied, missingCount } = answer;
  const missing = missingCount ? ` · ${missingCount} Referenz(en) fehlten im Quellprojekt` : '';
  toast(`✓ ${imported.length} character(s) imported · ${copied} image(s) copied${missing}`, missingCount ? MISSING_MS : DONE_MS);
}

publish({ importCharsFromProject, runImportChars });
