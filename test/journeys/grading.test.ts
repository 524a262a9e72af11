/*
 * Takes one grade through the whole board: made in the panel, saved on a shot, exported, pasted
 * onto others, given to the film as its look, and undone. The steps build on one another, since
 * each expects the grades that the earlier ones left behind. Results are checked in three places:
 * the CSS filter on a card, the pixels of the panel and the exported file, and the film on disk.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { picture } from '../support/media.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

/**
 * Fits ids with a single last digit, so `index` has to stay below 10.
 */
const card = (index: number): string => `[data-sid=shot0000${index}]`;

test('a shot is graded by eye, and its grade goes on to others and into its exported still', async (t) => {
  const { app, folder, press, shown } = await openBoard(t, async (shots, folder) => {
    // Each of the first three shots gets a picture file of its own in the film's folder, so that
    // there is something to grade.
    for (const [index, shot] of shots.slice(0, 3).entries()) {
      shot.src = `${index}.jpg`;
      await writeFile(join(folder, shot.src), await picture(index));
    }
  });
  const { page, dialogs } = app;
  const click = (selector: string): Promise<void> => page.locator(selector).click();
  const chooseFor = async (index: number, entry: string): Promise<void> => {
    await page.click(`${card(index)} .card-heading`, { button: 'right' });
    await click(`#pq-ctx ::-p-text(${entry})`);
  };
  /** What the picture in the panel is made of, once it can be seen. */
  const seen = (): Promise<string> => page.$eval('.graded-still > img', (still: HTMLImageElement) => (still.complete && still.naturalWidth ? still.src : ''));
  // Takes the pixel in the middle: in a picture of 320 by 180 that is the one at 160, 90.
  // Transparency is dropped, so that a screenshot and an exported file both give three numbers.
  const colourOf = async (image: string | Uint8Array): Promise<number[]> => {
    const { width, height } = await sharp(image).metadata();
    return [...(await sharp(image).removeAlpha().extract({ left: width >> 1, top: height >> 1, width: 1, height: 1 }).raw().toBuffer())];
  };
  const filterOf = (index: number): Promise<string> => page.$eval(`${card(index)} .card-thumb`, (image) => getComputedStyle(image).filter);

  await page.click(`${card(0)} .card-heading`, { button: 'right' });
  const offered = await page.$eval('#pq-ctx', ({ textContent }) => textContent);
  assert.ok(!/Export graded|Paste grade/.test(offered), 'there is no grade yet');
  await click('#pq-ctx ::-p-text(Color grade)');
  await page.waitForSelector('.grading [name=exposure]:focus');
  // One step up on the focused exposure slider, which shows on the card as brightness(1.12) once
  // it is saved.
  await page.keyboard.press('PageUp');
  for (const key of ['Tab', 'Tab', 'Tab', 'End'] as const) await page.keyboard.press(key);
  await page.select('.grading [name=lut]', 'noir.cube');
  // With a LUT the panel shows a picture drawn anew, as a data address. Without one it shows the
  // shot's own file again, which is how the two are told apart here.
  await until('the LUT is seen', async () => (await seen()).startsWith('data:image/png'));
  await page.select('.grading [name=lut]', '');
  await until('the LUT is gone', async () => /0\.jpg/.test(await seen()));
  await page.select('.grading [name=lut]', 'noir.cube');
  await until('the LUT is seen again', async () => (await seen()).startsWith('data:image/png'));
  assert.equal(await page.$eval('.graded-still', ({ textContent }) => textContent.trim()), '', 'nothing is written on the picture');
  // Taken before saving, as the export is compared with what the user saw in the panel.
  const inPanel = await colourOf(await (await page.$('.graded-still'))!.screenshot());
  await click('[data-click=gpCopy]');
  await click('[data-click=gpSave]');
  await app.tells('GRADE SAVED');
  // The card's filter has the exposure but nothing of the LUT. That shows in the panel and in the
  // export.
  assert.equal(await filterOf(0), 'brightness(1.12)');

  const file = join(folder, 'graded.png');
  // The answer has to be there before the menu entry opens the dialog.
  dialogs.answers.push(file);
  await chooseFor(0, 'Export graded PNG');
  await app.tells(`✓ Exported: ${file}`);
  const exported = await colourOf(file);
  // Screen and export are drawn in different ways, so each colour part may be off by less than 6
  // of 255: 120 against 125 passes, 120 against 126 doesn't.
  assert.ok(exported.every((part, i) => Math.abs(part - inPanel[i]!) < 6), `exported as ${exported.join()}, seen as ${inPanel.join()}`);

  // Two cards are picked, so pasting on one of them must reach both.
  for (const index of [1, 2]) await page.click(`${card(index)} .card-pick`);
  await chooseFor(1, 'Paste grade here');
  await app.tells('✓ Grade pasted to 2 shot(s)');
  assert.equal((await shown(2)).grade?.lut, 'noir.cube');

  // Under every shot, and nothing of it on the shot it was made for.
  await chooseFor(0, 'Color grade');
  await click('[data-click=gpReset]');
  // Setting `value` from a script fires no event, so the panel hears of it only through this one.
  await page.$eval('.grading [name=contrast]', (slider) => {
    (slider as HTMLInputElement).value = '-100';
    slider.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await click('[data-click=gpSetProjectLook]');
  await app.tells('PROJECT LOOK SET');
  // The reset in the panel was not saved, so the shot keeps its brightness, and the film's
  // contrast of -100 comes on top as 0.5.
  assert.equal(await filterOf(0), 'brightness(1.12) contrast(0.5)');
  await chooseFor(0, 'Color grade');
  await click('[data-click=gpReset]');
  await click('[data-click=gpSave]');
  await until('the film keeps no empty grade', async () => {
    const { acts, grade } = await readFilm(folder);
    // An empty grade has to be taken out of the shot altogether: the key itself must be gone, not
    // just its values.
    return grade?.contrast === -100 && !('grade' in acts[0]!.layers[0]!.shots[0]!);
  });
  assert.equal(await filterOf(0), 'contrast(0.5)');

  // Whoever gives the film the grade of a shot sees that shot as it was, and one step takes all of it back.
  await chooseFor(1, 'Color grade');
  await click('[data-click=gpSetProjectLook]');
  // The new look replaces the film's contrast. Both shots had this very grade, and if they kept it
  // the brightness would apply twice.
  await until('the film alone has it', async () => (await filterOf(1)) === 'brightness(1.12)' && !(await shown(1)).grade && !(await shown(2)).grade);
  await press('doUndo');
  await until('the shots have theirs again', async () => (await filterOf(1)) === 'brightness(1.12) contrast(0.5)' && (await shown(2)).grade !== undefined);
});
