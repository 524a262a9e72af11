/*
 * Fills the mood board by one large drop, then tags, searches, views and removes pictures in it,
 * and finally undoes a change on the storyboard behind it. The mood board's changes must reach the
 * film's file but stay out of the storyboard's undo. Keys are checked with care, as Ctrl+M and
 * Escape do different things depending on what is open and where the focus is.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { answer } from '../support/answer.ts';
import { dragFiles } from '../support/drag.ts';
import { picture } from '../support/media.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

test('twenty pictures come onto the mood board, are tagged, found and removed, whatever is undone on the board', async (t) => {
  const { app, describe, folder, press } = await openBoard(t);
  const { page } = app;
  const { keyboard } = page;
  const outside = await mkdtemp(join(tmpdir(), 'zemro-moods-'));
  t.after(() => rm(outside, { recursive: true, force: true }));
  const files = Array.from({ length: 20 }, (_, number) => join(outside, `mood ${number}.jpg`));
  for (const [number, file] of files.entries()) await writeFile(file, await picture(number));
  const broken = join(outside, 'broken.jpg');
  await writeFile(broken, 'no picture at all');
  const moods = async () => (await readFilm(folder)).moodBoard;
  // A search hides entries and doesn't take them out of the list, so only the visible ones are
  // counted.
  const seen = (): Promise<number> => page.$$eval('.moods li', (all) => all.filter((mood) => mood.checkVisibility()).length);
  const ctrlM = async (): Promise<void> => {
    await keyboard.down('Control');
    await keyboard.press('m');
    await keyboard.up('Control');
  };

  await describe(0, 'Rain on the window.');
  // While a text field has the focus Ctrl+M does not switch the mood board, as is checked further
  // down, so the focus has to leave the description first.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await ctrlM();
  await page.waitForSelector('.mood-board');
  const drag = await dragFiles(page, [...files, broken]);
  await drag.over('.moods');
  await drag.drop('.moods');
  // The film has one picture on its mood board already. Twenty new ones make 21, and the broken
  // file adds none.
  await until('all that can be read are there', async () => (await moods()).length === 21);
  await app.tells('Added 20 images');
  await app.tells('broken.jpg');
  // A width above zero shows that a small version was really loaded, not just asked for.
  await page.waitForFunction(() => [...document.images].some((image) => image.src.includes('/.thumbs/') && image.naturalWidth));

  // The fifth entry on the page is the one at index 4 in the file.
  await page.click('[data-mood]:nth-child(5) [name=tags]');
  await keyboard.type('Blue Hour, night');
  await ctrlM();
  await keyboard.press('Escape');
  assert.equal(await seen(), 21, 'whoever types stays');
  await until('the tags are on disk', async () => (await moods())[4]!.tags === 'Blue Hour, night');
  const { id, src } = (await moods())[4]!;

  await page.type('.mood-board [type=search]', 'mood 7');
  assert.equal(await seen(), 1);
  await page.$eval('.mood-board [type=search]', (field) => (field as HTMLInputElement).select());
  await keyboard.type('hour');
  // The search looks at tags too and ignores case: “hour” finds the “Blue Hour” typed above.
  assert.equal(await seen(), 2);
  await page.click(`[data-mood="${id}"] .mood-picture`);
  await page.waitForSelector('.mood-viewer');
  // Escape closes the viewer alone. The mood board has to stay open, as the next step works in it.
  await keyboard.press('Escape');
  assert.equal(await page.$('.mood-viewer'), null);

  await page.hover(`[data-mood="${id}"]`);
  await page.click(`[data-mood="${id}"] .mood-remove`);
  await answer(page, true);
  await until('it is off the board', async () => (await moods()).length === 20);
  // Removing takes the entry out of the film, but the picture's file stays in its folder.
  assert.ok((await readdir(join(folder, 'mood-board'))).includes(src.slice('mood-board/'.length)));
  await ctrlM();
  assert.equal(await page.$('.mood-board'), null);

  // The last change on the storyboard was the description typed at the start, so that is undone,
  // and the removed mood does not come back.
  await press('doUndo');
  await until('the words are undone', async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!.desc !== 'Rain on the window.');
  assert.equal((await moods()).length, 20);
});
