/*
 * Draws one dialog with the story bible, the cast and the style of the open project, and saves the
 * bible from it. Cast and style are there to be read; the textarea is the one thing to edit.
 * Saving goes through write, which has the board saved and then sends the bible, and the project
 * is reloaded from disk before the dialog closes. The buttons in the footer reach the functions by
 * the names published at the end.
 */
import { answering } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { safeColour } from '../../../../core/values.ts';
import type { Character } from '../../../../project/records.ts';
import { USUAL_COLOUR } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';
import { closeDialog, openDialog, topDialog } from '../../common/dialog.ts';
import { ic } from '../../common/icons.ts';
import { callOperation, publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { reloadProjectFromDisk, saveAll } from '../persistence/index.ts';
import { openProject } from '../state.ts';

/** What feeds every shot of the film, in one place. Only the bible is written here. */

const DESCRIPTION_LENGTH = 90;

/**
 * Shown as the placeholder while the textarea is empty, so it is not part of the value that gets
 * saved.
 */
const EXAMPLE = `Nela: woman, 34, yellow oilskin coat, scar through one eyebrow
Tobias: man, 61, grey beard, navy wool jumper, brass key on a cord
The car: small silver hatchback, dented rear door, faded roof
The street: narrow, wet cobbles, brick fronts, one green door`;

/**
 * A description of 120 characters shows its first 90 and an ellipsis; one of exactly 90 is shown
 * whole. The colour goes through safeColour because it ends up inside a style attribute.
 */
const castRow = ({ name, description, color, references }: Character): Markup => html`
  <li>
    <span style="color:${safeColour(color, USUAL_COLOUR)}">●</span>
    <b>${name || 'Character'}</b>
    <span>${description.slice(0, DESCRIPTION_LENGTH) || 'No description'}${description.length > DESCRIPTION_LENGTH && '…'}</span>
    <small>${references.length} ref</small>
  </li>`;

const report = (label: string, value: string | undefined): Markup => html`<dt>${label}</dt><dd>${value || '—'}</dd>`;

/**
 * The reference model is named just where it differs: key 'a' with refKey 'b' gives both, 'a' with
 * 'a' gives 'a' alone. Without a key, refKey is not looked at.
 */
function imageModel(): string {
  const { key, refKey } = openProject().ai.image?.modelAnchor ?? {};
  if (!key) return 'not anchored — every generation uses whatever is set in Settings';
  return refKey && refKey !== key ? `${key}  ·  with references: ${refKey}` : key;
}

/**
 * The bible shown is characterContext, or additionalContext when that is empty or missing. The
 * HTML parser drops a line break right after the textarea tag, so one is put in front of the text:
 * a bible that begins with an empty line keeps it.
 */
function openContextBrain(): void {
  const { ai, characters, cutGenre, narrationVoiceId } = openProject();
  openDialog({
    title: 'CONTEXT — STORY BIBLE',
    size: 'wide',
    body: html`
      <section class="field">
        <label class="label" for="cb-bible">STORY BIBLE
          <small>— goes into EVERY shot. One line per subject, form <code>NAME: short visual anchor</code>. Identity only (colour,
            shape, age, clothing) — no camera, no lighting, no plot. Short and concrete beats long and vague.</small></label>
        <textarea class="input" id="cb-bible" rows="8" spellcheck="false"
          placeholder="${EXAMPLE}">${'\n'}${ai.image?.characterContext || ai.additionalContext}</textarea>
        <p class="hint">Editing this is free. It changes what every future generation sends — nothing is re-rendered until you
          generate a shot.</p>
      </section>
      <section class="field">
        <h3 class="label">CAST <small>— people with reference images stay consistent across shots. Managed in the Characters
          Library.</small></h3>
        ${characters.length
          ? html`<ul class="cast-rows">${characters.map(castRow)}</ul>`
          : html`<p class="hint">No characters yet. The bible above is then the only thing keeping people, places and props
              consistent across shots.</p>`}
      </section>
      <section class="field">
        <h3 class="label">STYLE &amp; TONE <small>— the look the whole film is generated in.</small></h3>
        <dl class="film-style">
          ${report('Look / preset', ai.preset)}
          ${report('Editing genre', cutGenre)}
          ${report('Narrator voice', narrationVoiceId && 'set')}
          ${report('Image model', imageModel())}
        </dl>
      </section>`,
    footer: html`
      <button class="button" data-click="closeDialog">Close</button>
      <button class="button" data-click="contextOpenCharacters">${ic('users')} Characters Library</button>
      <button class="button accent" data-saves data-click="saveContextBrain" data-a0="@t">Save bible</button>`,
  });
}

/**
 * The board goes to disk first because saveContextBrain reloads the project from there afterwards.
 */
async function write(text: string) {
  // Whether the rest of the board can be saved just now has nothing to do with the bible.
  await saveAll();
  return api.saveContextBible(text);
}

async function saveContextBrain(button: HTMLButtonElement): Promise<void> {
  // Held from the start, so the close below hits this dialog even if another one has opened during
  // the save.
  const dialog = topDialog()!;
  const { value } = dialog.element.querySelector('textarea')!;
  const answer = await working(button, '⏳ SAVING…', answering(() => write(value)));
  // A refusal leaves the dialog open with the text still in it, and nothing is reloaded.
  if (!answer.ok) return toast(`ERROR: ${answer.error || 'save failed'}`);
  await reloadProjectFromDisk();
  dialog.close();
  toast('CONTEXT SAVED');
}

function contextOpenCharacters(): void {
  closeDialog();
  callOperation('openCharactersLibrary');
}

publish({ openContextBrain, saveContextBrain, contextOpenCharacters });
