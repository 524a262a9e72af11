import { EDITOR } from './markup.ts';

/** The editor fills the window; the board waits behind it. */
export const sheet = document.createElement('div');
sheet.className = 'scene-overlay';
sheet.hidden = true;
sheet.setAttribute('role', 'dialog');
sheet.setAttribute('aria-modal', 'true');
sheet.setAttribute('aria-label', '3D scene editor');
sheet.innerHTML = EDITOR.toString();
document.body.append(sheet);

export const field = (name: string): HTMLInputElement => sheet.querySelector(`[name="${name}"]`)!;

/** Marks the one button of a row that is on: the one that calls with this argument. */
export function press(row: string, argument: string): void {
  for (const button of sheet.querySelectorAll<HTMLElement>(`${row} > button`)) {
    button.setAttribute('aria-pressed', String(button.dataset.a0 === `s:${argument}`));
  }
}
