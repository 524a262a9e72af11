import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import { CANCELLED, refuse } from '../core/answers.ts';
import { createJobs, sharedJobs, type Ended, type Job, type Listed } from './jobs.ts';

const BUSY = 'A batch is already running.';

/** Work that ends with `finish`, or as soon as it is ended from outside. */
function piece() {
  let finish: (answer: string) => void = () => undefined;
  const work = (job: Job): Promise<string> =>
    new Promise((resolve) => {
      finish = resolve;
      job.signal.addEventListener('abort', () => resolve('ended'));
    });
  return { work, finish: (answer: string) => finish(answer) };
}

test('there is one job of each name, and its end frees the name however it comes', async () => {
  const jobs = createJobs();
  const first = piece();
  const running = jobs.run('batch', BUSY, first.work);
  assert.deepEqual(await jobs.run('batch', BUSY, first.work), refuse(BUSY));
  assert.equal(await jobs.run('render', BUSY, async () => 'beside it'), 'beside it');
  first.finish('done');
  assert.equal(await running, 'done');

  await assert.rejects(jobs.run('batch', BUSY, async () => Promise.reject(new Error('No credit'))), /No credit/);
  assert.equal(jobs.isRunning('batch'), false);
});

test('a stopped batch finishes its last piece while the next one runs, and leaving the film ends them all', async () => {
  const jobs = createJobs();
  const [first, second] = [piece(), piece()];
  let seen: Job;
  const stopped = jobs.run('batch', BUSY, (job) => first.work((seen = job)));
  assert.equal(seen!.isStopping(), false);
  assert.equal(jobs.stop('batch'), true);
  assert.equal(jobs.stop('batch'), false);
  assert.deepEqual([seen!.isStopping(), seen!.signal.aborted], [true, false]);

  const next = jobs.run('batch', BUSY, second.work);
  const beside = [piece(), piece()].map(({ work }) => jobs.runBeside(work));
  await jobs.leave();
  assert.deepEqual(await Promise.all([stopped, next, ...beside]), Array(4).fill('ended'));
  assert.equal(jobs.isBusy(), false);
});

test('who starts again right after ending a job waits until that has ended', async () => {
  const jobs = createJobs();
  const events: string[] = [];
  const first = jobs.run('still', BUSY, async ({ signal }) => {
    while (!signal.aborted) await turn();
    await turn();
    events.push('first has cleaned up');
  });
  assert.equal(jobs.abort('still'), true);
  const again = jobs.run('still', BUSY, async () => events.push('second begins'));
  await Promise.all([first, again]);
  assert.deepEqual(events, ['first has cleaned up', 'second begins']);
  assert.equal(jobs.abort('still'), false);
});

test('all who hold a film see what is made for it and how far that is, can stop it, and hear how it ended', async () => {
  const told: Listed[][] = [];
  const ends: Ended[] = [];
  const shared = sharedJobs((now, ended) => {
    told.push(now);
    if (ended) ends.push(ended);
  });
  const [window, agent] = [createJobs(shared), createJobs(shared)];
  const [stills, next, film, call] = [piece(), piece(), piece(), piece()];
  const making = agent.run('stills', BUSY, async (job) => {
    job.tell({ shotId: 'one', current: 1, total: 2 });
    await stills.work(job);
    job.tell({ notices: ['S02: refused'] });
    return { ok: true };
  }, { what: 'still', stop: 'after piece' });
  const rendering = window.runBeside(film.work, { what: 'film', stop: 'now' });
  const unlisted = agent.runBeside(call.work);
  const [first, second] = window.list();
  assert.deepEqual(window.list(), [
    { what: 'still', stop: 'after piece', shotId: 'one', current: 1, total: 2, id: first!.id, isStopping: false },
    { what: 'film', stop: 'now', id: second!.id, isStopping: false },
  ]);

  assert.deepEqual([window.stopListed(first!.id), window.stopListed(first!.id), window.stopListed('gone')], [true, false, false]);
  assert.ok(told.at(-1)![0]!.isStopping);
  const again = window.run('stills', BUSY, next.work);
  stills.finish('');
  await making;
  assert.ok(window.stopListed(second!.id));
  assert.equal(await rendering, 'ended');
  const { id, isStopping, notices } = ends[0]!;
  assert.deepEqual([id, isStopping, notices, ends[1]!.id], [first!.id, true, ['S02: refused'], second!.id]);
  assert.deepEqual([told.at(-1), window.list()], [[], []]);
  for (const { finish } of [next, call]) finish('done');
  await Promise.all([again, unlisted]);

  const shown = { what: 'film' } as const;
  await assert.rejects(agent.runBeside(async () => Promise.reject(new Error('No credit')), shown));
  await agent.runBeside(async () => refuse('The disk is full.'), shown);
  // Nobody has named a place for it.
  await agent.runBeside(async () => refuse(CANCELLED), shown);
  assert.deepEqual(ends.slice(2).map(({ error }) => error), ['No credit', 'The disk is full.']);
});
