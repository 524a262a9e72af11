import assert from 'node:assert/strict';
import { test } from 'node:test';
import { chordOf, isBrowserKey, isCommand, type Press } from './keys.ts';

/** Written as "Ctrl+Shift+r", with the key's place behind a slash where its letter does not tell it. */
function press(written: string): Press {
  const [combination, code = ''] = written.split('/');
  const held = combination!.split('+');
  const key = held.pop()!;
  const [ctrlKey, metaKey, altKey, shiftKey] = ['Ctrl', 'Cmd', 'Alt', 'Shift'].map((name) => held.includes(name));
  return { key, code, ctrlKey: ctrlKey!, metaKey: metaKey!, altKey: altKey!, shiftKey: shiftKey! };
}

test('keys that open something of the browser are told from those that write and edit', () => {
  const browser = [
    'F1', 'F3', 'F7', 'F12', 'BrowserRefresh', 'Shift+Escape', 'Ctrl+Shift+Delete', 'Ctrl+p', 'Ctrl+F', 'Ctrl+Shift+C',
    'Ctrl+з/KeyP', 'Cmd+,', 'Alt+f', 'Alt+Shift+I',
  ];
  const ours = [
    'F', 'F11', 'Alt+F4', 'Escape', 'Shift+Delete', 'Ctrl+ArrowLeft', 'Ctrl+Backspace', 'Ctrl+Enter', 'Ctrl+c', 'Ctrl+с/KeyC',
    'Ctrl+Shift+V', 'Ctrl+w', 'Cmd+h', 'Ctrl+Cmd+f', 'Alt+ø/KeyO', 'Ctrl+Alt+@/KeyQ', 'Ctrl+Alt+ą/KeyA',
  ];
  assert.deepEqual([...browser, ...ours].filter((written) => isBrowserKey(press(written))), browser);
});

test('commands go by their key on keyboards of any script', () => {
  assert.equal(isCommand(press('Ctrl+к/KeyR'), 'r'), true);
  assert.equal(isCommand(press('Cmd+Shift+R/KeyR'), 'r'), true);
  // Typed with the right Alt key, which Windows reports as Ctrl and Alt.
  assert.equal(isCommand(press('Ctrl+Alt+®/KeyR'), 'r'), false);
  assert.equal(isCommand(press('Ctrl+Cmd+f'), 'f'), false);
  assert.deepEqual(['Cmd+d', 'Ctrl+Cmd+d'].map((written) => chordOf(press(written))), ['Ctrl+d', '']);
  // Dvorak: the letter counts, not the place.
  assert.equal(isCommand(press('Ctrl+p/KeyR'), 'r'), false);
});
