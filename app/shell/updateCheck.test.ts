/*
 * Runs the update check against a feed served by `standIn`, and the announcement and handlers
 * against a test studio. The feed's answer comes from a callback that is run per request, so a
 * test changes the next answer by assigning the variable that the callback reads. What the studio
 * sent and opened, and what the feed was asked, is then compared.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { standIn, type Told } from '../../test/support/standIn.ts';
import { testStudio } from '../../test/support/studio.ts';
import { BUILD_SETTINGS } from '../buildSettings.ts';
import { announceUpdate, checkForUpdate, redirectTarget, updateHandlers } from './updateCheck.ts';

test('the feed says what there is, and nothing but web addresses', async (t) => {
  // What a plain feed leads to; each case below overrides only what differs.
  const release = { version: '1.10.0', currentVersion: '1.9.0', downloadUrl: '', notesUrl: '', mandatory: false };
  // The `é` body passes the limit of 262,144 characters only through the JSON around it. A 302
  // without a `Location` is reported like any other status.
  const cases: [told: Told, found: object][] = [
    [{ body: { version: ' 1.10.0 ', downloadUrl: ' https://x.org/get ', notesUrl: 'javascript:alert(1)', mandatory: 1 } },
      { ...release, available: true, downloadUrl: 'https://x.org/get', mandatory: true }],
    [{ body: { version: '1.10.0-rc.1', downloadUrl: 'file:///bin/sh' } }, { ...release, available: false, version: '1.10.0-rc.1' }],
    [{ body: { version: '1.10.0+7' } }, { ...release, available: false, version: '1.10.0+7' }],
    [{ body: { version: '1.9.0' } }, { ...release, available: false, version: '1.9.0' }],
    [{ body: {} }, { error: 'feed has no "version"' }],
    [{ body: '<html>' }, { error: 'invalid JSON in feed' }],
    [{ body: { version: '1.10.0', notes: 'é'.repeat(262_144) } }, { error: 'feed too large' }],
    [{ status: 503 }, { error: 'HTTP 503' }],
    [{ status: 302 }, { error: 'HTTP 302' }],
    [{ status: 302, headers: { Location: 'http://' } }, { error: 'bad redirect target' }],
  ];
  let told: Told = {};
  const { address } = await standIn(t, () => told);
  const build = { ...BUILD_SETTINGS, updateFeed: `${address}/latest.json` };
  for (const [answer, found] of cases) {
    // Has to be set before the check, as the callback reads it when the request arrives.
    told = answer;
    assert.deepEqual(await checkForUpdate({ build, version: '1.9.0' }), found);
  }
});

test('three redirects are followed, and none to a less safe address', async (t) => {
  const { address, asked } = await standIn(t, ({ request }) => {
    // The last character of the path says how many redirects are still to come. The relative
    // `Location` also shows that `2` is resolved against `/feed/3` to `/feed/2`.
    const left = Number(request.at(-1));
    return left ? { status: 307, headers: { Location: `${left - 1}` } } : { body: { version: '2' } };
  });
  const check = (path: string) => checkForUpdate({ build: { ...BUILD_SETTINGS, updateFeed: address + path }, version: '1' });
  assert.equal('available' in (await check('/feed/3')), true);
  assert.deepEqual(asked.map(({ request }) => request), ['GET /feed/3', 'GET /feed/2', 'GET /feed/1', 'GET /feed/0']);
  // The requests for 4, 3 and 2 use up the three redirects, so the 307 for `/feed/1` becomes the
  // error.
  assert.deepEqual(await check('/feed/4'), { error: 'HTTP 307' });

  assert.equal(redirectTarget('http://x.org/a/b', 'https://y.org'), 'https://y.org/');
  assert.throws(() => redirectTarget('https://x.org', 'http://x.org'), /refusing https→http redirect downgrade/);
});

test('a new release is announced once the studio has started', async (t) => {
  let version = '1.0.1';
  const { address, asked } = await standIn(t, () => ({ body: { version, downloadUrl: 'https://x.org/get' } }));
  const studio = await testStudio(t, { build: { ...BUILD_SETTINGS, updateFeed: address } });
  // Resolves at once instead of waiting, but checks the delay that was asked for.
  const announce = () => announceUpdate(studio, async (ms) => assert.equal(ms, 9000));
  await announce();
  version = '1.0.0';
  await announce();
  const payload = { kind: 'available', version: '1.0.1', downloadUrl: 'https://x.org/get', notesUrl: '', mandatory: false };
  assert.deepEqual(studio.sent, [{ channel: 'update:status', payload }]);

  const { updateOpenDownload } = updateHandlers(studio);
  // The first address is opened as given, only trimmed. The other two aren't web addresses, so
  // each makes the handler ask the feed.
  for (const url of [' HTTP://x.org/notes', 'file:///etc', undefined]) assert.deepEqual(await updateOpenDownload(url), { ok: true });
  assert.deepEqual(studio.opened, ['HTTP://x.org/notes', 'https://x.org/get', 'https://x.org/get']);
  // Two announcements and two fallbacks to the feed.
  assert.equal(asked.length, 4);
});

test('without a feed nothing is asked', async (t) => {
  const studio = await testStudio(t);
  // A wait that rejects would fail the test, so this shows that the function returns before it
  // waits.
  await announceUpdate(studio, () => Promise.reject(new Error('There is nothing to wait for')));
  const { updateCheck, updateOpenDownload } = updateHandlers(studio);
  assert.deepEqual(await updateCheck(), { disabled: true });
  assert.deepEqual(await updateOpenDownload(), { ok: false, error: 'no valid http(s) download URL' });
});
