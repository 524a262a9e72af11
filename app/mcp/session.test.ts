/*
 * Drives a whole session over film folders on disk, with the real tools or small made-up ones
 * whose end the test controls. The tests follow three things the session has to keep in step:
 * which film is open and locked, which calls run or wait, and which answers are kept for someone
 * who gave up. Most made-up tools block on a promise whose resolver lands in a variable of the
 * test. That variable is filled only once the tool has begun, so a test lets the session get going
 * before it releases, cancels or leaves.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { setImmediate as soon } from 'node:timers/promises';
import type { Dict } from '../core/values.ts';
import type { Film } from '../project/films.ts';
import { makeRoom, openFilm } from '../project/projectFile/index.ts';
import { when } from '../../test/support/gate.ts';
import { testStudio } from '../../test/support/studio.ts';
import type { ToolResult } from './answers.ts';
import { createSession } from './session.ts';
import type { FilmCall, Tool } from './tool.ts';
import { TOOLS } from './tools/index.ts';

const read = ({ content: [{ text }] }: ToolResult): Dict => JSON.parse(text) as Dict;

/**
 * Gives a test its own studio and session, a way to call tools and a way to lay films on disk. The
 * session is left at the end, even if the test has left it before.
 */
async function atWork(t: TestContext) {
  const studio = await testStudio(t);
  const session = createSession({ films: studio.films, machine: async () => studio });
  t.after(() => session.leave());
  let calls = 0;
  // A default id is counted up only when none is passed. Tests about cancelling pass their own,
  // and may use one twice, as separate clients do that number their calls independently.
  const call = async (name: string | Tool, args: Dict = {}, gone = new AbortController().signal, id: number = (calls += 1)): Promise<Dict> => {
    const tool = typeof name === 'string' ? TOOLS.find((one) => one.name === `zemro_${name}`)! : name;
    return read(await session.run(tool, args, { id, gone }));
  };
  const film = (name: string): string => {
    const folder = join(studio.platform.folders.documents, 'ZEMRO', name);
    mkdirSync(folder, { recursive: true });
    const shots = [{ id: 'a', code: 'S01', desc: 'A door' }];
    // The film has no id of its own, and its single shot can be named by id 'a' or code 'S01'.
    // Calling this again with the same name writes the file anew.
    writeFileSync(join(folder, 'zolt-project.json'), JSON.stringify({ name, acts: [{ id: 'act', layers: [{ id: 'layer', shots }] }] }));
    return folder;
  };
  return { studio, session, call, film };
}

/**
 * All of these carry the name of a real tool, and differ only in what they run and whether they
 * need a film.
 */
const toolThat = (run: (call: FilmCall) => object | Promise<object>, needsFilm = false): Tool => ({
  name: 'zemro_status', title: '', effect: 'reads', needsFilm, needsKeys: false, description: '', schema: {}, run: (_args, call) => run(call),
});

test('a film is opened by name, changed as agents name its shots, and left for another one', async (t) => {
  const { call, film, session } = await atWork(t);
  const [one, two] = [film('One'), film('Two')];
  const isLocked = (folder: string): boolean => existsSync(join(folder, '.zemro-lock'));

  assert.match(String((await call('list_shots')).error), /^No project open/);
  assert.equal((await call('open_project', { project: 'One' })).ok, true);
  // The code on disk is 'S01': agents may write it in small letters.
  assert.equal((await call('set_shot_title', { shot: 's01', title: 'Arrival' })).ok, true);
  assert.equal((await call('set_shot_title', { edits: [{ id: 'a', title: 'Departure' }] })).ok, true);
  assert.match(readFileSync(join(one, 'zolt-project.json'), 'utf8'), /Departure/);

  // Spelled otherwise, it is the same film, and stays locked.
  assert.equal((await call('open_project', { project: `${one}/.` })).ok, true);
  assert.ok(isLocked(one));
  assert.equal((await call('open_project', { project: 'Two' })).ok, true);
  // Opening the second film must give back the lock of the first.
  assert.deepEqual([isLocked(one), isLocked(two)], [false, true]);
  await session.leave();
  assert.ok(!isLocked(two));
});

test('a film is meant by the name it has now, and one that was lost is told of', async (t) => {
  const { call, film, studio } = await atWork(t);
  const path = (folder: string): string => join(folder, 'zolt-project.json');
  // Replaces only the first name in the file, which is the film's own, and leaves the folder's
  // name as it is.
  const rename = (folder: string, name: string): void => writeFileSync(path(folder), readFileSync(path(folder), 'utf8').replace(/("name": *)"[^"]*"/, `$1"${name}"`));
  const [night, second] = [film('Night'), film('Night (2)')];
  rename(night, 'Day');
  rename(second, 'Night');
  for (const folder of [night, second]) studio.database.linkProject(folder, '', undefined);
  const opened = async (project: string): Promise<unknown> => ((await call('open_project', { project })).opened as Dict | undefined)?.folder;
  // The folder called 'Night' now holds 'Day', so the name inside the file has to win over the
  // folder's.
  assert.equal(await opened('Night'), second);
  assert.equal(await opened('Day'), night);
  rename(second, 'Day');
  // Two films called 'Day' leave the choice open, so the answer lists both folders and opens
  // neither.
  assert.match(String((await call('open_project', { project: 'Day' })).error), /Several projects.*Night.*Night/);
  // The folder of a film that nobody has listed.
  assert.equal(await opened('Dusk: One'), undefined);
  const dusk = film('Dusk_ One');
  // The name inside is 'Dusk_ One' too, so the film is found although a colon was asked for where
  // an underscore stands.
  assert.equal(await opened('Dusk: One'), dusk);

  await call('set_shot_title', { shot: 'S01', title: 'Arrival' });
  // Another film is opened first, so that the next call really opens this one from disk again.
  await call('open_project', { project: night });
  rmSync(path(dusk));
  assert.match(String((await call('open_project', { project: dusk })).note), /damaged or missing: this is its backup of 20/);
  assert.ok(existsSync(join(dusk, '.zemro-recovered')), 'the user still has to hear of it');
});

test('an agent goes on in its own film alone, whatever lies in that folder by now', async (t) => {
  const { call, film, studio } = await atWork(t);
  const folder = film('One');
  await call('open_project', { project: folder });
  renameSync(folder, `${folder} moved`);
  // The new folder gets the same film under another id, so nothing but the id can tell the two
  // apart.
  writeFileSync(join(film('One'), 'zolt-project.json'), readFileSync(join(`${folder} moved`, 'zolt-project.json'), 'utf8').replace(/"id": "\w{16}"/, '"id": "other"'));
  const answer = async (): Promise<string> => JSON.stringify(await call('set_shot_title', { shot: 'S01', title: 'Arrival' }));
  assert.match(await answer(), /Another film lies in this folder now/);
  // Somebody opens it in the window, where the agent has nothing under way.
  const inWindow = await studio.films.hold(folder);
  await makeRoom(folder);
  // Now the folder is also open as the other film within this process, and the agent must still be
  // refused.
  assert.equal((await openFilm(folder)).id, 'other');
  assert.match(await answer(), /Another film lies in this folder now/);
  // Opening the folder explicitly is what makes the other film the agent's own.
  await call('open_project', { project: folder });
  assert.match(await answer(), /"ok":true/);
  await studio.films.letGo(inWindow as Film);
});

test('the key store is opened for calls alone that need a key', async (t) => {
  const studio = await testStudio(t);
  const asked: boolean[] = [];
  // Notes what each call asks of the machine before handing it over, in the order of the calls.
  const session = createSession({ films: studio.films, machine: async ({ needsKeys }) => (asked.push(needsKeys), studio) });
  t.after(() => session.leave());
  for (const name of ['list_projects', 'status', 'list_presets', 'list_models']) {
    await session.run(TOOLS.find((one) => one.name === `zemro_${name}`)!, {}, { id: name, gone: new AbortController().signal });
  }
  assert.deepEqual(asked, [false, true, false, true]);
  // Holds for the whole list of tools: one that is marked as paid must also say that it needs
  // keys.
  assert.ok(TOOLS.every(({ effect, needsKeys }) => needsKeys || effect !== 'paid'));
});

test('a film that can’t be read any more is told of beside all else', async (t) => {
  const { call, film } = await atWork(t);
  const folder = film('One');
  await call('open_project', { project: 'One' });
  rmSync(folder, { recursive: true });
  const { ok, openProject } = (await call('status')) as { ok: boolean; openProject: Dict };
  // The call itself succeeds; only the part about the open film carries an error.
  assert.deepEqual([ok, openProject.folder], [true, folder]);
  assert.match(String(openProject.error), /^This project is open, and its file can't be read/);
});

test('a film without ids gets lasting ones, and one that can’t be read takes no other’s place', async (t) => {
  const { call, film } = await atWork(t);
  writeFileSync(join(film('By hand'), 'zolt-project.json'), JSON.stringify({ acts: [{ layers: [{ shots: [{ desc: 'A door' }] }] }] }));
  writeFileSync(join(film('Broken'), 'zolt-project.json'), '{');
  await call('open_project', { project: 'By hand' });
  // The id is taken from one call and used in a later one, so it fails if ids are made up anew at
  // each reading.
  const { shots: [shot] } = (await call('list_shots')) as { shots: [Dict] };
  assert.equal((await call('open_project', { project: 'Broken' })).ok, false);
  // The broken film was refused, and 'By hand' has to be open still.
  assert.equal((await call('set_shot_title', { id: shot.id, title: 'Arrival' })).ok, true);
});

test('calls wait for each other, and one that is given up begins nothing', async (t) => {
  const { call, session } = await atWork(t);
  let release = (): void => undefined;
  const seen: string[] = [];
  // Records how the call sees its own cancelling: isStopping() asks it to begin nothing more,
  // while an aborted signal would cut off what it is doing.
  const slow = toolThat(async ({ isStopping, signal }) => {
    await new Promise<void>((resolve) => (release = resolve));
    seen.push(`slow ${isStopping()} ${signal.aborted}`);
    throw new Error('failed');
  });
  const quick = (name: string): Tool => toolThat(() => ({ name: seen.push(name) }));
  const hangUp = new AbortController();
  const answers = [
    call(slow, {}, undefined, 7), call(quick('hung up'), {}, hangUp.signal, 8), call(quick('one'), {}, undefined, 9), call(quick('other'), {}, undefined, 9),
  ];
  // Lets the slow tool begin; before that, release does nothing and the tool would wait for good.
  await soon();
  // This call is still waiting behind the slow one, so it must end without having run.
  hangUp.abort();
  // Which client's call number 9 is meant, nobody can tell.
  session.cancel(9);
  // Number 7 belongs to one call alone, so that one is told to stop.
  session.cancel(7);
  release();
  const [failed, never, ...others] = await Promise.all(answers);
  // The slow call was asked to stop but not cut off. 'hung up' is missing, and both calls with
  // number 9 ran.
  assert.deepEqual(seen, ['slow true false', 'one', 'other']);
  assert.deepEqual(failed, { ok: false, error: 'failed' });
  assert.match(String(never!.error), /cancelled before execution/);
  assert.ok(others.every(({ ok }) => ok));
});

test('what was bought while nobody could tell who had given up is told to whoever asks again, and not bought twice', async (t) => {
  // No purse counts what language models read.
  for (const [price, kind, args] of [[1, {}, {}], [0, { isPaidInTokens: true }, { confirm: true }]] as const) {
    // The first round pays 1. The second pays 0 but is marked as paid in tokens, and must be
    // remembered just the same.
    const { call, session } = await atWork(t);
    // Counts real runs, so an answer that is only repeated shows the old number.
    let bought = 0;
    let release = (): void => undefined;
    const paid = {
      ...toolThat(async ({ purse }) => {
        await new Promise<void>((resolve) => (release = resolve));
        await purse.pay(price, async () => undefined);
        return { bought: (bought += 1) };
      }),
      ...kind,
    };
    const first = call(paid, args, undefined, 5);
    // Shares number 5 with the paid call, which makes the cancellation below ambiguous.
    const another = call('list_projects', {}, undefined, 5);
    await soon();
    session.cancel(5);
    // Nor does anybody know whether this one is heard, so a third one gets the same answer.
    const again = [call(paid, args, undefined, 6), call('list_projects', {}, undefined, 6)];
    await soon();
    session.cancel(6);
    release();
    assert.deepEqual([(await first).bought, (await another).ok], [1, true]);
    await Promise.all(again);
    // The second of these comes after everything has ended and adds an empty name, which must not
    // make it a different order.
    for (const { bought: told, toldBefore } of [await again[0]!, await call(paid, { ...args, name: '' })]) {
      assert.deepEqual([told, bought], [1, 1]);
      assert.match(String(toldBefore), /nothing was done or spent now/);
    }
    // The kept answer has been told to someone who surely heard it, so the same order now counts
    // as a new one and is run.
    const anew = call(paid, args);
    await soon();
    release();
    assert.equal((await anew).bought, 2);
  }
});

test('whoever gives up while the answer is on its way is told again, and stops nobody else', async (t) => {
  const { call, session } = await atWork(t);
  let bought = 0;
  const paid = toolThat(async ({ purse }) => {
    await purse.pay(1, async () => undefined);
    return { bought: (bought += 1) };
  });
  // This call has already been answered when number 5 is cancelled, but its client may not have
  // received the answer.
  await call(paid, {}, undefined, 5);
  let release = (): void => undefined;
  const another = call(toolThat(async ({ isStopping }) => {
    await new Promise<void>((resolve) => (release = resolve));
    return { isStopping: isStopping() };
  }), {}, undefined, 5);
  await soon();
  session.cancel(5);
  release();
  // Number 5 could mean the finished call as well, so the running one isn't told to stop.
  assert.equal((await another).isStopping, false);
  // The first call gets the kept answer, 1; that settles it, and the second buys again and gets 2.
  assert.deepEqual([(await call(paid)).bought, (await call(paid)).bought], [1, 2]);
});

test('leaving patiently lets the last piece come to its end, and whoever comes next has a film of their own', async (t) => {
  const { call, film, session } = await atWork(t);
  const [one, two] = [film('One'), film('Two')];
  await call('open_project', { project: 'One' });
  let release = (): void => undefined;
  const paid = toolThat(async ({ isStopping, signal }) => {
    await new Promise<void>((resolve) => (release = resolve));
    return { isStopping: isStopping(), isCut: signal.aborted };
  }, true);
  const last = call(paid);
  await soon();
  // Not awaited yet: leaving waits for the paid call, which ends only after the release below.
  const left = session.leave({ patiently: true });
  const next = call('open_project', { project: 'Two' });
  release();
  // Leaving patiently asks the running call to stop and doesn't cut it off, and the call that came
  // after it is served all the same.
  assert.deepEqual([await last, (await next).ok], [{ ok: true, isStopping: true, isCut: false }, true]);
  await left;
  // The lock on the second film belongs to the newcomer, and the leaving that was begun earlier
  // must not take it away.
  assert.deepEqual([one, two].map((folder) => existsSync(join(folder, '.zemro-lock'))), [false, true]);
});

test('what costs nothing goes on without its client, and the same call gets its answer', async (t) => {
  const { call, film, session } = await atWork(t);
  const [one, two] = [film('One'), film('Two')];
  await call('open_project', { project: 'One' });
  // Stands for what the tool shows of the film. A kept answer holds good only while this is
  // unchanged.
  let shown = 'as it was';
  const begun: { signal: AbortSignal; end(): void }[] = [];
  const slow: Tool = {
    ...toolThat(({ film: { folder }, signal }) => new Promise((resolve, reject) => {
      // push() returns the new length, so number tells which run gave the answer: 1 is the first
      // since the list was last emptied.
      const number = begun.push({ signal, end: () => resolve({ folder, number }) });
      signal.addEventListener('abort', () => reject(new Error('ended')));
    }), true),
    outlasts: { shows: async () => shown },
  };
  // Waits until the work has begun before hanging up, since a call that is given up while it waits
  // would never run.
  const givenUp = async (tool = slow): Promise<void> => {
    const hangUp = new AbortController();
    const never = call(tool, {}, hangUp.signal);
    await when(() => begun.length > 0);
    hangUp.abort();
    assert.match(String((await never).error), /its work goes on/);
  };
  await givenUp();
  const joined = call(slow);
  // Neither whoever waits for it nor the work itself is in the way of others.
  assert.equal((await call('open_project', { project: 'Two' })).ok, true);
  // The first film stays locked by the work that goes on in it, though the session has moved to
  // the second.
  assert.deepEqual([one, two].map((folder) => existsSync(join(folder, '.zemro-lock'))), [true, true]);
  begun[0]!.end();
  // Number 1 shows that the second caller joined the work under way and started none. Its folder
  // is still that of the first film.
  assert.deepEqual(await joined, { ok: true, folder: one, number: 1 });

  await call('open_project', { project: 'One' });
  // Emptied so that numbers start at 1 again and givenUp() waits for the new run, not an old one.
  begun.length = 0;
  await givenUp();
  begun[0]!.end();
  await soon();
  assert.deepEqual(await call(slow), { ok: true, folder: one, number: 1 }, 'its answer was kept');

  begun.length = 0;
  // Without shows, the session can't compare the film then and now, so the old answer comes with
  // the advice to call again.
  const unseen: Tool = { ...slow, name: 'zemro_budget', outlasts: {} };
  await givenUp(unseen);
  begun[0]!.end();
  await soon();
  assert.match(String((await call(unseen)).toldBefore), /call once more/, 'what it did may have been undone since');

  begun.length = 0;
  await givenUp();
  // Changed while the work is still running, so what it is working on is out of date when the same
  // call comes again.
  shown = 'otherwise';
  const anew = call(slow);
  await when(() => begun.length === 2);
  // The outdated run is cut off and a second one begun, instead of the caller joining the first.
  assert.deepEqual(begun.map(({ signal }) => signal.aborted), [true, false], 'the film has changed');
  await session.leave({ patiently: true });
  // Even a patient leave ends this work through its signal: it costs nothing, so nothing paid for
  // is lost.
  assert.deepEqual(await anew, { ok: false, error: 'ended' });
  assert.ok(!existsSync(join(one, '.zemro-lock')));
});

test('leaving ends what runs and what waits, and gives the film back', async (t) => {
  const { call, film, session } = await atWork(t);
  film('One');
  await call('open_project', { project: 'One' });
  // Ends only through its signal, so the test would hang if leaving merely asked it to stop.
  const endless = toolThat(({ signal }) => new Promise((_, reject) => signal.addEventListener('abort', () => reject(new Error('ended')))), true);
  const answers = Promise.all([call(endless), call(endless)]);
  await soon();
  await session.leave();
  // The first call was running and ends with its own error; the second was still waiting and is
  // turned away before it starts.
  assert.deepEqual((await answers).map(({ error }) => error), ['ended', 'Request cancelled before execution.']);
  assert.match(String((await call('list_shots')).error), /^No project open/);
});
