import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { answer } from '../support/answer.ts';
import { boardHands } from '../support/hands.ts';
import { clip, picture } from '../support/media.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

const BLUE = '#2d88b7';

/** A film whose first shot has a still and a clip, with the sketch of that shot open. */
async function openSketch(t: TestContext) {
  const board = await openBoard(t, async ([first], folder) => {
    await mkdir(join(folder, 'ai-generated'));
    await writeFile(join(folder, 'ai-generated/still.jpg'), await picture(3));
    await writeFile(join(folder, 'ai-generated/clip.mp4'), await clip());
    Object.assign(first!, {
      src: 'ai-generated/still.jpg', video: 'ai-generated/clip.mp4', videoModel: 'Kling', model: 'IMPORT', references: [], refNotes: {},
    });
  });
  const { app, folder } = board;
  const { page } = app;
  const open = async (): Promise<void> => {
    await boardHands(page, ({ findOperation }) => void findOperation('openDrawingMode')!('shot00000'));
    await page.waitForFunction(() => document.querySelector('.sketch [role=status]')?.textContent);
  };
  await open();
  const at = async ([x, y]: Point): Promise<Point> => {
    const { left, top, width } = await page.$eval('.sketch-sheet', (sheet) => sheet.getBoundingClientRect().toJSON() as DOMRect);
    return [left + (x * width) / 1600, top + (y * width) / 1600];
  };
  return {
    ...board, page, open,
    /** Presses at the first of some places on the sheet and lets go at the last one. */
    async draw(...way: Point[]): Promise<void> {
      await page.mouse.move(...(await at(way[0]!)));
      await page.mouse.down();
      for (const point of way.slice(1)) await page.mouse.move(...(await at(point)), { steps: 4 });
      await page.mouse.up();
    },
    colours: (...points: Point[]): Promise<string[]> =>
      page.$eval('.sketch-sheet > canvas', (canvas, points) => {
        const { data } = canvas.getContext('2d')!.getImageData(0, 0, 1600, 900);
        return points.map(([x, y]) => {
          const [red, green, blue, alpha] = data.slice((y * 1600 + x) * 4);
          return alpha ? `#${[red, green, blue].map((channel) => channel!.toString(16).padStart(2, '0')).join('')}` : 'nothing';
        });
      }, points),
    firstShot: async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!,
    isOpen: async (): Promise<boolean> => Boolean(await page.$('.sketch')),
    closes: () => page.waitForSelector('.sketch', { hidden: true }),
  };
}

type Point = [x: number, y: number];

test('a drawing becomes the still of its shot, and drawn on again a floor plan that models are told about', async (t) => {
  const { closes, draw, firstShot, folder, isOpen, open, page } = await openSketch(t);
  await draw([100, 100], [700, 100]);
  await page.keyboard.down('Control');
  await page.keyboard.press('s');
  await page.keyboard.up('Control');
  await until('the shot has its drawing', async () => (await firstShot()).src.startsWith('drawings/'));
  const drawn = await firstShot();
  await closes();
  assert.deepEqual([drawn.video, drawn.model], ['', 'DRAW']);
  assert.deepEqual(drawn.versions.slice(-2).map(({ path }) => path), ['ai-generated/still.jpg', drawn.src]);
  assert.equal(drawn.videoVersions.at(-1)!.path, 'ai-generated/clip.mp4');
  const { data, info } = await sharp(join(folder, drawn.src)).raw().toBuffer({ resolveWithObject: true });
  assert.deepEqual([info.width, info.height, ...data.subarray((100 * 1600 + 400) * info.channels).subarray(0, 3)], [1600, 900, 0, 0, 0]);

  await open();
  await draw([300, 300], [500, 500]);
  await page.locator('[data-click=saveDrawingAsReference]').click();
  await page.locator('[data-click=readSketchAs][data-a0="n:1"]').click();
  await page.keyboard.type(' The door is at the top.');
  await page.keyboard.press('Escape');
  assert.ok(await isOpen(), 'Escape closes the question alone');
  await page.locator('[data-click=saveDrawingAsReference]').click();
  await page.locator('[data-click=readSketchAs][data-a0="n:1"]').click();
  await page.keyboard.type(' The door is at the top.');
  await page.locator('[data-click=keepSketch][data-a0="b:true"]').click();
  await until('the shot has its reference', async () => (await firstShot()).references.length === 1);
  const { references: [path], refNotes, src } = await firstShot();
  assert.match(refNotes![path!]!, /^The rough sketch is an overhead floor plan .* The door is at the top\.$/);
  assert.equal(src, drawn.src);
  await closes();
});

test('what is drawn can be filled, moved, undone and erased', async (t) => {
  const { colours, draw, page } = await openSketch(t);
  const { keyboard } = page;
  await keyboard.press('r');
  await draw([200, 200], [400, 400]);
  await keyboard.press('f');
  await page.click('[data-choice="colour #00C851"]');
  await draw([300, 300]);
  assert.deepEqual(await colours([300, 300], [200, 300], [500, 300]), ['#00c851', '#000000', BLUE]);

  // A part is picked up, dragged, nudged and placed as one step.
  await keyboard.press('v');
  await draw([250, 250], [350, 350]);
  assert.deepEqual(await colours([300, 300]), ['#ffffff']);
  await draw([300, 300], [900, 300]);
  await keyboard.down('Shift');
  await keyboard.press('ArrowDown');
  await keyboard.up('Shift');
  await keyboard.press('Enter');
  assert.deepEqual(await colours([300, 300], [900, 255], [900, 265], [900, 355]), ['#ffffff', BLUE, '#00c851', '#00c851']);
  await page.click('[data-click=undoDraw]');
  assert.deepEqual(await colours([300, 300], [900, 300]), ['#00c851', BLUE]);
  await page.click('[data-click=redoDraw]');

  // Undone before it is placed, it is back where it was.
  await draw([850, 300], [950, 350]);
  await page.click('[data-click=undoDraw]');
  assert.deepEqual(await colours([900, 320]), ['#00c851']);
  assert.equal(await page.$('.sketch-float'), null);

  await keyboard.press('e');
  await draw([1200, 500], [1300, 500]);
  assert.deepEqual(await colours([1250, 500], [1250, 520]), ['nothing', BLUE]);
});

test('typed words float until they are placed, and a sketch is never lost without a question', async (t) => {
  const { app, colours, draw, isOpen, page } = await openSketch(t);
  const { keyboard } = page;
  await keyboard.press('t');
  await draw([400, 400]);
  await page.waitForSelector('.modal input:focus');
  await keyboard.type('█');
  await keyboard.press('Enter');
  await page.waitForSelector('.sketch-float');
  assert.deepEqual(await colours([407, 412]), [BLUE]);

  await keyboard.press('Escape');
  assert.match(await answer(page, false), /Discard drawing/);
  assert.equal(await app.close(), false, 'the window asks as well');
  await keyboard.press('Enter');
  assert.deepEqual(await colours([407, 412]), ['#000000']);
  await keyboard.press('Escape');
  await answer(page, true);
  assert.equal(await isOpen(), false);
});

test('a drawing has the shape of the still below it, or of its film', async (t) => {
  const { app: { page }, folder } = await openBoard(t, async ([first, second], folder) => {
    const tall = sharp({ create: { width: 300, height: 400, channels: 3, background: BLUE } });
    await writeFile(join(folder, 'tall.png'), await tall.png().toBuffer());
    Object.assign(first!, { src: 'tall.png' });
    Object.assign(second!, { src: '' });
  });
  await boardHands(page, ({ openProject }) => void (openProject().workspace.aspect = '916'));
  const shots = async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots;
  for (const [at, shape] of ([3 / 4, 9 / 16] as const).entries()) {
    await boardHands(page, ({ findOperation }, id) => void findOperation('openDrawingMode')!(id), (await shots())[at]!.id);
    await page.waitForSelector('.sketch-sheet:not([hidden])');
    await page.locator('[data-click=saveDrawing]').click();
    await until('the shot has its drawing', async () => (await shots())[at]!.src.startsWith('drawings/'));
    const picture = sharp(join(folder, (await shots())[at]!.src));
    const [{ width, height }, { channels: [red] }] = [await picture.metadata(), await picture.stats()];
    assert.ok(Math.abs(width / height - shape) < 0.01, `${width} × ${height}`);
    assert.equal(red!.stdev, 0, 'it has no bars');
  }
});
