/*
 * Checks how an imported file turns into a shot at the end of a layer, and how its path is
 * shortened for the film. The first test pushes its cases into one shared layer, so the closing
 * checks on count and ids cover them together. The second calls storedPath alone, with pairs of a
 * file and a folder.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newShot } from '../../../../project/newShot.ts';
import type { Shot } from '../../../../project/records.ts';
import type { BoardLayer } from '../state.ts';
import { createShotFromImagePath, storedPath, type ImportedFile } from './importedShots.ts';

test('files become shots behind the others of their layer, named after them', () => {
  const layer = { shots: [newShot({ code: 'S01' })] } as BoardLayer;
  // An empty name falls back to IMG before the extension is cut off, while ".png" has nothing left
  // after the cut and becomes IMPORT. A duration of 0 is not handed on, so the 3 expected in the
  // last case is what newShot sets by itself.
  const cases: [file: Partial<ImportedFile>, video: string, shot: Partial<Shot>][] = [
    [{ path: 'imports/a.png', name: 'shot_01-final.png' }, '', { code: 'SHOT 01 FINAL', src: 'imports/a.png', model: 'IMPORT' }],
    [{ name: 'Küche früh.png'.normalize('NFD') }, '', { code: 'KÜCHE FRÜH' }],
    [{ name: 'take.one.jpeg' }, '', { code: 'TAKE.ONE' }],
    [{ name: `${'a'.repeat(29)}__b.png` }, '', { code: 'A'.repeat(29) }],
    [{ name: '.png' }, '', { code: 'IMPORT' }],
    [{ name: '' }, '', { code: 'IMG' }],
    [{ name: 'run.jpg', duration: 7.5 }, '/clips/run.mp4', { model: 'VIDEO', video: '/clips/run.mp4', duration: 7.5 }],
    [{ name: 'run.jpg', duration: 0 }, 'run.mp4', { video: 'run.mp4', duration: 3 }],
  ];
  for (const [file, video, expected] of cases) {
    createShotFromImagePath(layer, { path: 'x.png', name: 'x.png', ...file }, video);
    const shot = layer.shots.at(-1)!;
    // Laying the expected fields over the shot changes nothing only if it has them already, so
    // fields a case does not name go unchecked.
    assert.deepEqual({ ...shot, ...expected }, shot, file.name);
    assert.deepEqual([shot.type, shot.status, shot.insertAfter], ['main', 'wip', undefined]);
  }
  assert.equal(layer.shots.length, cases.length + 1);
  assert.equal(new Set(layer.shots.map(({ id }) => id)).size, layer.shots.length);
});

test('files inside the film’s folder are stored by their way from there', () => {
  // The folder is compared with a slash at its end, which keeps "/films/one two" out of
  // "/films/one". Drive letters and network paths are compared without regard to case, yet the
  // result keeps the case of the file: "Refs/A.png".
  const cases: [path: string, folder: string, stored: string][] = [
    ['/films/one/refs/a.png', '/films/one', 'refs/a.png'],
    ['/films/one two/a.png', '/films/one', '/films/one two/a.png'],
    ['/films/One/a.png', '/films/one', '/films/One/a.png'],
    ['c:\\Films\\ONE\\Refs\\A.png', 'C:\\films\\one', 'Refs/A.png'],
    ['\\\\nas\\Films\\one\\a.png', '\\\\NAS\\films\\one', 'a.png'],
    ['D:\\a.png', 'C:\\films\\one', 'D:/a.png'],
  ];
  for (const [path, folder, stored] of cases) assert.equal(storedPath(path, folder), stored);
});
