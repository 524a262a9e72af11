/*
 * Lists the built-in shot types and manages the user's own. The current list is held in own, and
 * show is the one place that replaces it, drawing count and rows in the same step. Adding and
 * deleting each build a complete new list and give it to store, which shows what the app returns,
 * not what was sent. A refused list therefore leaves both the page and own as they were.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { BUILTIN_SHOT_TYPES, isBuiltinCode } from '../../../film/shots/shotChoices.ts';
import type { CustomShotType } from '../../../settings/types.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { toast } from '../common/toast.ts';
import { card, line, type Section } from './section.ts';

/**
 * Built-in rows leave out end. They are mapped through an arrow function, since map would
 * otherwise pass its index as the second argument.
 */
const typeRow = ({ code, label }: CustomShotType, end?: Markup): Markup => html`<li><code>${code}</code><span>${label}</span>${end}</li>`;

export const shotTypes: Section = {
  id: 'shottypes',
  label: 'Camera Shot Types',
  icon: 'camera',
  words: 'camera shot types CU MS WS OTS POV custom cinematography',
  title: 'Camera Shot Types',
  line: 'Built-in industry-standard codes plus your own custom shot types. Both appear in the shot-edit dropdown and on cards.',
  content: html`
    ${card(
      { title: 'Built-in' },
      line('Standard cinematography labels — cannot be edited.'),
      html`<ul class="types">${BUILTIN_SHOT_TYPES.map((type) => typeRow(type))}</ul>`,
    )}
    ${card(
      { title: 'Add Custom Type' },
      line('Give it a short code (max 8 chars, uppercase) and a label.'),
      html`<div class="adding">
        <label class="field"><span>Code</span><input class="input code" id="type-code" maxlength="8" placeholder="e.g. BCU" autocomplete="off"></label>
        <label class="field"><span>Label</span>
          <input
            class="input" id="type-label" maxlength="80" placeholder="e.g. Big Close-Up" autocomplete="off"
            data-keydown="addShotType" data-key="Enter"
          ></label>
        <button class="button accent" data-click="addShotType">+ ADD</button>
      </div>`,
    )}
    ${card(
      { title: 'Your Custom Types', end: html`<span class="badge" id="type-count">0</span>` },
      html`<ul class="types own" id="own-types"></ul>`,
    )}`,
};

let own: CustomShotType[] = [];

/**
 * The index is the position in own at the time of drawing. It stays right because the rows are
 * redrawn whenever own is replaced.
 */
const ownRow = (type: CustomShotType, index: number): Markup =>
  typeRow(type, html`<button
    class="button quiet danger icon" data-click="deleteShotType" data-a0="n:${index}" aria-label="Delete ${type.code}"
  >✕</button>`);

function show(list: CustomShotType[]): void {
  own = list;
  byId('type-count').textContent = String(own.length);
  // An empty list joins to an empty text, which brings up the hint instead.
  byId('own-types').innerHTML = own.map(ownRow).join('') || html`<li class="hint">No custom types yet — add one above.</li>`.toString();
}

export async function loadShotTypes(): Promise<void> {
  show(await api.getCustomShotTypes());
}

/** Shows what is stored then; answers whether it is the new list. */
async function store(list: CustomShotType[], refused: string): Promise<boolean> {
  const answer = await api.setCustomShotTypes(list);
  if (answer.ok) show(answer.list);
  else toast(`${refused}: ${answer.error}`);
  // Callers clear their fields or report success only on true; the failure has been told here
  // already.
  return answer.ok;
}

publish({
  addShotType: oneAtATime(async () => {
    const fields = [byId<HTMLInputElement>('type-code'), byId<HTMLInputElement>('type-label')] as const;
    // Upper case comes first, or small letters would be dropped as well. "b cu!" becomes "BCU",
    // while "?!" leaves nothing and is refused below.
    const code = fields[0].value.toUpperCase().replace(/[^A-Z0-9_-]/g, '');
    const label = fields[1].value.trim();
    if (!code) return toast('CODE REQUIRED');
    if (!label) return toast('LABEL REQUIRED');
    if (isBuiltinCode(code)) return toast('Code already exists in built-in list');
    // Both sides are compared exactly. Typed codes were put in upper case above, so "bcu" is found
    // as a duplicate of "BCU".
    if (own.some((type) => type.code === code)) return toast('Code already exists in your list');
    // What was typed stays in the fields when saving fails, so the user can try again.
    if (!(await store([...own, { code, label }], 'SAVE FAILED'))) return;
    for (const field of fields) field.value = '';
    // Ready for the next code without reaching for the mouse.
    fields[0].focus();
    toast(`✓ Added "${code}"`);
  }),

  async deleteShotType(index: number) {
    // Taken before the question, as own may be another list by the time the user answers.
    const { code, label } = own[index]!;
    const message = "Shots already tagged with this code keep it; you just won't see it in the dropdown anymore.";
    if (!(await ask({ title: `Delete “${code} — ${label}”?`, message, yes: 'Delete', danger: true }))) return;
    // Removes by code, not by index, so a list that changed during the question doesn't lose the
    // wrong entry.
    if (await store(own.filter((type) => type.code !== code), 'DELETE FAILED')) toast('✓ DELETED');
  },
});
