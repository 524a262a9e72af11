import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { hostname, uptime } from 'node:os';
import { join } from 'node:path';
import { mock, test, type TestContext } from 'node:test';
import { bigFilm } from '../../test/support/bigFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { signOut } from '../accounts/accountHandlers.ts';
import { libraryHandlers } from '../library/libraryHandlers.ts';
import { beginSession } from '../session.ts';
import { openHandlers } from './openHandlers.ts';
import { boardShots } from './boardOrder.ts';
import { changeProject, loadProject, saveProject } from './projectFile/index.ts';
import type { OpenProject } from './types.ts';

const ANN = { id: 1, username: 'ann', role: 'user', mustChangePw: false };
const HOUR = 3_600_000;

/** A signed-in user with films of the given names, and the place and link of each. */
async function desk<Name extends string>(t: TestContext, ...names: Name[]) {
  const studio = await testStudio(t);
  beginSession(studio.session, ANN);
  const films = {} as Record<Name, { folder: string; id: number }>;
  for (const name of names) {
    const folder = join(studio.userData, name);
    mkdirSync(folder);
    await saveProject(folder, bigFilm({ shots: 2, name }));
    films[name] = { folder, id: studio.database.linkProject(folder, name) };
  }
  return { studio, films, api: openHandlers(studio) };
}

const lockOf = (folder: string): string => join(folder, '.zemro-lock');

const putLock = (folder: string, pid: number, host: string, ageMs: number | null = 0): void =>
  writeFileSync(lockOf(folder), JSON.stringify({ pid, host, ts: ageMs === null ? null : new Date(Date.now() - ageMs) }));

const nameOnDisk = (folder: string): string =>
  (JSON.parse(readFileSync(join(folder, 'zolt-project.json'), 'utf8')) as { name: string }).name;

async function loaded(api: ReturnType<typeof openHandlers>): Promise<OpenProject> {
  const project = await api.loadProject();
  assert.ok(!('error' in project), JSON.stringify(project));
  return project;
}

test('shots without ids are called the same from the moment their film is open', async (t) => {
  const { films: { A }, api } = await desk(t, 'A');
  const shots = [{ code: 'A1' }, { id: 'own', code: 'A2' }];
  writeFileSync(join(A.folder, 'zolt-project.json'), JSON.stringify({ name: 'A', acts: [{ layers: [{ shots }] }] }));
  await api.openProject(A.id, { stay: true });
  const film = await loaded(api);
  assert.deepEqual(boardShots(await loadProject(A.folder)).map(({ id }) => id), boardShots(film).map(({ id }) => id));
  assert.equal((await api.saveProject(film, film._rev)).ok, true);
});

test('people, places and pictures without ids are called the same from the moment their film is open', async (t) => {
  const unnamed = { characters: [{ name: 'Mara' }, { name: 'Daniel Reyes' }], locations: [{ id: 'old mill' }], moodBoard: ['mill.jpg'] };
  const keys = ['characters', 'locations', 'moodBoard'] as const;
  const { films, api } = await desk(t, ...keys);
  const acts = [{ id: 'act', layers: [{ id: 'main', shots: [{ id: 'a', characters: ['MARA', 'Noor', 'Mara', 'Reyes'] }] }] }];
  for (const key of keys) {
    const { folder, id } = films[key];
    writeFileSync(join(folder, 'zolt-project.json'), JSON.stringify({ name: key, acts, [key]: unnamed[key] }));
    await api.openProject(id, { stay: true });
    const film = await loaded(api);
    assert.deepEqual((await loadProject(folder))[key].map((one) => one.id), film[key].map((one) => one.id), key);
    // Who is tagged by name is from then on tagged as that person.
    const [mara, reyes] = film.characters;
    assert.deepEqual(boardShots(film)[0]!.characters, mara ? [mara.id, 'Noor', reyes!.id] : ['MARA', 'Noor', 'Mara', 'Reyes']);
  }
});

test('a lock keeps others out until nobody can be behind it', async (t) => {
  const { films: { A }, api } = await desk(t, 'A');
  const live = /^Project is already open in another window \(PID 7 on studio-2, locked \d+s ago\)\. Close that/;
  const cases: [string, () => void, expected: RegExp | 'opens', stale?: true][] = [
    ['fresh, elsewhere', () => putLock(A.folder, 7, 'studio-2', 95_000), live],
    ['stale, elsewhere', () => putLock(A.folder, 7, 'studio-2', HOUR), /looks stale \(last held by PID 7 on studio-2\)/, true],
    ['fresh, here', () => putLock(A.folder, process.ppid, hostname()), /^Project is already open in another window/],
    ['of unknown age, here, still running', () => putLock(A.folder, process.ppid, hostname(), null), /looks stale/, true],
    ['fresh, here, ended', () => putLock(A.folder, 2 ** 30, hostname()), 'opens'],
    ['from before a power cut', () => putLock(A.folder, process.ppid, hostname(), (uptime() + 60) * 1000), 'opens'],
    ['our own, after a long sleep', () => putLock(A.folder, process.pid, hostname(), HOUR), 'opens'],
    ['unreadable', () => writeFileSync(lockOf(A.folder), '{'), /last held by PID null on unknown/, true],
  ];
  for (const [name, put, expected, stale] of cases) {
    put();
    const answer = await api.openProject(A.id, { stay: true });
    if (expected === 'opens') assert.deepEqual(answer, { ok: true }, name);
    else {
      assert.ok(!answer.ok, name);
      assert.match(answer.error, expected, name);
      assert.equal(answer.stale, stale, name);
      assert.deepEqual(await api.openProjectForce(A.id, { stay: true }), { ok: true }, name);
    }
    assert.match(readFileSync(lockOf(A.folder), 'utf8'), new RegExp(`"pid": ${process.pid}`), name);
  }
});

test('what cannot be opened leaves the open film open', async (t) => {
  const { studio, films: { A, B }, api } = await desk(t, 'A', 'B');
  await api.openProject(A.id);
  assert.deepEqual(studio.shown, ['storyboard']);
  rmSync(B.folder, { recursive: true });
  const before = { ...studio.session.current };
  assert.deepEqual(await api.openProject(99), { ok: false, error: 'Project link not found' });
  assert.deepEqual(await api.openProject(B.id), { ok: false, error: `Folder no longer exists: ${B.folder}` });
  assert.deepEqual(await api.openProjectForce(B.id), { ok: false, error: 'Cannot open: link or folder missing' });
  assert.deepEqual(studio.session.current, before);
  assert.ok(existsSync(lockOf(A.folder)));
  assert.deepEqual(studio.shown, ['storyboard']);
});

test('opening another film leaves the one before; opening the same one again does not', async (t) => {
  const { studio, films: { A, B }, api } = await desk(t, 'A', 'B');
  const left: string[] = [];
  studio.onLeaveProject.add((folder) => void left.push(folder));
  await api.openProject(A.id, { stay: true });
  await api.openProject(A.id, { stay: true });
  assert.deepEqual(left, []);

  await api.openProject(B.id, { stay: true });
  assert.deepEqual(left, [A.folder]);
  await Promise.all([A, B, A, B, A].map(async ({ id }) => api.openProject(id, { stay: true })));
  const locked = [A, B].map(({ folder }) => folder).filter((folder) => existsSync(lockOf(folder)));
  assert.deepEqual(locked, [studio.session.current?.projectFolder]);

  // The user may have gone on before the board was there.
  studio.show = () => new Promise(() => undefined);
  void api.openProject(A.id);
  assert.deepEqual(await api.openProject(B.id, { stay: true }), { ok: true });
});

test('a sign-out lets go of the film, and who opens it right after holds it', async (t) => {
  const { studio, films: { A }, api } = await desk(t, 'A');
  const opening = api.openProject(A.id, { stay: true });
  await signOut(studio);
  assert.deepEqual(await opening, { ok: false, error: 'No session' });
  assert.ok(!existsSync(lockOf(A.folder)));

  beginSession(studio.session, ANN);
  await api.openProject(A.id, { stay: true });
  const signingOut = signOut(studio);
  beginSession(studio.session, ANN);
  assert.deepEqual(await api.openProject(A.id, { stay: true }), { ok: true });
  await signingOut;
  assert.ok(existsSync(lockOf(A.folder)));
});

test('the user is warned when the lock can no longer be refreshed', async (t) => {
  const { studio, films: { A }, api } = await desk(t, 'A');
  mock.timers.enable({ apis: ['setInterval'] });
  t.after(() => mock.timers.reset());
  await api.openProject(A.id, { stay: true });
  const beats = async (count: number): Promise<void> => {
    for (let beat = 0; beat < count; beat++) {
      mock.timers.tick(30_000);
      // Waits its turn behind the refresh.
      await api.loadProject();
    }
  };
  const warnings = (): number => studio.sent.length;
  putLock(A.folder, 7, 'studio-2');
  await beats(2);
  rmSync(lockOf(A.folder));
  await beats(1);
  assert.ok(existsSync(lockOf(A.folder)), 'a lock that vanished is made again');
  putLock(A.folder, 7, 'studio-2');
  await beats(2);
  assert.equal(warnings(), 0);
  await beats(5);
  assert.deepEqual(studio.sent, [{ channel: 'project:lockWarning', payload: { folderPath: A.folder } }]);
});

test('a save lands in the film it was made for, on top of what the page has seen', async (t) => {
  const { studio, films: { A, B }, api } = await desk(t, 'A', 'B');
  assert.deepEqual(await api.loadProject(), { error: 'No active project' });
  await api.openProject(A.id, { stay: true });
  const page = await loaded(api);
  assert.equal(page._folder, A.folder);

  const saved = await api.saveProject({ ...page, name: 'A2', color: '#123456' }, page._rev);
  assert.ok(saved.ok);
  assert.equal(nameOnDisk(A.folder), 'A2');
  assert.equal((await loaded(api))._rev, saved._rev);
  const card = studio.database.getProjectLink(A.id);
  assert.deepEqual([card?.display_name, card?.display_color], ['A2', '#123456']);

  const refused: [data: unknown, rev: string | undefined, error: RegExp, stale?: true][] = [
    [{ ...page, name: 'old' }, page._rev, /^Project changed outside this window/, true],
    [{ name: 'no acts', _folder: A.folder }, undefined, /^This is not a whole project, so it was not saved\.$/],
    [{ ...page, _folder: B.folder }, undefined, /^Project changed — this save belonged to another project/],
  ];
  for (const [data, rev, error, stale] of refused) {
    const answer = await api.saveProject(data as OpenProject, rev);
    assert.ok(!answer.ok);
    assert.match(answer.error, error);
    assert.equal(answer.stale, stale);
  }
  assert.deepEqual([nameOnDisk(A.folder), nameOnDisk(B.folder)], ['A2', 'B']);
  assert.deepEqual(studio.saves, { running: 0, failures: 3 });

  assert.ok((await api.saveProject({ ...page, name: 'without a revision' })).ok);
  assert.equal(nameOnDisk(A.folder), 'without a revision');
});

test('what was begun for a film is not done to another one that lies in its folder by now', async (t) => {
  const { studio, films: { A }, api } = await desk(t, 'A');
  await api.openProject(A.id, { stay: true });
  const { _rev, ...film } = await loaded(api);
  renameSync(A.folder, `${A.folder} moved`);
  mkdirSync(A.folder);
  await saveProject(A.folder, { ...film, id: 'other', name: 'Other' });
  const inItsPlace = /^Another film lies in this folder now/;
  await assert.rejects(changeProject(A.folder, (other) => void (other.name = 'Changed')), { message: inItsPlace });
  assert.match(JSON.stringify(await api.restoreBackup('x.json')), /Another film/);
  assert.equal(nameOnDisk(A.folder), 'Other');
  assert.equal((await libraryHandlers(studio).linkExistingFolder(A.folder)).ok, true);
  // Whoever opens the folder again means what lies there, and is asked before paid work for the film that left is ended.
  const working = studio.jobs.runBeside(({ signal }) => new Promise((resolve) => signal.addEventListener('abort', resolve)));
  assert.equal(await api.isAtWork(A.id), true);
  await api.openProject(A.id, { stay: true });
  await working;
  assert.equal((await loaded(api)).name, 'Other');
});

test('a save that reached the disk succeeds though the list of projects could not be written', async (t) => {
  const { studio, films: { A }, api } = await desk(t, 'A');
  await api.openProject(A.id, { stay: true });
  const page = await loaded(api);
  t.mock.method(console, 'warn', () => undefined);
  studio.database.retire();
  assert.ok((await api.saveProject({ ...page, name: 'A2' }, page._rev)).ok);
});

test('a backup comes back as the open film', async (t) => {
  const { films: { A }, api } = await desk(t, 'A');
  assert.deepEqual(await api.listBackups(), []);
  assert.deepEqual(await api.restoreBackup('x.json'), { ok: false, error: 'No project' });
  await api.openProject(A.id, { stay: true });
  await api.saveProject({ ...(await loaded(api)), name: 'A2' });
  const [backup] = await api.listBackups();
  assert.deepEqual(await api.restoreBackup('x.json'), { ok: false, error: 'Backup nicht gefunden' });
  const answer = await api.restoreBackup(backup!.filename);
  assert.ok(answer.ok);
  assert.deepEqual([answer.data.name, answer.data._folder], ['A', A.folder]);
  assert.ok((await api.saveProject({ ...answer.data, name: 'A3' }, answer.data._rev)).ok);
});

test('a card is renamed in its film, wherever that may be written', async (t) => {
  const { studio, films: { A }, api } = await desk(t, 'A');
  const rename = (meta: object) => api.updateProjectMeta(A.id, meta);
  assert.deepEqual(await rename({ name: ' Lower Line ', subtitle: ' pilot ', color: '#112233' }), {
    ok: true, name: 'Lower Line', subtitle: 'pilot', color: '#112233',
  });
  assert.deepEqual(await rename({ name: ' ', subtitle: '', color: '' }), {
    ok: true, name: 'Lower Line', subtitle: '', color: '#112233',
  });
  assert.equal(nameOnDisk(A.folder), 'Lower Line');
  assert.equal(studio.database.getProjectLink(A.id)?.display_name, 'Lower Line');

  putLock(A.folder, 7, 'studio-2');
  assert.deepEqual(await rename({ name: 'B' }), {
    ok: false, error: 'This project is open in another ZEMRO window (pid 7) — rename it there.',
  });
  putLock(A.folder, 7, 'studio-2', HOUR);
  assert.match(((await rename({ name: 'B' })) as { error: string }).error, /^Project lock belongs to another instance/);
  assert.equal(nameOnDisk(A.folder), 'Lower Line');

  await api.unlinkProject(A.id);
  assert.deepEqual(await rename({ name: 'B' }), { ok: false, error: 'Project link not found' });
  assert.ok(existsSync(A.folder));
});

