/*
 * Drives an opened board with clicks and keys and checks the page, the board's own state and the
 * saved film. The first test takes the header's menus through three window sizes and then uses
 * them for a choice, a dialog and a click elsewhere. The second sends keys to the board, to a
 * panel over it and to a field in a dialog. Steps within a test build on each other: zoom, window
 * size and selection last until a later step changes them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { KeyInput } from 'puppeteer-core';
import { boardHands } from '../support/hands.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

test('the header’s menus lead everywhere and stay inside the window', async (t) => {
  const { app, folder } = await openBoard(t);
  const { page } = app;
  const toggle = (menu: string): Promise<void> => page.click(`[data-click=toggleMenu][data-a0="s:${menu}"]`);
  const open = (): Promise<string[]> => page.$$eval('.dropdown.show', (menus) => menus.map(({ id }) => id));

  // The names without an operation are collected, not counted, so a failure tells which controls
  // are dead.
  const dead = await boardHands(page, ({ findOperation }) =>
    [...document.querySelectorAll<HTMLElement>('.app-header [data-click]')]
      .map(({ dataset }) => dataset.click!)
      .filter((name) => !findOperation(name)),
  );
  assert.deepEqual(dead, []);

  // Zoom is a power of 1.2: level 0 gives 1 and level 2 gives 1.44, so the last case leaves the
  // menus the least room.
  for (const [width, zoom] of [[1440, 0], [900, 0], [900, 2]] as const) {
    await page.setViewport({ width, height: 600 });
    await page.evaluate((level) => (document.documentElement.style.zoom = String(1.2 ** level)), zoom);
    const row = await page.$eval('.header-row', ({ scrollWidth, clientWidth }) => scrollWidth - clientWidth);
    assert.equal(row, 0, `nothing is cut off at ${width}, zoom ${zoom}`);
    for (const menu of ['proj-dropdown', 'export-dropdown', 'tools-dropdown', 'menu-aspect', 'menu-insert', 'menu-ai']) {
      await toggle(menu);
      // The menu before is still open at the click, so a single id proves that opening one closes
      // the other.
      assert.deepEqual(await open(), [menu]);
      const { left, right, bottom } = await page.$eval(`#${menu}`, (element) => element.getBoundingClientRect().toJSON() as DOMRect);
      // A margin of 6 is kept at the sides and below: 594 is the window's height of 600 less 6.
      assert.ok(left >= 6 && right <= width - 6 && bottom <= 594, `${menu} at ${width}, zoom ${zoom}: ${left} to ${right}, ${bottom}`);
    }
    await toggle('menu-ai');
    assert.deepEqual(await open(), []);
  }

  await toggle('menu-aspect');
  await page.click('#menu-aspect ::-p-text(9:16 Portrait)');
  assert.deepEqual([await open(), await page.$eval('#ar-label', (label) => label.textContent)], [[], '9:16']);
  await until('the frame is saved', async () => (await readFilm(folder)).workspace.aspect === '916');

  await toggle('menu-ai');
  await page.click('#menu-ai ::-p-text(Script → Storyboard)');
  await page.waitForSelector('.modal');
  await page.keyboard.press('Escape');
  await toggle('menu-insert');
  await page.click('#app');
  assert.deepEqual(await open(), [], 'a click elsewhere closes');
});

test('the board’s keys leave fields, dialogs and what covers the board alone', async (t) => {
  const { app, notices } = await openBoard(t);
  const { page } = app;
  const { keyboard } = page;
  const press = async (...keys: KeyInput[]): Promise<void> => {
    // Keys go down in order and come up in reverse, so Control is held around the letter.
    for (const key of keys) await keyboard.down(key);
    for (const key of keys.toReversed()) await keyboard.up(key);
  };
  const selected = (): Promise<number> => boardHands(page, ({ board }) => board.selection.size);
  const isShown = (selector: string): Promise<boolean> =>
    page.evaluate((name) => document.querySelector(name)?.checkVisibility() ?? false, selector);
  page.on('dialog', (dialog) => assert.fail(dialog.message()));

  await page.click('.collapse');
  await press('Control', 'a');
  assert.equal(await selected(), 5, 'collapsed acts as well');
  // This is also the browser's step back, so the address shows whether the page was left.
  await press('Alt', 'ArrowLeft');
  assert.match(page.url(), /storyboard/);

  await keyboard.type('?');
  assert.ok(await isShown('#pq-keys'));
  // Five shots are selected, so Delete would have something to act on if it got past the panel.
  await press('Delete');
  await keyboard.type('?');
  assert.ok(!(await isShown('#pq-keys')));

  await page.hover('.act-header');
  await page.click('[data-click=editActMeta]');
  await page.waitForSelector('#em-title:focus');
  await keyboard.type('Why?');
  assert.ok(!(await isShown('#pq-keys')), 'a question mark is typed');
  // In the field these keys select, clear and restore its text. Had the board taken them, its
  // notices would speak of something undone, which the last check rules out.
  for (const keys of [['Control', 'a'], ['Backspace'], ['Control', 'z']] as const) await press(...keys);
  assert.notEqual(await page.$eval('#em-title', (field) => (field as HTMLInputElement).value), '', 'the field undoes its own');
  await press('Escape');
  // One Escape closes the dialog and leaves the five selected; the next one clears the selection.
  assert.deepEqual([await isShown('.modal'), await selected()], [false, 5]);
  await press('Escape');
  assert.equal(await selected(), 0);
  await press('Control', '3');
  assert.ok(await page.$('.tree-view #vw-tree.active'));
  assert.doesNotMatch(await notices(), /Undone/);
});
