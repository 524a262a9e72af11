/*
 * Drives the storyboard page against services started for each test, and follows ordered stills
 * into the film's file, onto the cards and into the folder `ai-generated`. Every test begins with
 * `openStudio`, which fills the main line with shots of known ids and returns helpers that read
 * the film from disk. Answers for a step (`order`, `poll`, `download`) are queued with
 * `providers.next` before the work starts. Where something has to happen meanwhile, the test waits
 * with `providers.once` or `until` for that step, acts, and only then opens the gate that holds
 * the answer back.
 */
import assert from 'node:assert/strict';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { boardShots } from '../../app/project/boardOrder.ts';
import { LOCK_FILE } from '../../app/project/projectFile/lock.ts';
import type { Shot } from '../../app/project/records.ts';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { boardHands } from '../support/hands.ts';
import { hearsStop, openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';

/** A board of shots without stills, and a key for a service that makes them. */
async function openStudio(t: TestContext, count: number) {
  // The providers have to run before the board opens, because the app is given their `services` at
  // its start.
  const providers = await startProviders(t);
  const shotIds = Array.from({ length: count }, (_, n) => `s${n}`);
  // Replaces the shots with copies of the first one. The copies are built before `splice` empties
  // the array, so `shots[0]` is still there to copy from. A count of 2 gives the ids s0 and s1
  // with the codes S0 and S1. Other acts keep their shots.
  const prepare = async (shots: Shot[]): Promise<void> =>
    void shots.splice(0, Infinity, ...shotIds.map((id) => ({ ...shots[0]!, id, code: id.toUpperCase() })));
  const board = await openBoard(t, prepare, { services: providers.services, pace: 0 });
  const { app, folder } = board;
  // Without a stored key no still could be ordered, so this comes before any test gets the board.
  await app.api('saveProviderKey', 'atlas', 'a-key');
  return {
    ...board,
    providers,
    // Read from disk and not from the page, so it shows only what has been saved. Shots that were
    // not made here, such as those of other acts, are left out, which lets tests compare `size`
    // with `count`.
    film: async () => new Map(boardShots(await readFilm(folder)).flatMap((shot) => (shotIds.includes(shot.id) ? [[shot.id, shot]] : []))),
    // The folder need not exist before the first still, which counts as none. Names with a leading
    // dot are not counted as stills.
    stills: (): string[] => (existsSync(join(folder, 'ai-generated')) ? readdirSync(join(folder, 'ai-generated')) : []).filter((name) => !name.startsWith('.')),
    /** Orders stills for all shots as the board does, which goes on meanwhile. */
    makeAll: () =>
      boardHands(app.page, ({ api, duringBatch, looksOf }, ids) => duringBatch('Generate images', looksOf(ids), () => api.generateBatch({ shots: ids.map((id) => ({ id, src: '', srcLast: '', video: '' })), modelKey: 'seedream-v5-lite' })), shotIds),
    makeOne: (shotId: string) =>
      boardHands(app.page, ({ api, writeThroughMain }, id) => writeThroughMain('Generate image', (film) => film, () => api.generateImage({ shotId: id, modelKey: 'seedream-v5-lite' })), shotId),
  };
}

test('a still is on its card once it is made', async (t) => {
  const { app, folder, makeOne, shown } = await openStudio(t, 2);
  const made = await makeOne('s0');
  assert.ok(made.ok);
  const { src } = await shown(0);
  assert.equal(src, made.relativePath);
  assert.ok(existsSync(join(folder, src)));

  // Also one that the main process could not put into the film.
  const bought = { slot: 'src', path: src, model: made.modelLabel, cost: 0, before: { src: '', srcLast: '', video: '' } } as const;
  // The picture made for s0 serves for s1 too, so nothing more is ordered. `before` says what the
  // shot held when the still was asked for: nothing in any of its three places.
  assert.ok(await boardHands(app.page, ({ bringHome }, bought) => bringHome('s1', bought), bought));
  await app.page.waitForSelector('[data-sid=s1] .card-thumb');
});

test('thirty stills reach their shots while the user types and deletes, and each failure has its reason', async (t) => {
  const { app, describe, film, press, providers, shown } = await openStudio(t, 30);
  const { page } = app;
  const click = (selector: string): Promise<void> => page.locator(selector).click();
  // Runs of white space become one space, so that a pattern can reach across neighbouring elements
  // and line breaks.
  const words = (selector: string): Promise<string> => page.$eval(selector, ({ textContent }) => textContent.replace(/\s+/g, ' '));
  const refused = { status: 400, body: { code: 400, msg: 'flagged by moderation' } };
  const busy = { status: 429, body: { code: 429, msg: 'slow down' } };
  // Answers are used up in turn: the first order is refused, the second goes through, and five are
  // told to slow down. In the report S0 is blocked and S2 is busy, and no other shot fails.
  providers.next('order', refused, {}, busy, busy, busy, busy, busy);
  // A busy poll alone must not cost a still that is already ordered: the two failures counted
  // below are S0 and S2.
  providers.next('poll', busy, busy);
  // All others wait until the user has done what they do meanwhile.
  const done = gate();
  providers.next('download', { until: done.opened });

  // Another act has a shot without a still as well. It is deleted first, so that the batch counts
  // exactly the thirty.
  await page.$$eval('#sw-act1B .card-pick', ([pick]) => (pick as HTMLElement).click());
  await press('bulkDelete');
  await answer(page, true);
  await press('openBatchImageGen');
  assert.match(await page.waitForSelector('#modal-ttl').then(() => words('#modal-ttl')), /30 MISSING SHOTS/);
  await click('[data-click=startBatchGen]');
  // From here on the batch is surely at work, so the edits below happen while stills are under
  // way.
  await providers.once('download');
  await describe(1, 'typed meanwhile');
  // Shot 20 has not been ordered yet. Its new words must turn up in a prompt below, which holds
  // only if a prompt is put together when its order goes out, not when the batch begins.
  await describe(20, 'typed in time');
  // Takes away the last shot, s29, before its turn has come. The report must then name it as
  // deleted and not count it as a failure.
  await boardHands(page, ({ edit, openProject }) => edit('Delete shot', () => openProject().acts[0]!.layers[0]!.shots.pop()));
  await until('all of it is saved', async () => !(await film()).has('s29'));
  await page.hover('[data-sid=s4]');
  await click('[data-sid=s4] [data-click=editShot]');
  await page.locator('#sf-title').fill('Typed in the editor');
  done.open();

  // The results wait until the editor is closed.
  await page.waitForSelector('#batch-progress.over');
  // Thirty shots less the deleted one are 29, and less the two failures 27.
  assert.match(await words('#batch-progress'), /BATCH DONE — 27 ok, 2 failed/);
  await click('[data-click=confirmEditShot]');
  await click('#bp-results');
  const [failures, made] = [await words('.batch-failures'), await page.$$('.modal .thumb')];
  assert.match(failures, /S0⚠ Blocked by .*flagged by moderation.* S2Provider busy .*slow down/);
  assert.match(await words('.modal'), /Nothing was ordered for S29: deleted/);
  assert.ok(providers.orders.some(({ input }) => String(input.prompt).includes('typed in time')));
  assert.equal(made.length, 27);
  await click('[data-click=selectFailedShots]');
  assert.equal(await words('#sel-count'), '2');

  // The board saves with a delay, so the file is read only after what is pending has been written.
  await boardHands(page, ({ flushPendingSave }) => flushPendingSave());
  const shots = await film();
  // Neither the words typed on a card nor the title from the editor may be overwritten by the
  // stills that arrived around them.
  assert.deepEqual([shots.size, shots.get('s1')!.desc, shots.get('s4')!.title], [29, 'typed meanwhile', 'Typed in the editor']);
  assert.deepEqual([...shots.values()].filter(({ src }) => !src).map(({ id }) => id), ['s0', 's2']);
  assert.equal((await shown(1)).src, shots.get('s1')!.src);
});

test('a shot that was deleted while its still was made comes back with it', async (t) => {
  const { app, film, makeAll, makeOne, press, providers, shown, writeOutside } = await openStudio(t, 3);
  const remove = (index: number): Promise<unknown> =>
    boardHands(app.page, ({ edit, openProject }, at) => void edit('Delete shot', () => openProject().acts[0]!.layers[0]!.shots.splice(at, 1)), index);

  // The film has forgotten the shot by the time the still is there.
  const removed = gate();
  // Holds back the first poll, so that the order is placed but its still can't be finished before
  // the shot is gone.
  providers.next('poll', { until: removed.opened });
  const making = makeOne('s0');
  await providers.once('poll');
  await remove(0);
  await until('the shot is gone from the film', async () => !(await film()).has('s0'));
  removed.open();
  const made = await making;
  // The main process found no shot to put the still on, so the answer carries it as `bought`,
  // which is what `bringHome` needs.
  assert.ok(made.ok && made.bought);
  // The shot is only in the undo history now. The still has to reach it there, or the undo below
  // would bring back a shot without its picture.
  await boardHands(app.page, ({ bringHome }, bought) => bringHome('s0', bought), made.bought);
  await press('doUndo');
  assert.equal((await shown(0)).src, made.relativePath);
  await press('doRedo');
  assert.equal((await shown(0)).id, 's1');
  await press('doUndo');
  await boardHands(app.page, ({ flushPendingSave }) => flushPendingSave());
  const { src, versions } = (await film()).get('s0')!;
  // One version, although the shot went and came back twice: undo and redo must not enter the
  // still again.
  assert.deepEqual([src, versions.length], [made.relativePath, 1]);

  // The board has not saved yet that the shot is gone.
  await boardHands(app.page, ({ openProject, pushHistory }) => {
    // The change is made without saving it, so the file still has s1 in second place while the
    // board has s2 there.
    pushHistory('Delete shot');
    openProject().acts[0]!.layers[0]!.shots.splice(1, 1);
  });
  // In the file the second shot is s1, which the board has just deleted.
  await writeOutside((shots) => (shots[1]!.src = 'ai-generated/paid.jpg'));
  await boardHands(app.page, ({ showResults }) => showResults());
  // Taking in the film's results must not revive the deleted shot. Only the undo below brings it
  // back, and then with the picture.
  assert.equal((await shown(1)).id, 's2');
  await press('doUndo');
  assert.equal((await shown(1)).src, 'ai-generated/paid.jpg');

  // Somebody else deletes the last shot without a still while a batch makes that.
  const polls = providers.asked.length;
  const removedToo = gate();
  providers.next('poll', { until: removedToo.opened });
  const batch = makeAll();
  await until('the still is in the making', () => providers.asked.slice(polls).some(({ step }) => step === 'poll'));
  await writeOutside((shots) => void shots.splice(shots.findIndex(({ id }) => id === 's2'), 1));
  removedToo.open();
  await batch;
  await boardHands(app.page, ({ flushPendingSave }) => flushPendingSave());
  // Neither the result of the batch nor the board's own save may write the deleted shot back.
  assert.ok(!(await film()).has('s2'));
});

test('a stopped batch keeps what is done, buys nothing that others made meanwhile, and names what was not begun', async (t) => {
  const { app, film, press, providers, writeOutside } = await openStudio(t, 4);
  const { page } = app;
  const stopped = gate();
  // Two polls are answered at once and the third waits, which keeps the batch under way until the
  // stop has been heard.
  providers.next('poll', {}, {}, { until: stopped.opened });
  await press('openBatchImageGen');
  await page.waitForSelector('[data-click=startBatchGen]');
  // The dialog is already open and still lists S0 as missing. The batch must look at the film
  // again before it orders, or it would pay for a still that is there.
  await writeOutside((shots) => (shots[0]!.src = 'theirs.jpg'));
  await page.locator('[data-click=startBatchGen]').click();
  await providers.once('poll', 3);
  await page.locator('#bp-cancel').click();
  // The gate may open only after the stop has arrived. Otherwise the batch could go on to order
  // S3.
  await hearsStop(app);
  stopped.open();
  const report = await page.waitForSelector('.modal .thumb').then(() => page.$eval('.modal', ({ textContent }) => textContent));
  // The three skipped are S0, which has a still by now, and S3 and S05, which were never begun.
  // S05 belongs to another act. What was ordered before the stop is finished and counts as done.
  assert.match(report, /IMAGE BATCH CANCELLED.*2 succeeded · 0 failed · 3 skipped.*Nothing was ordered for S0:.*Not processed: 2 shots \(S3, S05\)/s);
  // One click selects what is left, to go on with.
  await page.locator('[data-click=selectFailedShots]').click();
  assert.equal(await page.$eval('#sel-count', ({ textContent }) => textContent), '2');
  assert.deepEqual([...(await film()).values()].map(({ src }) => Boolean(src)), [true, true, true, false]);
  // One order each for S1 and S2, and none for S0 or S3.
  assert.equal(providers.orders.length, 2);
});

test('a batch of clips is seen beside one of stills, and goes on when that is stopped', async (t) => {
  const { app, film, press, providers } = await openStudio(t, 3);
  const { page } = app;
  const stopped = gate();
  // Both polls hang on the same gate, so neither is answered before the stop has been heard.
  providers.next('poll', { until: stopped.opened }, { until: stopped.opened });
  await press('openBatchImageGen');
  await page.locator('[data-click=startBatchGen]').click();
  await providers.once('poll');
  const shots = [...(await film()).keys()].map((id) => ({ id, src: '', srcLast: '', video: '' }));
  // Not awaited here, since the clips have to be under way while the other batch is stopped.
  const clips = app.api('generateVideoBatch', { shots, modelKey: 'seedance-2-t2v' });
  await page.waitForFunction(() => /VIDEOS/.test(document.getElementById('under-way')!.textContent));
  await page.locator('#bp-cancel').click();
  await hearsStop(app);
  stopped.open();
  const answer = await clips;
  // All three clips are made and `cancelled` stays false: the stop reached the batch of stills
  // alone.
  assert.deepEqual(answer.ok && [answer.results.success.length, answer.results.cancelled], [3, false]);
  await page.waitForFunction(() => /IMAGE BATCH CANCELLED/.test(document.querySelector('.modal')?.textContent ?? ''));
});

test('a sign-out ends the batch, and what was made by then is in the film', async (t) => {
  const { app, film, folder, makeAll, providers, stills } = await openStudio(t, 5);
  providers.polls = 0;
  // Two polls are answered and the third never is, so two stills get done and one is in the making
  // when the session ends.
  providers.next('poll', {}, {}, undefined);
  // The sign-out takes the page away with this call still open. Left uncaught, its rejection would
  // fail the test.
  void makeAll().catch(() => undefined);
  await providers.once('poll', 3);
  // The page is gone before it hears the answer.
  void app.api('logout').catch(() => undefined);
  await until('the sign-in page is there', () => app.page.url().endsWith('/login.html'));
  // Looked at without waiting: the lock must be gone by the time the sign-in page is there, not
  // some time after.
  assert.ok(!existsSync(join(folder, LOCK_FILE)), 'all work on the film has ended');
  assert.equal(providers.orders.length, 3);
  const made = [...(await film()).values()].flatMap(({ src }) => src || []);
  // Compares both ways: every file in the folder belongs to a shot, and every path in the film has
  // its file. Shots without a still drop out through the empty array.
  assert.deepEqual(made.map((path) => path.replace('ai-generated/', '')).sort(), stills().sort());
  assert.equal(made.length, 2);
});

test('a still under way does not end with the window or the session before its user agrees', async (t) => {
  const { app, makeOne, providers } = await openStudio(t, 1);
  const { page } = app;
  // This poll gets no answer, so the still remains under way through the whole test.
  providers.next('poll', undefined);
  void makeOne('s0').catch(() => undefined);
  await providers.once('poll');
  // A close that returns false has left the window open, and the steps below go on in it.
  assert.equal(await app.close(), false);
  await app.go('settings');
  await page.locator('[data-a0="s:maintenance"]').click();
  await page.locator('[data-click=signOutAndForget]').click();
  // The first question is about signing out and forgetting, and is agreed to. The second warns of
  // unfinished work, and refusing it must keep the session.
  await answer(page, true);
  assert.match(await answer(page, false), /Anything unfinished will be lost/);
  await page.locator('[data-a0="s:fullReset"]').click();
  await page.locator('#reset-word').fill('reset');
  await page.locator('#reset-now').click();
  assert.match(await answer(page, false), /Anything unfinished will be lost/);
  await app.go('projects');
  await page.locator('[data-click=doLogout]').click();
  assert.match(await answer(page, false), /Anything unfinished will be lost/);
  // The same way out as just before, but agreed to this time. Only now may the session end.
  await page.locator('[data-click=doLogout]').click();
  await answer(page, true);
  await until('the sign-in page is there', () => page.url().endsWith('/login.html'));
});

test('killed between a still and its film, the studio opens the film whole, and the still is in its folder', async (t) => {
  // A film of 1300 shots takes longer to write, which widens the moment between the still and the
  // film in which the kill should fall.
  const { app, film, folder, makeOne, stills } = await openStudio(t, 1300);
  void makeOne('s0').catch(() => undefined);
  // The film follows within a moment: on a busy machine it may be written as well by then, which must do no harm either.
  while (!stills().length) await wait(1);
  await app.kill();
  await app.restart();
  await app.api('login', 'Owner', 'long enough');
  const [project] = await app.api('listProjects');
  assert.deepEqual(await app.api('openProject', project!.id, { stay: true }), { ok: true });
  // The kill may have come in the middle of saving. All 1300 shots must be there, so neither a
  // torn nor an emptied file would pass.
  assert.equal((await film()).size, 1300);
  assert.equal(stills().length, 1);
  assert.ok(existsSync(join(folder, 'ai-generated', stills()[0]!)));
  // Had the still been lost too, its number would have been left to ask for it by.
  assert.match(readFileSync(join(app.userData, 'image-gen.log'), 'utf8'), / for \S+ \(s0\): job atlas-job-1\n/);
});
