/*
 * Shows the library of director prompts and lets the user write, copy, change and delete their
 * own. loadPresets fills the shared list, draws the cards from it and passes the same entries on
 * to offerPresets. A click on a card looks its preset up in that list and opens either the editor
 * or a read-only view with the same fields. Saving and deleting don't touch the list themselves:
 * they load everything again after the app has agreed.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { safeColour } from '../../../core/values.ts';
import type { DirectorPreset } from '../../../film/directorPrompts/presetTypes.ts';
import { api } from '../common/api.ts';
import { openDialog, topDialog } from '../common/dialog.ts';
import { byId } from '../common/elements.ts';
import { ic } from '../common/icons.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { toast } from '../common/toast.ts';
import { offerPresets } from './defaults.ts';
import { card, line, type Section } from './section.ts';

const DEFAULT_COLOUR = '#888888';
/**
 * Counted in characters of the system prompt as typed, white space included.
 */
const SHORTEST_PROMPT = 50;

/**
 * Replaced as a whole by each load; editPreset finds the clicked preset here.
 */
let presets: DirectorPreset[] = [];

export const prompts: Section = {
  id: 'prompts',
  label: 'Director Prompts',
  icon: 'film',
  words: 'director prompts style horror drama action anime documentary',
  title: 'Director Prompts',
  line: 'Cinematic styles that guide Claude when generating storyboards. Built-in presets are read-only — duplicate to customize.',
  badge: html`<span class="badge" id="preset-count">0</span>`,
  content: html`
    ${card(
      { title: 'Create Custom Prompt' },
      line('Either write your own director persona, or let Claude generate one from a style description.'),
      html`<div class="buttons start">
        <button class="button accent" data-click="newPreset">${ic('plus')} NEW PROMPT</button>
        <button class="button" data-click="openPromptGenerator">${ic('sparkles')} GENERATE WITH AI</button>
      </div>`,
    )}
    <h3 class="part">Library</h3>
    <ul class="presets" id="presets"></ul>`,
};

/**
 * The colour can be any text the user typed and ends up in a style attribute, so it passes through
 * safeColour, with the default film colour to fall back on.
 */
const presetCard = ({ id, name, description, color, custom }: DirectorPreset): Markup => html`
  <li class="panel preset" data-words="${name} ${description}" style="--film:${safeColour(color, 'var(--film-default)')}">
    <button data-click="editPreset" data-a0="s:${id}">
      <span class="badge ${custom && 'accent'}">${custom ? 'CUSTOM' : 'BUILT-IN'}</span>
      <strong>${name}</strong>
      <span>${description}</span>
    </button>
  </li>`;

export async function loadPresets(): Promise<void> {
  presets = await api.listPrompts();
  byId('preset-count').textContent = String(presets.length);
  byId('presets').innerHTML = presets.map(presetCard).join('');
  // The ending tells the user's own presets from built-in ones of the same name: a custom "Noir"
  // is offered as "Noir (custom)", a built-in one as "Noir".
  await offerPresets(presets.map(({ id, name, custom }) => [id, custom ? `${name} (custom)` : name]));
}

type Draft = Pick<DirectorPreset, 'name' | 'color' | 'description' | 'systemPrompt'>;

const EMPTY: Draft = { name: '', color: DEFAULT_COLOUR, description: '', systemPrompt: '' };

/**
 * The name attributes are the keys of Draft, and typed finds the inputs again by them. Renaming
 * one here without the other breaks saving.
 */
const fieldsOf = (draft: Draft, readOnly: boolean): Markup => {
  const field = (name: keyof Draft, label: string): Markup => html`
    <label class="field"><span>${label}</span>
      <input class="input" name="${name}" value="${draft[name]}" ${readOnly && 'readonly'}></label>`;
  return html`
    <div class="fields">${field('name', 'Name')} ${field('color', 'Color (hex)')}</div>
    ${field('description', 'Short Description')}
    <label class="field"><span>System Prompt (director persona + schema)</span>
      <textarea class="input prompt" name="systemPrompt" rows="16" ${readOnly && 'readonly'}>${draft.systemPrompt}</textarea></label>`;
};

const close = html`<button class="button" data-click="closeDialog">Close</button>`;

/** What was typed into the editor on top. */
function typed(): Draft {
  // The cast relies on the dialog's element being a form. The read-only view has the same fields,
  // so this reads that one too.
  const form = topDialog()!.element as HTMLFormElement;
  const valueOf = (name: keyof Draft): string => (form.elements.namedItem(name) as HTMLInputElement).value;
  // An empty colour becomes the default grey. The system prompt is the one text left untrimmed, so
  // its line breaks at either end survive.
  return {
    name: valueOf('name').trim(),
    color: valueOf('color').trim() || DEFAULT_COLOUR,
    description: valueOf('description').trim(),
    systemPrompt: valueOf('systemPrompt'),
  };
}

/** Without an id it is stored as a new preset. */
export function openPresetEditor(draft: Draft, id = ''): void {
  openDialog({
    title: draft.name ? 'EDIT PROMPT' : 'NEW PROMPT',
    body: fieldsOf(draft, false),
    footer: html`
      ${id && html`<button class="button danger apart" data-click="deletePreset" data-a0="s:${id}">DELETE</button>`}
      ${close}
      <button class="button accent" data-click="savePreset" data-a0="s:${id}">SAVE</button>`,
    size: 'wide',
    // What was written here is not lost by a slip of the hand.
    closesBy: ['escape'],
  });
}

const showBuiltin = (preset: DirectorPreset): void =>
  void openDialog({
    title: 'PROMPT (BUILT-IN — read only, duplicate to edit)',
    body: fieldsOf(preset, true),
    footer: html`${close}
      <button class="button accent" data-click="duplicatePreset">${ic('copy')} DUPLICATE AS CUSTOM</button>`,
    size: 'wide',
  });

publish({
  newPreset: () => openPresetEditor(EMPTY),

  editPreset(id: string) {
    // The cards are drawn from this very list, so a clicked id is expected to be in it.
    const preset = presets.find((one) => one.id === id)!;
    if (preset.custom) openPresetEditor(preset, id);
    else showBuiltin(preset);
  },

  duplicatePreset() {
    // Read before closing: typed looks at the dialog on top, which is no longer this one
    // afterwards.
    const draft = typed();
    topDialog()!.close();
    // Without an id the copy is stored beside the original when saved: "Noir" opens as "Noir
    // (Copy)". Until then nothing is stored.
    openPresetEditor({ ...draft, name: `${draft.name} (Copy)` });
  },

  savePreset: oneAtATime(async (id: string) => {
    // Held from the start, so that the dialog closed after the wait is the editor, whatever lies
    // on top by then.
    const editor = topDialog()!;
    const draft = typed();
    if (!draft.name) return toast('NAME MISSING');
    if (draft.systemPrompt.length < SHORTEST_PROMPT) return toast('PROMPT TOO SHORT');
    // An empty id means a new preset. On a refusal the editor stays open and the text in it is
    // kept.
    const answer = await api.savePrompt(id, draft);
    if (!answer.ok) return toast(`ERROR: ${answer.error}`);
    editor.close();
    // The list is loaded again before the toast, so the cards already show the change when it is
    // announced.
    await loadPresets();
    toast('✓ PROMPT SAVED');
  }),

  async deletePreset(id: string) {
    // Taken before the question is asked, because topDialog could give another dialog while the
    // user is deciding.
    const editor = topDialog()!;
    // Saying no returns to the editor with everything that was typed.
    if (!(await ask({ title: 'Delete custom prompt?', yes: 'Delete', danger: true }))) return;
    const answer = await api.deletePrompt(id);
    if (!answer.ok) return toast(`ERROR: ${answer.error}`);
    editor.close();
    await loadPresets();
    toast('✓ DELETED');
  },
});
