import assert from 'node:assert/strict';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { boardShots } from '../../app/project/boardOrder.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { probeMedia } from '../../app/render/ffmpeg/probes.ts';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { sound } from '../support/media.ts';
import { openDesk, standIns } from '../support/openDesk.ts';
import { readFilm, until } from '../support/openBoard.ts';
import { screenplay, storyboardFrom } from '../support/screenplay.ts';
import { startApp } from '../support/startApp.ts';

/** The application of somebody who has no film yet. */
async function newcomer(t: TestContext) {
  const services = await standIns(t);
  const app = await startApp({ user: true, ...services.options });
  t.after(() => app.dispose());
  await app.page.setViewport({ width: 900, height: 600 });
  return { ...services, app };
}

test('a first film is made from the desk alone', async (t) => {
  const { app, providers } = await newcomer(t);
  const { page, click, fill, idle, notice, title } = await openDesk(app);
  const { keyboard } = page;

  // By keys alone: a new film.
  await page.focus('#jogface');
  await keyboard.press('Enter');
  await title('NEW FILM');
  await page.focus('[data-click=openBlankBoardSheet]');
  await keyboard.press('Enter');
  await title('BLANK STORYBOARD');
  await keyboard.press('Enter');
  await notice('Please enter a name.');
  await keyboard.type('Night Ferry');
  await keyboard.press('Enter');

  await page.waitForSelector('#sh-desc:focus');
  await keyboard.type('A ferry leaves in the fog.');
  await click('[data-click=saveShotSheet]');
  await notice('Saved.');
  await click('[data-click=addCreateShot]');
  await fill('#sh-desc', 'NAH');
  await click('[data-click=saveShotSheet]');
  await notice('Saved.');
  const folder = (await app.api('getProjectFolder'))!;
  const shots = async () => boardShots(await readFilm(folder));
  assert.deepEqual((await shots()).map(({ desc }) => desc), ['A ferry leaves in the fog.', 'NAH']);

  // The first still asks for a key, and the service says whether it is one.
  await click('.detent:nth-child(2)');
  await keyboard.press('Home');
  await click('[data-click=genImage]');
  await notice('No key stored yet');
  await fill('#su-key', 'a-wrong-key-0000');
  await click('[data-click=setupTest]');
  await notice('The key was not accepted');
  assert.equal((await app.api('getSettings')).providers.atlas, false);
  await fill('#su-key', 'a-good-key-0000');
  await click('[data-click=setupTest]');
  await notice('Connected');
  await click('[data-click=closeSheet]');

  await click('[data-click=genImage]');
  await title('GENERATE IMAGE · A FERRY LEAVES IN THE FOG');
  await fill('#sh-desc', 'A ferry leaves at dawn.');
  await click('[data-click=sheetGenerate]');
  await notice('Image done.');
  assert.match(String(providers.orders.at(-1)!.input.prompt), /A ferry leaves at dawn/);

  await click('.detent:nth-child(3)');
  await click('[data-click=genVideo]');
  await title('ANIMATE');
  await fill('#sh-motion', 'The fog closes behind it.');
  await click('[data-click=saveVideoSheet]');
  await notice('Saved.');
  assert.equal((await shots())[0]!.duration, 3);
  await click('[data-click=genVideo]');
  await title('ANIMATE');
  await click('[data-click=sheetVideoGenerate]');
  await notice('Clip done.');
  await idle();
  const [ferry] = await shots();
  assert.ok(ferry!.src && ferry!.video);
  assert.deepEqual([ferry!.motionPrompt, ferry!.desc], ['The fog closes behind it.', 'A ferry leaves at dawn.']);
  // The film plays all of the clip.
  assert.equal(ferry!.duration, providers.orders.at(-1)!.input.duration);

  // A line that others have recorded meanwhile is heard, and its shot is as long as it.
  const film = await readFilm(folder);
  Object.assign(boardShots(film)[0]!, { code: '', vo: 'She is gone.', voAudio: 'gone.mp3' });
  await writeFile(join(folder, 'gone.mp3'), await sound());
  await writeFile(join(folder, PROJECT_FILE), JSON.stringify(film));
  await click('.detent:nth-child(4)');
  const path = join(app.documents, 'night-ferry.mp4');
  app.dialogs.answers.push(path);
  await click('[data-click=exportFilm]');
  await notice('Film done');
  const { dur } = await probeMedia('ffmpeg', path);
  assert.ok(dur > 2 && dur < 3, `${dur} seconds`);
  await click('[data-click=exportTarget][data-a0="n:1"]');
  await until('a place for the upright film is asked for', () => app.dialogs.asked.length > 1);
  await idle();
  // Whoever makes upright stills makes an upright film.
  await app.api('setDefault', 'defaultImageSize', '1080*1920');
  await click('[data-click=exportFilm]');
  await until('its place is asked for', () => app.dialogs.asked.length > 2);
  const names = app.dialogs.asked.map(({ question }) => basename((question as { suggested: string }).suggested));
  assert.deepEqual(names, ['Night_Ferry_cut.mp4', 'Night_Ferry_cut_vertical.mp4', 'Night_Ferry_cut_vertical.mp4']);
  await idle();
  const stills = join(app.documents, 'stills');
  await mkdir(stills);
  app.dialogs.answers.push(stills);
  await click('[data-click=exportTarget][data-a0="n:2"]');
  await notice('1 images written out.');
  assert.deepEqual(await readdir(stills), ['S01 · A FERRY LEAVES AT DAWN.jpg']);
  app.dialogs.answers.push(join(app.documents, 'storyboard.pdf'));
  await click('[data-click=exportTarget][data-a0="n:3"]');
  await notice('PDF done');

  const cut = await readFilm(folder);
  Object.assign(cut, { timeline: { clips: [{ id: 'cut', shotId: boardShots(cut)[0]!.id, startTime: 0, duration: 1 }] } });
  await writeFile(join(folder, PROJECT_FILE), JSON.stringify(cut));
  await app.go('create');
  await click('.detent:nth-child(4)');
  const places = app.dialogs.asked.length;
  await click('[data-click=exportFilm]');
  assert.match(await answer(page, false), /^Export without your edit\?/);
  await idle();
  assert.equal(app.dialogs.asked.length, places);
});

test('a script that was paid for is offered until it is in a film, and is read only once', async (t) => {
  const { app, asked, reply } = await newcomer(t);
  const script = join(app.documents, 'weak-light.txt');
  await writeFile(script, screenplay(12));
  await app.api('saveOpenaiKey', 'sk-0123456789');
  // Its second part fails at first.
  reply(/SKRIPT/, storyboardFrom, { error: { status: 400, type: 'invalid_request_error', message: 'Not to my liking.' } }, storyboardFrom);

  const before = await openDesk(app);
  await before.click('#keys [data-click=openNewFilmSheet]');
  app.dialogs.answers.push([script]);
  await before.click('[data-click=newFilm]');
  await before.reads('#sheet', '1 of 2 parts of the script are not split');

  await app.kill();
  await app.restart();
  await app.api('login', 'Owner', 'long enough');
  const { page, click, fill, idle, notice, reads, title } = await openDesk(app);
  await reads('#jogC', 'SAVE DRAFT');
  await click('#toworkspace');
  await title('STORYBOARD READY');
  // The question for a folder is dismissed.
  const questions = app.dialogs.asked.length;
  await click('[data-click=readRestOfScript]');
  await until('it is asked for', () => app.dialogs.asked.length > questions);
  await idle();
  await title('STORYBOARD READY');
  await idle();

  const folder = join(app.documents, 'The Weak Light');
  await mkdir(folder);
  await writeFile(join(folder, 'zolt-project.json'), '{}');
  app.dialogs.answers.push(folder);
  await click('[data-click=saveNewFilmDraft]');
  await notice('already');
  const empty = join(app.documents, 'The Strong Light');
  await mkdir(empty);
  app.dialogs.answers.push(empty);
  await click('[data-click=saveNewFilmDraft]');
  await reads('#projname', 'THE WEAK LIGHT');
  assert.equal(boardShots(await readFilm(empty)).length, 60);
  assert.deepEqual(asked.map(({ model }) => model), Array(3).fill('gpt-6.1-sol'));

  // What is typed while another one is read stays.
  const typed = gate();
  reply(/SKRIPT/, (question) => ({ ...storyboardFrom(question), until: typed.opened }));
  await click('.detent:nth-child(1)');
  await click('#keys [data-click=openNewFilmSheet]');
  app.dialogs.answers.push([script]);
  await click('[data-click=newFilm]');
  await until('it is read', async () => asked.length > 3);
  await page.keyboard.press('Escape');
  await click('[data-click=openShotSheet]');
  await fill('#sh-desc', 'The light goes out.');
  typed.open();
  await notice('The storyboard is ready.');
  await click('[data-click=saveShotSheet]');
  await notice('Saved.');
  assert.equal(boardShots(await readFilm(empty))[0]!.desc, 'The light goes out.');
  await click('#projname');
  await reads('#jogC', 'SAVE DRAFT');
});

test('of a document with several films, the one that is chosen is read', async (t) => {
  const { app, asked, reply } = await newcomer(t);
  const pitch = join(app.documents, 'pitch.txt');
  await writeFile(pitch, `Dry and quiet.\n\nFILM 1: The Suitcase (0:30)\n${screenplay(1)}\n\nFILM 2: The Key (1:00)\n${screenplay(2)}`);
  await app.api('saveOpenaiKey', 'sk-0123456789');
  reply(/SKRIPT/, storyboardFrom);
  const { click, reads, title } = await openDesk(app);
  await click('#keys [data-click=openNewFilmSheet]');
  app.dialogs.answers.push([pitch]);
  await click('[data-click=newFilm]');
  await title('WHICH FILM?');
  const folder = join(app.documents, 'The Key');
  await mkdir(folder);
  app.dialogs.answers.push(folder);
  await click('[data-click=chooseScriptFilm]:nth-child(2)');
  await reads('#projname', 'THE WEAK LIGHT');
  const [question] = asked;
  assert.match(question!.user, /The Key[^]*Dry and quiet|Dry and quiet[^]*The Key/);
  assert.doesNotMatch(question!.user, /The Suitcase/);
});
