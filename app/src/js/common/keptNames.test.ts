import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isOfFilm, keptName, strayNames } from './keptNames.ts';

test('what was kept comes back to its own film and to no other', () => {
  const metro = { id: 'metro', folder: '/films/Metro' };
  const cases: [name: string, isFound: boolean][] = [
    [keptName('unsaved', { id: 'metro', folder: '/films/Old name' }), true],
    [keptName('unsaved', { id: 'metro', folder: '/films/A copy' }), false],
    [keptName('unsaved', { id: 'fog', folder: '/films/Metro' }), false],
    // From before films had ids.
    [keptName('unsaved', { folder: '/films/Metro' }), true],
    [keptName('unsaved', { folder: '/films/Old name' }), false],
    ['zemro-theme', false],
  ];
  for (const [name, isFound] of cases) {
    assert.equal(strayNames([name], metro, (folder) => folder === '/films/Old name').length > 0, isFound, name);
    assert.equal(isOfFilm(name), name !== 'zemro-theme');
  }
  assert.deepEqual(strayNames([keptName('draft', metro), keptName('draft', { folder: metro.folder })], metro, () => true), []);
  assert.ok(isOfFilm(keptName('script', { id: 'a', folder: 'C:\\Films\\My film' })));
});
