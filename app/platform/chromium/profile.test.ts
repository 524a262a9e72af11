import assert from 'node:assert/strict';
import { test } from 'node:test';
import { browserPlaces } from './findBrowser.ts';
import { profileFolder, scratchFolder } from './profile.ts';

test('a snap comes last, and keeps everything where it may write', () => {
  const places = browserPlaces('linux', { PATH: '/usr/bin:/snap/bin' });
  const snap = places.indexOf('/snap/bin/chromium');
  assert.ok(places.indexOf('/usr/bin/google-chrome') < snap && places.indexOf('/usr/bin/microsoft-edge') < snap);
  // On Ubuntu this one only leads to the snap, and doesn't look like it.
  assert.ok(snap < places.indexOf('/usr/bin/chromium-browser'));

  const folders = { home: '/home/mira', temp: '/tmp' };
  const foldersOf = (browser: string) => [profileFolder(browser, '/home/mira/.config/ZEMRO', folders.home), scratchFolder(browser, folders)];
  assert.deepEqual(foldersOf('/snap/bin/chromium'), ['/home/mira/snap/chromium/common/ZEMRO', '/home/mira/snap/chromium/common']);
  assert.deepEqual(foldersOf('/usr/bin/google-chrome'), ['/home/mira/.config/ZEMRO/window', '/tmp']);
});
