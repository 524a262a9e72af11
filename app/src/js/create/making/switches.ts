import { html, type Markup } from '../../../../core/escape.ts';
import { publish } from '../../common/operations.ts';
import { openedSheet } from '../sheets/frame.ts';

/** A choice between on and off, which lies in the sheet's data under its name. */
export const toggle = (name: string, text: string, isOn: boolean, isOff = false): Markup => html`
  <button class="toggle" id="sh-${name}" role="switch" aria-checked="${String(isOn)}" data-click="sheetToggle" data-a0="s:${name}" data-a1="@t"
    ${isOff && html`disabled`}><span></span>${text}</button>`;

publish({
  sheetToggle(name: string, control: HTMLElement) {
    const data = openedSheet<Record<string, unknown>>()!.data;
    data[name] = !data[name];
    control.setAttribute('aria-checked', String(data[name]));
  },
});
