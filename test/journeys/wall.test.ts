/*
 * Works on the wall and the shot sheet of a film while somebody else writes into the same film.
 * openWall brings the desk to the open wall and hands out helpers: some act on the page, reads
 * waits until the film on disk has a given order, and writeOutside plays the other writer. Most
 * checks look at the film on disk, because what counts is how the desk's own changes, undo
 * included, merge with foreign ones. Within a test each step starts from the film the former one
 * left, so their order matters.
 */
import assert from 'node:assert/strict';
import { rename } from 'node:fs/promises';
import { test, type TestContext } from 'node:test';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

/** The desk with its wall open on a film of four shots and an insert behind the last. */
async function openWall(t: TestContext, prepare?: Parameters<typeof openBoard>[1]) {
  const board = await openBoard(t, prepare);
  const { app, folder } = board;
  const { page } = app;
  await app.go('create');
  // The button is hidden at first, and the cards come after the click. Waiting for both lets a
  // test act on the wall at once.
  await page.waitForSelector('#sbbtn:not([hidden])');
  await page.click('#sbbtn');
  await page.waitForSelector('#sb-inner .card');
  const press = async (keys: string): Promise<void> => {
    // At work, the desk takes no step back.
    await page.waitForFunction(() => !document.getElementById('work')!.checkVisibility());
    // 'Control+z' turns into z as the key and Control as held. What is held goes down before the
    // key and comes up after it.
    const [key, ...held] = keys.split('+').reverse() as ['z', ...'Control'[]];
    for (const one of held) await page.keyboard.down(one);
    await page.keyboard.press(key);
    for (const one of held) await page.keyboard.up(one);
  };
  const onDisk = async (): Promise<string> => {
    const { acts } = await readFilm(folder);
    // Each shot is the last digit of its id, an insert adds '>' and the shot it follows, and a bar
    // parts the layers. '0 1 2 3 | 4>3' is four shots and insert 4 behind shot 3. Only the first
    // act is read.
    return acts[0]!.layers.map(({ shots }) => shots.map(({ id, insertAfter }) => id.at(-1)! + (insertAfter ? `>${insertAfter.at(-1)}` : '')).join(' ')).join(' | ');
  };
  return {
    ...board,
    page,
    press,
    pick: (shot: number): Promise<void> => page.click(`[data-sid=shot0000${shot}] .no`),
    reads: (wanted: string): Promise<void> => until(`the film reads ${wanted}`, async () => (await onDisk()) === wanted),
    tells: board.app.tells,
  };
}

test('the wall changes the film as others left it, and takes back only what was done there', async (t) => {
  const { folder, page, pick, press, reads, tells, writeOutside } = await openWall(t);
  // The index is a place in the first layer, not an id, and the film is read anew for each call.
  const shot = async (index: number) => (await readFilm(folder)).acts[0]!.layers[0]!.shots[index]!;
  await pick(1);
  await pick(2);
  await writeOutside(([first]) => (first!.desc = 'written by others'));
  await press('Delete');
  await page.click('[data-click=sbDeleteRun]');
  await reads('0 3 | 4>3');
  await tells(/2 removed/);
  assert.equal((await shot(0)).desc, 'written by others');

  // With 1 and 2 removed, place 1 holds shot 3. After the undo it is at place 3 again, and must
  // still have this picture.
  await writeOutside((shots) => (shots[1]!.src = 'ai-generated/paid.jpg'));
  await press('Control+z');
  await reads('0 1 2 3 | 4>3');
  assert.deepEqual([(await shot(0)).desc, (await shot(3)).src], ['written by others', 'ai-generated/paid.jpg']);
  await page.waitForSelector('[data-sid=shot00002]');

  await press('Control+y');
  await reads('0 3 | 4>3');
  // Now the whole first layer is gone. Undo brings back 1 and 2, which the deletion took, but not
  // 0 and 3, which others removed. Insert 4 then stands without its '>3', as shot 3 no longer
  // exists.
  await writeOutside((shots) => shots.splice(0));
  await press('Control+z');
  await tells(/↶/);
  await reads('1 2 | 4');

  // Pictures are bought in the chosen shape, so the choice is a step as well, also where the wall shows it.
  const aspect = async (): Promise<string> => (await readFilm(folder)).workspace.aspect;
  const label = (): Promise<string> => page.$eval('#sb-aspect', ({ textContent }) => textContent);
  // The film stores the shape as '916' and the button shows '9:16', so both are kept to see that
  // undo resets the one and the other.
  const [before, shown] = [await aspect(), await label()];
  await page.click('#sb-aspect');
  await page.locator('#pickbox ::-p-text(9:16)').click();
  await until('it is chosen', async () => (await aspect()) === '916');
  await press('Control+z');
  await until('it is taken back', async () => (await aspect()) === before && (await label()) === shown);
});

test('a step that others have worked over stays, and the notice says so', async (t) => {
  const { page, press, tells, writeOutside } = await openWall(t);
  await press('Escape');
  await page.click('.detent');
  await page.click('[data-click=openShotSheet]');
  await page.type('#sh-desc', 'Mine. ');
  // Others write into the film whenever the desk has read it and is about to save, until it leaves the merging to others.
  let others = 0;
  // The page calls this, but it runs here in the test, where the film's folder can be written and
  // the calls counted.
  await page.exposeFunction('writeFirst', async () => {
    others += 1;
    await writeOutside((shots) => Object.assign(shots[1]!, { src: 'ai-generated/paid.jpg', notes: `Take ${others}` }));
  });
  await page.evaluate(() => {
    const { send } = WebSocket.prototype;
    const { writeFirst } = window as unknown as { writeFirst(): Promise<void> };
    // Changing the prototype also reaches a socket that is already open. It has to be a plain
    // function, as `this` is the socket. A save waits until the foreign write is done, so it
    // always meets a film newer than the one the desk has read; other messages pass straight on.
    WebSocket.prototype.send = function (data) {
      const isSave = typeof data === 'string' && data.includes('"saveProject"');
      if (isSave) void writeFirst().then(() => send.call(this, data));
      else send.call(this, data);
    };
  });
  await page.click('[data-click=saveShotSheet]');
  await tells(/Saved/);
  assert.equal(others, 2, 'the desk has begun anew, and then sent its changes alone');
  let found: string[] = [];
  // The callback reads what the save has left before it writes over the description. From then on
  // that text is no longer the desk's own, which is why the undo below must refuse.
  await writeOutside((shots) => {
    found = [shots[0]!.desc, shots[1]!.src];
    shots[0]!.desc = 'Theirs.';
  });
  assert.match(found[0]!, /Mine/);
  assert.equal(found[1], 'ai-generated/paid.jpg');
  await press('Control+z');
  await tells(/“Sheet saved” stays: others have changed the same since/);
});

test('a sheet that cannot be saved keeps what was typed, and only what was changed there is written', async (t) => {
  const { folder, page, press, tells, writeOutside } = await openWall(t);
  const { characters } = (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!;
  await press('Escape');
  await page.click('.detent');
  await page.click('[data-click=openShotSheet]');
  await page.click('[data-click=sheetDur][data-a0="n:0.5"]');
  await page.type('#sh-desc', 'Mine. ');
  const camera = (): Promise<string> => page.$eval('[data-click=sheetCam][aria-pressed=true]', ({ textContent }) => textContent);
  assert.equal(await camera(), 'EWS');
  // A click from within the page works even if the button is out of view or covered.
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-click=sheetCam][data-a0="s:OTS"]')!.click());
  // These two fields are not touched in the sheet, so the later save must leave them as they are
  // here.
  await writeOutside(([first]) => Object.assign(first!, { status: 'locked', vo: 'Spoken since.' }));

  // With the folder renamed the film cannot be read. The sheet has to stay open with its text, so
  // that the same button saves it once the folder is back.
  await rename(folder, `${folder} gone`);
  await page.click('[data-click=saveShotSheet]');
  await tells(/The film could not be read for saving: /);
  assert.match(await page.$eval('#sh-desc', (field) => (field as HTMLTextAreaElement).value), /Mine/);
  await rename(`${folder} gone`, folder);
  await page.click('[data-click=saveShotSheet]');
  await tells(/Saved/);
  const { desc, duration, view, status, vo, ...rest } = (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!;
  assert.match(desc, /Mine/);
  // The cut would trim a spoken shot to its line again.
  assert.deepEqual([duration, rest.lockDur, view, status, vo, rest.characters], [2.5, true, 'OTS', 'locked', 'Spoken since.', characters]);

  // What is emptied comes back as well, once another has read and written the film.
  const descNow = async (): Promise<string> => (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!.desc;
  await page.locator('[data-click=openShotSheet]').click();
  await page.locator('#sh-desc').click();
  await press('Control+a');
  await press('Backspace');
  await page.click('[data-click=sheetCam][data-a0="s:"]');
  await page.click('[data-click=saveShotSheet]');
  await until('the text is gone', async () => !(await descNow()));
  await page.waitForSelector('#sheet', { hidden: true });
  // The sheet is open before the undo, so it has to take up both the restored text and the new
  // length. The foreign change is to another field than the ones emptied, so it neither blocks the
  // undo nor is lost by it.
  await page.click('[data-click=openShotSheet]');
  await writeOutside(([first]) => (first!.duration = 7.5));
  await press('Control+z');
  await until('the text is back', async () => (await descNow()) === desc);
  // An open sheet follows the film.
  await page.waitForFunction(() => document.getElementById('sh-dur')!.textContent === '7.5 SEC');

  // Who is ticked by hand stays in the picture, whatever the words say, and so does whom others have tagged meanwhile.
  assert.equal(await camera(), 'OVER SHOULDER');
  // Mara is the only one ticked, as the next check confirms, so this click takes her out.
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-click=sheetChar]')!.click());
  assert.deepEqual(characters, ['mara']);
  // The sheet was opened before Jonas came in. Its save must apply the one change made there, Mara
  // out, to the list as it is now: ['mara', 'jonas'] becomes ['jonas']. Writing the sheet's own
  // list would drop him.
  await writeOutside(([first]) => first!.characters.push('jonas'));
  await page.click('[data-click=saveShotSheet]');
  await until('the chosen cast is in the film', async () => {
    const ticked = (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!;
    return ticked.characters.join() === 'jonas' && ticked.castLocked === true;
  });

  // A fault in the page ends the work it happens in, and no more.
  await page.waitForSelector('#sheet', { hidden: true });
  // Without this element the next click runs into an error in the page. The notice has to appear
  // and #work has to go away again, or the desk would stay blocked.
  await page.evaluate(() => document.getElementById('caret')!.remove());
  await page.click('[data-click=addCreateShot]');
  await tells(/Something went wrong/);
  await page.waitForSelector('#work', { hidden: true });
});

test('shots go behind another by dragging, and by a list with keys alone', async (t) => {
  const { page, pick, reads } = await openWall(t);
  // Measured anew for each move, because cards change places when the order does.
  const middle = async (shot: number): Promise<[number, number]> => {
    const box = (await (await page.$(`[data-sid=shot0000${shot}]`))!.boundingBox())!;
    return [box.x + box.width / 2, box.y + box.height / 2];
  };
  await page.mouse.move(...(await middle(3)));
  await page.mouse.down();
  // Several small moves make it a drag rather than one jump. The button is let go only once the
  // card below is marked as the target.
  await page.mouse.move(...(await middle(1)), { steps: 5 });
  await page.waitForSelector('[data-sid=shot00001].target');
  await page.mouse.up();
  // Shot 3 lands behind the card it was dropped on, and its insert still refers to it by id.
  await reads('0 1 3 2 | 4>3');
  await page.waitForFunction(() => !document.querySelector('.drag-label, .selected, .target'));

  await pick(3);
  await page.click('[data-click=sbMove]');
  assert.match(await page.$eval('#pickbox [role=option]', ({ textContent }) => textContent), /^1\s+·/);
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key);
  await reads('0 1 2 3 | 4>3');

  await page.waitForFunction(() => !document.querySelector('.selected'));

  // The wall closes under the pointer, and takes along what was dragged.
  await page.mouse.move(...(await middle(3)));
  await page.mouse.down();
  await page.mouse.move(...(await middle(1)), { steps: 5 });
  await page.waitForSelector('.drag-label');
  // The mouse button is still down when the wall closes. Letting it go afterwards must drop
  // nothing: the order would otherwise turn into 0 1 3 2.
  await page.keyboard.press('Escape');
  await page.mouse.up();
  assert.equal(await page.$('.drag-label'), null);
  await page.waitForSelector('#sbview', { hidden: true });
  await reads('0 1 2 3 | 4>3');
});

test('a clip is shown also on an upright card with inserts', async (t) => {
  // Neither file is created here, so the test looks at the state of the button and not at a
  // picture. Shot 3 is the one that has the insert.
  const { page } = await openWall(t, (shots) => Promise.resolve(void Object.assign(shots[3]!, { src: 'still.jpg', video: 'clip.mp4' })));
  await page.click('#sb-aspect');
  await page.locator('#pickbox ::-p-text(9:16)').click();
  await page.waitForSelector('#sb-inner.narrow');
  const showClip = '[data-sid=shot00003] [data-click=sbShowVideo]';
  await page.click(showClip);
  await page.waitForSelector(`${showClip}[aria-pressed=true]`);
});

test('the wall has the shape in which pictures are made, also where Settings alone say so', async (t) => {
  const { app, writeOutside } = await openBoard(t);
  const { page } = app;
  // 1600 by 2848 is upright, about 9:16, while the film itself says 16:9. The setting has to win,
  // both when the wall opens and when 16:9 is picked on it. It must be in place before the wall
  // opens, so openWall is not used.
  await app.api('setDefault', 'defaultImageSize', '1600*2848');
  await writeOutside((_, film) => void (film.workspace.aspect = '169'));
  await app.go('create');
  await page.click('#sbbtn');
  await page.waitForSelector('#sb-inner.narrow');
  const label = (): Promise<string> => page.$eval('#sb-aspect', ({ textContent }) => textContent);
  assert.equal(await label(), '9:16');
  await page.click('#sb-aspect');
  await page.locator('#pickbox ::-p-text(16:9)').click();
  await app.tells('the shape of the image size in Settings counts: 9:16');
  assert.equal(await label(), '9:16');
});
