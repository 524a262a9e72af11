import assert from 'node:assert/strict';
import { test } from 'node:test';
import { presetFor } from './choice.ts';

const presets = ['classic-drama', 'zolt-horror-dop', 'mine', 'usual'].map((id) => ({ id, name: id === 'mine' ? 'My Noir Night' : id }));

test('a style that was deleted gives way to the next wish, and one that was asked for to none', () => {
  const cases: [Parameters<typeof presetFor>[1], string | undefined][] = [
    [{ asked: 'my noir night', ofFilm: 'classic-drama' }, 'mine'],
    [{ asked: 'noir', ofFilm: 'classic-drama' }, 'mine'],
    [{ asked: 'western', ofFilm: 'classic-drama' }, undefined],
    [{ asked: ' ', ofFilm: 'classic-drama', usual: 'usual' }, 'classic-drama'],
    [{ ofFilm: 'deleted', usual: 'usual' }, 'usual'],
    [{ ofFilm: 'deleted', usual: 'deleted too' }, 'zolt-horror-dop'],
  ];
  for (const [wishes, id] of cases) assert.equal(presetFor(presets, wishes)?.id, id, JSON.stringify(wishes));
});
