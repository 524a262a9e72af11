/*
 * Checks which stills a batch orders, in what order, and where a shot ends up in the results:
 * made, failed, left out or never reached. Answers of the providers are queued with `next` before
 * the batch starts, and a gate holds one of them back while the test changes the film, takes it
 * over or stops the batch. `once` is awaited before such a change, or the change could come before
 * the request it is meant to interrupt. `seen` notes the shots as they stand when the order is
 * given, so what happens to them later can be told apart.
 */
import assert from 'node:assert/strict';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { fullDisk } from '../../test/support/fullDisk.ts';
import { gate } from '../../test/support/gate.ts';
import { picture } from '../../test/support/media.ts';
import { takeOverFilm } from '../../test/support/openFilm.ts';
import { leaveProject } from '../session.ts';
import { changeProject, loadProject, saveProject } from '../project/projectFile/index.ts';
import { stillBatchHandlers } from './stillBatch.ts';
import type { BatchProgress } from './types.ts';

const MODEL = 'seedream-v5-lite';
/**
 * Ids are compared as text: "a", "a2" and "b" get no moment, while "c" and "d" are not below or
 * equal to "b" and so share one.
 */
const shots = (...ids: string[]): object[] => ids.map((id) => ({ id, code: id.toUpperCase(), desc: `Shot ${id}`, beatId: id > 'b' ? 'moment' : '' }));

test('a batch makes what it can in the order of the board, and names what failed', async (t) => {
  // The board reads a, c, d, b; the order below names them differently on purpose.
  const { providers, studio, folder, shotNow, seen } = await filmAtWork(t, [...shots('a', 'c', 'd'), { id: 'b', code: 'B', desc: 'With a photo', references: ['refs/b.jpg'] }]);
  await mkdir(join(folder, 'refs'));
  await writeFile(join(folder, 'refs/b.jpg'), await picture(1));
  const { generateBatch } = stillBatchHandlers(studio);
  // It goes to the first order sent, which is that of "a", since that shot leads the board.
  providers.next('order', { status: 400, body: { code: 400, msg: 'the prompt was refused' } });
  const answer = await generateBatch({ shots: await seen('gone', 'd', 'b', 'a', 'c'), modelKey: MODEL });
  assert.ok(answer.ok);
  const { success, failed, leftOut, cancelled } = answer.results;
  // One refusal doesn't stop the others, and the board's order wins over that of the request.
  assert.deepEqual(success.map(({ code }) => code), ['C', 'D', 'B']);
  assert.deepEqual([failed, leftOut].map((list) => list.map(({ shotId }) => shotId)), [['a'], ['gone']]);
  assert.match(failed[0]!.error, /the prompt was refused/);
  assert.equal(cancelled, false);
  assert.deepEqual([(await shotNow('a')).src, (await shotNow('d')).versions.length], ['', 1]);
  // The second angle of a moment gets to see the first, so another model makes it.
  const models = providers.orders.map(({ model, input }) => [model.includes('edit'), Boolean(input.images ?? input.image)]);
  // The refused order of "a" is not among these. C is drawn from words, D from the still of its
  // moment, and B from its own photo.
  assert.deepEqual(models, [[false, false], [true, true], [true, true]]);
  const told = studio.sent.filter(({ channel }) => channel === 'batch:progress').map(({ payload }) => payload as BatchProgress);
  assert.deepEqual(told.at(-1), { phase: 'done', results: answer.results });
  assert.ok(told.some((step) => step.phase === 'model-downgraded' && step.shotId === 'd' && step.to === 'seedream-v5-edit'));
});

test('a still has the shape that was ordered, or else that of its film, whoever makes it', async (t) => {
  const { folder, providers, studio, seen } = await filmAtWork(t, [
    { id: 'a', code: 'A', desc: 'With a photo', references: ['refs/a.jpg'] },
    { id: 'b', code: 'B', desc: 'Words' },
    { id: 'c', code: 'C' },
  ]);
  await mkdir(join(folder, 'refs'));
  await writeFile(join(folder, 'refs/a.jpg'), await picture(1));
  // In the first case the size ordered has to win over the aspect of the film; in the second no
  // size is given, so the film's "916" must lead to the same 1600*2848 and to 9:16. Each case
  // expects two orders: "a" has a photo and goes to the reference model, "b" has words alone and
  // goes to MODEL.
  const cases: [refKey: string, aspect: string, size: string | undefined, ordered: [model: string, input: object][]][] = [
    ['gpt-image-2-edit', '169', '1600*2848', [['openai/gpt-image-2/edit', { size: '1024x1536' }], ['bytedance/seedream-v5.0-lite', { size: '1600*2848' }]]],
    ['kie:nano-banana-2-1', '916', undefined, [['nano-banana-2-1', { aspect_ratio: '9:16' }], ['bytedance/seedream-v5.0-lite', { size: '1600*2848' }]]],
  ];
  for (const [refKey, aspect, size, ordered] of cases) {
    await changeProject(folder, (film) => {
      film.workspace.aspect = aspect;
      film.ai = { image: { modelAnchor: { key: MODEL, refKey, family: 'seedream', at: '', by: 'user' } } };
    });
    // Emptied for each case, so that index 0 is again the order of "a".
    providers.orders.length = 0;
    // The shots are noted anew, because the first case has already given "a" and "b" a still.
    const answer = await stillBatchHandlers(studio).generateBatch({ shots: await seen('a', 'b', 'c'), modelKey: MODEL, size });
    assert.ok(answer.ok);
    // With neither words nor a reference "c" fails before anything is ordered, which leaves the
    // other two stills untouched.
    assert.deepEqual(answer.results.failed, [{ shotId: 'c', code: 'C', error: 'no prompt and no reference — nothing to draw' }]);
    for (const [index, [model, input]] of ordered.entries()) {
      const made = providers.orders[index]!;
      assert.equal(made.model, model);
      // Laying the expected fields over the real input changes nothing only if they were there
      // with these values; other fields of the input are free.
      assert.deepEqual({ ...made.input, ...input }, made.input, refKey);
    }
  }
});

test('an empty account ends a batch at once', async (t) => {
  const { providers, studio, seen } = await filmAtWork(t, shots('a', 'b', 'c'));
  providers.next('order', { status: 402, body: { code: 402, msg: 'no credit' } });
  const answer = await stillBatchHandlers(studio).generateBatch({ shots: await seen('a', 'b', 'c'), modelKey: MODEL });
  assert.ok(answer.ok);
  // Only "a" counts as failed. The others would meet the same empty account, so a single request
  // is all that may go out.
  assert.deepEqual([answer.results.failed.map(({ shotId }) => shotId), providers.asked.length], [['a'], 1]);
});

test('nothing is ordered for a film that somebody else has taken over, or that can’t keep it', async (t) => {
  const { providers, studio, folder, seen } = await filmAtWork(t, shots('a', 'b', 'c'));
  const { generateBatch } = stillBatchHandlers(studio);
  const taken = gate();
  // Keeps the first still under way until the film has changed hands.
  providers.next('poll', { until: taken.opened });
  const making = generateBatch({ shots: await seen('a', 'b', 'c'), modelKey: MODEL });
  await providers.once('poll');
  const lock = await takeOverFilm(folder);
  taken.open();
  const lost = await making;
  assert.ok(lost.ok);
  assert.match(lost.results.endedBy!, /^Another copy of the studio works on this film now/);
  // The order of "a" was out before the takeover; "b" and "c" must not be paid for any more.
  assert.equal(providers.orders.length, 1);

  // Without the lock the film is ours again. A plain file in the place of the folder then makes
  // saving impossible.
  await rm(lock);
  await rm(join(folder, 'ai-generated'), { recursive: true });
  await writeFile(join(folder, 'ai-generated'), 'no folder');
  const unkept = await generateBatch({ shots: await seen('a', 'b', 'c'), modelKey: MODEL });
  assert.ok(unkept.ok);
  assert.match(unkept.results.endedBy!, /^Nothing can be saved in the film’s folder “ai-generated”/);

  // That plain file is still there, so this also shows that a full disk is reported ahead of it.
  fullDisk(t);
  const full = await generateBatch({ shots: await seen('a', 'b', 'c'), modelKey: MODEL });
  assert.ok(full.ok);
  assert.match(full.results.endedBy!, /^The disk of .* is full/);
  // Still the one order from before the takeover: both later batches ended before they bought
  // anything.
  assert.equal(providers.orders.length, 1);
});

test('the master shot of a moment is made first, wherever it stands', async (t) => {
  const [a, c, d] = shots('a', 'c', 'd');
  // Without the angle "Master" on D, the moment would be made in the order of the board, C before
  // D.
  const { studio, seen } = await filmAtWork(t, [a!, c!, { ...d, angle: 'Master' }]);
  const answer = await stillBatchHandlers(studio).generateBatch({ shots: await seen('a', 'c', 'd'), modelKey: MODEL });
  assert.ok(answer.ok);
  assert.deepEqual(answer.results.success.map(({ code }) => code), ['A', 'D', 'C']);
});

test('what the user changes during a batch counts for every shot whose turn comes later', async (t) => {
  const { providers, studio, folder, shotNow, seen } = await filmAtWork(t, shots('a', 'a2', 'a3', 'a4'));
  const changes = gate();
  providers.next('poll', { until: changes.opened });
  const making = stillBatchHandlers(studio).generateBatch({ shots: await seen('a', 'a2', 'a3', 'a4'), modelKey: MODEL });
  await providers.once('poll');
  await changeProject(folder, (film) => {
    // Taken apart before the splice below, which moves the fourth shot to the third place. The gap
    // in the pattern is "a3", the one that is removed.
    const [ordered, chosen, , said] = film.acts[0]!.layers[0]!.shots;
    ordered!.src = 'mine.jpg';
    chosen!.src = 'mine too.jpg';
    said!.desc = 'Other words';
    film.acts[0]!.layers[0]!.shots.splice(2, 1);
  });
  changes.open();
  const answer = await making;
  assert.ok(answer.ok);
  // A2 has been given a picture by its user and A3 is gone, so neither is bought.
  assert.deepEqual(answer.results.leftOut.map(({ code }) => code), ['A2', 'A3']);
  // These are "a", ordered before the changes, and "a4", whose prompt has to carry the new words.
  assert.equal(providers.orders.length, 2);
  assert.match(String(providers.orders[1]!.input.prompt), /Other words/);
  const { src, versions } = await shotNow('a');
  // The still of "a" was paid for, so it joins the versions, but it must not push out the picture
  // chosen meanwhile.
  assert.deepEqual([src, versions.map(({ path }) => path)], ['mine.jpg', ['mine.jpg', answer.results.success[0]!.file]]);
});

test('a still that another program has taken out of the film is named', async (t) => {
  const { providers, studio, folder, seen } = await filmAtWork(t, shots('a', 'b'));
  // Read before the batch, so it knows nothing of the still that "a" is about to get.
  const before = await loadProject(folder);
  const change = gate();
  // The first order is answered as usual and the second waits. By the time that one is sent, the
  // still of "a" is in the film.
  providers.next('order', {}, { until: change.opened });
  const making = stillBatchHandlers(studio).generateBatch({ shots: await seen('a', 'b'), modelKey: MODEL });
  await providers.once('order', 2);
  // Writes the old film over the new one, which drops the still of "a" while "b" is being made.
  await saveProject(folder, { ...before, name: 'As it was' });
  change.open();
  const answer = await making;
  assert.ok(answer.ok);
  assert.deepEqual(answer.results.success.map(({ code }) => code), ['B']);
  // The file is still named, so that its user can find what was paid for.
  assert.match(answer.results.failed[0]!.error, /Another program.* ai-generated\/a_a_/);
});

test('a stopped batch finishes the still that is paid for; leaving the film ends that too', async (t) => {
  const { providers, studio, shotNow, seen } = await filmAtWork(t, shots('a', 'b'));
  const { generateBatch, cancelBatch } = stillBatchHandlers(studio);
  const batch = { shots: await seen('a', 'b'), modelKey: MODEL };
  const stop = gate();
  providers.next('poll', { until: stop.opened });
  const stopped = generateBatch(batch);
  await providers.once('poll');
  // A second batch is refused while one runs, even for the same shots.
  assert.match(JSON.stringify(await generateBatch(batch)), /already running/);
  // Only the first call has something to stop; the batch is then already ending.
  assert.deepEqual([await cancelBatch(), await cancelBatch()], [{ ok: true }, { ok: false }]);
  stop.open();
  const answer = await stopped;
  assert.ok(answer.ok && answer.results.cancelled);
  const { src } = await shotNow('a');
  assert.match(src, /^ai-generated\//);
  // The still under way is finished and attached, and "b" is never begun.
  assert.deepEqual(answer.results.success.map(({ shotId, file }) => [shotId, file]), [['a', src]]);

  providers.asked.length = 0;
  providers.next('poll', undefined);
  // "a" has a still by now, so its shots are noted again; with the old note it would count as
  // changed and be left out.
  const left = generateBatch({ ...batch, shots: await seen('a', 'b') });
  await providers.once('poll');
  await leaveProject(studio);
  const last = await left;
  assert.ok(last.ok);
  // Leaving aborts the still itself, so "a" fails as cancelled. "b" never had its turn and is in
  // none of the lists.
  assert.deepEqual(last.results, { success: [], failed: [{ shotId: 'a', code: 'A', error: 'cancelled' }], leftOut: [], cancelled: true });
});
