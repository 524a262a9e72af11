/*
 * Runs the import tools through a session, with language models whose replies are set beforehand,
 * and proves what is paid for by counting requests. `atWork` gives each test its own studio,
 * session and empty film called "Doors". `reply` sets the answers to come, and `asked` holds the
 * requests made so far, so its length is the bill. Gates hold an answer back, so that a test can
 * hang up or start a second call while a request is under way. Failures arrive as an `error` in
 * the answer, which is why the tests match text instead of catching.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { gate, when } from '../../../test/support/gate.ts';
import { languageModels, type Reply } from '../../../test/support/languageModels.ts';
import { pdfFile, storyboardPage } from '../../../test/support/pdf.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { SERVICES } from '../../core/services.ts';
import type { Dict } from '../../core/values.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { saveApiKey } from '../../settings/keyVault.ts';
import { createSession } from '../session.ts';
import { TOOLS } from './index.ts';

/**
 * The line is repeated 90 times to give the scene weight, about 3,700 characters: one scene makes
 * a single part, while three together make more than one.
 */
const scene = (number: number): string =>
  `INT. ROOM ${number} - DAY\n\n${`Anna looks at door ${number}, waits and goes on. `.repeat(90)}\n\n`;

/**
 * What the model answers for one part: one act with one shot. The number of acts in the film
 * therefore tells how many such answers went in.
 */
const board = (code: string) => ({
  text: JSON.stringify({ name: 'Doors', acts: [{ title: code, layers: [{ shots: [{ code, desc: 'A door' }] }] }] }),
});

async function atWork(t: TestContext) {
  const { services, reply, asked } = await languageModels(t);
  // The services of the test stand over the real ones, so requests to the language models end up
  // in `asked`.
  const studio = await testStudio(t, { services: { ...SERVICES, ...services } });
  const session = createSession({ films: studio.films, machine: async () => studio });
  t.after(() => session.leave());
  let calls = 0;
  const call = async (name: string, args: Dict = {}, gone = new AbortController().signal): Promise<Dict> => {
    // Each call gets a number of its own, and `gone` is a signal that stays quiet unless a test
    // passes one that it aborts.
    const { content } = await session.run(TOOLS.find((one) => one.name === `zemro_${name}`)!, args, { id: (calls += 1), gone });
    return JSON.parse(content[0].text) as Dict;
  };
  // The import tools work on the open film, so there has to be one before any test begins.
  await call('create_project', { name: 'Doors' });
  const file = async (name: string, content: string | Buffer): Promise<string> => {
    await writeFile(join(studio.userData, name), content);
    return join(studio.userData, name);
  };
  const acts = async (): Promise<unknown> => (await call('project_status')).acts;
  /** Hangs up while a model answers, which then comes to its end. */
  const giveUpOn = async (name: string, args: Dict, answer: Reply): Promise<Dict> => {
    const end = gate();
    reply(/./, { ...answer, until: end.opened });
    // The count is taken before the call starts; taken later, it might include the request that is
    // waited for.
    const [before, hangUp] = [asked.length, new AbortController()];
    const running = call(name, args, hangUp.signal);
    // Hanging up before the request is out would show nothing about work already paid for.
    await when(() => asked.length > before);
    // The order matters: if the gate opened first, the call might finish before anyone hung up.
    hangUp.abort();
    end.open();
    return running;
  };
  return { studio, reply, asked, call, file, acts, giveUpOn };
}

test('a script that breaks off is paid for once: the same call reads only what is missing', async (t) => {
  const { studio, reply, asked, call, file } = await atWork(t);
  const path = await file('doors.txt', [1, 2, 3].map(scene).join(''));

  // Neither a key nor a request is needed for the plan, as the next checks show.
  const plan = await call('import_script', { path });
  assert.equal(plan.dryRun, true);
  const parts = plan.chunks as number;
  assert.ok(parts > 1 && asked.length === 0);
  assert.match(String((await call('import_script', { path, confirm: true })).error), /No Anthropic\/Claude key/);
  saveApiKey(studio, 'sk-secret');

  const refused = { error: { status: 400, type: 'invalid_request_error', message: 'Not today.' } };
  // The first part is read and the next one is refused, which leaves one part kept.
  reply(/ROOM/, board('S01'), refused);
  assert.match(String((await call('import_script', { path, confirm: true })).error), /Not today.*only the rest is paid for/);
  assert.equal(((await call('project_status')) as { acts: number }).acts, 0);
  // The film goes on being cut meanwhile.
  assert.equal((await call('set_cut_template', { cutTemplate: 'horror' })).ok, true);
  // With one part kept, the plan has one part less, although the film was changed in between.
  assert.equal((await call('import_script', { path })).chunks, parts - 1);

  reply(/ROOM/, board('S02'));
  const before = asked.length;
  const made = await call('import_script', { path, confirm: true });
  assert.equal(made.generated, true);
  // Only requests that carry the script are counted, since a film without a look causes one more
  // request.
  assert.equal(asked.slice(before).filter(({ user }) => user.includes('SKRIPT:')).length, parts - 1);
  // The first plan was made while the film was empty, so only the second one warns.
  assert.deepEqual([plan, await call('import_script', { path })].map(({ note }) => /has this script already/.test(String(note))), [false, true]);
});

test('two who bring the same script at once pay for it once, and have it in the film once', async (t) => {
  const { studio, reply, asked, call, file, acts } = await atWork(t);
  saveApiKey(studio, 'sk-secret');
  const script = { path: await file('doors.txt', scene(1)), confirm: true };
  const { folder } = (await call('project_status')) as { folder: string };
  // A second session over the same films, as another agent would have.
  const other = createSession({ films: studio.films, machine: async () => studio });
  t.after(() => other.leave());
  // Gives the raw text, which the tests match directly.
  const answer = async (name: string, args: Dict) => (await other.run(TOOLS.find((one) => one.name === `zemro_${name}`)!, args, { id: 1, gone: new AbortController().signal })).content[0].text;
  await answer('open_project', { project: folder });
  const read = gate();
  reply(/ROOM/, { ...board('S01'), until: read.opened }, { text: 'A dim corridor on 35mm film.' });
  const first = call('import_script', script);
  // From here until the gate opens, the first import is in the middle of its reading.
  await when(() => asked.length === 1);
  assert.match(await answer('import_script', script), /being read into this film already/);
  read.open();
  // Two requests, one for the script and one for the look: the second caller caused none.
  assert.deepEqual([(await first).generated, await acts(), asked.length], [true, 1, 2]);
});

test('a script is broken down in the style that was asked for, else in the first one that still exists', async (t) => {
  const { studio, reply, asked, call, file } = await atWork(t);
  saveApiKey(studio, 'sk-secret');
  const path = await file('door.txt', scene(1));
  // A default that no longer exists must not get in the way: the plan below still finds
  // "music-video".
  studio.database.setSetting('defaultPreset', 'deleted-since');
  await call('set_director_preset', { preset: 'music-video' });
  // A style that was asked for by name is never replaced by another one.
  assert.match(String((await call('import_script', { path, presetId: 'nobody' })).error), /^Preset not found: nobody/);
  assert.equal((await call('import_script', { path, presetId: 'classic-drama' })).presetId, 'classic-drama');
  const plan = await call('import_script', { path });
  assert.deepEqual([plan.presetId, plan.chunks], ['music-video', 1]);

  reply(/ROOM/, board('S01'), { text: 'A dim corridor on 35mm film.' });
  assert.equal((await call('import_script', { path, confirm: true })).generated, true);
  // The plan foretold the exact number of requests, the look included.
  assert.equal(asked.length, plan.calls);
  assert.equal((await call('import_script', { path })).calls, 1, 'the film has a look by now');
});

test('what was read for a client that gave up waits for the same call, and is in no film until then', async (t) => {
  const { studio, reply, asked, call, file, acts, giveUpOn } = await atWork(t);
  saveApiKey(studio, 'sk-secret');
  const script = { path: await file('door.txt', scene(1)), confirm: true };
  assert.match(String((await giveUpOn('import_script', script, board('S01'))).error), /What was read is kept/);

  const page = (number: number) => storyboardPage([{ id: `${number}_01`, story: `WIDE SHOT of quay ${number}.`, strokes: 60 }]);
  const drawn = { path: await file('board.pdf', Buffer.from(pdfFile([page(73), page(74)]), 'latin1')), confirm: true };
  assert.match(String((await giveUpOn('import_storyboard_pdf', drawn, { text: '[]' })).error), /pages that were read are kept/);
  // One request for the script and one for the first page, and neither has reached the film.
  assert.deepEqual([await acts(), asked.length], [0, 2]);

  reply(/./, { text: '[]' });
  assert.equal((await call('import_storyboard_pdf', drawn)).shots, 2);
  // Only the second page was still to be read.
  assert.equal(asked.length, 3);
  assert.equal((await call('import_script', script)).generated, true);
  // One act from the drawings and one from the script, whose text was sent a single time.
  assert.deepEqual([await acts(), asked.filter(({ user }) => user.includes('SKRIPT:')).length], [2, 1]);
});

test('a drawn storyboard goes into the film once all of its pages are read, and whoever tries again pays for those that were not', async (t) => {
  const { studio, reply, asked, call, file, acts } = await atWork(t);
  saveApiKey(studio, 'sk-secret');
  // A filled rectangle and no text at all, like a scanned page.
  const page = '0 0 200 200 re f';
  const drawn = { path: await file('scan.pdf', Buffer.from(pdfFile([page, page]), 'latin1')), confirm: true };
  // Page 1 is read, the answer for page 2 breaks off, and the third answer is for page 2 on the
  // next try.
  reply(/./, { text: '[]' }, { text: '[{"shotId":', cutOff: true }, { text: '[]' });
  assert.match(String((await call('import_storyboard_pdf', drawn)).error), /^Claude could not read page 2: There was more on it/);
  assert.equal(await acts(), 0);
  // Three requests for two pages: page 1 was not read again.
  assert.deepEqual([(await call('import_storyboard_pdf', drawn)).shots, await acts(), asked.length], [2, 1, 3]);
});

test('a script whose client gave up while the look was written comes in once, with the look that was paid for', async (t) => {
  const { studio, reply, asked, call, file, acts } = await atWork(t);
  saveApiKey(studio, 'sk-secret');
  const script = { path: await file('door.txt', scene(1)), confirm: true };
  const [hangUp, end] = [new AbortController(), gate()];
  // The second answer, the look, is held back, so the client hangs up after the script itself has
  // been read.
  reply(/ROOM/, board('S01'), { text: 'A dim corridor on 35mm film.', until: end.opened });
  const running = call('import_script', script, hangUp.signal);
  await when(() => asked.length === 2);
  hangUp.abort();
  end.open();
  assert.match(String((await running).error), /What was read is kept/);
  assert.equal(await acts(), 0);
  // Both the script and the look are kept, so nothing is left to pay for.
  assert.equal((await call('import_script', { path: script.path })).calls, 0);
  assert.deepEqual([(await call('import_script', script)).generated, await acts(), asked.length], [true, 1, 2]);
  const { folder } = (await call('project_status')) as { folder: string };
  // The look has to arrive in the stored project, not just in the answer.
  assert.equal((await loadProject(folder)).ai.image?.cineDefault, 'A dim corridor on 35mm film.');
});
