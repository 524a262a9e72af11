/*
 * Moves, marks, copies and deletes parts of a film with mouse and keyboard, and reads the film's
 * file to see what came of it. `order` turns the acts of that file into one line of text, which
 * the first two tests wait for after a step. Saving happens after the gesture, so the file is
 * polled, not read once. `drag` offers two moments for interference, right after the press and
 * just before the release. Steps within a test build on each other: each expected line starts from
 * the one before.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'puppeteer-core';
import type { Act, Layer, Shot } from '../../app/project/records.ts';
import { answer } from '../support/answer.ts';
import { boardHands } from '../support/hands.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

type Point = { x: number; y: number };

/**
 * In coordinates of the window, as the mouse needs them. They hold only until the board scrolls or
 * its order changes, so they are measured anew for each drag.
 */
const middleOf = (page: Page, selector: string): Promise<Point> =>
  page.$eval(selector, (element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  });

/** Drags as a hand does: the page follows the pointer over a few frames. */
async function drag(page: Page, from: Point, to: Point, meanwhile?: () => Promise<unknown>, pressed?: () => Promise<unknown>): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await pressed?.();
  // A short move first lets the drag begin near its start; the long way follows in small steps.
  await page.mouse.move(from.x + 6, from.y + 6, { steps: 3 });
  await page.mouse.move(to.x, to.y, { steps: 12 });
  // The sorter looks for the pointer every 50 ms by the page's clock, and doesn't change what still moves.
  await page.evaluate(async () => {
    for (let look = 0; look < 6; look++) await new Promise((resolve) => setTimeout(resolve, 50));
  });
  await meanwhile?.();
  await page.mouse.up();
}

/**
 * Codes count from 1 and ids from 0: `heading(4)` finds shot00003, the card of S04.
 */
const heading = (code: number): string => `[data-sid=shot0000${code - 1}] .card-heading`;

/**
 * An insert is written with the shot that it hangs on: `insertAfter` 'shot00003' ends in 3, which
 * gives '>S04'. Only the last digit is read, so this serves ids that end in a digit and boards of
 * few shots.
 */
const shotWritten = ({ code, insertAfter }: Shot): string => code + (insertAfter ? `>S0${Number(insertAfter.slice(-1)) + 1}` : '');
const layerWritten = ({ lt, shots }: Layer): string => [lt, ...shots.map(shotWritten)].join(' ');
/**
 * Layers are parted by '|' and acts by '||', as in 'A S02 S01 S03 S04 | B S05>S04'.
 */
const order = (acts: Act[]): string => acts.map(({ layers }) => layers.map(layerWritten).join(' | ')).join(' || ');

test('cards are dragged, marked and worked on together, and the file tells the same', async (t) => {
  const { app, folder, press } = await openBoard(t);
  const { page } = app;
  await page.setViewport({ width: 900, height: 600 });
  const saved = (what: string, wanted: string): Promise<void> =>
    until(`${what}: ${wanted}`, async () => order((await readFilm(folder)).acts) === wanted);
  const dragCard = async (from: string, to: string): Promise<void> =>
    drag(page, await middleOf(page, from), await middleOf(page, to));
  const choose = async (words: string): Promise<void> => (await page.waitForSelector(`.ctx-row ::-p-text(${words})`))!.click();
  // The badges come in the order of the board, not in that of the clicks.
  const marked = (): Promise<string> => page.$$eval('.selected .badge', (all) => all.map((badge) => badge.textContent).join(' '));

  await dragCard(heading(1), heading(2));
  await saved('one card behind the next', 'A S02 S01 S03 S04 | B S05>S04');
  assert.equal(await marked(), '', 'a drag is no click');

  await page.click(heading(4));
  await page.click(heading(1));
  // Brings the other layer into the window; the coordinates are taken after this.
  await page.evaluate(() => document.getElementById('app')!.scrollTo(0, 1000));
  await dragCard(heading(4), heading(5));
  // S01 and S04 leave the main line and hang on the shots before them, S02 and S03. S05 hung on
  // S04, which is no longer there, and falls back to S03. These are the three anchors that the
  // message counts.
  await saved('both marked cards into the other layer', 'A S02 S03 | B S01>S02 S04>S03 S05>S03');
  await app.tells(/3 insert anchor\(s\) kept in place/);
  await press('doUndo');
  // One undo takes back the whole move, with both cards and S05's anchor.
  await saved('undone', 'A S02 S01 S03 S04 | B S05>S04');

  // A box from the free place beside the cards, in a zoomed page as well.
  const zoom = (factor: string): Promise<string> => page.evaluate((factor) => (document.documentElement.style.zoom = factor), factor);
  await zoom('1.44');
  await page.evaluate(() => document.getElementById('app')!.scrollTo(0, 0));
  // The first area of cards, with its free place at the right edge. The box is drawn from there to
  // S01 and catches S02 on its way.
  const { right, top: y } = await page.$eval('.shots', (area) => area.getBoundingClientRect().toJSON() as DOMRect);
  await drag(page, { x: right - 9, y: y + 9 }, await middleOf(page, heading(1)));
  assert.equal(await marked(), 'S02 S01');
  await zoom('1');
  const [start, end] = [await middleOf(page, '.layer-A h3'), await middleOf(page, heading(1))];
  await drag(page, start, end);
  assert.equal(await marked(), 'S02 S01');
  await page.keyboard.down('Shift');
  await page.click(heading(3));
  await page.keyboard.up('Shift');
  assert.equal(await marked(), 'S02 S01 S03');
  await page.click('[data-click=bulkStatusMenu]');
  await choose('LOCKED');
  await until('their state is saved', async () => {
    const [mainLine] = (await readFilm(folder)).acts[0]!.layers;
    // S04 was not marked and keeps its state.
    return mainLine!.shots.map(({ status }) => status).join() === 'locked,locked,locked,wip';
  });
  await page.click('[data-click=bulkCopyMenu]');
  await choose('Inserts');
  // Each copy hangs on its own original, and the copies follow S05 in the order of the board.
  await saved('copied', 'A S02 S01 S03 S04 | B S05>S04 S02>S02 S01>S01 S03>S03');
  assert.equal(await marked(), '');

  for (const code of [4, 1]) await page.click(heading(code));
  await page.click('[data-click=bulkDelete]');
  await answer(page, true);
  // S05 has lost S04 and goes to S03; the copy of S01 has lost its original and goes to S02. An
  // insert outlives the shot that it hung on.
  await saved('deleted', 'A S02 S03 | B S05>S03 S02>S02 S01>S02 S03>S03');

  await page.click(heading(3), { button: 'right' });
  const { top, bottom } = await page.$eval('.ctx-menu', (menu) => menu.getBoundingClientRect().toJSON() as DOMRect);
  // 600 is the height of the window set at the start of this test.
  assert.ok(top >= 0 && bottom <= 600, 'the whole menu is in the window');
  await choose('Delete shot');
  await answer(page, true);
  await saved('deleted from its menu', 'A S02 | B S05>S02 S02>S02 S01>S02 S03>S02');
});

test('a card lands where it is dropped, whatever happens to the film during the drag', async (t) => {
  // Gives the last two shots of the main line one id, which the final drag of this test comes back
  // to.
  const { app, folder, writeOutside } = await openBoard(t, async ([, , third, fourth]) => void (fourth!.id = third!.id));
  const { page } = app;
  const cards = (): Promise<string> => page.$$eval('#sw-act1A .badge', (all) => all.map((badge) => badge.textContent).join(' '));
  await drag(page, await middleOf(page, heading(1)), await middleOf(page, heading(2)), async () => {
    await boardHands(page, ({ editCard, findShot }) => editCard('Set image', findShot('shot00000')!, { src: 'new.jpg' }));
    // Puts NEW into the file before S02 while S01 is in the air: S01 NEW S02 S03 S04. Letting S01
    // go behind S02 must then give NEW S02 S01 S03 S04, with NEW kept and S01 in its new place.
    await writeOutside((shots) => shots.splice(1, 0, { ...shots[1]!, id: 'new', code: 'NEW' }));
    await boardHands(page, ({ showResults }) => showResults());
  });
  const saved = (wanted: string): Promise<void> =>
    until(wanted, async () => order((await readFilm(folder)).acts).startsWith(`A ${wanted} |`));
  await saved('NEW S02 S01 S03 S04');
  assert.equal(await cards(), 'NEW S02 S01 S03 S04');

  // The function runs in the page and can't see the test's variables, so `src` is handed over as
  // an argument.
  const newStill = (src: string): Promise<void> =>
    boardHands(page, ({ editCard, findShot }, src) => editCard('Set image', findShot('shot00001')!, { src }), src);
  // The still changes between the press and the first movement, on the very card that is held. The
  // drag must survive this change.
  await drag(page, await middleOf(page, heading(2)), await middleOf(page, heading(3)), undefined, () => newStill('newer.jpg'));
  await saved('NEW S01 S03 S02 S04');

  // Pressed and let go, a card shows what came meanwhile, and has heard the click.
  const { x: left, y: top } = await middleOf(page, heading(2));
  await page.mouse.move(left, top);
  await page.mouse.down();
  await newStill('newest.jpg');
  await page.mouse.up();
  // One selector asks for both: the card is marked by the click and shows the still that came
  // while it was pressed.
  await page.waitForSelector('.selected [data-master*="newest.jpg"]');

  // In the file as it was, the last two have one id.
  const last = (await page.$$('#sw-act1A .card')).at(-1)!;
  const { x, y } = (await last.boundingBox())!;
  await drag(page, { x: x + 30, y: y + 150 }, await middleOf(page, '#sw-act1B .card'));
  assert.equal(await cards(), 'NEW S01 S03 S02');
});

test('acts and layers are added, named, sorted, folded and deleted', async (t) => {
  const { app, folder, press } = await openBoard(t);
  const { page } = app;
  const saved = (what: string, holds: (acts: Act[]) => boolean): Promise<void> =>
    until(what, async () => holds((await readFilm(folder)).acts));
  const fill = async (fields: Record<string, string>): Promise<void> => {
    // Replaces what the field held, where typing would add to it.
    for (const [id, value] of Object.entries(fields)) await page.$eval(`#${id}`, (field, value) => ((field as HTMLInputElement).value = value), value);
    await page.click('.modal .accent');
  };

  await press('editProjectMeta');
  await fill({ 'pm-name': '  ', 'pm-sub': 'A new subtitle', 'pm-color': '' });
  await until('the film is renamed', async () => (await readFilm(folder)).subtitle === 'A new subtitle');
  // A name of nothing but spaces is not taken, while the subtitle from the same form is.
  assert.equal((await readFilm(folder)).name, 'The Lower Line');
  assert.equal(await page.$eval('#hdr-sub', (element) => element.textContent), 'A new subtitle');
  await press('editProjectMeta');
  // The form is already open with the older subtitle. Saving must write only what was changed in
  // it, or that older text would come back.
  await boardHands(page, ({ openProject }) => void (openProject().subtitle = 'Written elsewhere'));
  await fill({ 'pm-name': 'The Upper Line' });
  await until('only the name is changed', async () => (await readFilm(folder)).name === 'The Upper Line');
  assert.equal((await readFilm(folder)).subtitle, 'Written elsewhere');

  await drag(page, await middleOf(page, '.layer-B .layer-id-badge'), await middleOf(page, '.layer-A h3'));
  // The names have changed places but the letters have not: a letter belongs to the place of a
  // layer.
  await saved('the inserts lead', ([act]) => act!.layers.map(({ lt, name }) => `${lt} ${name}`).join() === 'A Inserts,B Main Cut');

  await press('addAct');
  const newAct = '.act:last-child';
  for (let layers = 0; layers < 5; layers++) await page.$eval(`${newAct} [data-click=addLayer]`, (button) => (button as HTMLElement).click());
  // Five clicks give five layers, so the new act began empty. After A to D, the fifth gets X.
  await saved('letters as long as there are any', (acts) => acts[1]?.layers.map(({ lt }) => lt).join('') === 'ABCDX');
  await page.$eval(`${newAct} [data-click=editActMeta]`, (button) => (button as HTMLElement).click());
  await fill({ 'em-title': 'Act 2 <b>Below</b>', 'em-sub': '' });
  await page.click('.act h2');
  await saved('folded', ([act]) => act!.collapsed);
  await drag(page, await middleOf(page, `${newAct} .act-drag`), await middleOf(page, '.act h2'));
  // The number follows the place: 'Act 2 <b>Below</b>' is now first and becomes 'ACT 1
  // <b>Below</b>', with its own words kept as they were typed.
  await saved('the acts change places', (acts) => acts.map(({ title }) => title).join() === 'ACT 1 <b>Below</b>,ACT 2');

  const deleteFirst = (): Promise<void> => page.$eval('.act [data-click=deleteAct]', (button) => (button as HTMLElement).click());
  await deleteFirst();
  // Ticked before the answer, this spares the question at the next deletion, which is why no
  // answer follows there.
  await page.click('.modal input');
  await answer(page, true);
  await saved('deleted after a question', (acts) => acts.length === 1);
  await deleteFirst();
  await saved('deleted without one', (acts) => acts.length === 0);
  await press('doUndo');
  // Undo brings back only the last deletion: the act with two layers, not the one with five.
  await saved('brought back', (acts) => acts.length === 1 && acts[0]!.layers.length === 2);
});
