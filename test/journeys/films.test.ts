import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { PROJECT_FILE, type Project } from '../../app/project/records.ts';
import type { OpenProject } from '../../app/project/types.ts';
import type { Api } from '../../app/src/js/common/api.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { startApp, type App, type StartOptions } from '../support/startApp.ts';

const ANN = { username: 'ann', password: 'long enough' };
const LOCK = '.zemro-lock';

async function start(t: TestContext, options: StartOptions = {}): Promise<App> {
  const app = await startApp({ user: ANN, ...options });
  t.after(() => app.dispose());
  return app;
}

async function restart(app: App): Promise<void> {
  await app.restart();
  await app.api('login', ANN.username, ANN.password);
  await app.go('projects');
}

/** Makes a request that ends with another page in the window. */
const leaveBy = (app: App, member: 'openProject' | 'logout', id = 0): Promise<unknown> =>
  Promise.all([
    app.page.waitForNavigation({ waitUntil: 'load' }),
    app.page.evaluate((name, link) => void (window as unknown as { api: Api }).api[name](link), member, id),
  ]);

const opened = (app: App, id: number) => app.api('openProject', id, { stay: true });

async function loaded(app: App): Promise<OpenProject> {
  const project = await app.api('loadProject');
  assert.ok(!('error' in project), JSON.stringify(project));
  return project;
}

const errorOf = (answer: object): string => ('error' in answer ? String(answer.error) : '');

const changeLock = (folder: string, change: object): void => {
  const path = join(folder, LOCK);
  writeFileSync(path, JSON.stringify({ ...(JSON.parse(readFileSync(path, 'utf8')) as object), ...change }));
};

test('a film is created, opened, closed and opened again, also after a power cut', async (t) => {
  const app = await start(t);
  const film = await app.api('createNewProject', { name: 'Lower Line' });
  assert.ok(film.ok);
  const { id, folderPath } = film;
  assert.equal(folderPath, join(app.documents, 'ZEMRO', 'Lower Line'));

  await leaveBy(app, 'openProject', id);
  assert.match(app.page.url(), /storyboard\.html$/);
  assert.ok(existsSync(join(folderPath, LOCK)));
  const page = await loaded(app);
  assert.ok((await app.api('saveProject', { ...page, subtitle: 'pilot' }, page._rev)).ok);
  await app.go('projects');
  assert.ok(await app.close());
  assert.deepEqual(readdirSync(folderPath).sort(), ['.zemro-backups', PROJECT_FILE]);

  await restart(app);
  assert.deepEqual(await opened(app, id), { ok: true });
  assert.equal((await loaded(app)).subtitle, 'pilot');

  await app.kill();
  await restart(app);
  assert.deepEqual(await opened(app, id), { ok: true }, 'the process behind the lock is gone for certain');
  changeLock(folderPath, { ts: new Date(Date.now() - 600_000).toISOString(), host: 'studio-2' });
  const answer = await opened(app, id);
  assert.ok(!answer.ok && answer.stale, 'the user decides about another computer');
  assert.deepEqual(await app.api('openProjectForce', id, { stay: true }), { ok: true });

  await leaveBy(app, 'logout');
  assert.ok(!existsSync(join(folderPath, LOCK)));
});

test('damaged, newer and lost films', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'zemro-film-'));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  const path = join(folder, PROJECT_FILE);
  writeFileSync(path, JSON.stringify(bigFilm({ shots: 3, name: 'Metro' })));
  const app = await start(t);
  const link = await app.api('linkExistingFolder', folder);
  assert.ok(link.ok);
  await opened(app, link.id);
  const page = await loaded(app);
  await app.api('saveProject', { ...page, name: 'Metro 2' }, page._rev);

  const newer = JSON.stringify({ ...page, schemaVersion: 5 });
  writeFileSync(path, newer);
  assert.match(errorOf(await app.api('loadProject')), /^This project was made with a newer version of ZEMRO/);
  assert.equal(readFileSync(path, 'utf8'), newer);

  writeFileSync(path, newer.slice(0, 1000));
  for (let time = 0; time < 2; time++) assert.equal((await loaded(app)).name, 'Metro');
  const told = app.dialogs.asked.filter(({ dialog }) => dialog === 'message');
  assert.equal(told.length, 1);
  assert.match(JSON.stringify(told), /was damaged or missing\. ZEMRO opened the backup of/);

  rmSync(folder, { recursive: true });
  assert.equal(errorOf(await app.api('loadProject')), `Project folder is not reachable: ${folder}`);
  const save = await app.api('saveProject', page);
  assert.ok(!save.ok && !existsSync(folder), 'a save does not make a film of its own where the drive was');
  assert.equal(errorOf(await opened(app, link.id)), `Folder no longer exists: ${folder}`);
  assert.deepEqual((await app.api('listProjects')).map(({ exists }) => exists), [false]);
});

test('two running copies never write one film at once', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'zemro-film-'));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  writeFileSync(join(folder, PROJECT_FILE), JSON.stringify(bigFilm({ shots: 3, name: 'Metro' })));
  const [first, second] = await Promise.all([start(t), start(t)]);
  const links = await Promise.all([first, second].map((app) => app.api('linkExistingFolder', folder)));
  const [one, two] = links.map((link) => (link.ok ? link.id : assert.fail(link.error)));

  assert.deepEqual(await opened(first, one!), { ok: true });
  assert.match(errorOf(await opened(second, two!)), /^Project is already open in another window \(PID \d+ on /);
  const page = await loaded(first);
  assert.deepEqual(await second.api('openProjectForce', two!, { stay: true }), { ok: true });
  const late = await first.api('saveProject', { ...page, name: 'first' }, page._rev);
  assert.equal(errorOf(late), 'Project lock belongs to another instance. Reopen the project before saving.');

  await leaveBy(first, 'logout');
  const other = await loaded(second);
  assert.ok((await second.api('saveProject', { ...other, name: 'second' }, other._rev)).ok, 'the lock is still there');
  assert.equal((JSON.parse(readFileSync(join(folder, PROJECT_FILE), 'utf8')) as Project).name, 'second');
});
