import { html, type Markup } from '../../../core/escape.ts';

/** One entry of a <select>, and whether it is the chosen one. */
export const option = (value: string, label: string, chosen: string): Markup =>
  html`<option value="${value}" ${value === chosen && html`selected`}>${label}</option>`;
