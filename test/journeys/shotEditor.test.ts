import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { cp, mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { repairShot } from '../../app/project/normalForm/shot.ts';
import { PROJECT_FILE, type Project, type Shot } from '../../app/project/records.ts';
import { answer } from '../support/answer.ts';
import { boardHands } from '../support/hands.ts';
import { startApp } from '../support/startApp.ts';

/** The sample film on the board, with a clip and a sound beside it. */
async function openFilm(t: TestContext) {
  const root = await mkdtemp(join(tmpdir(), 'zemro-film-'));
  const folder = join(root, 'film');
  const [clip, sound] = [join(root, 'Take 1.webm'), join(root, 'wind.wav')];
  await cp('app/sample-project', folder, { recursive: true });
  execFileSync('ffmpeg', [
    '-loglevel', 'error', '-f', 'lavfi', '-i', 'testsrc=duration=5.2:size=320x180', '-c:v', 'libvpx', clip,
    '-f', 'lavfi', '-i', 'sine=duration=1', '-map', '1', sound,
  ]);
  const app = await startApp({ user: true, project: folder });
  t.after(async () => {
    await app.dispose();
    await rm(root, { recursive: true, force: true });
  });
  const { page, dialogs } = app;
  await page.waitForSelector('.card');
  const shown = (selector: string) => page.locator(selector).wait();
  const click = (selector: string) => page.locator(selector).click();
  return {
    app, page, dialogs, clip, sound, shown, click,
    notice: app.tells,
    async card(shotId: string, control: string): Promise<void> {
      await page.locator(`.card[data-sid="${shotId}"]`).hover();
      await click(`.card[data-sid="${shotId}"] [data-click=${control}]`);
    },
    type: (id: string, value: string) => page.locator(`#sf-${id}`).fill(value),
    /** Answers the next file dialog, and waits until the chosen path stands in its field. */
    async choose(opener: string, field: string, file: string): Promise<void> {
      const before = await page.$eval(field, (input) => (input as HTMLInputElement).value);
      dialogs.answers.push([file]);
      await click(opener);
      await page.waitForFunction((field, before) =>
        (document.querySelector(field) as HTMLInputElement).value !== before, {}, field, before);
    },
    /** Every layer of the film as its file has it. */
    async layers(): Promise<Shot[][]> {
      await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
      const { acts } = JSON.parse(await readFile(join(folder, PROJECT_FILE), 'utf8')) as Project;
      return acts.flatMap((act) => act.layers.map(({ shots }) => shots));
    },
  };
}

test('a shot made and changed in the editor is in the film’s file as it was filled in', async (t) => {
  const { app, page, clip, sound, card, choose, click, layers, notice, shown, type } = await openFilm(t);
  const [mainLine] = await layers();
  const pick = (id: string, value: string) => page.select(`#sf-${id}`, value);

  await click('#act-act-1 [data-click=addLayer]');
  await click('.layer-B [data-click=openAddShot]');
  await shown('#sf-code');
  await type('code', 'S02X');
  await pick('type', 'flash');
  await pick('status', 'locked');
  await type('title', 'The lamp swings');
  await type('desc', 'A lantern swings on its hook, <b>too high</b> to reach.');
  await pick('cameratype', 'POV');
  await click('#sf-lockdur');
  await type('vo', 'Higher.');
  await type('vospeaker', 'NELA');
  await click('#sf-vo-toggle');
  await page.keyboard.press('End');
  await page.keyboard.type('TOBIAS: It is as high as it goes.');
  await choose('[data-click=pickShotAudio]', '#sf-audio', sound);
  await choose('#dz', '#sf-src', clip);
  await type('model', 'Camera A');
  await click('#sf-chars [data-char=nela]');
  await type('notes', 'Ask for the real lantern.\nTwice.');

  // What is typed outlives the page.
  const devTools = await page.createCDPSession();
  const reloaded = page.waitForNavigation();
  devTools.send('Page.crash').catch(() => undefined);
  await reloaded;
  await notice('What you were typing is back');
  await page.waitForFunction(() => document.activeElement?.closest('.modal'));
  await page.keyboard.down('Control');
  await page.keyboard.press('Enter');
  await page.keyboard.up('Control');

  const inserts = (await layers())[1]!;
  assert.equal(inserts.length, 1);
  const made = inserts[0]!;
  assert.match(made.src, /^video-frames\/take_1_.*\.jpg$/);
  assert.match(made.audio, /^audio\/new_wind_.*\.wav$/);
  const expected = {
    code: 'S02X', type: 'flash', status: 'locked', title: 'The lamp swings',
    desc: 'A lantern swings on its hook, <b>too high</b> to reach.',
    cameraType: '', view: 'POV', duration: 5.2, lockDur: true,
    vo: 'Higher.\nIt is as high as it goes.', voSpeaker: 'NELA',
    voLines: [{ speaker: 'NELA', line: 'Higher.' }, { speaker: 'TOBIAS', line: 'It is as high as it goes.' }],
    video: clip, model: 'Camera A', characters: ['nela'], castLocked: true, notes: 'Ask for the real lantern.\nTwice.',
  };
  assert.deepEqual({ ...made, ...expected }, made);

  // Read anew, the shot opens as it was filled in; a few fields are changed, the others stay.
  await app.go('storyboard');
  await shown(`.card[data-sid="${made.id}"] [data-tip="Shot type: POV"]`);
  await card(made.id, 'editShot');
  await shown('#sf-insertafter');
  assert.equal(await page.$eval('#sf-cameratype', (list) => (list as HTMLSelectElement).value), 'POV');
  await pick('insertafter', mainLine![0]!.id);
  await type('duration', '2.5');
  await click('#sf-chars [data-char=nela]');
  await click('[data-click=confirmEditShot]');
  const changed = (await layers())[1]!.at(-1)!;
  const loaded = repairShot(made);
  assert.deepEqual(changed, { ...loaded, insertAfter: mainLine![0]!.id, duration: 2.5, characters: [] });

  // Deleting the main shot it follows hands the insert on.
  await card(mainLine![0]!.id, 'editShot');
  await click('[data-click=deleteShotAndClose]');
  await answer(page, true);
  await page.waitForSelector('.modal', { hidden: true });
  assert.equal((await layers())[1]!.at(-1)!.insertAfter, mainLine![1]!.id);

  // A shot type that only another computer lists stays when something else is changed.
  await boardHands(page, ({ openProject }) => void (openProject().acts[0]!.layers[0]!.shots[0]!.cameraType = 'MASTER'));
  await card(mainLine![1]!.id, 'editShot');
  await type('title', 'Everybody');
  const saveByKey = async (): Promise<void> => {
    await page.keyboard.down('Control');
    await page.keyboard.press('s');
    await page.keyboard.up('Control');
  };
  // As while REFINE is at work, which had the keys.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await saveByKey();
  await page.waitForSelector('.modal', { hidden: true });
  const [first] = (await layers())[0]!;
  assert.deepEqual([first!.title, first!.cameraType], ['Everybody', 'MASTER']);

  // Somebody else deletes it while its text is being written.
  await card(first!.id, 'editShot');
  await type('desc', 'All of them look up.');
  await boardHands(page, ({ edit, openProject }) => edit('Delete shot', () => openProject().acts[0]!.layers[0]!.shots.shift()));
  await saveByKey();
  await notice('This shot was deleted meanwhile');
  assert.equal(await page.$eval('#sf-desc', (field) => (field as HTMLTextAreaElement).value), 'All of them look up.');
});

test('files go into a shot on its card and in its menu, and undo takes them out', async (t) => {
  const { page, clip, sound, card, click, dialogs, layers, notice } = await openFilm(t);

  const before = (await layers())[0]!.length;
  for (const _ of [1, 2]) {
    await boardHands(page, ({ openShotTemplatesModal }) => openShotTemplatesModal());
    await click('[data-click=pickShotTemplate]');
  }
  const added = (await layers())[0]!.slice(before);
  assert.deepEqual(added.slice(0, 5).map(({ cameraType, view }) => cameraType || view), ['WS', 'OTS', 'OTS', 'CU', 'CU']);
  assert.deepEqual([added[1]?.code, added[6]?.code], ['A OTS', 'A OTS_2']);
  const { id } = added[0]!;
  const shot = async () => (await layers())[0]!.find((entry) => entry.id === id)!;

  const outside = sound.replace('wind.wav', 'own.webp');
  await cp('app/sample-project/storyboard/S02.webp', outside);
  /** Chooses an entry of the shot's menu, and a file for it. */
  const fromMenu = async (entry: string, file: string): Promise<void> => {
    dialogs.answers.push([file]);
    await page.locator(`.card[data-sid="${id}"]`).click({ button: 'right' });
    await click(`::-p-text(${entry})`);
  };

  dialogs.answers.push([clip]);
  await card(id, 'pickImg');
  await notice('VIDEO SET · 5.2s');
  assert.deepEqual([(await shot()).video, (await shot()).duration], [clip, 5.2]);

  const frame = (await shot()).src;
  await fromMenu('Set first frame', outside);
  await notice('FIRST FRAME SET');
  const { src, srcLast, status, versions, video, videoVersions } = await shot();
  assert.deepEqual({ src, srcLast, status }, { src: outside, srcLast: frame, status: 'wip' });
  assert.deepEqual([video, ...[...versions, ...videoVersions].map(({ path }) => path)], ['', frame, outside, clip]);

  // What isn't a clip changes nothing, and leaves no step to undo.
  const broken = clip.replace('Take 1', 'broken');
  await cp(sound, broken);
  await fromMenu('Set last frame', broken);
  await notice('✕ Video: ');
  assert.equal((await shot()).srcLast, frame);
  await boardHands(page, ({ doUndo }) => doUndo());
  assert.equal((await shot()).src, frame);

  // Painted over outside, a picture has the path that it had.
  const lastFrame = (): Promise<string> => page.$eval(`.card[data-sid="${id}"] .fl-split img:last-of-type`, ({ src }) => src);
  await fromMenu('Set last frame', outside);
  await notice('LAST FRAME SET');
  const first = await lastFrame();
  await fromMenu('Set last frame', outside);
  await page.waitForFunction((id, old) => document.querySelector<HTMLImageElement>(`.card[data-sid="${id}"] .fl-split img:last-of-type`)?.src !== old, {}, id, first);
  assert.match(await lastFrame(), /own\.webp\?v=\d+$/);
  await boardHands(page, ({ doUndo }) => doUndo());
  await boardHands(page, ({ doUndo }) => doUndo());

  await fromMenu('Remove video', '');
  await answer(page, true);
  await notice('Video removed');
  assert.deepEqual([(await shot()).video, (await shot()).src], ['', frame]);
});
