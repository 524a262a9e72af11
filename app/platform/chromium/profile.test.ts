/*
 * Checks which folders a browser gets and what keepBrowserSilent leaves in a profile. The first
 * test only computes paths for made-up folders; the second works on a real temporary profile and
 * calls the function twice, once with nothing there and once after logins and preferences have
 * been written.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { browserPlaces } from './findBrowser.ts';
import { keepBrowserSilent, profileFolder, scratchFolder } from './profile.ts';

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

test('the browser keeps no keys, nor those it was given earlier, and offers no translation', async (t) => {
  const profile = await mkdtemp(join(tmpdir(), 'zemro-profile-'));
  t.after(() => rm(profile, { recursive: true }));
  const folder = join(profile, 'Default');
  const preferences = async (): Promise<unknown> => JSON.parse(await readFile(join(folder, 'Preferences'), 'utf8'));
  // The Default folder doesn't exist yet, so this call has to create it and take the missing
  // Preferences for empty ones.
  await keepBrowserSilent(profile);
  const silent = { credentials_enable_service: false, profile: { password_manager_enabled: false }, translate: { enabled: false } };
  assert.deepEqual(await preferences(), silent);

  for (const name of ['Login Data', 'Login Data-journal', 'Cookies']) await writeFile(join(folder, name), 'a key');
  // Both login settings are off already, but translate is missing, so the file is still written
  // anew. The zoom and the profile's name have to come through that.
  await writeFile(join(folder, 'Preferences'), '{"zoom":1,"credentials_enable_service":false,"profile":{"name":"Mira","password_manager_enabled":false}}');
  await keepBrowserSilent(profile);
  // The order that readdir gives isn't fixed, hence the sort.
  assert.deepEqual((await readdir(folder)).sort(), ['Cookies', 'Preferences']);
  assert.deepEqual(await preferences(), { ...silent, zoom: 1, profile: { name: 'Mira', password_manager_enabled: false } });
});
