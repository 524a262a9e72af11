/*
 * Orders single stills for a film on disk and checks what becomes of the shot, its history, its
 * files and the budget. The providers answer from a queue; where a test has to act in the middle
 * of an order, a gate holds back the poll, and the test waits for that poll before it deletes the
 * shot or moves the film. What was paid for must stay findable in each of these cases, while a
 * cancelled order must leave the film as it was.
 */
import assert from 'node:assert/strict';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { gate } from '../../test/support/gate.ts';
import { bitmap, picture } from '../../test/support/media.ts';
import { isFile, isFolder } from '../files/exists.ts';
import { changeProject, loadProject } from '../project/projectFile/index.ts';
import { SHOT_VERSION_CAP } from './shotGen/history.ts';
import { stillHandlers } from './stillHandlers.ts';

const MODEL = 'seedream-v5-lite';

async function setUp(t: TestContext, shots: object[] = [{ id: 'one', code: 'S01', desc: 'A lighthouse in the rain' }]) {
  const desk = await filmAtWork(t, shots);
  return { ...desk, requests: stillHandlers(desk.studio) };
}

test('a still takes the place of the one before, which stays in reach, as does the clip made from it', async (t) => {
  // The old still is not among its own versions yet, so it would be lost if it were simply
  // replaced.
  const shots = [{ id: 'one', code: 'S01', desc: 'A lighthouse', status: 'missing', src: 'refs/old.jpg', versions: [{ path: 'refs/older.jpg' }], video: 'clips/a.mp4', videoPoster: 'p.jpg' }];
  const { studio, folder, shotNow, requests } = await setUp(t, shots);
  const made = await requests.generateImage({ shotId: 'one', modelKey: MODEL });
  assert.ok(made.ok && !made.persistWarning, JSON.stringify(made));
  const { src, versions, video, videoVersions, videoPoster, status, model } = await shotNow();
  assert.match(src, /^ai-generated\/s01_one_\w+\.jpg$/);
  assert.ok(await isFile(join(folder, src)));
  // The empty path is skipped and the new still exists, which leaves one.
  assert.deepEqual(await requests.missingFiles([src, 'refs/gone.jpg', '']), ['refs/gone.jpg']);
  assert.deepEqual(versions.map(({ path, kind }) => [path, kind]), [['refs/older.jpg', undefined], ['refs/old.jpg', 'previous'], [src, 'gen']]);
  // The clip showed the old picture, so the shot lets go of it and its poster; the clip itself
  // moves to the versions checked next.
  assert.deepEqual([video, videoPoster, status, model], ['', undefined, 'wip', made.modelLabel]);
  assert.deepEqual(videoVersions.map(({ path }) => path), ['clips/a.mp4']);
  const { budget } = await loadProject(folder);
  assert.deepEqual(budget, { total: made.cost, byModel: { [made.modelLabel]: made.cost } });
  assert.ok(studio.sent.some(({ channel, payload }) => channel === 'image:progress' && (payload as { shotId: string }).shotId === 'one'));

  const last = await requests.generateImage({ shotId: 'one', modelKey: MODEL, slot: 'srcLast' });
  assert.ok(last.ok);
  const after = await shotNow();
  assert.match(after.srcLast, /_last_\w+\.jpg$/);
  // The last frame has a slot of its own and leaves the still alone.
  assert.equal(after.src, src);
});

test('a still for a shot that is gone by then is on disk, and its file is named', async (t) => {
  const { providers, folder, requests } = await setUp(t);
  const deletion = gate();
  providers.next('poll', { until: deletion.opened });
  const making = requests.generateImage({ shotId: 'one', modelKey: MODEL });
  await providers.once('poll');
  // While the poll is held the shot stays taken, and a second order is turned away instead of
  // being bought too.
  assert.match(JSON.stringify(await requests.generateImage({ shotId: 'one', modelKey: MODEL })), /already running/);
  await changeProject(folder, ({ acts }) => void (acts[0]!.layers[0]!.shots = []));
  deletion.open();
  const made = await making;
  assert.ok(made.ok);
  // The order still counts as ok, because the picture was made; the warning says why it is on no
  // shot and where it is.
  assert.match(made.persistWarning!, /Target shot was deleted\). It is at ai-generated\/s01_one_/);
  assert.ok(await isFile(made.absolutePath));
  // The cost is booked although the shot is gone, as the money was spent.
  assert.equal((await loadProject(folder)).budget.total, made.cost);
});

test('a still for a film whose folder was renamed meanwhile is beside its old place', async (t) => {
  const { providers, folder, requests } = await setUp(t);
  const move = gate();
  providers.next('poll', { until: move.opened });
  const making = requests.generateImage({ shotId: 'one', modelKey: MODEL });
  await providers.once('poll');
  // From here on the path that the order began with leads nowhere.
  await rename(folder, `${folder} moved`);
  move.open();
  const made = await making;
  // An answer that is ok gives an empty text here, so no file is found and the check below fails.
  const [, file = ''] = /What was made for it is at (.*\.jpg)/.exec(made.ok ? '' : made.error) ?? [];
  // The file lands next to the old place, and the old folder must not come back as an empty double
  // of the film.
  assert.deepEqual([dirname(file), await isFile(file), await isFolder(folder)], [dirname(folder), true, false], JSON.stringify(made));
});

test('the picture that a clip ends on is shaped like the one it begins with', async (t) => {
  const { folder, providers, requests } = await setUp(t, [{ id: 'one', code: 'S01', desc: 'A lighthouse', src: 'tall.jpg' }]);
  // Turned on its side, the picture is upright. No size is ordered, so the upright size expected
  // below can only come from it.
  await writeFile(join(folder, 'tall.jpg'), await sharp(await picture(1)).rotate(90).toBuffer());
  assert.ok((await requests.generateImage({ shotId: 'one', modelKey: MODEL, slot: 'srcLast' })).ok);
  assert.equal(providers.orders[0]!.input.size, '1600*2848');
});

test('the picture that a clip ends on has no staging but its own', async (t) => {
  const { providers, requests, shotNow } = await setUp(t, [{ id: 'one', code: 'S01', desc: 'A lighthouse', blocking: 'The boat on the left' }]);
  // The shot's staging describes how its clip begins, so a last frame gets it neither in words nor
  // as a heading. The `s` flag lets the pattern look through all lines of the prompt.
  const cases = [[{}, /boat on the left/], [{ slot: 'srcLast' }, /^(?!.*STAGING)/s], [{ slot: 'srcLast', customBlocking: 'The boat on the right' }, /STAGING.*boat on the right/s]] as const;
  for (const [index, [wish, expected]] of cases.entries()) {
    assert.ok((await requests.generateImage({ shotId: 'one', modelKey: MODEL, ...wish })).ok);
    assert.match(String(providers.orders[index]!.input.prompt), expected);
  }
  // Staging given with one order holds for that still alone and is not written into the shot.
  assert.equal((await shotNow()).blocking, 'The boat on the left');
});

test('a prompt speaks of no reference that there was no room for', async (t) => {
  const references = ['a.webp', 'b.webp', 'c.webp'];
  const refNotes = Object.fromEntries(references.map((path) => [path, `See ${path}`]));
  const { folder, providers, requests } = await setUp(t, [{ id: 'one', code: 'S01', desc: 'A lighthouse', references, refNotes }]);
  // They can't be drawn here, so they go as they are.
  for (const path of references) await writeFile(join(folder, path), bitmap(2_000_000));
  assert.ok((await requests.generateImage({ shotId: 'one', modelKey: 'nano-banana-pro-edit-ultra' })).ok);
  const { images, prompt } = providers.orders[0]!.input;
  // Two of the three pictures fit. A note on the third would tell the model of something it can't
  // see, so it has to go as well.
  assert.equal((images as string[]).length, 2);
  assert.deepEqual(String(prompt).match(/See \w/g), ['See a', 'See b']);
});

test('a cancelled still changes nothing, and the shot is free again', async (t) => {
  const { providers, folder, requests } = await setUp(t);
  const { _rev } = await loadProject(folder);
  // Nothing runs yet, so there is nothing to cancel.
  assert.deepEqual(await requests.cancelImage('one'), { ok: false, error: 'No active request for this shot' });
  providers.next('poll', undefined);
  const making = requests.generateImage({ shotId: 'one', modelKey: MODEL });
  await providers.once('poll');
  assert.deepEqual(await requests.cancelImage('one'), { ok: true });
  assert.deepEqual(await making, { ok: false, error: 'cancelled', shotId: 'one' });
  // The same revision means that the film was not even saved.
  assert.equal((await loadProject(folder))._rev, _rev);
  // A job left behind by the cancelled order would turn this one away as already running.
  assert.ok((await requests.generateImage({ shotId: 'one', modelKey: MODEL })).ok);
});

test('only our own results that nothing names any more are deleted with the end of a long history', async (t) => {
  const old = ['ai-generated/gone.jpg', 'ai-generated/kept.jpg', 'imports/mine.jpg'];
  // With the three old ones this makes two more than the cap, and the new still makes three more,
  // so exactly the old ones drop out.
  const recent = Array.from({ length: SHOT_VERSION_CAP - 1 }, (_, index) => `ai-generated/${index}.jpg`);
  const versions = [...old, ...recent].map((path) => ({ path }));
  const { folder, shotNow, requests } = await setUp(t, [
    { id: 'one', code: 'S01', desc: 'A lighthouse', versions },
    { id: 'two', references: ['ai-generated/kept.jpg'] },
  ]);
  for (const path of old) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), 'a picture');
  }
  assert.ok((await requests.generateImage({ shotId: 'one', modelKey: MODEL })).ok);
  assert.equal((await shotNow()).versions.length, SHOT_VERSION_CAP);
  // The first is ours and named nowhere else. The second is a reference of the other shot, and the
  // third was not generated here, so both files stay.
  assert.deepEqual(await Promise.all(old.map((path) => isFile(join(folder, path)))), [false, true, true]);
});
