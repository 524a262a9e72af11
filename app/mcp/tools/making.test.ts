/*
 * Checks what is bought, what it costs and what is left alone when agents order stills, clips,
 * voices, sheets and exports. `atWork` opens a film with given shots in a session with a spending
 * cap; tests compare the answers with the orders that reached `providers` and with the shots that
 * `now` reads from disk. Where timing matters, a gate holds a provider's reply: the test waits
 * until the provider has been asked, hangs up or changes something, then opens the gate. Spending
 * adds up over a session, so the order of calls counts.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { filmAtWork } from '../../../test/support/filmAtWork.ts';
import { gate, when } from '../../../test/support/gate.ts';
import { languageModels } from '../../../test/support/languageModels.ts';
import { picture, sound } from '../../../test/support/media.ts';
import type { Dict } from '../../core/values.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Film } from '../../project/films.ts';
import { changeProject, loadProject, saveProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { findFfmpeg } from '../../render/ffmpeg/find.ts';
import { probeMedia } from '../../render/ffmpeg/probes.ts';
import { saveApiKey, saveProviderKey } from '../../settings/keyVault.ts';
import { createSession } from '../session.ts';
import { TOOLS } from './index.ts';

/**
 * `cap` limits what the session may spend, 5 unless a test sets it; all other options, such as
 * characters, go into the film.
 */
async function atWork(t: TestContext, shots: object[], { cap = 5, ...film }: { cap?: number } & Dict = {}) {
  const models = await languageModels(t);
  const work = await filmAtWork(t, shots, film, models.services);
  const { folder, studio } = work;
  // The one picture that exists in each of these films. Shots and characters point to a.jpg when
  // they need a still or a reference that can be read.
  await writeFile(join(folder, 'a.jpg'), await picture(1));
  const session = createSession({ films: studio.films, machine: async () => studio, cap });
  t.after(() => session.leave());
  let calls = 0;
  const call = async (name: string, args: Dict = {}, gone = new AbortController().signal): Promise<Dict> => {
    const tool = TOOLS.find((one) => one.name === `zemro_${name}`)!;
    const { content } = await session.run(tool, args, { id: (calls += 1), gone });
    return JSON.parse(content[0].text) as Dict;
  };
  // Later calls work on the film that is open, so this has to succeed before a test gets `call`.
  assert.equal((await call('open_project', { project: folder })).ok, true);
  // Loads the project anew each time and so shows what was saved, in the order of the board.
  const now = async (): Promise<Shot[]> => boardShots(await loadProject(folder));
  return { ...work, models, call, now };
}

/**
 * Ids are a to d, codes S01 to S04, and none has a still. Tests spread these into new objects when
 * they need more fields.
 */
const SHOTS = ['a', 'b', 'c', 'd'].map((id, index) => ({ id, code: `S0${index + 1}`, desc: `A quay, take ${index}` }));
const MODEL = 'seedream-v5-lite';

test('stills: nothing is ordered unconfirmed, and the cap stops the run before the shot that would cross it', async (t) => {
  const { call, providers, now } = await atWork(t, SHOTS, { cap: 0.07 });
  const plan = await call('generate_image', { modelKey: MODEL });
  // Without `confirm` the answer is a plan. `asked` at 0 shows that the provider was not contacted
  // at all.
  assert.deepEqual([plan.dryRun, plan.shots, plan.withinCap, providers.asked.length], [true, 4, false, 0]);
  assert.deepEqual((await call('estimate', { op: 'image', modelKey: MODEL })).estCost, 0.13);

  // Long clips cost more.
  const long = SHOTS.map((shot, index) => ({ ...shot, src: index ? 'a.jpg' : '', duration: 15 }));
  const film = await atWork(t, long);
  const order = { modelKey: 'seedance-2-i2v' };
  // The first shot has no still and drops out. The other three make 45 seconds, and at 2.4 for 10
  // seconds, the price further down, that is 10.8.
  assert.deepEqual([(await film.call('estimate', { op: 'video', ...order })).estCost, (await film.call('generate_video', order)).estCost], [10.8, 10.8]);

  const ran = await call('generate_image', { modelKey: MODEL, confirm: true });
  // Two stills come to 0.06; a third would pass 0.07, so the run ends before it is ordered and not
  // after.
  assert.deepEqual([ran.generated, ran.failed, ran.spentThisSession, providers.orders.length], [2, 0, 0.06, 2], JSON.stringify(ran));
  assert.match(String(ran.stoppedAtSpendCap), /^STOPPED at shot S03 — .* \(0\.07\) .* 2 shot\(s\) NOT generated\. Raise ZEMRO_MCP_SPEND_CAP and re-run to continue\.$/);
  // Ids, where the message above speaks of codes: they can be passed on as the `scope` of the next
  // call.
  assert.deepEqual(ran.leftToOrder, ['c', 'd']);
  assert.deepEqual((await now()).map(({ src }) => Boolean(src)), [true, true, false, false]);
  const { session, project } = (await call('budget')) as Record<string, Dict>;
  assert.deepEqual([session!.remaining, project!.total, project!.estPaid], [0.01, 0.01, 0.06]);
  // `scope` takes ids here. S01 is a code and is refused, though many editing tools accept it.
  assert.match(String((await call('generate_image', { modelKey: MODEL, scope: ['S01'] })).error), /^Unknown shot id\(s\): S01/);
  assert.match(String((await call('generate_image', { modelKey: MODEL, lookStyle: 'horor', confirm: true })).error), /^There is no look "horor"/);
});

test('a still whose film was unplugged meanwhile is told of, with its place', async (t) => {
  const { call, folder, providers } = await atWork(t, SHOTS.slice(0, 1));
  const unplugged = gate();
  // Holds the provider's answer until the folder is gone, so that the still is already ordered but
  // cannot be saved where it belongs.
  providers.next('poll', { until: unplugged.opened });
  const making = call('generate_image', { modelKey: MODEL, confirm: true });
  await providers.once('poll');
  await rename(folder, `${folder} gone`);
  unplugged.open();
  const [failure] = (await making).failures as Dict[];
  // The message is the one thing that tells the place, so the path is read out of it. Without a
  // match `place` is empty, and the check for the file fails.
  const [, place = ''] = /What was made for it is at (.+)\.$/.exec(String(failure?.error)) ?? [];
  assert.ok(existsSync(place), place);
});

test('the plan of a model that only changes pictures names what shots without any will cost', async (t) => {
  const { call } = await atWork(t, SHOTS.slice(0, 1));
  const plan = await call('generate_image', { modelKey: 'gpt-image-2-edit' });
  const ran = await call('generate_image', { modelKey: 'gpt-image-2-edit', confirm: true });
  // The shot has neither still nor reference for the model to change, yet it is made, and the plan
  // has to name the very sum that is spent.
  assert.deepEqual([ran.generated, ran.spentThisSession], [1, plan.estCost], JSON.stringify(ran));
});

test('a plan names the shots that have nothing to show a model that only changes pictures', async (t) => {
  // S01 brings a reference and S02 nothing. The plan counts and prices S01 alone, and the
  // confirmed run doesn't report S02 as a failure.
  const { call } = await atWork(t, [{ ...SHOTS[0], references: ['a.jpg'] }, SHOTS[1]!]);
  const order = { modelKey: 'qwen-image-edit-plus' };
  const plan = await call('generate_image', order);
  assert.deepEqual([plan.shots, plan.withoutReference], [1, ['S02']], JSON.stringify(plan));
  const ran = await call('generate_image', { ...order, confirm: true });
  assert.deepEqual([ran.spentThisSession, ran.failures], [plan.estCost, []]);
});

test('a plan names the shots whose references its model doesn’t see', async (t) => {
  const { call, providers, studio } = await atWork(t, [{ ...SHOTS[0], references: ['a.jpg'] }, SHOTS[1]!]);
  // Without a key for its provider the wished model could be replaced by another, as a later test
  // shows, and the plan would speak of that one.
  saveProviderKey(studio, 'fal', 'a-key');
  const plan = await call('generate_image', { modelKey: 'fal:flux-schnell' });
  assert.deepEqual([plan.referencesNotSent, providers.asked.length], [['S01'], 0], JSON.stringify(plan));
});

test('a plan names whose photos stay out of shots that speak of them, until they are tagged there', async (t) => {
  // Ann has a photo and Tom has none, so the plan names Ann alone, though the shot speaks of both.
  const characters = [{ id: 'ann', name: 'Ann', references: ['a.jpg'] }, { id: 'tom', name: 'Tom' }];
  const { call } = await atWork(t, [{ ...SHOTS[0], desc: 'Ann looks at Tom' }, SHOTS[1]!], { characters });
  const plan = await call('generate_image', { modelKey: MODEL });
  assert.deepEqual(plan.untagged, [{ name: 'Ann', shots: ['S01'] }]);
  await call('set_shot_characters', { shot: 'S01', characters: ['Ann', 'Tom'] });
  assert.equal((await call('generate_image', { modelKey: MODEL })).untagged, undefined);
});

test('a film begun with a model that has no key is made with one that has, in its own shape and without its empty shots', async (t) => {
  const anchor = { key: MODEL, refKey: 'seedream-v5-edit', family: 'seedream', by: 'seed' };
  const film = { ai: { image: { modelAnchor: anchor } }, workspace: { aspect: '916' } };
  const { call, providers, studio } = await atWork(t, [SHOTS[0]!, { id: 'e', code: 'S09' }], film);
  // An empty key takes away the access to the anchored model, and the plan has to say which one is
  // used in its place.
  saveProviderKey(studio, 'atlas', '');
  const plan = await call('generate_image', { modelKey: MODEL });
  assert.deepEqual([plan.shots, plan.skippedEmpty, plan.model], [1, ['S09'], 'kie:nano-banana-2-1'], JSON.stringify(plan));
  assert.match(String(plan.modelNote), /no key for the image model "seedream-v5-lite"/);
  assert.equal((await call('generate_image', { modelKey: MODEL, confirm: true })).generated, 1);
  // Looks at the order itself: the film's shape 916 has to reach the provider as 9:16 even though
  // the model was changed.
  assert.deepEqual(providers.orders.map(({ model, input }) => [model, input.aspect_ratio]), [['nano-banana-2-1', '9:16']]);
});

test('whoever hangs up pays for the piece under way, gets it, and buys no other', async (t) => {
  const { call, providers, now } = await atWork(t, SHOTS.map((shot) => ({ ...shot, src: 'a.jpg' })));
  const hangUp = new AbortController();
  const stop = gate();
  providers.next('poll', { until: stop.opened });
  const order = { modelKey: 'seedance-2-i2v', scope: ['a', 'b', 'c', 'd'], confirm: true };
  const running = call('generate_video', order, hangUp.signal);
  // Once the provider is polled, the clip for S01 is ordered. Hanging up before that would leave
  // nothing under way to be paid for.
  await providers.once('poll');
  hangUp.abort();
  stop.open();
  const ran = await running;
  assert.deepEqual([ran.generated, providers.orders.length, ran.stoppedAtSpendCap], [1, 1, undefined], JSON.stringify(ran));
  // The three shots not reached are listed by id, so that they can be ordered later without S01.
  assert.match(String(ran.stopped), /^Cancelled by the client before S02\. 3 shot.*Left to order: b, c, d\.$/);
  assert.deepEqual((await now()).map(({ video }) => Boolean(video)), [true, false, false, false]);

  // Whoever never heard of it asks again, and is told before anything is bought a second time.
  assert.deepEqual(await call('generate_video', { ...order, scope: ['a'] }).then(({ generated }) => [generated, providers.orders.length]), [1, 2]);
  // The call for a alone had another scope and was bought, the second order. This one repeats the
  // given-up call word for word and gets its kept answer, so there are still 2 orders.
  const { toldBefore, ...told } = await call('generate_video', order);
  assert.deepEqual([told, providers.orders.length], [ran, 2]);
  assert.match(String(toldBefore), /nothing was done or spent now/, 'its user may have wanted another clip');
  // The kept answer is given out once. Asking again after that is a new order with an answer of
  // its own.
  assert.notDeepEqual(await call('generate_video', order), ran);
});

test('what a service refused whoever hung up is ordered anew by the next call', async (t) => {
  const { call, providers } = await atWork(t, SHOTS.slice(0, 1));
  const [hangUp, refusal] = [new AbortController(), gate()];
  // The refusal is held back until the client has gone, so nobody is there to hear of it.
  providers.next('order', { until: refusal.opened, status: 402, body: { code: 402, msg: 'no credit' } });
  const order = { modelKey: MODEL, confirm: true };
  const running = call('generate_image', order, hangUp.signal);
  await providers.once('order');
  hangUp.abort();
  refusal.open();
  assert.equal((await running).failed, 1);
  // Nothing was bought, so the failure isn't kept as the answer to the same call, and the still is
  // ordered after all.
  assert.equal((await call('generate_image', order)).generated, 1);
});

test('whoever gave up an edit hears of it under whatever names they ask again', async (t) => {
  const { call, providers } = await atWork(t, [{ ...SHOTS[0], src: 'a.jpg' }]);
  const [hangUp, end] = [new AbortController(), gate()];
  providers.next('poll', { until: end.opened });
  const running = call('edit_shot_image', { code: 'S01', instruction: 'Make the door red', confirm: true }, hangUp.signal);
  await providers.once('poll');
  hangUp.abort();
  end.open();
  assert.equal((await running).edited, 1);
  // `shot` and `code`, `change` and `instruction` mean the same, and the empty fields add nothing.
  // If raw arguments were compared, this would pass for a new wish and buy a second edit.
  const again = await call('edit_shot_image', { shot: 'S01', change: 'Make the door red', prompt: '', size: '', adopt: true, confirm: true });
  assert.match(String(again.toldBefore), /nothing was done or spent now/);
  assert.equal(providers.orders.length, 1);
});

test('a plan that is agreed to later buys and replaces nothing that its shots were given meanwhile', async (t) => {
  const { call, folder, now, providers } = await atWork(t, SHOTS);
  // Each row has the tool that makes the plan, the first of two neighbouring shots and further
  // arguments. The rows use different shots, a and b, then c and d, so the first leaves nothing
  // behind for the second.
  const plans: [tool: string, shot: number, args: object][] = [['generate_image', 0, {}], ['estimate', 2, { op: 'image' }]];
  for (const [tool, at, args] of plans) {
    const order = { modelKey: MODEL, scope: [SHOTS[at]!.id, SHOTS[at + 1]!.id] };
    await call(tool, { ...order, ...args });
    // Somebody fills the first shot between plan and consent. `void` drops the value of the
    // assignment, so the callback returns nothing.
    await changeProject(folder, (project) => void (boardShots(project)[at]!.src = 'a.jpg'));
    const before = providers.orders.length;
    const ran = await call('generate_image', { ...order, confirm: true });
    // Of the two planned shots one is made and one skipped, which is one order more than before.
    assert.deepEqual([ran.generated, ran.skipped, providers.orders.length], [1, 1, before + 1], JSON.stringify(ran));
    assert.equal((await now())[at]!.src, 'a.jpg');
    // Who names it once more means it.
    assert.equal((await call('generate_image', { ...order, confirm: true })).generated, 2);
  }
});

test('an agent hears that it was the user who has stopped its run, and orders of the rest only what its user has not made', async (t) => {
  const { call, folder, now, providers, studio } = await atWork(t, SHOTS);
  const { jobs } = (await studio.films.hold(folder)) as Film;
  const stop = gate();
  providers.next('poll', { until: stop.opened });
  const running = call('generate_image', { modelKey: MODEL, confirm: true });
  await providers.once('poll');
  // Stopped through the film's list of jobs and not through the signal of the call: that is how
  // the answer can tell the user's stop from a client that hung up.
  assert.ok(jobs.stopListed(jobs.list()[0]!.id));
  stop.open();
  const ran = await running;
  assert.deepEqual([ran.generated, providers.orders.length], [1, 1]);
  assert.match(String(ran.stopped), /^Stopped by the user in ZEMRO \(ask them .*\) before S02\. 3 shot/);

  await changeProject(folder, (project) => void (boardShots(project)[1]!.src = 'a.jpg'));
  // The user has filled b meanwhile. Asked for b and c, the run makes just c and leaves the user's
  // still; asked for b a second time, now with d, it makes both.
  for (const [scope, generated] of [[['b', 'c'], 1], [['b', 'd'], 2]] as const) {
    const rest = await call('generate_image', { modelKey: MODEL, scope, confirm: true });
    assert.deepEqual([rest.generated, (await now())[1]!.src === 'a.jpg'], [generated, generated === 1], JSON.stringify(rest));
  }
});

test('what an agent has put into a shot itself is replaced by its next order, and what somebody else has stays', async (t) => {
  const { call, folder, now } = await atWork(t, SHOTS.slice(0, 3));
  await call('generate_image', { modelKey: MODEL });
  assert.equal((await call('adopt_shot_image', { shot: 'S01', path: 'a.jpg' })).changed, 1);
  // Written straight into the project and not through the session, so it counts as somebody
  // else's, unlike the picture adopted for S01 a line before.
  await changeProject(folder, (project) => void (boardShots(project)[1]!.src = 'a.jpg'));
  const ran = await call('generate_image', { modelKey: MODEL, scope: 'all', confirm: true });
  // S01 and S03 are made and S02 is skipped, although all three had been planned as empty.
  assert.deepEqual([ran.generated, ran.skipped, (await now()).map(({ src }) => src === 'a.jpg')], [2, 1, [false, true, false]], JSON.stringify(ran));
});

test('clips: shots without a still are told and not billed, and longer ones cost more', async (t) => {
  const { call } = await atWork(t, [{ ...SHOTS[0], src: 'a.jpg' }, SHOTS[1]!]);
  const plan = await call('generate_video', { modelKey: 'seedance-2-i2v', duration: 10 });
  // S02 has no still to start from and is named apart, so 2.4 is the price of one clip of 10
  // seconds.
  assert.deepEqual([plan.shots, plan.estCost, plan.skippedNoStill, plan.mode, plan.seconds, plan.resolution], [1, 2.4, ['S02'], 'i2v', '10', '720p']);
  // A length the model doesn't offer is refused with the ones it has, not rounded to the nearest.
  assert.match(String((await call('generate_video', { modelKey: 'veo-3.1-i2v', duration: 5 })).error), /its clips are 4, 6, 8 s long/);
});

test('voices: a speaker gets a voice, lines are spoken in it, and each counts for what it is long', async (t) => {
  const lines = [{ ...SHOTS[0], vo: 'Who is there?', voSpeaker: 'Ann' }, { ...SHOTS[1], vo: 'x'.repeat(1000), voSpeaker: 'Bob' }, SHOTS[2]!];
  const { call, now } = await atWork(t, lines, { characters: [{ id: 'ann', name: 'Ann' }], cap: 0.31 });
  const { voices } = (await call('list_voices')) as { voices: Dict[] };
  assert.equal((await call('assign_voice', { edits: [{ speaker: 'ann', voice: voices[0]!.name }, { speaker: 'Nobody', voice: 'x' }] })).ok, true);
  const plan = await call('generate_voiceover');
  assert.deepEqual([plan.shots, plan.estCredits, plan.withoutVoice], [2, 1013, ['Bob']]);
  assert.equal((await call('generate_voiceover', { voiceId: 'a-voice' })).withoutVoice, undefined);
  const narrated = await call('generate_voiceover', { narratorVoiceId: 'a-voice' });
  // The narrator's voice steps in for speakers without one, and the plan says for whom.
  assert.deepEqual([narrated.withoutVoice, narrated.inNarratorsVoice], [undefined, ['Bob']]);
  const ran = await call('generate_voiceover', { confirm: true });
  // Ann's line is spoken, Bob's fails for want of a voice, and 13 characters are too few to show
  // in a sum rounded to cents.
  assert.deepEqual([ran.generated, ran.failed, ran.spentThisSession], [1, 1, 0], JSON.stringify(ran));
  assert.deepEqual((await now()).map(({ voAudio }) => Boolean(voAudio)), [true, false, false]);
  // Ann has her audio already, so just Bob's 1000 characters are bought, for 0.3. That nearly
  // fills the cap of 0.31, which is why the next call for all lines is blocked.
  assert.equal((await call('generate_voiceover', { confirm: true, voiceId: 'a-voice' })).spentThisSession, 0.3);
  const blocked = await call('generate_voiceover', { confirm: true, scope: 'all' });
  assert.deepEqual([blocked.ok, blocked.blocked], [false, true]);
});

test('numbers count as the words that are spoken for them', async (t) => {
  // The line has 41 characters, which at 0.3 for 1000 would cost about 0.012 and fit the cap. With
  // "seventy-seven" three times it has 74, about 0.022, and is blocked.
  const { call, providers } = await atWork(t, [{ ...SHOTS[0], vo: 'The 77 mice and the 77 cats saw 77 birds.' }], { cap: 0.015 });
  const blocked = await call('generate_voiceover', { confirm: true, voiceId: 'a-voice' });
  assert.deepEqual([blocked.blocked, providers.asked.length], [true, 0], JSON.stringify(blocked));
});

test('a still is edited, mirrored and made to speak; what it replaces stays, and what cannot be bought costs nothing', async (t) => {
  // S01 has a still, a clip and a recorded line. The still of S02 is missing on disk, and its line
  // has no recording.
  const shots = [{ ...SHOTS[0], src: 'a.jpg', video: 'old.mp4', vo: 'Hello', voSpeaker: 'Ann', voAudio: 'a.mp3' }, { ...SHOTS[1], src: 'gone.jpg', vo: 'Hello' }];
  const { call, folder, now, providers } = await atWork(t, shots);
  await writeFile(join(folder, 'a.mp3'), await sound());
  const plan = await call('edit_shot_image', { shot: 's01', change: 'Make the door red' });
  assert.match(String(plan.prompt), /^Edit the provided base image.*Make the door red$/);
  assert.match(String((await call('edit_shot_image', { code: 'S02', change: 'Make it red', confirm: true })).error), /not found on disk: gone\.jpg/);
  assert.match(String((await call('edit_shot_image', { code: 'S01', change: 'no' })).error), /^describe what to change/);
  // Neither the plan nor the two refusals have reached the provider: the missing file and the
  // meagre wish are noticed beforehand.
  assert.equal(providers.asked.length, 0);
  const edited = await call('edit_shot_image', { code: 'S01', change: 'Make the door red', confirm: true });
  // The old clip was made from the still before the edit, so the shot loses it along with the
  // change. `cost` equals the session's total because this is its first purchase.
  assert.deepEqual([edited.edited, edited.clearedVideo, edited.cost], [1, true, edited.spentThisSession], JSON.stringify(edited));
  const flipped = await call('flip_shot_image', { code: 'S01', axis: 'Vertical' });
  assert.match(String(flipped.file), /_flip_/);

  assert.deepEqual((await call('lipsync_shots')).codes, ['S01']);
  assert.equal((await call('lipsync_shots', { shots: ['S02'] })).ready, 0);
  const spoken = await call('lipsync_shots', { shots: ['S01', 'S02', 'S99'], confirm: true });
  // S02, which lacks its recording, and S99, which doesn't exist, are both told as not ready and
  // don't keep S01 from being made.
  assert.deepEqual([spoken.generated, spoken.cost, spoken.notReady], [1, 0.03, ['S02', 'S99']], JSON.stringify(spoken));
  assert.equal((await call('flip_shot_image', { code: 'S01' })).clearedVideo, true);
  const [shot] = await now();
  // Four stills: a.jpg, the edit and two flips. Two clips: old.mp4 and the lip-sync, which the
  // second flip took out of the shot but not out of its history.
  assert.deepEqual([shot!.versions.map(({ path }) => path).includes(String(flipped.file)), shot!.versions.length, shot!.videoVersions.length], [true, 4, 2]);
});

test('lip-syncs that the limit has left over are named, since the same call would buy the others again', async (t) => {
  // One lip-sync costs 0.03, so a cap of 0.04 pays for the first and stops before the second,
  // which would make 0.06.
  const { call, folder, providers } = await atWork(t, SHOTS.slice(0, 2).map((shot) => ({ ...shot, src: 'a.jpg', vo: 'Hello', voSpeaker: 'Ann', voAudio: 'a.mp3' })), { cap: 0.04 });
  await writeFile(join(folder, 'a.mp3'), await sound());
  const spoken = await call('lipsync_shots', { shots: ['S01', 'S02'], confirm: true });
  assert.deepEqual([spoken.generated, spoken.stoppedAtSpendCap, spoken.leftToOrder, providers.orders.length], [1, 'S02', ['b'], 1], JSON.stringify(spoken));
});

test('a sheet counts for the views that were made, and shows whatever an agent calls a view', async (t) => {
  const { call, folder, models, providers, studio } = await atWork(t, SHOTS);
  saveApiKey(studio, 'a-key');
  models.reply(/return STRICT JSON/, { text: JSON.stringify({ name: 'Diner', description: 'a long counter' }) });
  assert.match(String((await call('generate_location_sheet', {})).error), /^Describe the room/);
  assert.match(String((await call('generate_location_sheet', { concept: 'x', model: 'nobody' })).error), /^No image model matches "nobody"/);
  // The second view is a name of the agent's own, and it has to come back unchanged in the plan
  // and in the failures.
  const wish = { concept: 'a diner', name: 'Rosie’s', model: MODEL, views: ['establishing', 'Through the window', 'detail'] };
  const plan = await call('generate_location_sheet', wish);
  assert.deepEqual([plan.views, plan.frontKey, providers.asked.length], [wish.views, 'establishing', 0]);
  const painters = await call('generate_location_sheet', { ...wish, model: 'gpt-image-2-edit' });
  assert.deepEqual([painters.model, painters.editModel], ['gpt-image-2', 'gpt-image-2-edit'], 'the first view is made from words');

  // The empty step lets the first order pass as usual, the next refuses the second, and so the
  // view that fails is "Through the window".
  providers.next('order', {}, { status: 451, body: { code: 451, msg: 'refused' } });
  const sheet = await call('generate_location_sheet', { ...wish, confirm: true });
  assert.deepEqual([sheet.views, sheet.failedViews, sheet.references], [2, 1, 3], JSON.stringify(sheet));
  const [failure] = sheet.failures as Dict[];
  assert.equal(failure!.view, 'Through the window');
  assert.match(String(failure!.error), /refused/);
  // The refused view isn't charged: the sheet costs less than planned, and the session has spent
  // just that.
  assert.ok(Number(sheet.cost) < Number(plan.estCost) && sheet.cost === sheet.spentThisSession);
  const [place] = (await loadProject(folder)).locations;
  assert.deepEqual([place!.name, place!.id.length, place!.references.length], ['Rosie’s', 7, 3]);

  // Only what is lacking, and for the same place.
  const rest = await call('generate_location_sheet', wish);
  // The same wish now finds the place by its name and asks for the one view of three that it
  // lacks, under the id it already has.
  assert.deepEqual([rest.toOrder, rest.id, rest.whose], [1, place!.id, 'further views for Rosie’s']);
  assert.deepEqual((await call('generate_location_sheet', { ...wish, confirm: true })).views, 1);
  assert.deepEqual((await loadProject(folder)).locations.map(({ references }) => references.length), [4]);
  // With all views there, the same wish is read as an order for a new sheet and no longer as a
  // request for the rest.
  assert.equal((await call('generate_location_sheet', wish)).whose, 'new sheet for Rosie’s');
});

test('whoever has a character drawn hears of all shots that name them without a tag', async (t) => {
  // Thirteen shots speak of Ann but tag only Ben, and the one added to them names nobody. All
  // thirteen have to be listed, so an answer that shortened the list would fail.
  const shots = Array.from({ length: 13 }, (_, index) => ({ id: `s${index}`, code: `S${index}`, desc: 'Ben waits for Ann', characters: ['ben'] }));
  const { call, models, studio } = await atWork(t, [...shots, SHOTS[0]!], { characters: [{ id: 'ben', name: 'Ben' }] });
  saveApiKey(studio, 'a-key');
  models.reply(/return STRICT JSON/, { text: JSON.stringify({ name: 'Ann', description: 'a woman in grey' }) });
  const sheet = await call('generate_character_sheet', { concept: 'a woman in grey', name: 'Ann', model: MODEL, views: ['front'], confirm: true });
  assert.deepEqual(sheet.untagged, shots.map(({ code }) => code), JSON.stringify(sheet));
  // Ann is in the cast by now, and a description that speaks of her without `name` could mean her
  // or somebody new, so it is refused. "Ann" then gets a new sheet, while "Anna" is taken for
  // another person: names have to match whole.
  const unnamed = { concept: 'Ann in a red coat', model: MODEL };
  assert.match(String((await call('generate_character_sheet', unnamed)).error), /names “Ann”, who is in the cast/);
  assert.equal((await call('generate_character_sheet', { ...unnamed, name: 'Ann' })).whose, 'new sheet for Ann');
  assert.equal((await call('generate_character_sheet', { ...unnamed, name: 'Anna' })).whose, undefined);
});

test('an act is exported under its agent’s name, cut hard and told as it is', async (t) => {
  const { call, folder } = await atWork(t, [{ ...SHOTS[0], src: 'a.jpg' }]);
  // Two shots of one second for each act, the second without a code, so that an act exported alone
  // has 2 shots and lasts 2 seconds.
  const layers = (id: string) => [{ id: `l${id}`, shots: [{ id, code: id, src: 'a.jpg', duration: 1, lockDur: true }, { id: `${id}2`, src: 'a.jpg', duration: 1, lockDur: true }] }];
  const acts = [{ id: 'one', title: 'Quay', layers: layers('x') }, { id: 'two', title: 'Storm', layers: layers('y') }];
  await saveProject(folder, { name: 'Film', acts, cutGenre: 'doku' });
  const film = await call('export_film', { scope: 'act 2', name: 'My Film: Part 2!', resolution: '480p' });
  assert.deepEqual([film.file, film.shots, film.resolution, film.cutTemplate], ['export/my_film_part_2.mp4', 2, '854x480', 'doku'], JSON.stringify(film));
  // A dissolve would have made one second of the two.
  assert.equal((await probeMedia(findFfmpeg(process.platform, process.env)!, join(folder, String(film.file)))).dur, 2);
  const storm = await call('export_film', { scope: 'storm', resolution: '480p' });
  assert.equal(storm.shots, 2);
  assert.match(String(storm.file), /^export\/film_y-/, 'the name of the whole film is not its own');
  // A given name is used without additions, and its letters stay in lower case whatever their
  // script.
  assert.equal((await call('export_film', { scope: 'storm', name: 'Fassung für Прага', resolution: '480p' })).file, 'export/fassung_für_прага.mp4');
  assert.match(String((await call('export_film', { scope: 'Harbour' })).error), /^No act "Harbour"/);
  // "selected" is read as a word for a selection and not searched among the acts, hence another
  // message than for Harbour.
  assert.match(String((await call('export_film', { scope: 'selected' })).error), /^Nothing is selected/);
});

test('a given-up export is finished for the next call, unless the film has changed', async (t) => {
  const { call, folder } = await atWork(t, []);
  const film = (seconds: number) => ({ name: 'Film', acts: [{ id: 'one', layers: [{ id: 'l', shots: [{ id: 'x', code: 'X', src: 'a.jpg', duration: seconds, lockDur: true }] }] }] });
  const path = join(folder, 'export/film.mp4');
  // Starts an export and leaves it once it is at work. The folder is removed first, since its
  // return is the sign that rendering has begun; with an old one in place the signal could come
  // too early. The abandoned call itself answers with `ok: false`, while the export goes on.
  const giveUp = async (): Promise<void> => {
    await rm(join(folder, 'export'), { recursive: true, force: true });
    const hangUp = new AbortController();
    const never = call('export_film', { resolution: '480p' }, hangUp.signal);
    await when(() => existsSync(join(folder, 'export')));
    hangUp.abort();
    assert.equal((await never).ok, false);
  };
  await saveProject(folder, film(2));
  await giveUp();
  await when(() => existsSync(path));
  const { mtimeMs } = await stat(path);
  assert.equal((await call('export_film', { resolution: '480p' })).shots, 1);
  // An unchanged time of writing shows that the film was handed over and not rendered again.
  assert.equal((await stat(path)).mtimeMs, mtimeMs);

  await giveUp();
  await when(() => existsSync(path));
  // Another one takes its name.
  await call('export_film', { resolution: '720p' });
  const anew = await call('export_film', { resolution: '480p' });
  // The 720p file has replaced the one the kept answer spoke of, so its size no longer fits and
  // the export runs once more, at a height of 480.
  assert.equal(anew.bytes, (await stat(path)).size);
  assert.equal((await probeMedia(findFfmpeg(process.platform, process.env)!, path)).h, 480);

  await giveUp();
  // The shot is 3 seconds long now and not 2, so the given-up film no longer shows what the
  // project says and must not be the answer.
  await saveProject(folder, film(3));
  assert.equal((await call('export_film', { resolution: '480p' })).ok, true);
  assert.equal((await probeMedia(findFfmpeg(process.platform, process.env)!, path)).dur, 3);
});

test('many pictures are adopted by themselves: one that fails stops no other, and no shot gets two', async (t) => {
  const { call, now } = await atWork(t, SHOTS);
  // s01 and a are the same shot, once by code and once by id, so the second item fails. gone.jpg
  // doesn't exist and fails too, which leaves two adopted.
  const items = [{ shot: 's01', path: 'a.jpg' }, { code: 'a', path: 'a.jpg' }, { shot: 'S02', path: 'gone.jpg' }, { shot: 'S03', path: 'a.jpg', source: 'Elsewhere' }];
  const adopted = (await call('adopt_shot_images', { items, source: 'A brush' })) as { results: Dict[] } & Dict;
  assert.deepEqual([adopted.ok, adopted.allOk, adopted.adopted, adopted.failed], [true, false, 2, 2]);
  assert.match(String(adopted.results[1]!.error), /already appears earlier/);
  const shots = await now();
  // The `source` of an item goes before that of the whole call, and either is kept as the `model`
  // of the version.
  assert.deepEqual(shots.map(({ versions }) => versions.at(-1)?.model), ['A brush', undefined, 'Elsewhere', undefined]);
  // Both shots were given the same a.jpg, but each has a path of its own.
  assert.notEqual(shots[0]!.src, shots[2]!.src);
  assert.equal((await call('adopt_shot_video', { shot: 'S01' })).ok, false);
  assert.equal((await call('adopt_shot_videos', { items: [] })).error, 'Pass `items: [{shot, path | url}]`.');
});
