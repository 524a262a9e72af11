/*
 * Plays through the making of a film with the keyboard alone, from an empty start to shots moved,
 * deleted and restored. Controls are reached with Tab and used with Enter, and after each change
 * the film on disk is compared with a short line of text, so saving is checked along the way. Each
 * step starts from the focus the last one left, which makes the return of the focus after menus,
 * dialogs and redrawing part of what is checked.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import type { KeyInput } from 'puppeteer-core';
import { readFilm, until } from '../support/openBoard.ts';
import { startApp } from '../support/startApp.ts';

/** Nobody goes on pressing Tab for ever. */
const LONGEST_WAY = 15;

test('a film is begun, told and put in order without a mouse', async (t) => {
  const app = await startApp({ user: true });
  t.after(() => app.dispose());
  const { page } = app;
  const { keyboard } = page;

  const press = async (...keys: KeyInput[]): Promise<void> => {
    // The last key is pressed while the ones before it are held: Control and z hold Control around
    // z. A single key is pressed with nothing held.
    const held = keys.slice(0, -1);
    for (const key of held) await keyboard.down(key);
    await keyboard.press(keys.at(-1)!);
    for (const key of held) await keyboard.up(key);
  };
  /** Goes on with the Tab key until a control has the focus. */
  async function tabTo(control: string): Promise<void> {
    await page.waitForSelector(control);
    // The focus is checked before the first Tab, so a control that already has it costs no step.
    for (let steps = 0; !(await page.evaluate((selector) => document.activeElement?.matches(selector), control)); steps++) {
      assert.ok(steps < LONGEST_WAY, `the Tab key never comes to ${control}`);
      await press('Tab');
    }
  }
  async function use(control: string): Promise<void> {
    await tabTo(control);
    await press('Enter');
  }
  async function write(field: string, text: string): Promise<void> {
    // A dialog has to have the focus first, or the Tab keys would start from the page behind it.
    await page.waitForSelector('.modal :focus');
    await tabTo(field);
    await press('Control', 'a');
    await keyboard.type(text);
  }
  const folder = join(app.documents, 'ZEMRO', 'The Lamp');
  // Writes the film as one line: acts are parted by two bars, layers by one, and each layer's
  // letter is followed by its shot codes.
  const told = async (): Promise<string> =>
    (await readFilm(folder)).acts
      .map(({ title, layers }) => [title, ...layers.map(({ lt, shots }) => [lt, ...shots.map(({ code }) => code)].join(' '))].join(' | '))
      .join(' || ');
  const becomes = (film: string): Promise<void> =>
    until(film, async () => (await told()) === film);

  await use('[data-click=openNewProjectModal]');
  await page.waitForSelector('#project-name:focus');
  await keyboard.type('The Lamp');
  await press('Enter');
  await use('.film [data-click=openProject]');

  // The palette has the first act, Tab and Enter the rest.
  await page.waitForSelector('.no-acts');
  await press('Control', 'k');
  await keyboard.type('new act');
  await press('Enter');
  await use('[data-click=editActMeta]');
  await write('#em-title', 'ACT 1 NIGHT');
  await press('Enter');
  await use('[data-click=addLayer]');
  await use('[data-click=addLayer]');
  await becomes('ACT 1 NIGHT | A | B');

  await use('.layer-A [data-click=openAddShot]');
  await write('#sf-code', 'S1');
  await write('#sf-desc', 'A lamp burns in an empty window.');
  await press('Control', 'Enter');
  await tabTo('.card-pick');
  await press('Space');
  for (const code of ['S2', 'S3']) {
    await press('n');
    await write('#sf-code', code);
    await press('Control', 'Enter');
    // The new card has to be the last one before n is pressed again, so that the next shot is put
    // after it.
    await page.waitForFunction((name) => document.querySelector('.layer-A .card:last-of-type .badge')?.textContent === name, {}, code);
  }
  await becomes('ACT 1 NIGHT | A S1 S2 S3 | B');

  // A menu takes the keys, and gives them back to its card.
  await use('[data-click=showDuplicateMenu]');
  await press('ArrowDown');
  await press('Enter');
  await becomes('ACT 1 NIGHT | A S1 S2 S3 | B S1');
  assert.ok(await page.$('[data-click=showDuplicateMenu]:focus'));
  await press('Control', 'z');

  // S1 moves from S1 S2 S3 to S2 S1 S3 and then to S2 S3 S1; the third press finds it at the end
  // already.
  await press('Alt', 'ArrowRight');
  await press('Alt', 'ArrowRight');
  await press('Alt', 'ArrowRight');
  await becomes('ACT 1 NIGHT | A S2 S3 S1 | B');
  await press('Alt', 'ArrowDown');
  await becomes('ACT 1 NIGHT | A S2 S3 | B S1');
  // The deletion asks first, so the question is answered before the film is compared.
  await press('Delete');
  await use('[data-click=answerQuestion]');
  await becomes('ACT 1 NIGHT | A S2 S3 | B');
  await press('Control', 'z');
  await becomes('ACT 1 NIGHT | A S2 S3 | B S1');
  await press('Control', 'z');
  await becomes('ACT 1 NIGHT | A S2 S3 S1 | B');
  // The move past the end was none, and left nothing to undo.
  await press('Control', 'z');
  await becomes('ACT 1 NIGHT | A S2 S1 S3 | B');

  const focused = (): Promise<string | undefined> =>
    page.evaluate(() => document.activeElement?.closest('.card')?.querySelector('.badge')?.textContent);
  await tabTo('.card-pick');
  const marked = await focused();
  // Space switches the mark, so it is pressed only if the card is not marked yet.
  if (!(await page.$('.card-pick:checked:focus'))) await press('Space');
  await press('Shift', 'F10');
  await page.waitForSelector('#pq-ctx :focus');
  await press('Escape');
  assert.equal(await focused(), marked);
  await press('Shift', 'Tab');
  await use('[data-click=bulkStatusMenu]');
  await press('Enter');
  await use('[data-click=clearSelection]');
  // The bar's button has done its work, and the focus has to go back to the card it came from.
  assert.equal(await focused(), marked);
  await page.focus('.collapse');
  await press('Enter');
  // The focus has to be on the button of the collapsed act, so that a further Enter could open it
  // again.
  await page.waitForSelector('.act.collapsed .collapse:focus');
});
