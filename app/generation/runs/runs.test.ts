import assert from 'node:assert/strict';
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { filmAtWork } from '../../../test/support/filmAtWork.ts';
import { languageModels } from '../../../test/support/languageModels.ts';
import { picture } from '../../../test/support/media.ts';
import { countRefusal } from '../../agent/refusals.ts';
import { createJobs, sharedJobs } from '../../jobs/jobs.ts';
import { createPurse } from '../../mcp/spending.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { changeProject, loadProject, openFilm, PROJECT_FILE } from '../../project/projectFile/index.ts';
import { allModels, videoModelDefForKey } from '../../providers/index.ts';
import { modelOf } from '../../providers/modelChoice.ts';
import { saveApiKey, saveProviderKey } from '../../settings/keyVault.ts';
import type { BatchAnswer } from '../types.ts';
import type { Client } from './client.ts';
import { CLIPS_JOB, planClips, runClips } from './clips.ts';
import { groundMotion } from './motion.ts';
import { planStills, runStills } from './stills.ts';

const silent = { send: () => undefined };
const SHOTS = [
  { id: 'a', code: 'A', desc: 'A quay' },
  { id: 'b', code: 'B', desc: 'Ann', references: ['refs/b.jpg'] },
  { id: 'c', code: 'C', desc: 'The sea', references: ['refs/gone.jpg'] },
];

test('what a plan of stills shows is what is ordered, and booked', async (t) => {
  const anchor = { modelAnchor: { key: 'seedream-v5-lite', refKey: 'seedream-v5-edit', family: 'seedream' } };
  const { folder, providers, studio } = await filmAtWork(t, SHOTS, { ai: { image: anchor } });
  await mkdir(join(folder, 'refs'));
  await writeFile(join(folder, 'refs/b.jpg'), await picture(1));
  const film = await loadProject(folder);
  const models = allModels(['atlas']);
  // Asked for by the user, in a film that uses another family.
  const model = modelOf(models, 'gpt-image-2')!;
  const plan = await planStills(folder, film, boardShots(film), { models, model, refModel: '' });
  assert.deepEqual([plan.model.key, plan.orders.map((order) => order.model.key)], ['gpt-image-2', ['gpt-image-2', 'gpt-image-2-edit', 'gpt-image-2']]);

  // Where nobody has asked for a model, whoever has photos is not made up anew.
  const fal = { models: allModels(['fal']), model: modelOf(allModels(['fal']), 'fal:flux-schnell')! };
  const madeBy = async (more: object): Promise<string> =>
    (await planStills(folder, film, boardShots(film), { ...fal, ...more })).orders.map((order) => order.model.key.slice(4, 8)).join(' ');
  assert.deepEqual([await madeBy({}), await madeBy({ mayLeaveFamily: true }), await madeBy({ mayLeaveFamily: true, noRefs: true })], ['flux flux flux', 'flux uni- flux', 'flux flux flux']);

  const answer = await runStills(studio, { folder, jobs: studio.jobs }, plan.batch, silent);
  assert.ok(answer.ok && !answer.results.failed.length, JSON.stringify(answer));
  assert.deepEqual(providers.orders.map((order) => order.model), plan.orders.map((order) => order.model.id));
  assert.equal((await loadProject(folder)).budget.total.toFixed(6), plan.cost.toFixed(6));
});

test('angles of a moment are not drawn from words alone where its first still could not be made', async (t) => {
  const moment = ['a', 'b', 'c'].map((id) => ({ id, code: id.toUpperCase(), desc: 'Ann waits', beatId: 'm' }));
  const { folder, providers, studio, seen } = await filmAtWork(t, [...moment, { id: 'd', code: 'D', desc: 'Rain' }]);
  const run = async (more: object = {}) => {
    providers.nextFault = 'the input was rejected by content moderation';
    const answer = await runStills(studio, { folder, jobs: studio.jobs }, { shots: await seen('a', 'b', 'c', 'd'), modelKey: 'seedream-v5-lite', ...more }, silent);
    assert.ok(answer.ok);
    return [answer.results.success, answer.results.failed] as const;
  };
  const [made, failed] = await run();
  assert.deepEqual([made, failed].map((shots) => shots.map(({ code }) => code).join('')), ['D', 'ABC']);
  for (const { error } of failed.slice(1)) {
    assert.match(error, /“A”/);
    assert.ok(!countRefusal(new Map(), 'b', error));
  }
  assert.equal(providers.orders.length, 2);
  const [fromWords] = await run({ noRefs: true });
  assert.deepEqual(fromWords.map(({ code }) => code), ['B', 'C', 'D']);
});

test('a run spends within its limit, and a lost result has been paid for too', async (t) => {
  const { folder, providers, studio, seen } = await filmAtWork(t, [...SHOTS, { id: 'd', code: 'D', desc: 'Fog' }]);
  const notices: string[] = [];
  const film = { folder, jobs: createJobs(sharedJobs((_now, ended) => notices.push(...(ended?.notices ?? [])))) };
  // Four cents buy one still at 0.032, and none after it.
  const purse = createPurse(0.04);
  providers.next('poll', { body: { code: 200, data: { id: 'x', status: 'failed', error: 'lost' } } });
  const answer = await runStills(studio, film, { shots: await seen('a', 'c'), modelKey: 'seedream-v5-lite' }, { ...silent, purse });
  assert.ok(answer.ok);
  assert.deepEqual([answer.results.success.length, answer.results.failed.length, providers.orders.length, purse.spent], [0, 1, 1, 0.032]);
  assert.equal(notices.splice(0)[0], '1 / 2 left. Not begun: the spending limit would be crossed.');

  const stop = new AbortController();
  const told = await runStills(studio, film, { shots: await seen('a', 'c', 'd'), modelKey: 'seedream-v5-lite' }, {
    send: (step) => step.phase === 'submitted' && stop.abort(),
    signal: stop.signal,
    objection: ({ id }) => (id === 'a' ? 'not this one' : undefined),
  });
  assert.ok(told.ok && told.results.cancelled);
  assert.deepEqual([told.results.failed.map(({ error }) => error), told.results.success.map(({ code }) => code)], [['not this one'], ['C']]);
  assert.match(notices[0]!, /^1 \/ 3 left\. Not begun: whoever had ordered them/);
});

test('clips are planned as long as they are ordered, and priced by the second', async (t) => {
  const { folder, providers, studio } = await filmAtWork(t, [{ id: 'a', code: 'A', desc: 'Rain', duration: 10 }]);
  const film = await loadProject(folder);
  const model = videoModelDefForKey('seedance-2-t2v')!;
  const plan = await planClips(studio, { folder, proj: film }, boardShots(film), model, { modelKey: 'seedance-2-t2v' });
  assert.deepEqual([plan.orders[0]!.seconds, plan.price.toFixed(2)], [10, '2.40']);
  assert.ok((await runClips(studio, { folder, jobs: studio.jobs }, plan.batch, silent)).ok);
  const { duration, resolution } = providers.orders[0]!.input;
  assert.deepEqual([duration, resolution], [10, '720p']);
});

test('a clip covers what the timeline shows of its shot', async (t) => {
  const clips = [{ id: '1', shotId: 'a', startTime: 0, duration: 5.5 }, { id: '2', shotId: 'b', startTime: 5.5, duration: 3, clipIn: 2, speed: 2 }, { id: '3', shotId: 'c', startTime: 8.5, duration: 1 }];
  const { folder, studio } = await filmAtWork(t, ['a', 'b', 'c'].map((id) => ({ id, code: id, desc: 'Rain', duration: 4 })), { timeline: { clips } });
  const film = await loadProject(folder);
  const { orders } = await planClips(studio, { folder, proj: film }, boardShots(film), videoModelDefForKey('seedance-2-t2v')!, { modelKey: 'seedance-2-t2v' });
  assert.deepEqual(orders.map(({ seconds }) => seconds), [6, 8, 4]);
});

test('what others have made while the user was choosing is not bought again, and stays', async (t) => {
  const { folder, providers, studio, seen } = await filmAtWork(t, ['a', 'b', 'c'].map((id) => ({ id, code: id, desc: 'Rain', src: `${id}.jpg` })));
  const film = { folder, jobs: studio.jobs };
  const shots = await seen('a', 'b', 'c');
  await changeProject(folder, (project) => {
    const [newStill, newClip, newEnd] = boardShots(project);
    newStill!.src = 'theirs.jpg';
    newClip!.video = 'theirs.mp4';
    newEnd!.srcLast = 'theirs.jpg';
  });
  const made = async (run: Promise<BatchAnswer>) => {
    const answer = await run;
    assert.ok(answer.ok);
    const { success, leftOut } = answer.results;
    return [success, leftOut].map((list) => list.map(({ code }) => code).join(' '));
  };
  assert.deepEqual(await made(runStills(studio, film, { shots, modelKey: 'seedream-v5-lite' }, silent)), ['c', 'a b']);
  assert.equal(boardShots(await loadProject(folder))[2]!.srcLast, 'theirs.jpg');
  // A new still is what the clip is to be made from.
  assert.deepEqual(await made(runClips(studio, film, { shots, modelKey: 'seedance-2-t2v' }, silent)), ['a c', 'b']);
  assert.equal(providers.orders.length, 3);
});

test('a key that was taken away ends a run, and so do results that never come', async (t) => {
  const ids = ['a', 'b', 'c', 'd'];
  const { folder, providers, studio, seen } = await filmAtWork(t, ids.map((id) => ({ id, code: id, desc: 'Rain' })));
  const run = async (client: Client) => {
    const answer = await runStills(studio, { folder, jobs: studio.jobs }, { shots: await seen(...ids), modelKey: 'seedream-v5-lite' }, client);
    assert.ok(answer.ok);
    const { success, failed, endedBy = '' } = answer.results;
    return [success.length, failed.length, endedBy];
  };
  const gone = { status: 403, body: 'gone' };
  providers.next('download', gone, gone);
  assert.match((await run(silent)).join(), /^0,2,The service took the last two orders/);
  const [, , why] = await run({ send: ({ phase }) => void (phase === 'submitted' && saveProviderKey(studio, 'atlas', '')) });
  assert.match(String(why), /^No Atlas.* key set/);
  assert.equal(providers.orders.length, 3);
});

test('a run ends when its film has gone, as with a drive that was pulled out', async (t) => {
  const ids = ['a', 'b', 'c', 'd'];
  for (const [next, why] of [[undefined, /^Project folder invalid$/], [{ id: 'other', acts: [] }, /^Another film lies in this folder now/]] as const) {
    const { folder, providers, studio, seen } = await filmAtWork(t, ids.map((id) => ({ id, code: id, desc: 'Rain' })));
    await openFilm(folder);
    const send: Client['send'] = ({ phase }) => {
      if (phase !== 'submitted') return;
      renameSync(folder, `${folder} elsewhere`);
      if (!next) return;
      mkdirSync(folder);
      writeFileSync(join(folder, PROJECT_FILE), JSON.stringify(next));
    };
    const answer = await runStills(studio, { folder, jobs: studio.jobs }, { shots: await seen(...ids), modelKey: 'seedream-v5-lite' }, { send });
    assert.ok(answer.ok);
    const { failed, endedBy } = answer.results;
    assert.match(String(endedBy), why);
    assert.deepEqual([failed.length, providers.orders.length], [2, 1], JSON.stringify(answer));
  }
});

test('nothing is ordered after Stop, also where the still of a clip was just being read', async (t) => {
  const models = await languageModels(t);
  const { folder, providers, studio, seen } = await filmAtWork(t, [{ id: 'a', code: 'a', src: 'refs/a.jpg' }], {}, models.services);
  saveApiKey(studio, 'a-key');
  await mkdir(join(folder, 'refs'));
  await writeFile(join(folder, 'refs/a.jpg'), await picture(1));
  models.reply(/./, () => {
    studio.jobs.stop(CLIPS_JOB);
    return { text: 'The water rises' };
  });
  const batch = { shots: await seen('a'), modelKey: 'seedance-2-i2v', readsStills: true };
  const answer = await runClips(studio, { folder, jobs: studio.jobs }, batch, silent);
  assert.deepEqual(answer, { ok: true, results: { success: [], failed: [], leftOut: [], cancelled: true } });
  assert.deepEqual([models.asked.length, providers.asked.length], [1, 0]);
});

test('a wolf moves alone in its shot, whoever its scene was tagged with', async (t) => {
  const models = await languageModels(t);
  const wolf = { id: 'a', src: 'refs/a.jpg', desc: 'A wolf drinks', characters: ['m'] };
  const { folder, studio } = await filmAtWork(t, [wolf, { ...wolf, id: 'b', desc: 'Mara drinks' }], { characters: [{ id: 'm', name: 'Mara' }] }, models.services);
  saveApiKey(studio, 'a-key');
  await mkdir(join(folder, 'refs'));
  await writeFile(join(folder, 'refs/a.jpg'), await picture(1));
  const proj = await loadProject(folder);
  for (const shot of boardShots(proj)) await groundMotion(studio, { folder, proj, shot });
  assert.deepEqual(models.asked.map(({ user }) => user.includes('in the frame: Mara.')), [false, true]);
});
