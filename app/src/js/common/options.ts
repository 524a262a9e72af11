import { html, type Markup } from '../../../core/escape.ts';

/** What can be chosen: the value that is kept, and what the user reads. */
export type Choice = readonly [value: string, label: string];

/** One entry of a <select>, and whether it is the chosen one. */
export const option = (value: string, label: string, chosen: string): Markup =>
  html`<option value="${value}" ${value === chosen && html`selected`}>${label}</option>`;

/** Without a choice the first one is taken. */
export const options = (choices: readonly Choice[], chosen?: string): Markup =>
  html`${choices.map(([value, label]) => option(value, label, chosen ?? choices[0]![0]))}`;

type More = { calls?: string; hint?: string | Markup };

/** A list to choose from: its entries, what is called when another one is chosen, and what there is to know about it. */
export const picker = (id: string, label: string | Markup, entries: Markup = html``, { calls, hint }: More = {}): Markup => html`
  <label class="field"><span>${label}</span>
    <select class="input" id="${id}" ${calls && html`data-change="${calls}"`}>${entries}</select>
    ${hint && html`<small class="hint">${hint}</small>`}</label>`;
