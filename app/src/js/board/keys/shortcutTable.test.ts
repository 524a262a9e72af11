/*
 * Tests the shortcut table from two sides. One test compares the keys of the commands with the
 * list shown to users, so a command cannot get a key that the list leaves out. The other sends key
 * presses through shortcutFor for the different surfaces, each once as if nobody were typing and
 * once as if somebody were, and compares the resulting call.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { COMMANDS } from '../../common/boardCommands.ts';
import { HOTKEYS } from '../../common/hotkeyList.ts';
import { KEYS, shortcutFor } from './shortcutTable.ts';

/** "Ctrl+Shift+Z" as a browser reports it, with the key's place behind a slash where its letter does not tell it. */
function press(chord: string) {
  // "Ctrl+я/KeyZ" loses its held keys and splits into the key "я" and the code "KeyZ". Without a
  // slash the code stays empty.
  const [key = '', code = ''] = chord.replace(/^((Ctrl|Meta|Alt|Shift)\+)+/, '').split('/');
  const [ctrlKey, metaKey, altKey, shiftKey] = ['Ctrl+', 'Meta+', 'Alt+', 'Shift+'].map((held) => chord.includes(held));
  return { key, code, ctrlKey: ctrlKey!, metaKey: metaKey!, altKey: altKey!, shiftKey: shiftKey! };
}

test('the list of keys tells those of every command', () => {
  const told = new Set(HOTKEYS.flatMap(({ rows }) => rows.map(([, keys]) => keys)));
  // Commands write "Ctrl+K" and the list "Ctrl + K", hence the spaces put in. Comparing with an
  // empty array makes a failure show the keys that are not listed.
  assert.deepEqual(Object.values(COMMANDS).flatMap(({ keys }) => (keys && !told.has(keys.replaceAll('+', ' + ')) ? [keys] : [])), []);
});

test('every key does what belongs to the uppermost surface', () => {
  // A case without its last part expects nothing to happen while typing. "Ctrl+Z" without Shift is
  // what Caps Lock produces, and it must undo, not redo. The case of "palette" with "Ctrl+k" shows
  // a command that works although the surface does not name it.
  const cases: [surface: keyof typeof KEYS, chord: string, call: string, whileTyping?: string][] = [
    ['board', 'Ctrl+k', 'openCommandPalette', 'openCommandPalette'],
    ['board', 'Ctrl+Shift+K', ''],
    ['board', 'Meta+s', 'saveNow', 'saveNow'],
    ['board', 'Ctrl+a', 'selectAllShots'],
    ['board', 'Ctrl+z', 'doUndo'],
    ['board', 'Ctrl+Shift+Z', 'doRedo'],
    ['board', 'Meta+Shift+z', 'doRedo'],
    ['board', 'Ctrl+Z', 'doUndo'],
    ['board', 'Ctrl+я/KeyZ', 'doUndo'],
    ['board', 'Ctrl+Alt+ś/KeyS', ''],
    ['board', 'Ctrl+4', 'setView timeline', 'setView timeline'],
    ['board', 'Ctrl+m', 'openMoodBoard'],
    ['board', 'Meta+m', ''],
    ['board', 'Escape', 'clearSelection'],
    ['board', ' ', ''],
    ['timeline', ' ', 'animaticToggle'],
    ['covered', 'Ctrl+z', ''],
    ['covered', 'Ctrl+s', 'saveNow', 'saveNow'],
    ['palette', 'Ctrl+k', 'openCommandPalette', 'openCommandPalette'],
    ['palette', 'ArrowDown', 'stepCmd 1', 'stepCmd 1'],
    ['palette', 'Ctrl+s', ''],
    ['scene', 'Ctrl+s', 'saveSceneOnly', 'saveSceneOnly'],
    ['scene', 'Shift+W', 'setGizmoMode translate'],
    ['scene', 'Ctrl+z', ''],
    ['sketch', 'Ctrl+z', 'undoDraw', 'undoDraw'],
    ['sketch', 'b', 'setTool brush'],
    ['sketch', 'Ctrl+v', ''],
    ['sketch', 'Enter', ''],
    ['sketchFloat', 'Enter', 'commitFloat'],
    ['sketchFloat', 'Shift+ArrowUp', 'nudgeFloat ArrowUp true'],
    ['sketchFloat', 'ArrowUp', 'nudgeFloat ArrowUp false'],
    ['lightbox', 'ArrowLeft', 'lightboxNav -1', 'lightboxNav -1'],
    ['lightbox', 'Ctrl+a', ''],
    ['clip', 'ArrowRight', 'voNav 1', 'voNav 1'],
  ];
  for (const [surface, chord, call, whileTyping = ''] of cases) {
    // The operation and its arguments are joined by spaces, so ['setView', 'timeline'] reads
    // "setView timeline"; no call at all becomes an empty text.
    const told = (typing: boolean) => shortcutFor(press(chord), KEYS[surface], typing)?.join(' ') ?? '';
    assert.deepEqual([told(false), told(true)], [call, whileTyping], `${surface}: ${chord}`);
  }
});
