/*
 * Checks the window around the pages: where they may go, which keys work, what survives a restart,
 * a kill or a crash, and how the disk and the clipboard are reached. One app is started for all
 * tests and disposed of at the end. They run in the order written, each on the page and data
 * folder the former left, so moving one can break the next. The crash test stands last because it
 * ends with the studio giving up.
 */
import assert from 'node:assert/strict';
import { chmodSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { after, test } from 'node:test';
import type { Api } from '../../app/src/js/common/api.ts';
import { until } from '../support/openBoard.ts';
import { startApp } from '../support/startApp.ts';

const app = await startApp();
after(() => app.dispose());

type PageWindow = Window & { api: Api; mark?: string };

test('the window opens on the splash page, which leads to the sign-in', async () => {
  assert.match(app.page.url(), /\/splash\.html$/);
  // The wait begins before the key is pressed, as the navigation could otherwise be over before
  // anyone listens.
  await Promise.all([app.page.waitForNavigation(), app.page.keyboard.press('Enter')]);
  assert.match(app.page.url(), /\/login\.html$/);
});

test('pages neither leave the studio nor reach outside it', async () => {
  const address = app.page.url();
  // Three ways out of a page follow: a new location, a new window and a link. Each address must
  // reach the system's browser, in this order, while the page stays.
  await app.page.evaluate(() => void (location.href = 'https://example.com/page'));
  await app.page.evaluate(() => void open('https://example.com/window'));
  await app.page.evaluate(() => {
    const link = Object.assign(document.createElement('a'), { href: 'https://example.com/link', target: '_blank' });
    document.body.append(link);
    link.click();
  });
  const reached = await app.page.evaluate(() =>
    fetch('http://example.com/data').then(
      () => 'reached',
      () => 'blocked',
    ),
  );
  // A socket has no promise to await, so its refusal is looked for in the app's output.
  await app.page.evaluate(() => void new WebSocket('ws://example.com/line'));
  // Where it came from is forgotten a moment after a page is there.
  await app.page.waitForFunction(() => history.length === 1);
  // With a single entry in the history there is nothing to go back to. The address compared at the
  // end would show it if there were.
  await app.page.evaluate(() => history.back());
  assert.equal(reached, 'blocked');
  await until('the system’s browser has what is outside', () => app.opened.length === 3);
  assert.deepEqual(app.opened, ['https://example.com/page', 'https://example.com/window', 'https://example.com/link']);
  for (const blocked of ['http://example.com/data', 'ws://example.com/line']) {
    await until(`${blocked} is reported`, () => app.output.includes(`[security] Blocked outbound request to: ${blocked}`));
  }

  assert.deepEqual(await app.api('openExternal', 'file:///etc/passwd'), { ok: false, error: 'Scheme not allowed' });
  // The cast gets a number past the type check, to see that the app tests the value itself and
  // answers with an error.
  assert.deepEqual(await app.api('openExternal', 7 as never), { ok: false, error: 'Invalid URL' });
  assert.deepEqual(await app.api('openProjectFolder'), { ok: false, error: 'No project open' });
  await app.api('navigate', 'splash');
  assert.equal(app.page.url(), address, 'the splash page is for the start alone');
});

test('the reload keys do nothing; the zoom keys zoom, also after a restart', async () => {
  const { keyboard } = app.page;
  // A reload would give the page a new window object without this mark.
  await app.page.evaluate(() => void ((window as unknown as PageWindow).mark = 'still here'));
  await keyboard.press('F5');
  await keyboard.down('Control');
  await keyboard.press('r');
  await keyboard.press('=');
  await keyboard.up('Control');
  // That nothing happens cannot be waited for, so a reload gets a moment to show itself.
  await wait(200);
  assert.equal(await app.page.evaluate(() => (window as unknown as PageWindow).mark), 'still here');

  // The stored level and the zoom in effect are read together, since a restart has to bring back
  // both.
  const zoom = () => app.page.evaluate(() => [localStorage.getItem('zemro-zoom-level'), document.documentElement.style.zoom]);
  const zoomed = await zoom();
  assert.equal(zoomed[0], '0.5');
  await app.restart();
  assert.deepEqual(await zoom(), zoomed);
});

test('after a power cut the window opens, though the machine has another name by now', async () => {
  await app.kill();
  // Chromium's lock is a link whose target names the machine and the process. One that names
  // another machine looks like a browser running elsewhere, which would keep the window from
  // opening. The old link goes first, as a link cannot be made over an existing one.
  const mark = join(app.userData, 'window', 'SingletonLock');
  rmSync(mark, { force: true });
  symlinkSync('another-name-4711', mark);
  await app.restart();
  assert.match(app.page.url(), /\/splash\.html$/);
});

test('a data folder from before, which others could read, is closed to them', { skip: process.platform === 'win32' }, async () => {
  chmodSync(app.userData, 0o755);
  await app.restart();
  // The mask leaves the permission bits and drops those for the file type. 0o755 must have become
  // 0o700.
  assert.equal(statSync(app.userData).mode & 0o777, 0o700);
});

test('the window keeps the size its pages need, and the browser its menu but over text', async () => {
  await app.page.evaluate(() => resizeTo(500, 400));
  // 500 by 400 is too small, so the window stops at 900 by 600, or at the screen's width if that
  // is less than 900.
  await app.page.waitForFunction(() => outerWidth === Math.min(900, screen.availWidth) && outerHeight === 600);
  const hasMenu = await app.page.evaluate(() => {
    // dispatchEvent gives false when a handler has cancelled the event. False on the body
    // therefore means no menu, true on the textarea that it opens.
    const press = (element: Element) => element.dispatchEvent(new Event('contextmenu', { bubbles: true, cancelable: true }));
    document.body.append(document.createElement('textarea'));
    return [press(document.body), press(document.querySelector('textarea')!)];
  });
  assert.deepEqual(hasMenu, [false, true]);
});

test('text goes to the clipboard and comes back', async () => {
  const text = 'Mara: “Wait…”\n\tTom: `No`';
  assert.deepEqual(await app.api('clipboardWrite', text), { ok: true });
  assert.deepEqual(await app.api('clipboardRead'), { ok: true, text });
});

test('media plays from the disk, in parts', async () => {
  const folder = join(app.documents, 'Über uns #1');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'clip.mp4'), 'abcdefghij');
  const answer = await app.page.evaluate(
    async (path) => {
      // encodeURI takes care of the umlaut and the spaces but leaves '#', which would cut the
      // address off there. The query must not count as part of the file name.
      const address = `/asset/${encodeURI(path).replaceAll('#', '%23')}?v=2`;
      const response = await fetch(address, { headers: { range: 'bytes=2-4' } });
      return [response.status, response.headers.get('content-range'), await response.text()];
    },
    join(folder, 'clip.mp4'),
  );
  // Both ends of a range are included: bytes 2 to 4 of 'abcdefghij' are c, d and e.
  assert.deepEqual(answer, [206, 'bytes 2-4/10', 'cde']);
});

test('a second start shows the first window and ends', async () => {
  await assert.rejects(startApp({ userData: app.userData }), /ended at its start/);
  assert.equal(await app.api('getAppVersion'), '1.0.0');
});

test('a crashed page comes back three times, and every crash is written down', async () => {
  const folder = join(app.userData, 'crashes');
  const crashes = () => readdirSync(folder).length;
  for (let crash = 1; crash <= 4; crash++) {
    const devTools = await app.page.createCDPSession();
    // The page dies before it can answer, so the command is not awaited and its failure is
    // swallowed.
    void devTools.send('Page.crash').catch(() => undefined);
    await until(`crash ${crash} is written down`, () => crashes() === crash);
    // While the page is gone, evaluate throws, which counts as not back yet.
    const isBack = (): Promise<boolean> => app.page.evaluate(() => 'api' in window).catch(() => false);
    // After the fourth crash no page returns; a dialog comes instead.
    if (crash < 4) await until('the page is back', isBack);
  }
  await until('the studio gives up', () => app.dialogs.asked.length > 0);
  assert.equal(app.dialogs.asked[0]!.question.title, 'ZEMRO — display crashed');
  assert.match(readFileSync(join(folder, readdirSync(folder)[0]!), 'utf8'), /"exitCode":\d+/);
});
