import type { Call, KeyMap } from './surfaces.ts';

export type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

/** The letter or digit of a key; where the keyboard writes in another script, the one a command goes by. */
export const letterOf = ({ key, code }: Press): string =>
  (/^[ -~]$/.test(key) ? key : (/^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? '')).toLowerCase();

/** Whether Ctrl or Command is held with this letter. Both together are for the Mac's own commands. */
export const isCommand = (press: Press, letter: string): boolean =>
  press.ctrlKey !== press.metaKey && !press.altKey && letterOf(press) === letter;

/**
 * How a key map names a press. Letters alone are the same with and without Shift, and all of them whatever Caps Lock
 * and the alphabet say.
 */
export function chordOf(press: Press): string {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = press;
  const shift = shiftKey ? 'Shift+' : '';
  if (key.startsWith('Arrow')) return shift + key;
  // Windows reports the right Alt key, which types signs, as Ctrl and Alt. Ctrl and Command are for the Mac's own commands.
  if (ctrlKey && (altKey || metaKey)) return '';
  const letter = letterOf(press);
  if (!/^[a-z]$/.test(letter)) return ctrlKey || metaKey ? `Ctrl+${key}` : key;
  if (!ctrlKey && !metaKey) return letter;
  return `Ctrl+${shift}${shiftKey ? letter.toUpperCase() : letter}`;
}

export const callFor = (chord: string, { always, free }: KeyMap, isTyping: boolean): Call | undefined =>
  always?.[chord] ?? (isTyping ? undefined : free?.[chord]);

/**
 * The window is a browser's, and its keys would open a browser's windows, bars and lists. What
 * stays is what edits text, closes the window, hides it on a Mac, or fills the screen.
 */
export function isBrowserKey(press: Press): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = press;
  if (/^(F\d+|Browser.+|Launch.+)$/.test(key)) return key !== 'F4' && key !== 'F11';
  if (key === 'Escape') return shiftKey;
  // With Alt a Mac types letters that are not of the alphabet; elsewhere nothing is typed so.
  if (altKey) return !ctrlKey && /^[a-z]$/i.test(key);
  if (!ctrlKey && !metaKey) return false;
  if (key === 'Delete') return shiftKey;
  // A Mac fills the screen with these.
  if (ctrlKey && metaKey && letterOf(press) === 'f') return false;
  const kept = shiftKey ? 'vwz' : metaKey ? 'achmvwxz' : 'acvwxyz';
  return !kept.includes(letterOf(press));
}
