/*
 * Checks what the cards show and how little is drawn to show it. Much of it runs inside the page
 * through `boardHands`, which hands the test the board's own functions, so that a change and the
 * look at its result can follow each other with nothing in between. Pictures are painted as plain
 * areas, which lets one pixel tell which file is on a card. The later tests lengthen the board
 * with copies of its first shot, so that most cards lie out of sight.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import type { BoardLayer } from '../../app/src/js/board/state.ts';
import { boardHands } from '../support/hands.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

const paint = (path: string, background: string): Promise<unknown> =>
  sharp({ create: { width: 640, height: 360, channels: 3, background } }).png().toFile(path);

test('cards show their pictures and clips, and say so when they cannot', async (t) => {
  const { app, folder } = await openBoard(t, async (shots, folder) => {
    // The name has a space and a '#'. In an address an unescaped '#' would cut off the rest, and
    // the picture would not be found.
    await paint(join(folder, 'still #1.png'), 'red');
    Object.assign(shots[0]!, { src: 'still #1.png', video: 'clip.avi' });
    Object.assign(shots[1]!, { src: 'still #1.png', srcLast: 'gone.png' });
    Object.assign(shots[2]!, { src: 'clip.avi' });
  });
  const { page } = app;
  // `innerText` leaves out what is hidden by style, so only words that a viewer can see are
  // compared.
  const words = (shot: number): Promise<string> =>
    page.$eval(`[data-sid=shot0000${shot}] .card-media`, (media) => (media as HTMLElement).innerText.replace(/\s+/g, ' ').trim());
  /** The colour in the middle of a card's picture, once its thumbnail is there. */
  const colour = (shot: number): Promise<string> =>
    page.$eval(`[data-sid=shot0000${shot}] img`, (image) => {
      const canvas = document.createElement('canvas').getContext('2d')!;
      // 'none' matches neither colour, so the polling goes on until the thumbnail has loaded.
      if (!image.complete || !image.src.includes('.thumbs/')) return 'none';
      canvas.drawImage(image, 0, 0);
      const [red, , blue] = canvas.getImageData(5, 5, 1, 1).data;
      // The picture is plain, so any pixel will do. Asking only which of red and blue is stronger
      // allows for slight shifts of colour in the thumbnail.
      return red! > blue! ? 'red' : 'blue';
    });
  const shows = (what: string, wanted: string, read: () => Promise<string>): Promise<void> =>
    until(`${what}: ${wanted}`, async () => (await read()) === wanted);

  await shows('a still', 'red', () => colour(0));
  await shows('a lost last frame', 'FEHLT 2.5s F·L', () => words(1));
  await paint(join(folder, 'found.png'), 'blue');
  // The answer must be waiting before the click, which opens the dialog that takes it.
  app.dialogs.answers.push([join(folder, 'found.png')]);
  await page.locator('[data-sid=shot00001] .thumb-miss:not([hidden])').click();
  await shows('another last frame in its place', '2.5s F·L', () => words(1));
  await shows('a still that is none', 'FEHLT 3s', () => words(2));
  await shows('no still', 'ADD IMAGE 3.5s', () => words(3));

  await paint(join(folder, 'still #1.png'), 'blue');
  // The path is the same as before, so the page can't tell that the file behind it has changed.
  // This makes it ask for the picture again.
  await boardHands(page, ({ bumpCacheVer }) => bumpCacheVer('shot00000'));
  await shows('the new file behind the same path', 'blue', () => colour(0));

  await page.hover('[data-sid=shot00000] .card-heading');
  await page.click('[data-sid=shot00000] [data-click=showShotVideo]');
  await shows('a clip no browser plays', 'CAN’T PLAY THIS CLIP 2s', () => words(0));
  // By keyboard: the controls come with the card's tick box, and keep the focus when the card is redrawn.
  await page.focus('[data-sid=shot00000] .card-pick');
  const focused = (): Promise<string> => page.evaluate(() => (document.activeElement as HTMLElement).dataset.click ?? '');
  // Each look presses Tab once and stops at the switch, so the number of controls before it
  // doesn't matter.
  await until('the keyboard reaches the switch', async () => {
    await page.keyboard.press('Tab');
    return (await focused()) === 'showShotImage';
  });
  await page.keyboard.press('Enter');
  await shows('the still again', 'blue', () => colour(0));
  // The redraw after Enter may replace the button, yet the focus must be on the switch, or a
  // keyboard user would lose the place.
  assert.equal(await focused(), 'showShotImage');
});

test('a redraw touches the cards that changed, and no others', async (t) => {
  const { app } = await openBoard(t);
  const redrawn = await boardHands(app.page, ({ openProject, patchCard, render }) => {
    const cards = () => [...document.querySelectorAll<HTMLElement>('.card')];
    const [{ shots: mainLine }, { shots: inserts }] = openProject().acts[0]!.layers as [BoardLayer, BoardLayer];
    // Marks the cards on the page, makes the change, and writes the last digit of each id. A card
    // without the mark is a new element and gets a star: '0 1* 2 3 4' means that only the second
    // was drawn again.
    const after = (change: () => void): string => {
      for (const card of cards()) card.dataset.old = '';
      change();
      return cards().map((card) => card.dataset.sid!.slice(-1) + ('old' in card.dataset ? '' : '*')).join(' ');
    };
    // These run from top to bottom, each on the board that the one before has left.
    return {
      title: after(() => {
        mainLine[1]!.title = '<i>New</i>';
        render();
      }),
      moved: after(() => {
        // The card changes its layer but keeps its element, so the result has no star.
        inserts.push(...mainLine.splice(0, 1));
        render();
      }),
      deleted: after(() => {
        mainLine.splice(1, 1);
        render();
      }),
      twins: after(() => {
        // A second shot with the same id gets a card of its own, and the first keeps the one it
        // had.
        mainLine.push({ ...mainLine[0]! });
        render();
      }),
      patched: after(() => patchCard('shot00004')),
      gone: patchCard('shot00002'),
      heading: document.querySelector('[data-sid=shot00001] .card-heading')!.textContent,
    };
  });
  assert.deepEqual(redrawn, {
    title: '0 1* 2 3 4',
    moved: '1 2 3 4 0',
    deleted: '1 3 4 0',
    twins: '1 3 1* 4 0',
    patched: '1 3 1 4* 0',
    gone: false,
    heading: '<i>New</i>',
  });
});

test('of a change to a whole long board, what is looked at or asked for is drawn first', async (t) => {
  const { app } = await openBoard(t, async (shots) => {
    shots.push(...Array.from({ length: 600 }, (_, place) => ({ ...shots[0]!, id: `copy${place}` })));
  });
  const { page } = app;
  const heading = (shotId: string): Promise<string> => page.$eval(`[data-sid=${shotId}] .card-heading`, (words) => words.textContent);
  const drawn = await boardHands(page, ({ board, cardOf, holdDrawing, openProject, render, showSelection }) => {
    const headings = (): string[] => ['shot00000', 'copy300', 'copy500'].map(
      (id) => document.querySelector(`[data-sid=${id}] .card-heading`)!.textContent,
    );
    // Reads the headings in the same breath as `render`, so they show what was drawn at once,
    // before any later drawing.
    const retitle = (title: string): string[] => {
      for (const shot of openProject().acts[0]!.layers[0]!.shots) shot.title = title;
      render();
      return headings();
    };
    const before = retitle('First');
    // Marked while its card is out of sight. The mark must still be there when the card is finally
    // drawn.
    board.selection.add('copy500');
    showSelection();
    const after = retitle('Second');
    // Asking for a card draws it at once, however far away it is.
    const asked = cardOf('copy500')!;
    // As while a card is pressed: from here on only what comes near is drawn.
    holdDrawing();
    return {
      inSight: [before[0], after[0]],
      outOfSightIsNew: after[1] === 'Second',
      askedIsNew: asked.textContent.includes('Second'),
      askedIsSelected: asked.matches('.selected:has(:checked)'),
    };
  });
  assert.deepEqual(drawn, { inSight: ['First', 'Second'], outOfSightIsNew: false, askedIsNew: true, askedIsSelected: true });

  await page.focus('[data-sid=copy300] .card-pick');
  await until('the card that the keys came to is drawn', async () => (await heading('copy300')) === 'Second');
  assert.equal(await page.evaluate(() => document.activeElement!.closest<HTMLElement>('.card')?.dataset.sid), 'copy300');
  // Drawing is still held, so a card that no one has come near keeps its old title.
  assert.notEqual(await heading('copy100'), 'Second');
  await boardHands(page, ({ letDrawingGoOn }) => letDrawingGoOn());
  await until('all others are drawn', () =>
    page.$$eval('.layer-A .card-heading', (all) => all.every((words) => words.textContent === 'Second')));
});

test('the board opens in the view and frame last chosen', async (t) => {
  const { app, folder } = await openBoard(t);
  const { page } = app;
  const look = async (): Promise<string> => {
    const { width, height } = (await (await page.$('.card-media'))!.boundingBox())!;
    return `${await page.$eval('body', (body) => body.className)} ${width}x${height}`;
  };
  assert.equal(await look(), 'board-page aspect-239 278x117');
  await boardHands(page, ({ setAspect, setView }) => {
    setView('center');
    setAspect('43');
    // Every plain object answers to this name through its prototype. It must not pass for a frame,
    // so '43' stays.
    setAspect('constructor');
  });
  assert.equal(await look(), 'board-page center-view aspect-43 358x270');
  // The page is left next, so the choice has to be in the file first for the new page to find it.
  await until('saved', async () => (await readFilm(folder)).workspace.aspect === '43');
  await app.go('storyboard');
  await page.waitForSelector('.card');
  assert.equal(await look(), 'board-page center-view aspect-43 358x270');
});

test('views and frames change around the shot that is looked at', async (t) => {
  const { app } = await openBoard(t, async (shots) => {
    const copies = Array.from({ length: 60 }, (_, place) => ({ ...shots[0]!, id: `copy${place}` }));
    shots.push(...copies);
  });
  const moved = await boardHands(app.page, ({ setAspect, setView }) => {
    const topOf = (element: Element): number => element.getBoundingClientRect().top;
    const board = document.getElementById('app')!;
    document.querySelector('[data-sid=copy30]')!.scrollIntoView();
    // Five changes in a row, each starting from the view that the last one has left.
    return [
      () => setView('center'), () => setAspect('916'), () => setView('tree'), () => setView('grid'), () => setAspect('219'),
    ].map((change) => {
      // The first card that begins below the upper edge, chosen anew for each change. The
      // difference of its position before and after is the jump that a viewer would see; 0 means
      // that the card has stayed where it was.
      const seen = [...board.querySelectorAll('.card')].find((card) => topOf(card) > topOf(board))!;
      const before = topOf(seen);
      change();
      return Math.round(topOf(seen) - before);
    });
  });
  assert.deepEqual(moved, [0, 0, 0, 0, 0]);
});
