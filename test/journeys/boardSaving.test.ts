/*
 * Checks that the board, others who write into the same film and the undo history get along
 * without losing a change. The tests type or call the board's functions in the page, change the
 * film from outside, and compare what the board shows with what is on disk. Saving goes on in the
 * background, so results are waited for, or a flush comes first where the next step needs the file
 * up to date. Two tests wrap the page's WebSocket send to hold or watch its messages. The order of
 * steps counts, since undo and redo act on what came before.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { normalizeProject } from '../../app/project/normalForm/index.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { keptName } from '../../app/src/js/common/keptNames.ts';
import type * as Hands from '../support/boardHands.ts';
import { boardHands } from '../support/hands.ts';
import { descOnDisk, openBoard, readFilm, until } from '../support/openBoard.ts';

test('what others write into the film and what is typed on the board come together', async (t) => {
  const { app, folder, describe, shown, writeOutside } = await openBoard(t);
  const { page } = app;
  await describe(0, 'typed');
  await until('the typed words are saved', async () => (await descOnDisk(folder, 0)) === 'typed');

  // The picture from outside and the typed words belong to different fields of one shot, so a save
  // that replaced the whole shot would lose the picture.
  await writeOutside((shots) => (shots[1]!.src = 'ai-generated/paid.jpg'));
  await describe(1, 'typed too');
  await until('both are in the file', async () => (await descOnDisk(folder, 1)) === 'typed too');
  assert.equal((await readFilm(folder)).acts[0]!.layers[0]!.shots[1]!.src, 'ai-generated/paid.jpg');
  assert.equal((await shown(1)).src, 'ai-generated/paid.jpg');

  // Each save notes what the indicator says when it is sent. push returns the new length, so only
  // the first save gets 1: it is held, and its sending is left on the window as goOn, while later
  // messages pass. The handle keeps the array readable for the check at the end.
  const told = await page.evaluateHandle(() => {
    const told: string[] = [];
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (message) {
      const goOn = (): void => send.call(this, message);
      // A whole film is no text.
      const isSave = typeof message !== 'string' || message.includes('saveChanges');
      const isHeld = isSave && told.push(document.getElementById('save-indicator')!.textContent) === 1;
      if (isHeld) Object.assign(window, { goOn });
      else goOn();
    };
    return told;
  });
  await describe(0, 'typed before a slow save');
  // goOn exists only once the first save is held, so the next words are typed while it is under
  // way.
  await page.waitForFunction('window.goOn');
  await describe(1, 'typed during it');
  // void drops the promise: waiting for saveAll here could wait for the held save, which only the
  // next step releases.
  await boardHands(page, ({ saveAll }) => void saveAll());
  await page.evaluate('goOn()');
  await until('the second is saved', async () => (await descOnDisk(folder, 1)) === 'typed during it');
  assert.doesNotMatch((await told.jsonValue()).join(), /Saved/, 'nothing counts as saved before all is');

  await describe(3, 'typed while the page was taken away');
  // The page is left right after typing, without waiting for a save, so leaving it must not cost
  // the words.
  await app.go('projects');
  await app.go('storyboard');
  await until('it is saved', async () => (await descOnDisk(folder, 3)) === 'typed while the page was taken away');
});

test('a step back takes back what the user did, and nothing that others have made since', async (t) => {
  const { app, folder, describe, press, shown, writeOutside } = await openBoard(t, async (shots) => {
    shots[3]!.versions = [{ path: 'ai-generated/first.jpg', ts: 1, kind: 'gen', model: '' }];
  });
  const { page } = app;
  // What others write is brought onto the board before the next step, so an undo meets it there
  // and not only in the file.
  const others = (change: Parameters<typeof writeOutside>[0]): Promise<unknown> =>
    writeOutside(change).then(() => boardHands(page, ({ showResults }) => showResults()));
  // Reads the last character of each card's id in page order: shot00000, shot00002 and shot00003
  // give 023.
  const shots = (): Promise<string> =>
    page.$$eval('#sw-act1A .card', (cards) => cards.map((card) => (card as HTMLElement).dataset.sid!.slice(-1)).join(''));
  const { desc } = await shown(0);

  await describe(0, 'typed');
  await boardHands(page, ({ editCard, findShot }) => editCard('Set image', findShot('shot00003')!, { src: 'mine.jpg' }));
  await boardHands(page, ({ edit, openProject }) => edit('Delete shot', () => openProject().acts[0]!.layers[0]!.shots.splice(1, 1)));
  // A change of view is no step in the history: the three undos below reach the deletion, the
  // picture and the words, and the view is still the tree afterwards.
  await boardHands(page, ({ setView }) => setView('tree'));
  // The deletion has to be in the file before others write. Its layer then holds shots 0, 2 and 3,
  // so the third one in the pattern below is shot 3; with the deletion unsaved it would be shot 2.
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  await others(([first, , last]) => {
    first!.src = 'ai-generated/paid.jpg';
    last!.src = 'ai-generated/paid too.jpg';
  });
  await others((film) => film.push({ ...film[0]!, id: 'shot00009' }));
  assert.equal(await shots(), '0239');

  // The deleted shot returns between 0 and 2, and the shot that others added at the end stays:
  // 0239 becomes 01239.
  await press('doUndo');
  assert.equal(await shots(), '01239', 'the deleted shot is back in its place');
  // This step had set mine.jpg on shot 3, but others have put their own picture there since. The
  // step is passed over with a notice, so their picture is not taken away.
  await press('doUndo');
  await app.tells(/“Set image” stays/);
  await press('doUndo');
  const seen = [await shown(0), await shown(3)].map(({ src }) => src);
  // On shot 0 the step was about the words alone, so they go back to the first description while
  // the picture from others remains.
  assert.deepEqual([(await shown(0)).desc, ...seen], [desc, 'ai-generated/paid.jpg', 'ai-generated/paid too.jpg']);
  assert.equal(await boardHands(page, ({ openProject }) => openProject().workspace.view), 'tree');
  // Four shots from the start and the one from others make five.
  await until('all of it is saved', async () => (await readFilm(folder)).acts[0]!.layers[0]!.shots.length === 5);

  // Redo keeps the same rule: the words and the deletion come back, but shot 3 keeps the picture
  // of the others.
  for (let step = 0; step < 3; step++) await press('doRedo');
  await app.tells(/Not redone: others have changed the same since/);
  assert.deepEqual([await shots(), (await shown(0)).desc, (await shown(0)).src], ['0239', 'typed', 'ai-generated/paid.jpg']);
});

test('what the board stores is what a load would make of it, so that every kind of step can be taken back whole', async (t) => {
  const { app, folder, describe, press, writeOutside } = await openBoard(t);
  const { page } = app;
  // The order counts: act1B receives shots and copies while act1A is still there, and the last
  // entry deletes act1A with what the earlier ones put into it.
  const steps: [what: string, work: (hands: typeof Hands) => unknown][] = [
    ['a template, with viewpoints', ({ findOperation }) => {
      findOperation('openShotTemplatesModal')!('act1A');
      findOperation('pickShotTemplate')!('establishing');
    }],
    ['a clip from outside', ({ importMedia }) =>
      importMedia('act1A', [{ name: 'take.mp4', isClip: true, read: () => Promise.resolve({ src: 'frame.jpg', video: '/takes/take.mp4', seconds: 700 }) }], 'Import', '')],
    ['a viewpoint in place of a size', ({ findOperation }) => {
      // The fields are set directly and no input event is sent, so the confirming operation has to
      // read them from the document.
      findOperation('editShot')!('shot00000');
      (document.getElementById('sf-cameratype') as HTMLSelectElement).value = 'POV';
      (document.getElementById('sf-notes') as HTMLTextAreaElement).value = 'Camera move: slow pan';
      findOperation('confirmEditShot')!('shot00000');
    }],
    ['a new shot', ({ findOperation }) => {
      findOperation('openAddShot')!('act1B');
      (document.getElementById('sf-cameratype') as HTMLSelectElement).value = 'AERIAL';
      (document.getElementById('sf-src') as HTMLInputElement).value = 'new.jpg';
      findOperation('confirmAddShot')!('act1B');
    }],
    ['a picture', ({ editCard, findShot }) => editCard('Set image', findShot('shot00002')!, { src: 'mine.jpg', video: '' })],
    ['a status, a character and a copy', ({ board, findOperation, openProject }) => {
      // The bulk operations work on the selection, so it is set first. Each of the three is a step
      // of its own in the history.
      board.selection = new Set(['shot00001', 'shot00002']);
      findOperation('bulkSetStatus')!('locked');
      findOperation('bulkToggleChar')!(openProject().characters[0]!.id);
      findOperation('bulkCopyTo')!('act1B');
    }],
    ['a title without words', ({ findOperation }) => {
      // The act and then the layer are saved with an empty title, which makes two steps.
      for (const [open, field, save, id] of [['editActMeta', 'em-title', 'saveActMeta', 'act1'], ['editLayerMeta', 'lm-title', 'saveLayerMeta', 'act1B']] as const) {
        findOperation(open)!(id);
        (document.getElementById(field) as HTMLInputElement).value = '';
        findOperation(save)!(id);
      }
    }],
    ['a layer and an act', ({ findOperation }) => {
      findOperation('addLayer')!('act1');
      findOperation('addAct')!();
    }],
    ['the main line, with inserts that played after its shots', ({ findOperation }) => {
      // deleteLayer waits for an answer, so its promise is dropped and the question is answered by
      // the click right after it. Awaited here, it would not end, since the click would never
      // come.
      void findOperation('deleteLayer')!('act1A');
      document.querySelector<HTMLElement>('[data-click=answerQuestion]')!.click();
    }],
  ];
  // These words are a step before the state that is compared at the end, so one undo too many
  // would take them away and fail the test.
  await describe(0, 'typed before');
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const before = await readFilm(folder);
  for (const [what, work] of steps) {
    await boardHands(page, work);
    await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
    const film = await readFilm(folder);
    // Normalizing a saved film must change nothing, after each entry and not only at the end. The
    // clone keeps the two sides apart, even if the normalizing were done in place.
    assert.deepEqual(normalizeProject(structuredClone(film)), film, what);
  }
  // Somebody else's writing has the board read what it stored.
  await writeOutside(([insert]) => (insert!.story = 'written by others'));
  // With act1A deleted, act1B is the first layer in the file, but in the earlier state it is the
  // second. What others wrote must outlast the undos, so the expected film gets it as well.
  before.acts[0]!.layers[1]!.shots[0]!.story = 'written by others';
  await boardHands(page, ({ showResults }) => showResults());
  // One undo for each step: template, clip, viewpoint, new shot and picture make 5, the bulk
  // operations 3, the titles 2, the layer and the act 2, and the deletion 1, together 13.
  for (let step = 0; step < 13; step++) await press('doUndo');
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  assert.deepEqual((await readFilm(folder)).acts, before.acts);
});

test('the board goes fifty steps back, and forth until something new is done', async (t) => {
  const { app, describe, press, shown } = await openBoard(t);
  await boardHands(app.page, ({ openProject, pushHistory }) => {
    // Each push comes before its change, while the film is still as an undo should leave it. With
    // 51 steps pushed and 50 kept, the step of Take 1 drops out.
    for (let take = 1; take <= 51; take++) {
      pushHistory(`Take ${take}`);
      openProject().acts[0]!.layers[0]!.shots[0]!.title = `Take ${take}`;
    }
  });
  for (let step = 0; step < 50; step++) await press('doUndo');
  // The end of the pattern matters: the undos run from Take 51 down, and without it Take 29 would
  // match long before Take 2.
  await app.tells(/↶ Undone: Take 2$/);
  await press('doUndo');
  await app.tells(/Nothing to undo$/);
  // The step before Take 1 is no longer there, so going back ends at this title.
  assert.equal((await shown(0)).title, 'Take 1');

  await press('doRedo');
  assert.equal((await shown(0)).title, 'Take 2');
  // One redo has been used and 49 are still ahead; a new edit has to drop them.
  await describe(1, 'something new');
  await press('doRedo');
  await app.tells(/Nothing to redo$/);
});

test('the board saves during a batch, but is not left, and a crash of the page costs nothing', async (t) => {
  const { app, folder, describe, press } = await openBoard(t);
  // Here the flag alone makes the board take a batch to be running; no work is started.
  await boardHands(app.page, ({ board }) => void (board.batchInFlight = true));
  await describe(0, 'typed during a batch');
  await until('the words are saved', async () => (await descOnDisk(folder, 0)) === 'typed during a batch');
  await press('goProjects');
  await app.tells('Generation is still running.');
  // The answer has to be in the queue before the export opens its dialog.
  app.dialogs.answers.push(join(folder, 'copy.json'));
  await press('exportJSON');
  await until('the film is exported', () => existsSync(join(folder, 'copy.json')));

  // The session is opened before the typing, so that nothing but the crash itself comes after the
  // words.
  const devTools = await app.page.createCDPSession();
  await describe(0, 'typed just before');
  // A crashed page may never answer this command, so it is not awaited, and a rejection is dropped
  // so that it does not fail the test.
  devTools.send('Page.crash').catch(() => undefined);
  await until('the words are saved', async () => (await descOnDisk(folder, 0)) === 'typed just before');
  await app.tells(/back on the board/);

  // The flag was lost with the crashed page and has to be set again.
  await boardHands(app.page, ({ board }) => void (board.batchInFlight = true));
  await describe(1, 'typed before closing');
  assert.equal(await app.close(), false, 'a running batch is worth a question');
  // This is read at once, without waiting: the words have to be on disk by the time close has
  // answered, even though the window stays.
  assert.equal(await descOnDisk(folder, 1), 'typed before closing');
});

test('a batch puts its results on the board one by one, while the user goes on working', async (t) => {
  const { app, folder, describe, press, shown, writeOutside } = await openBoard(t);
  const { page } = app;
  /** The batch goes on until its button is clicked. */
  const startBatch = async (): Promise<void> => {
    // The work of the batch is a promise that a click on the added button resolves, so the test
    // decides when it ends. duringBatch is not awaited, as it would last until that click. Its
    // answer then takes the button's place, which is how endBatch knows that the board is done,
    // too, and not only the work.
    await boardHands(page, ({ duringBatch, looksOf, openProject }) => {
      const button = document.body.appendChild(document.createElement('button'));
      const success = [{ file: 'ai-generated/first.jpg' }, { file: 'ai-generated/second.jpg' }];
      const work = new Promise<object>((resolve) => button.addEventListener('click', () => resolve({ ok: true, results: { success } })));
      button.id = 'end-batch';
      const shots = openProject().acts[0]!.layers[0]!.shots.map(({ id }) => id);
      void duringBatch('Generate images', looksOf(shots), () => work).then((answer) => button.replaceWith(JSON.stringify(answer)));
    });
    await until('the batch has begun', () => boardHands(page, ({ board }) => board.batchInFlight));
  };
  const endBatch = async (): Promise<void> => {
    // The click is made inside the page, so it works even if something covers the button.
    await page.$eval('#end-batch', (button) => (button as HTMLElement).click());
    await until('the batch has ended', async () => !(await page.$('#end-batch')));
  };

  const before = [(await shown(0)).src, (await shown(1)).src];
  await describe(0, 'typed before');
  await startBatch();
  await until('the film is on disk', async () => (await descOnDisk(folder, 0)) === 'typed before');
  await describe(0, 'typed meanwhile');
  await writeOutside((shots) => (shots[0]!.src = 'ai-generated/first.jpg'));
  await boardHands(page, ({ showResults }) => showResults());
  // The first picture arrives while the batch still runs, and the words typed since its start
  // stay.
  assert.deepEqual([(await shown(0)).desc, (await shown(0)).src], ['typed meanwhile', 'ai-generated/first.jpg']);
  // What is free goes on too; another batch waits.
  assert.ok((await boardHands(page, ({ api, writeThroughMain }) => writeThroughMain('Add character', (film) => film, () => api.saveCharacter({ name: 'Nela' })))).ok);
  assert.equal((await boardHands(page, ({ openProject }) => openProject().characters.at(-1)!.name)), 'Nela');
  // The work offered here would answer ok, so the error can only come from the board's refusal.
  assert.deepEqual(await boardHands(page, ({ duringBatch, looksOf }) => duringBatch('Generate images', looksOf([]), () => Promise.resolve({ ok: true }))), {
    ok: false, error: 'Generation is still running. Wait for it to finish or stop it before starting another.',
  });
  // No showResults follows this time, so the second picture has to come onto the board with the
  // end of the batch.
  await writeOutside((shots) => {
    shots[1]!.src = 'ai-generated/second.jpg';
    // An agent has a picture of its own for a shot whose turn is still to come.
    shots[2]!.src = 'agent.jpg';
  });
  // Typed and undone while the batch runs, so that there is something to redo when it ends.
  await describe(3, 'taken back meanwhile');
  await press('doUndo');
  await endBatch();
  // Its end is nothing that the user does, and takes no words away.
  await press('doRedo');
  assert.equal((await shown(3)).desc, 'taken back meanwhile');
  await press('doUndo');
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const firstTwo = async (): Promise<string[]> => {
    const [first, second] = (await readFilm(folder)).acts[0]!.layers[0]!.shots;
    return [first!.desc, first!.src, second!.src];
  };
  const made = ['typed meanwhile', 'ai-generated/first.jpg', 'ai-generated/second.jpg'];
  assert.deepEqual(await firstTwo(), made);
  // The batch is one step, although its pictures came one at a time: one undo takes both back and
  // one redo returns both. It lies above the words typed while it ran, so these are still there
  // after the first undo and go with the next.
  for (const [step, wanted] of [['doUndo', ['typed meanwhile', ...before]], ['doRedo', made], ['doUndo', ['typed meanwhile', ...before]], ['doUndo', ['typed before', ...before]]] as const) {
    await press(step);
    await until(`${step}: ${wanted.join()}`, async () => String(await firstTwo()) === String(wanted));
    // The batch names only two pictures as its results, so the agent's picture on the third shot
    // is no part of its step.
    assert.equal((await shown(2)).src, 'agent.jpg');
  }

  // Lines come group after group, and a save in between brings the first onto the board.
  const lines = (): Promise<string[]> => Promise.all([0, 1, 2].map(async (index) => (await shown(index)).vo));
  const said = await lines();
  // The batch is started as before, but for lines instead of looks, and its answer carries no list
  // of results.
  await boardHands(page, ({ duringBatch, linesOf, openProject }) => {
    const button = document.body.appendChild(document.createElement('button'));
    button.id = 'end-batch';
    const shots = openProject().acts[0]!.layers[0]!.shots.map(({ id }) => id);
    const work = new Promise<object>((resolve) => button.addEventListener('click', () => resolve({ ok: true })));
    void duringBatch('Write VO', linesOf(shots), () => work).then(() => button.remove());
  });
  await until('they are being written', () => boardHands(page, ({ board }) => board.batchInFlight));
  await writeOutside((shots) => (shots[1]!.vo = 'Who is there?'));
  await boardHands(page, ({ showResults }) => showResults());
  await writeOutside((shots) => (shots[2]!.vo = 'Only me.'));
  await endBatch();
  assert.deepEqual(await lines(), [said[0], 'Who is there?', 'Only me.']);
  // A single undo takes back both lines, the one shown during the batch and the one that came with
  // its end.
  await press('doUndo');
  assert.deepEqual(await lines(), said);

  await startBatch();
  await describe(2, 'typed before the drive was gone');
  // With the folder away, the board cannot read the film when the batch ends. That failure must
  // cost neither the words typed on the third shot nor what is written there once the folder is
  // back.
  await rename(folder, `${folder} gone`);
  await endBatch();
  await app.tells('Could not refresh the project');
  await rename(`${folder} gone`, folder);
  await writeOutside((shots) => (shots[2]!.src = 'ai-generated/third.jpg'));
  // The flush has to bring the board's words together with the picture written after the failed
  // reading.
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const third = (await readFilm(folder)).acts[0]!.layers[0]!.shots[2]!;
  assert.deepEqual([third.desc, third.src], ['typed before the drive was gone', 'ai-generated/third.jpg']);
});

test('what is typed while the assistant works is saved when it is done', async (t) => {
  const { app, folder, describe, shown, writeOutside } = await openBoard(t);
  await boardHands(app.page, ({ beginAgentEdits }) => beginAgentEdits());
  await describe(0, 'typed meanwhile');
  // The order is turned round, so the first of four shots now lies at index 3. The typed words
  // have to follow the shot and not its old place.
  await writeOutside((shots) => {
    shots[0]!.src = 'ai-generated/assistant.jpg';
    shots.reverse();
  });
  // Two calls at once must end like one: neither may undo the other's merging or drop the words.
  await boardHands(app.page, ({ finishAgentEdits }) => Promise.all([finishAgentEdits(), finishAgentEdits()]));
  const { desc, src } = await shown(3);
  assert.deepEqual([desc, src], ['typed meanwhile', 'ai-generated/assistant.jpg']);
  assert.equal(await descOnDisk(folder, 3), 'typed meanwhile');
});

test('a film that cannot be saved keeps the user on the board, or its changes for the next time', async (t) => {
  const { app, folder, describe, press, shown } = await openBoard(t);
  const lock = join(folder, '.zemro-lock');
  // The board's own lock is kept to be put back later. In between, the file names another machine
  // as the holder, and saves fail.
  const own = await readFile(lock);
  await writeFile(lock, JSON.stringify({ pid: 1, ts: new Date().toISOString(), host: 'another machine' }));
  await describe(0, 'typed in vain');
  await app.tells('SAVE ERROR');
  await press('goProjects');
  await until('the user is asked', async () => (await app.page.$('[data-click=answerQuestion]')) !== null);
  assert.match(app.page.url(), /storyboard/);
  // The answer lets the user leave although the film could not be saved. The words are then kept
  // outside the film and must be back when the board is opened again.
  await app.page.click('[data-click=answerQuestion]');
  await app.page.waitForSelector('.film');
  await app.go('storyboard');
  await app.page.waitForSelector('.card');
  await until('the words are back', async () => (await shown(0)).desc === 'typed in vain');
  assert.equal(await app.close(), false, 'asked, the user stays');

  // With its own lock back, the board can save again: closing now answers true, and both the
  // recovered and the new words are on disk.
  await writeFile(lock, own);
  await describe(1, 'typed at the last moment');
  assert.equal(await app.close(), true);
  assert.deepEqual([await descOnDisk(folder, 0), await descOnDisk(folder, 1)], ['typed in vain', 'typed at the last moment']);
});

test('changes of a film whose folder was renamed come back to it, and never into the film that lies there since', async (t) => {
  const { app, folder, describe, shown } = await openBoard(t);
  const film = await readFilm(folder);
  const [moved, path] = [`${folder} moved`, join(folder, PROJECT_FILE)];
  // The film ends up under a name that this test made up, so the test removes that folder itself.
  t.after(() => rm(moved, { recursive: true, force: true }));
  // A copy was open there once, and nothing of it is unsaved.
  await app.page.evaluate((name) => localStorage.setItem(name, ''), keptName('unsaved', { id: film.id!, folder: moved }));
  await rename(folder, moved);
  await mkdir(folder);
  // The other film is the same but for its id and name, so its shots give the board no hint that
  // this is not its own film.
  const other = JSON.stringify({ ...film, id: 'other', name: 'Another' });
  await writeFile(path, other);
  await describe(0, 'typed into the first film');
  await app.tells('Another film lies in this folder now');
  // The file is compared as text, so even rewriting it with the same content in another layout
  // would fail.
  assert.equal(await readFile(path, 'utf8'), other);

  await app.go('projects');
  // Linking makes the moved folder known to the app and gives the id by which it is opened.
  const linked = await app.api('linkExistingFolder', moved);
  assert.ok(linked.ok);
  assert.ok((await app.api('openProject', linked.id, { stay: true })).ok);
  await app.go('storyboard');
  await app.page.waitForSelector('.card');
  await until('the words are back', async () => (await shown(0)).desc === 'typed into the first film');
  await until('they are in their film', async () => (await descOnDisk(moved, 0)) === 'typed into the first film');
  assert.doesNotMatch(await readFile(path, 'utf8'), /typed into/);
});

test('the board saves beside an agent that never pauses, and nothing of either is lost', async (t) => {
  const { app, folder, describe, shown } = await openBoard(t);
  const { page } = app;
  const [link] = await app.api('listProjects');
  let takes = 0;
  let isAtWork = true;
  /** Several requests at a time: whenever the film is free, another one is waiting for it. */
  const agent = Array.from({ length: 4 }, async () => {
    // While the page changes, there is nobody to ask.
    while (isAtWork) await app.api('updateProjectMeta', link!.id, { subtitle: `Take ${++takes}` }).catch(() => wait(50));
  });
  // If a check fails halfway, this ends the four loops, which would otherwise go on asking.
  t.after(() => (isAtWork = false));
  const isSaved = (): Promise<boolean> => page.$eval('#save-indicator', ({ textContent }) => textContent.includes('Saved'));
  /** What the board said of the save whenever it began to read what others had written before it. */
  const told = (): Promise<string[]> => page.evaluate(() => (window as unknown as { told: string[] }).told);
  await page.evaluate(() => {
    const { send } = WebSocket.prototype;
    const told: string[] = [];
    let isSent = false;
    WebSocket.prototype.send = function (message) {
      if (isSent && typeof message === 'string' && message.includes('loadResults')) told.push(document.getElementById('save-indicator')!.textContent);
      // isSent is true from a save until the next reading. A save followed by loadResults notes
      // the indicator once and clears it; a second loadResults without a save in between notes
      // nothing.
      isSent = typeof message === 'string' && (message.includes('saveChanges') || (isSent && !message.includes('loadResults')));
      send.call(this, message);
    };
    Object.assign(window, { told });
  });
  let typed = '';
  // Whether others get in before a save is a matter of timing, so words are typed and saved again
  // until a reading has followed a save. typed keeps the latest try for the check on disk.
  await until('others were quicker', async () => {
    await describe(0, (typed = `typed beside an agent at ${takes}`));
    await until('the board knows that it is saved', isSaved);
    return (await told()).length > 0;
  });
  // The words count as saved as soon as they are stored, and do not wait for the reading of what
  // others wrote.
  assert.match((await told())[0]!, /Saved/);
  await until('the words are saved', async () => (await descOnDisk(folder, 0)) === typed);
  const then = takes;
  await until('the agent goes on', () => takes > then);
  assert.equal((await shown(0)).desc, typed);

  isAtWork = false;
  // Requests still under way have to end before the film is read and the readings below are
  // counted.
  await Promise.all(agent);
  assert.match((await readFilm(folder)).subtitle, /^Take/);

  // However often others tell of their work: a save would wait behind each reading of a long film.
  const readings = await boardHands(page, async ({ reloadProjectFromDisk }) => {
    const { send } = WebSocket.prototype;
    let count = 0;
    WebSocket.prototype.send = function (message) {
      if (typeof message === 'string' && message.includes('loadResults')) count += 1;
      send.call(this, message);
    };
    // Twenty calls at the same time have to share their readings, or the count would come near
    // twenty.
    await Promise.all(Array.from({ length: 20 }, reloadProjectFromDisk));
    WebSocket.prototype.send = send;
    return count;
  });
  assert.ok(readings <= 2, `${readings} readings, of which one may be for the agent’s last change`);

  // Nor is a save put off by each reading.
  await describe(1, 'typed while the board reads');
  await boardHands(page, async ({ reloadProjectFromDisk }) => {
    // The next reading starts as soon as one is done. If each put the save off, the indicator
    // would never say Saved and the loop would not end.
    while (!document.getElementById('save-indicator')!.textContent.includes('Saved')) await reloadProjectFromDisk();
  });
  assert.equal(await descOnDisk(folder, 1), 'typed while the board reads');
});
