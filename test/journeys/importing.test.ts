/*
 * Brings media onto the board through the page's own import function, by dropping files, and
 * through the dialogs for files and folders, then reads the film from disk to see which shots came
 * of it. The tests check that imports add shots after those already there, that one undo takes
 * back a whole import, and that what can't be used is named. Real pictures, clips and sounds are
 * used where their contents matter.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import type { Shot } from '../../app/project/records.ts';
import { answer } from '../support/answer.ts';
import { dragFiles } from '../support/drag.ts';
import { boardHands } from '../support/hands.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';

/**
 * Relative to the working directory, so the tests have to be started at the top of the project.
 */
const PICTURE = 'app/sample-project/storyboard/S02.webp';

test('whoever leaves during an import keeps what was made, and one step takes all of it back', async (t) => {
  const { app, folder, press, writeOutside } = await openBoard(t);
  const { page } = app;
  const mainLine = async (): Promise<Shot[]> => (await readFilm(folder)).acts[0]!.layers[0]!.shots;
  // Starts an import of three pictures in the page: the first is ready at once, the second after
  // `showResults`, and the third never. The import is therefore still running when this returns,
  // and is not awaited because it could not end.
  const read = (name: string) => boardHands(page, async ({ importMedia, showResults }, name) => {
    const source = (name: string, wait?: Promise<unknown>) => ({
      name, isClip: false, read: async () => (await wait, { src: name, video: '', seconds: 0 }),
    });
    const never = new Promise(() => undefined);
    void importMedia('act1A', [source('a.jpg'), source(name, showResults()), source('c.jpg', never)], 'Import', 'IMPORTED');
    await showResults();
  }, name);

  // A still that came from outside the board before the import. The undo below must take back the
  // imported shots and leave this one alone.
  await writeOutside((shots) => (shots[0]!.src = 'ai-generated/paid.jpg'));
  await read('b.jpg');
  // The film begins with four shots, and the two pictures that can be read make six.
  await until('two are made', async () => (await mainLine()).length === 6);
  await press('doUndo');
  await until('both are gone', async () => (await mainLine()).length === 4);
  assert.equal((await mainLine())[0]!.src, 'ai-generated/paid.jpg');

  await read('d.jpg');
  // Leaves with the third picture still outstanding. The two finished shots must be saved on the
  // way out.
  await press('goProjects');
  await page.waitForFunction(() => location.pathname.includes('projects'));
  assert.deepEqual((await mainLine()).slice(4).map(({ src }) => src), ['a.jpg', 'd.jpg']);
});

test('a picture dropped on an empty film begins it', async (t) => {
  const { app, folder, press } = await openBoard(t);
  const { page } = app;
  // Empties the film in the page alone. Without `render` the old acts would still be on show and
  // there would be no `.no-acts` to drop on.
  await boardHands(page, ({ openProject, render }) => {
    openProject().acts = [];
    render();
  });
  // The codes of the shots, one list for each act, so that two acts with one shot each join to
  // “S02|S02”.
  const shots = async (): Promise<string[][]> => (await readFilm(folder)).acts.map(({ layers }) => layers.flatMap((layer) => layer.shots.map(({ code }) => code)));
  const dropOn = async (target: string): Promise<void> => {
    const drag = await dragFiles(page, [resolve(PICTURE)]);
    await drag.over(target);
    await drag.drop(target);
  };
  await dropOn('.no-acts');
  await until('the film has a shot', async () => (await shots()).join() === 'S02');
  await press('addAct');
  await dropOn('.act:last-child .nothing-yet');
  await until('so has the new act', async () => (await shots()).join('|') === 'S02|S02');
});

test('files and folders become shots, and sounds go to the cards they are dropped on', async (t) => {
  const { app, folder, press } = await openBoard(t);
  const { page, dialogs } = app;
  const media = await mkdtemp(join(tmpdir(), 'zemro-media-'));
  t.after(() => rm(media, { recursive: true, force: true }));
  const at = (name: string): string => join(media, name);
  await Promise.all([mkdir(at('more/deep'), { recursive: true }), mkdir(join(folder, 'refs'))]);
  const inside = join(folder, 'refs/In the film.webp');
  for (const path of [at('shot_01-final.webp'), at('more/b.webp'), at('more/deep/c.webp'), inside]) await cp(PICTURE, path);
  // All four hold the same text and no picture. The names with a picture's ending are reported
  // when they fail, while `notes.txt` is not mentioned at all.
  for (const name of ['notes.txt', 'error page.png', 'more/a.png', 'more/phone.HEIC']) await writeFile(at(name), '<html>Not found</html>');
  // One run writes three clips of 2.48 seconds in different formats, and a sound of one second.
  execFileSync('ffmpeg', [
    '-loglevel', 'error', '-f', 'lavfi', '-i', 'testsrc=duration=2.48:size=320x180:rate=50', '-c:v', 'libvpx', at('Take 1.webm'),
    '-map', '0', '-c:v', 'mpeg4', at('Camera.avi'),
    // Written as it was recorded, it doesn't say how long it is.
    '-map', '0', '-c:v', 'libvpx', '-live', '1', at('Recorded.webm'),
    '-f', 'lavfi', '-i', 'sine=duration=1', '-map', '1', at('wind.wav'),
  ]);

  const drop = async (target: string, ...files: string[]): Promise<void> => {
    const drag = await dragFiles(page, files);
    await drag.over(target);
    await drag.drop(target);
  };
  /** The main line as the film's file has it. */
  const shots = async (): Promise<Shot[]> => {
    // Without this the file could lack what the page has just changed.
    await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
    return (await readFilm(folder)).acts[0]!.layers[0]!.shots;
  };
  const before = await shots();
  const card = `[data-sid="${before[1]!.id}"]`;

  // Seven files are usable: one picture, three clips, the one from the film's folder, and two from
  // the dropped folder and the one below it. The three failures are the web pages that are named
  // as pictures.
  await drop(card, at('more'), ...['shot_01-final.webp', 'notes.txt', 'error page.png', 'Take 1.webm', 'Camera.avi', 'Recorded.webm'].map(at), inside);
  assert.equal(
    await app.tells('IMPORTED'),
    '✓ 7 PER DROP IMPORTED · 3 failed — “phone.HEIC” can’t be taken in: save it as JPEG. Also left out: error page.png, a.png',
  );
  // New shots come after the old ones, although the drop was on the second card.
  const made = (await shots()).slice(before.length);
  // A file inside the film's folder is kept by its relative path, others by their full one. Clips
  // of 2.48 seconds become 2.5, also the one that doesn't state its length, and stills get 3.
  assert.deepEqual(
    made.map(({ code, src, video, model, duration }) => [code, video ? 'a frame' : src, video, model, duration]),
    [
      ['SHOT 01 FINAL', at('shot_01-final.webp'), '', 'IMPORT', 3],
      ['TAKE 1', 'a frame', at('Take 1.webm'), 'VIDEO', 2.5],
      ['CAMERA', 'a frame', at('Camera.avi'), 'VIDEO', 2.5],
      ['RECORDED', 'a frame', at('Recorded.webm'), 'VIDEO', 2.5],
      ['IN THE FILM', 'refs/In the film.webp', '', 'IMPORT', 3],
      ['B', at('more/b.webp'), '', 'IMPORT', 3],
      ['C', at('more/deep/c.webp'), '', 'IMPORT', 3],
    ],
  );
  assert.match(made[1]!.src, /^video-frames\/take_1_/);
  await press('doUndo');
  assert.equal((await shots()).length, before.length, 'one step takes the whole drop back');

  // A sound in the drop goes to the card, here the second shot. The number of shots stays as it
  // was, so the picture beside it adds none.
  await drop(card, at('shot_01-final.webp'), at('wind.wav'));
  await app.tells('✓ AUDIO ATTACHED');
  const [, sounding, ...others] = await shots();
  assert.match(sounding!.audio, /^audio\/.*wind.*\.wav$/);
  assert.equal(others.length + 2, before.length);
  assert.equal(await page.$('.drag-active, .audio-drop'), null);

  // There is no shot behind this button that a sound could belong to.
  await drop('#sw-act1A .add-card', at('wind.wav'));
  await app.tells('No images/videos');
  // A browser left to itself would open a dropped file in place of the page. The address shows
  // that the board is still there.
  await drop('.board-footer', at('shot_01-final.webp'));
  assert.match(page.url(), /storyboard/);

  // With the four files already in the folder and the one below it, 29 copies make 33. The count
  // goes by name, so the two that can't be read are in it.
  for (let copy = 0; copy < 29; copy++) await cp(PICTURE, at(`more/many ${copy}.webp`));
  // The first answer is for the folder dialog, the second for the file dialog after it.
  dialogs.answers.push([at('more')], [at('shot_01-final.webp')]);
  await page.click('[data-click=importFolderToLayer]');
  assert.equal(await answer(page, false), 'Import all 33 media files?\nThey were found in 1 folder(s):\n· more');
  await page.click('[data-click=bulkImportToLayer]');
  await app.tells('✓ 1 IMPORTED');
  // Only the single file was added, so refusing the question left all 33 out.
  assert.equal((await shots()).length, before.length + 1, 'the folder was refused');
});
