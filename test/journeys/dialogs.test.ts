import assert from 'node:assert/strict';
import { test } from 'node:test';
import { answer } from '../support/answer.ts';
import { boardHands } from '../support/hands.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

test('a dialog opened over another gives it back as it was left', async (t) => {
  const { app, folder, press } = await openBoard(t);
  const { page } = app;
  const { keyboard } = page;
  const focused = () => page.evaluate(() => document.activeElement?.id);

  await page.hover('.card');
  await page.click('.card [data-click=editShot]');
  await page.waitForSelector('#sf-code:focus');
  await page.focus('#sf-notes');
  await keyboard.type('Half a thou');

  await keyboard.down('Control');
  await keyboard.press('k');
  await keyboard.up('Control');
  await keyboard.type('edit project');
  await keyboard.press('Enter');
  await page.waitForSelector('#pm-name:focus');
  await keyboard.type('The Upper Line');
  await keyboard.press('Enter');
  await until('the film is renamed', async () => (await readFilm(folder)).name === 'The Upper Line');
  assert.equal(await focused(), 'sf-notes');
  await keyboard.type('ght');

  await press('openBackupsModal');
  await page.locator('[data-click=restoreBackup]').click();
  await answer(page, false);
  await keyboard.press('Escape');
  assert.equal(await focused(), 'sf-notes');

  await page.click('[data-click=deleteShotAndClose]');
  await page.waitForSelector('.modal.small [autofocus]:focus');
  await keyboard.press('Enter');
  await page.waitForSelector('.modal.small', { hidden: true });
  await page.click('[data-click=confirmEditShot]');
  await until('the note is saved', async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!.notes.endsWith('Half a thought'));
  assert.equal(await page.$('.modal'), null);

  // Whoever is quicker than the dialog goes on in the field of their choice.
  const chosen = await boardHands(page, async ({ findOperation }) => {
    findOperation('editProjectMeta')!();
    document.getElementById('pm-sub')!.focus();
    await new Promise((resolve) => setTimeout(resolve, 50));
    return document.activeElement!.id;
  });
  assert.equal(chosen, 'pm-sub');
});

/** Controls of what is open that leave the window sideways, or lie on each other. */
function misplaced(surface: string): string[] {
  const controls = [...document.querySelectorAll<HTMLElement>(`${surface} :is(button, input, select, textarea)`)].filter((control) => control.checkVisibility());
  const places = controls.map((control) => ({ name: control.id || control.textContent.trim(), ...(control.getBoundingClientRect().toJSON() as DOMRect) }));
  return places.flatMap((one, index) => {
    const isOut = one.left < 0 || one.right > innerWidth;
    const below = places.slice(index + 1).find(({ left, right, top, bottom }) =>
      Math.min(right, one.right) - Math.max(left, one.left) > 2 && Math.min(bottom, one.bottom) - Math.max(top, one.top) > 2);
    return isOut || below ? [`${one.name} ${below?.name ?? ''}`] : [];
  });
}

test('in a large zoom a small window shows all controls of what opens over the board', async (t) => {
  const { app } = await openBoard(t);
  const { page } = app;
  await app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  await page.setViewport({ width: 900, height: 600 });
  await page.evaluate(() => (document.documentElement.style.zoom = '1.5'));
  for (const [operation, surface] of [['editShot', '.modal-body'], ['openSingleImageGen', '.modal-body'], ['openSceneEditor', '.scn-bar']] as const) {
    await boardHands(page, ({ findOperation }, name) => void findOperation(name)!('shot00001'), operation);
    await page.waitForSelector(surface, { visible: true });
    assert.deepEqual(await page.evaluate(misplaced, surface), [], operation);
    await page.keyboard.press('Escape');
    await page.waitForSelector(surface, { hidden: true });
  }
});
