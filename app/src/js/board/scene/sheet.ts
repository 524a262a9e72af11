import { addSheet } from '../../common/surfaces.ts';
import { EDITOR } from './markup.ts';

/** The editor fills the window; the board waits behind it. */
export const sheet = addSheet('scene-overlay', '3D scene editor', EDITOR);
sheet.hidden = true;

export const field = (name: string): HTMLInputElement => sheet.querySelector(`[name="${name}"]`)!;

/** Marks the one button of a row that is on: the one that calls with this argument. */
export function press(row: string, argument: string): void {
  for (const button of sheet.querySelectorAll<HTMLElement>(`${row} > button`)) {
    button.setAttribute('aria-pressed', String(button.dataset.a0 === `s:${argument}`));
  }
}
