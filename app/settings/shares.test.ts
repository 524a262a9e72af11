/*
 * Checks which network paths count as strange, and that file checks leave those alone once
 * `askOnlyFor` has the rule. The platform is set to `win32` by hand, so this runs on any system.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testStudio } from '../../test/support/studio.ts';
import { askOnlyFor, isFile } from '../files/exists.ts';
import { isOnStrangeShare, rememberShares } from './shares.ts';

test('a film makes the studio ask no server that the user has not turned to', async (t) => {
  const desk = await testStudio(t);
  desk.platform.system = 'win32';
  desk.database.linkProject('\\\\NAS\\films\\one');
  const strange = (path: string): boolean => isOnStrangeShare(desk, path);

  for (const path of ['C:\\film\\a.png', '\\\\nas\\Films\\two\\a.png', '//nas/films/a.png']) assert.equal(strange(path), false, path);
  // A known server is not enough: `\\nas\other` is another share than the linked `\\nas\films`.
  for (const path of ['\\\\evil\\films\\a.png', '//evil/films', '\\\\nas\\other\\a.png', '\\\\?\\UNC\\evil\\films\\a.png']) {
    assert.equal(strange(path), true, path);
  }
  rememberShares(desk, ['C:\\a.png', '\\\\rushes\\day1\\a.mp4', '\\\\rushes\\day1\\b.mp4']);
  rememberShares(desk, ['\\\\sound\\takes\\a.wav']);
  assert.deepEqual(['\\\\rushes\\day1\\c.mp4', '\\\\sound\\takes\\b.wav', '\\\\evil\\films\\a.png'].map(strange), [false, false, true]);

  // On POSIX systems the doubled slash still reaches this real file, while the rule takes it for a
  // share.
  const onShare = `/${import.meta.filename}`;
  assert.equal(await isFile(onShare), true);
  askOnlyFor((path) => !strange(path));
  assert.deepEqual([await isFile(onShare), await isFile(import.meta.filename)], [false, true]);
  desk.platform.system = 'linux';
  assert.equal(strange('//evil/films/a.png'), false);
});
