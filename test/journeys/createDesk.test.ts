import assert from 'node:assert/strict';
import { test } from 'node:test';
import { boardShots } from '../../app/project/boardOrder.ts';
import { gate } from '../support/gate.ts';
import { hearsStop, openBoard, readFilm, until } from '../support/openBoard.ts';
import { openDesk, standIns } from '../support/openDesk.ts';

/** Everything that can be seen but not whole: outside the window, or text beyond its own box. */
function cutOff(): string[] {
  const nameOf = (element: Element): string => `${element.id || element.className.toString()}: ${element.textContent?.trim().slice(0, 30)}`;
  const shown = [...document.querySelectorAll('#panel :is(button, h1, h2, p, span, a)')].filter((element) => element.checkVisibility());
  return shown
    .filter((element) => {
      // The strip is longer than its rail, and long names end in an ellipsis.
      if (element.closest('#strip')) return false;
      const { left, top, right, bottom } = element.getBoundingClientRect();
      const isOutside = left < -1 || top < -1 || right > innerWidth + 1 || bottom > innerHeight + 1;
      return isOutside || (element.clientWidth > 0 && element.scrollWidth > element.clientWidth + 1 && !element.matches('.cut'));
    })
    .map(nameOf);
}

test('the desk shows a film, turns through it by keys and wheel, and speaks two languages', async (t) => {
  const { app } = await openBoard(t, (shots) => {
    shots[0]!.desc = 'NAH';
    shots[1]!.desc = 'Snow falls. Nobody sees it.';
    return Promise.resolve();
  });
  const { page } = app;
  const textOf = (id: string): Promise<string> => page.$eval(`#${id}`, (element) => element.textContent.trim());
  const becomes = (id: string, text: string): Promise<void> => until(`${id} reads ${text}`, async () => (await textOf(id)).startsWith(text));

  await page.setViewport({ width: 900, height: 600 });
  // Whoever turns the dial before the film is there gets what they have chosen.
  const { identifier } = await page.evaluateOnNewDocument(() => {
    const watch = new MutationObserver(() => {
      const step = document.querySelector<HTMLElement>('.detent:nth-child(4)');
      if (step) watch.disconnect();
      step?.click();
    });
    watch.observe(document, { childList: true, subtree: true });
  });
  await app.go('create');
  await becomes('stepname', '04 EXPORT');
  await page.removeScriptToEvaluateOnNewDocument(identifier);
  await app.go('create');
  await becomes('stepname', '02 IMAGES');
  const count = await page.$$eval('.frame', (frames) => frames.length);

  await page.keyboard.press('End');
  await until('the last shot is selected', () => page.$eval('.frame:last-child', (frame) => frame.matches('.current')));
  await page.keyboard.press('Home');
  // A word of the film stays the film's, also when the desk has the same word.
  await becomes('jogC', 'NAH');
  await page.hover('#dialwrap');
  await page.mouse.wheel({ deltaY: 39 });
  await page.mouse.wheel({ deltaY: 1 });
  await becomes('jogC', 'SNOW FALLS');

  await page.keyboard.down('Control');
  await page.keyboard.press('a');
  await page.keyboard.up('Control');
  assert.equal(await page.evaluate(() => getSelection()!.toString().trim()), '');

  // What a window tells stays while the pointer rests there, also when the desk is drawn anew.
  const tells = (): Promise<boolean> => page.$eval('#hoverinfo', (info) => info.checkVisibility());
  await page.hover('.window .picture');
  await until('a window tells of its shot', tells);
  await page.hover('.window .meta');
  await page.$eval('.detent:nth-child(3)', (step) => (step as HTMLElement).click());
  await becomes('stepname', '03');
  assert.ok(await tells());
  await page.$eval('.detent:nth-child(2)', (step) => (step as HTMLElement).click());

  // The arrow keys go through the shots; the Tab key passes them, however many they are.
  await page.focus('#navL');
  await page.keyboard.press('Tab');
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'navR');

  // What the mouse has pressed is not pressed once more.
  await page.click('.frame:nth-child(2)');
  await page.keyboard.press('Enter');
  await becomes('bigplace', `2 / ${count}`);
  await page.keyboard.press('ArrowLeft');
  await becomes('bigplace', `1 / ${count}`);
  await page.keyboard.press('Escape');
  assert.equal(await page.$eval('#player', (player) => player.checkVisibility()), false);

  const german: string[] = [];
  for (const language of ['en', 'de']) {
    if (language === 'de') await Promise.all([page.waitForNavigation({ waitUntil: 'load' }), page.click('#lang-de')]);
    await page.waitForSelector('.frame');
    await page.evaluate(() => document.fonts.ready.then(() => undefined));
    // Another language changes the words alone.
    if (language === 'de') await becomes('stepname', '04');
    for (let step = 1; step <= 4; step += 1) {
      await page.click(`.detent:nth-child(${step})`);
      german.push(await textOf('stepname'));
      assert.deepEqual(await page.evaluate(cutOff), [], `${language}, step ${step}`);
    }
  }
  assert.deepEqual(german, ['01 SCRIPT', '02 IMAGES', '03 MOTION', '04 EXPORT', '01 SKRIPT', '02 BILDER', '03 VIDEO', '04 EXPORT']);

  await page.click('#projname');
  await becomes('projname', 'KEIN PROJEKT');
  assert.deepEqual(await page.evaluate(cutOff), []);
  const follow = async (control: string): Promise<string> => {
    await Promise.all([page.waitForNavigation({ waitUntil: 'load' }), page.click(control)]);
    return new URL(page.url()).pathname;
  };
  assert.equal(await follow('#toworkspace'), '/projects.html');
  // Somebody wanted to go to the settings from the board, and stayed there.
  await page.evaluate(() => localStorage.setItem('zemro-back-to', 'storyboard'));
  await follow('[data-click=openSettings]');
  assert.equal(await follow('[data-click=goBack]'), '/projects.html');
  assert.equal(await follow('[data-click=openCreateMode]'), '/create.html');

  // The drive of the film has stopped answering.
  await page.evaluateOnNewDocument(() => {
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (message) {
      if (typeof message !== 'string' || !message.includes('loadProject')) send.call(this, message);
    };
  });
  await app.go('create');
  await page.waitForSelector('.detent');
  assert.equal(await follow('#toworkspace'), '/projects.html');
});

test('what was begun on the board is seen, stopped and told on the desk, in its language', async (t) => {
  const { options, providers } = await standIns(t);
  const { app, folder } = await openBoard(t, undefined, options);
  await app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  const stopped = gate();
  providers.next('poll', { until: stopped.opened }, { until: gate().opened });
  const shots = boardShots(await readFilm(folder)).map(({ id }) => ({ id, src: '', srcLast: '', video: '' }));
  void app.api('generateBatch', { shots, modelKey: 'seedream-v5-lite' }).catch(() => undefined);
  await providers.once('poll');
  const { click, idle, notice, page, reads } = await openDesk(app);
  await reads('#work-text', 'being made');
  await Promise.all([page.waitForNavigation({ waitUntil: 'load' }), page.click('#lang-de')]);
  await reads('#work-text', 'Bild entsteht');
  // Of several works one is seen at a time, and each can be stopped.
  void app.api('generateVideo', { shotId: shots[4]!.id, modelKey: 'seedance-2-t2v' }).catch(() => undefined);
  await click('#work-more');
  await reads('#work-text', 'Clip entsteht');
  await providers.once('poll', 2);
  await click('#work-stop');
  await reads('#work-text', 'Bild entsteht');
  await click('#work-stop');
  await hearsStop(app);
  stopped.open();
  await notice('BILDER ABGEBROCHEN');
  await idle();
  const ordered = providers.orders.filter(({ model }) => /seedream/.test(model)).length;
  assert.ok(ordered < shots.length);
  assert.equal(boardShots(await readFilm(folder)).filter(({ src }) => src).length, ordered, 'what a service had in hand is in the film');
});

test('STOP ends the work it stands beside, wherever the user has gone since', async (t) => {
  const { options, providers } = await standIns(t);
  const { app, folder } = await openBoard(t, undefined, options);
  await app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  providers.next('poll', { until: gate().opened }, { until: gate().opened });
  const { click, idle, notice, page, reads, title } = await openDesk(app);
  const before = await readFilm(folder);

  await click('[data-click=genImage]');
  await title('GENERATE IMAGE');
  await click('[data-click=sheetGenerate]');
  await reads('#work-text', 'image');
  await providers.once('poll');
  // What others make meanwhile is seen and stopped beside it.
  const others = boardShots(before)[4]!.id;
  void app.api('generateVideo', { shotId: others, modelKey: 'seedance-2-t2v' }).catch(() => undefined);
  await reads('#work-more', '+1');
  await click('#work-more');
  await reads('#work-text', 'A clip is being made');
  await providers.once('poll', 2);
  await click('#work-stop');
  await page.waitForSelector('#work-more', { hidden: true });
  await reads('#work-text', 'Image: ');
  await click('.frame:nth-child(3)');
  // Whoever asks for more hears why nothing happens.
  await click('[data-click=genImage]');
  await notice('something is running');
  // Leaving would take away the key that stops it.
  await click('#toworkspace');
  await notice('something is running');
  await click('#lang-de');
  await notice('something is running');
  // What is told of the work meanwhile doesn't take the place of the word that it ends.
  const told = await page.evaluate(() => {
    const key = document.querySelector<HTMLButtonElement>('#work-stop')!;
    key.click();
    return [key.disabled, document.getElementById('work-text')!.textContent];
  });
  assert.deepEqual(told, [true, 'Wird abgebrochen …']);
  await idle();
  assert.match(page.url(), /create/);
  assert.equal(providers.orders.length, 2);
  const stills = (film: typeof before) => boardShots(film).map(({ src }) => src);
  assert.deepEqual(stills(await readFilm(folder)), stills(before));
});
