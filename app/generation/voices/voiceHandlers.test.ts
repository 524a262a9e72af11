import assert from 'node:assert/strict';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { gate } from '../../../test/support/gate.ts';
import { openFilm, takeOverFilm } from '../../../test/support/openFilm.ts';
import { startProviders } from '../../../test/support/providers.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { SERVICES } from '../../core/services.ts';
import { createJobs, sharedJobs } from '../../jobs/jobs.ts';
import { isPointless } from '../../net/orders.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { changeProject, loadProject, saveProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { DEFAULT_MODEL } from '../../providers/elevenlabs/index.ts';
import { probeMedia } from '../../render/ffmpeg/probes.ts';
import { saveProviderKey } from '../../settings/keyVault.ts';
import { changeVoices, voKey, voNeedsGen } from '../../film/speech/recordings.ts';
import { recordParts } from './speak.ts';
import { speakLines } from './speakLines.ts';
import { voiceHandlers } from './voiceHandlers.ts';

const voLines = [{ speaker: 'MARA', line: 'Who is it?' }, { speaker: 'JONAS', line: 'Me.' }];
const DIALOGUE = { id: 'talk', code: 'S 01/A', vo: 'Who is it?\nMe.', voSpeaker: 'MARA', voLines };

async function setUp(t: TestContext, shots: object[]) {
  const providers = await startProviders(t);
  const studio = await testStudio(t, { services: { ...SERVICES, ...providers.services } });
  saveProviderKey(studio, 'elevenlabs', 'a-key');
  const folder = await openFilm(studio);
  const characters = [{ id: 'm', name: 'Mara', voiceId: 'mara' }, { id: 'j', name: 'Jonas', voiceId: 'jonas' }];
  await saveProject(folder, { name: 'Film', characters, narrationVoiceId: 'narrator', acts: [{ id: 'a', layers: [{ id: 'l', shots }] }] });
  const shotNow = async (id: string): Promise<Shot> => boardShots(await loadProject(folder)).find((shot) => shot.id === id)!;
  const spoken = (): string[] => providers.orders.map(({ model, input }) => `${model.split('/')[1]}: ${String(input.text)}`);
  return { providers, studio, folder, shotNow, spoken, ...voiceHandlers(studio) };
}

test('each line is spoken once, by whoever says it, and a dialogue becomes one recording', async (t) => {
  const desk = await setUp(t, [DIALOGUE, { id: 'night', code: 'S02', vo: 'Nacht um 21 Uhr.' }, { id: 'still', code: 'S03' }]);
  assert.deepEqual(await desk.estimateVO({ model: 'eleven_flash_v2_5' }), { ok: true, lines: 2, chars: 30, credits: 15 });
  const answer = await desk.generateVoiceOvers({ voiceId: 'forced', narratorVoiceId: 'another' });
  assert.deepEqual(answer, { ok: true, generated: 2, failed: 0, failures: [], firstError: undefined });
  assert.deepEqual(desk.spoken(), ['mara: Who is it?', 'jonas: Me.', 'forced: Nacht um einundzwanzig Uhr.']);
  const { voAudio } = await desk.shotNow('talk');
  assert.equal(voAudio, 'ai-voice/s_01_a_talk.mp3');
  // Two seconds each, and the pause between them.
  const { dur } = await probeMedia(desk.studio.ffmpeg!, join(desk.folder, voAudio));
  assert.ok(Math.abs(dur - 4.35) < 0.1, String(dur));
  assert.equal((await loadProject(desk.folder)).narrationVoiceId, 'another');

  assert.deepEqual(await desk.generateVoiceOvers({}), { ok: true, generated: 0, message: 'All voice-overs already generated.' });
  await desk.generateVoiceOvers({ onlyMissing: false, shotIds: ['night'] });
  assert.deepEqual((await readdir(join(desk.folder, 'ai-voice'))).sort(), ['s02_night.mp3', 's02_night_2.mp3', 's_01_a_talk.mp3']);

  // Another narrator: what the old one has said is to be spoken again.
  await desk.generateVoiceOvers({ onlyMissing: false, shotIds: ['talk'], narratorVoiceId: 'third' });
  assert.deepEqual(await desk.estimateVO({ onlyMissing: true }), { ok: true, lines: 1, chars: 16, credits: 16 });
  // The one before is back with its first line.
  assert.deepEqual(await desk.generateVoiceOvers({ narratorVoiceId: 'another' }), { ...answer, generated: 1 });
});

test('one line that fails keeps no other back, and what a busy service turns away is tried again', async (t) => {
  const shots = ['one', 'two', 'three'].map((id) => ({ id, code: id, vo: id }));
  const { providers, generateVoiceOvers, shotNow } = await setUp(t, shots);
  providers.next('order', { status: 429, body: { detail: { status: 'system_busy', message: 'busy' } } }, {}, { status: 400, body: { detail: { status: 'voice_not_found', message: 'No such voice' } } });
  const answer = await generateVoiceOvers({});
  assert.deepEqual(answer, { ok: true, generated: 2, failed: 1, failures: [{ code: 'two', error: 'No such voice' }], firstError: 'No such voice' });
  assert.equal((await shotNow('two')).voAudio, '');
});

test('a dialogue that broke off is not paid for twice, also where the usual model is asked for by its name', async (t) => {
  const { providers, generateVoiceOvers, spoken } = await setUp(t, [DIALOGUE]);
  providers.next('order', {}, { status: 500, body: '' });
  assert.match(JSON.stringify(await generateVoiceOvers({})), /"generated":0,"failed":1/);
  assert.match(JSON.stringify(await generateVoiceOvers({ model: DEFAULT_MODEL })), /"generated":1,"failed":0/);
  assert.deepEqual(spoken(), ['mara: Who is it?', 'jonas: Me.']);
});

test('a cancel in the middle of a dialogue buys none of its further lines, and the next run goes on from there', async (t) => {
  const { providers, generateVoiceOvers, cancelVoiceOvers, spoken } = await setUp(t, [DIALOGUE]);
  const line = gate();
  providers.next('order', { until: line.opened });
  const speaking = generateVoiceOvers({});
  await providers.once('order');
  await cancelVoiceOvers();
  line.open();
  assert.deepEqual(await speaking, { ok: false, error: 'cancelled', cancelled: true });
  assert.deepEqual(spoken(), ['mara: Who is it?']);
  assert.match(JSON.stringify(await generateVoiceOvers({})), /"generated":1,"failed":0/);
  assert.deepEqual(spoken(), ['mara: Who is it?', 'jonas: Me.']);
});

test('a cancel keeps every line that is paid for', async (t) => {
  const shots = ['one', 'two', 'three'].map((id) => ({ id, code: id, vo: id }));
  const { providers, generateVoiceOvers, cancelVoiceOvers, generateBeatVO, shotNow } = await setUp(t, shots);
  const line = gate();
  providers.next('order', {}, { until: line.opened });
  const speaking = generateVoiceOvers({});
  await providers.once('order', 2);
  assert.match(JSON.stringify(await generateBeatVO({ text: 'Hello' })), /already running/);
  assert.deepEqual(cancelVoiceOvers(), { ok: true });
  line.open();
  assert.deepEqual(await speaking, { ok: false, error: 'cancelled', cancelled: true });
  assert.deepEqual(await Promise.all(shots.map(async ({ id }) => Boolean((await shotNow(id)).voAudio))), [true, true, false]);
  assert.equal(providers.orders.length, 2);
  assert.ok((await generateBeatVO({ text: 'Hello' })).ok);
});

test('a run speaks what the film says by then, and nothing for whoever has fallen silent', async (t) => {
  const ids = ['silenced', 'rewritten', 'deleted', 'emptied', 'last'];
  const { folder, providers, generateVoiceOvers, shotNow, spoken } = await setUp(t, ids.map((id) => ({ id, code: id, vo: id })));
  const line = gate();
  providers.next('order', { until: line.opened });
  const speaking = generateVoiceOvers({ onlyMissing: false });
  await providers.once('order');
  await changeProject(folder, (film) => {
    const { shots } = film.acts[0]!.layers[0]!;
    shots[0]!.vo = '';
    shots[1]!.vo = 'Other words';
    shots[3]!.vo = ' ';
    shots.splice(2, 1);
  });
  line.open();
  const answer = await speaking;
  assert.ok(answer.ok && /no words any more/.test(answer.persistWarning!), JSON.stringify(answer));
  assert.deepEqual(spoken(), ['narrator: silenced', 'narrator: Other words', 'narrator: last']);
  assert.equal((await shotNow('silenced')).voAudio, '');
  const { voAudio, voAudioFor } = await shotNow('rewritten');
  assert.deepEqual([voAudio, voAudioFor], ['ai-voice/rewritten_rewritten.mp3', voKey('Other words')]);
});

test('a recording in a voice that its speaker has lost meanwhile is to be made anew', async (t) => {
  const { folder, providers, estimateVO, generateVoiceOvers } = await setUp(t, [{ id: 'a', vo: 'Who is it?', voSpeaker: 'MARA' }, { id: 'b', vo: 'Me.', voSpeaker: 'MARA' }]);
  const line = gate();
  providers.next('order', { until: line.opened });
  const speaking = generateVoiceOvers({});
  await providers.once('order');
  await changeProject(folder, (film) => void (film.characters[0]!.voiceId = 'another'));
  line.open();
  await speaking;
  assert.deepEqual(await estimateVO({ onlyMissing: true }), { ok: true, lines: 1, chars: 10, credits: 10 });
});

test('a voice that is taken back while it is being spoken costs the line neither recording', async (t) => {
  const { folder, providers, spoken, shotNow, generateVoiceOvers } = await setUp(t, [{ id: 'a', vo: 'Who is it?', voSpeaker: 'MARA' }]);
  const choose = (voiceId: string): Promise<unknown> =>
    changeProject(folder, (film) => void changeVoices(film, () => void (film.characters[0]!.voiceId = voiceId)));
  await generateVoiceOvers({});
  const { voAudio } = await shotNow('a');
  await choose('another');
  const line = gate();
  providers.next('order', { until: line.opened });
  const speaking = generateVoiceOvers({});
  await providers.once('order', 2);
  await choose('mara');
  line.open();
  assert.match(JSON.stringify(await speaking), /fits again/);
  assert.deepEqual([(await shotNow('a')).voAudio, voNeedsGen(await shotNow('a'))], [voAudio, false]);
  await choose('another');
  await generateVoiceOvers({});
  assert.notEqual((await shotNow('a')).voAudio, voAudio);
  assert.deepEqual(spoken(), ['mara: Who is it?', 'another: Who is it?']);
});

test('an account that runs dry is told for each line that was not begun', async (t) => {
  const { providers, generateVoiceOvers } = await setUp(t, ['one', 'two', 'three'].map((id) => ({ id, code: id, vo: id })));
  providers.next('order', {}, { status: 401, body: { detail: { status: 'quota_exceeded', message: 'No credits left' } } });
  const answer = await generateVoiceOvers({});
  assert.ok(answer.ok);
  assert.deepEqual(answer.failures, [{ code: 'two', error: 'No credits left' }, { code: 'three', error: 'Not begun: No credits left' }]);
  assert.equal(providers.asked.length, 2);
});

test('whoever watches hears that an agent has left before its last line', async (t) => {
  const { studio, folder } = await setUp(t, ['one', 'two', 'three'].map((id) => ({ id, code: id, vo: id })));
  const notices: string[] = [];
  const jobs = createJobs(sharedJobs((_now, ended) => notices.push(...(ended?.notices ?? []))));
  const agent = new AbortController();
  const spoken = await speakLines(studio, { folder, jobs }, {}, { signal: agent.signal, onProgress: ({ current }) => void (current === 2 && agent.abort()) });
  assert.ok(spoken.ok);
  assert.deepEqual([spoken.generated, notices], [1, ['2 / 3 left. Not begun: whoever had ordered them has stopped, or is gone.']]);
});

test('single lines and beats are recorded for the timeline alone', async (t) => {
  const { folder, providers, spoken, generateLine, generateBeatVO } = await setUp(t, [DIALOGUE]);
  const { _rev } = await loadProject(folder);
  const line = await generateLine({ text: ' Hello ', id: 'clip 1/x', speaker: 'MARA' });
  assert.ok(line.ok && Math.abs(line.seconds - 2) < 0.1);
  assert.deepEqual([line.relativePath, line.voiceId], ['ai-voice/narr_clip1x.mp3', 'narrator']);
  const again = await generateLine({ text: 'Hello', id: 'clip 1/x', voiceId: 'own' });
  assert.equal(again.ok && again.relativePath, 'ai-voice/narr_clip1x_2.mp3');
  assert.deepEqual(await generateBeatVO({ text: 'Wait.', beatId: 'Act 1/Beat #2', voSpeaker: 'JONAS' }), { ok: true, relativePath: 'ai-voice/beat_beat-Act1Beat2.mp3' });
  assert.deepEqual(spoken(), ['narrator: Hello', 'own: Hello', 'jonas: Wait.']);
  assert.deepEqual(await generateLine({ text: ' ' }), { ok: false, error: 'No text' });
  const refused = (status: number, message: string) => ({ status, body: { detail: { message } } });
  providers.next('order', refused(400, 'No such voice'), refused(401, 'No credits left'));
  assert.deepEqual(await generateLine({ text: 'Hello' }), { ok: false, error: 'No such voice' });
  assert.deepEqual(await generateLine({ text: 'Hello' }), { ok: false, error: 'No credits left', endsAll: true });
  assert.equal((await loadProject(folder))._rev, _rev);
});

test('nothing is spoken that could not be kept', async (t) => {
  const { folder, providers, studio: { web } } = await setUp(t, []);
  const order = { apiKey: 'a-key', folder: join(folder, 'gone'), ffmpeg: null };
  await assert.rejects(recordParts(web, order, [{ line: 'Hello', voiceId: 'mara' }], 'one'), isPointless);
  assert.equal(providers.asked.length, 0);
});

test('a recording that could not be saved into its film is not paid for twice', async (t) => {
  const { providers, folder, shotNow, spoken, generateVoiceOvers } = await setUp(t, [{ id: 'one', code: 'S1', vo: 'One.' }]);
  const said = gate();
  providers.next('order', { until: said.opened });
  const speaking = generateVoiceOvers({});
  await providers.once('order');
  const lock = await takeOverFilm(folder);
  said.open();
  assert.match(JSON.stringify(await speaking), /could not be attached.*Re-run/);
  await rm(lock);
  await generateVoiceOvers({});
  assert.match((await shotNow('one')).voAudio, /^ai-voice/);
  assert.deepEqual(spoken(), ['narrator: One.']);
});

test('the narration of a screenplay is spoken block by block', async (t) => {
  const { providers, spoken, generateNarration, cancelVoiceOvers } = await setUp(t, []);
  const scriptText = 'THE SEA\n\nNARRATOR (V.O.)\nIt began\n2.\n(softly)\nat night.\n\nWide shot: the sea.\nA gull.\n\nMARA: young (CONT\'D)\nWho?\n';
  const answer = await generateNarration({ scriptText });
  assert.ok(answer.ok);
  assert.deepEqual(answer.blocks.map(({ speaker, text }) => [speaker, text]), [['NARRATOR', 'It began at night.'], ['MARA', 'Who?']]);
  assert.deepEqual(spoken(), ['narrator: It began at night.', 'narrator: Who?']);
  assert.match(JSON.stringify(await generateNarration({ scriptText: 'Just words.' })), /No narration/);
  const copied = 'INT. KITCHEN - NIGHT\nNARRATOR (V.O.)\nIt began.\nMara opens the door.\n2.\n\nMARA\nWho?';
  // Empty lines are left where a page ended, or a scene.
  const texts = [copied, `THE SEA\n\n${copied}\nEXT. QUAY - DAY\nA gull.`, `${copied}\n\nShe waits.`, `${copied}\n\nEXT. QUAY - DAY\nA gull.\n\nINT. HALL - NIGHT\nSteps.`];
  const onlyScenesApart = ['KITCHEN', 'QUAY'].map((place) => `INT. ${place} - NIGHT\nMara waits.\nNARRATOR (V.O.)\nIt began.\nShe leaves.`).join('\n\n');
  const lastBelowText = `INT. HALL - NIGHT\nNARRATOR (V.O.)\nIt began.\n\n${onlyScenesApart.split('\n\n')[1]}\n`;
  for (const text of [...texts, onlyScenesApart, lastBelowText, onlyScenesApart.replaceAll('Mara waits.\n', '')]) assert.match(JSON.stringify(await generateNarration({ scriptText: text })), /no empty lines/);

  const line = gate();
  providers.next('order', { until: line.opened });
  const speaking = generateNarration({ scriptText });
  await providers.once('order', 3);
  await cancelVoiceOvers();
  line.open();
  const stopped = await speaking;
  assert.ok(!stopped.ok && stopped.cancelled);
  assert.match(JSON.stringify(stopped.blocks), /narr_000_2\.mp3/);

  const unmarked = await generateNarration({ scriptText: 'THE SEA\nA title.\n\nNARRATOR\nIt began.\n\nERZÄHLERIN:\nSie ging.\n\nNARRATOR (V.O.)\nThe end.' });
  assert.deepEqual(unmarked.ok && unmarked.blocks.map(({ text }) => text), ['It began.', 'Sie ging.', 'The end.']);
});

test('of a narration whose page has gone no further block is bought, and the one under way is there when it is asked for again', async (t) => {
  const { providers, spoken, studio, generateNarration } = await setUp(t, []);
  const scriptText = ['One.', 'Two.', 'Three.'].map((line) => `NARRATOR (V.O.)\n${line}`).join('\n\n');
  const second = gate();
  providers.next('order', {}, { until: second.opened });
  const speaking = generateNarration({ scriptText });
  await providers.once('order', 2);
  const another = { send: () => undefined };
  studio.page = () => another;
  second.open();
  assert.equal((await speaking).ok, false);
  assert.deepEqual(spoken(), ['narrator: One.', 'narrator: Two.']);
  assert.equal((await generateNarration({ scriptText, only: [1, 2] })).ok, true);
  assert.deepEqual(spoken().slice(2), ['narrator: Three.']);
});

test('the voices of the account are listed', async (t) => {
  const { studio, elevenlabsListVoices } = await setUp(t, []);
  const { ok, voices } = await elevenlabsListVoices();
  assert.deepEqual([ok, voices.map(({ name }) => name)], [true, ['Mara', 'Drew']]);
  saveProviderKey(studio, 'elevenlabs', '');
  assert.deepEqual(await elevenlabsListVoices(), { ok: false, error: 'No ElevenLabs key set', voices: [] });
});
