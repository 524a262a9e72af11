import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { basename, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { testStudio } from '../../test/support/studio.ts';
import { beginSession } from '../session.ts';
import { saveProviderKey } from '../settings/keyVault.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { LoadedProject } from '../project/records.ts';
import type { NewProject } from '../project/types.ts';
import { listDrives, scanDrives } from './driveScan.ts';
import { libraryHandlers } from './libraryHandlers.ts';
import { folderNameFor } from './newProject.ts';
import { storageHandlers } from './storageHandlers.ts';

const film = (name: string, shots = 1, more = {}): string =>
  JSON.stringify({ name, acts: [{ layers: [{ shots: Array.from({ length: shots }, () => ({})) }] }], ...more });

function write(path: string, content: string): void {
  mkdirSync(join(path, '..'), { recursive: true });
  writeFileSync(path, content);
}

/** A studio whose program folder holds the given files beside nothing else. */
async function library(t: TestContext, program: Record<string, string> = {}) {
  const studio = await testStudio(t);
  const { folders } = studio.platform;
  folders.program = join(studio.userData, 'program');
  for (const [path, content] of Object.entries(program)) write(join(folders.program, 'app', path), content);
  const api = { ...libraryHandlers(studio), ...storageHandlers(studio) };
  return { studio, api, films: join(folders.documents, 'ZEMRO') };
}

async function created(api: ReturnType<typeof libraryHandlers>, wish: NewProject) {
  const answer = await api.createNewProject(wish);
  assert.ok(answer.ok, JSON.stringify(answer));
  return { ...answer, project: await loadProject(answer.folderPath) };
}

test('a film’s name becomes a folder every system can hold', () => {
  const cases: [string, string][] = [
    ['Lower  Line: Part 1/2', 'Lower Line_ Part 1_2'], ['Straße 🎬', 'Straße 🎬'], ['?.', '_'], [' . . ', 'Untitled'],
    ['Reel\t1\0', 'Reel 1_'], ['con', 'con_'], ['LPT9', 'LPT9_'], ['console', 'console'],
    [`${'a'.repeat(79)}. b`, 'a'.repeat(79)], [`${'a'.repeat(79)}🎬`, 'a'.repeat(79)],
  ];
  for (const [name, folder] of cases) assert.equal(folderNameFor(name), folder, name);
});

test('new films get a folder, a card and an image model of their own', async (t) => {
  const { studio, api, films } = await library(t, {
    'templates/short.json': film('Short Film', 12, { color: '#00F8FF', description: 'Three acts', ai: { preset: 'noir' } }),
    'templates/broken.json': '{',
    'templates/readme.txt': '',
  });
  t.mock.method(console, 'warn', () => undefined);
  assert.deepEqual(await api.listProjectTemplates(), [
    {
      file: 'short.json', name: 'Short Film', subtitle: '', description: 'Three acts', color: '#00F8FF', shots: 12, acts: 1,
    },
  ]);
  assert.deepEqual(await api.createNewProject({ name: ' ' }), { ok: false, error: 'Project name required' });

  const blank = await created(api, { name: ' Metro ', template: '../../package.json', description: 'A line is closed.' });
  const short = await created(api, { name: 'Metro', template: 'anywhere/short.json', color: '#123456' });
  assert.deepEqual([blank.folderPath, short.folderPath], [join(films, 'Metro'), join(films, 'Metro (2)')]);
  const look = ({ name, color, description, acts }: LoadedProject) => [name, color, description, acts.length];
  assert.deepEqual(look(blank.project), ['Metro', '#00F0FF', 'A line is closed.', 0]);
  assert.deepEqual(look(short.project), ['Metro', '#123456', 'Three acts', 1]);
  assert.equal(short.project.ai.preset, 'noir');
  assert.equal(blank.project.ai.image?.modelAnchor?.key, 'seedream-v5-lite');

  saveProviderKey(studio, 'fal', 'key');
  const { project } = await created(api, { name: 'With a key of another service' });
  assert.match(project.ai.image?.modelAnchor?.key ?? '', /^fal:/);

  const cards = await api.listProjects();
  assert.deepEqual(cards.map(({ folder_path, shot_count, exists }) => [basename(folder_path), shot_count, exists]).sort(), [
    ['Metro (2)', 12, true], ['Metro', 0, true], ['With a key of another service', 0, true],
  ]);
});

test('cards follow the films on disk', async (t) => {
  const { studio, api } = await library(t);
  const folder = join(studio.userData, 'Old Film');
  assert.deepEqual(await api.linkExistingFolder(folder), { ok: false, error: 'Folder does not exist' });
  mkdirSync(folder);
  write(join(folder, '../films/Fog/zolt-project.json'), film('Fog'));
  const forAll = join(studio.platform.folders.documents, 'ZEMRO');
  mkdirSync(forAll, { recursive: true });
  studio.dialogAnswers.push(null, join(folder, '../films'), forAll, folder);
  assert.deepEqual(await api.pickAndLink(), { ok: false, error: 'cancelled' });
  assert.match(JSON.stringify(await api.pickAndLink()), /This folder is no film: it holds Fog\./);
  assert.match(JSON.stringify(await api.pickAndLink()), /All your new films go into this folder/);
  const linked = await api.pickAndLink();
  assert.ok(linked.ok);
  assert.deepEqual(readdirSync(folder), [], 'linking writes nothing');
  const card = async () => {
    const [{ display_name, display_color, shot_count, exists } = assert.fail()] = await api.listProjects();
    return [display_name, display_color, shot_count, exists];
  };
  const path = join(folder, 'zolt-project.json');
  assert.deepEqual(await card(), ['Old Film', '#666666', 0, true]);
  writeFileSync(path, film('Metro', 3));
  assert.deepEqual(await card(), ['Metro', '#00F0FF', 3, true]);
  writeFileSync(path, film('Metro', 4));
  assert.deepEqual(await card(), ['Metro', '#00F0FF', 4, true]);
  const again = await api.linkExistingFolder(folder);
  assert.equal(again.ok && again.id, linked.id);
  writeFileSync(path, '{');
  assert.deepEqual(await card(), ['Old Film (ERROR)', '#FF4444', 0, true]);
  rmSync(folder, { recursive: true });
  assert.deepEqual(await card(), ['Old Film', '#666666', 0, false]);
});

test('a drive that stops answering keeps its own films only, and is not asked again and again', async (t) => {
  const { studio, api } = await library(t);
  const drive = join(studio.userData, 'drive');
  for (const name of ['here/A', 'drive/B', 'drive/old/C', 'drive/old/D']) {
    write(join(studio.userData, name, 'zolt-project.json'), film(basename(name)));
    await api.linkExistingFolder(join(studio.userData, name));
  }
  const { stat } = promises;
  const isSilent = (path: unknown): boolean => String(path).startsWith(drive);
  const asking = t.mock.method(promises, 'stat', (path: string) => (isSilent(path) ? new Promise(() => undefined) : stat(path)));
  syncBuiltinESMExports();
  t.after(syncBuiltinESMExports);
  t.after(() => asking.mock.restore());
  for (let visit = 0; visit < 2; visit++) {
    const cards = (await api.listProjects()).map((card) => [card.display_name, card.exists, card.isSilent]);
    assert.deepEqual(cards.sort(), [['A', true, undefined], ['B', false, true], ['C', false, true], ['D', false, true]]);
  }
  assert.match(JSON.stringify(await api.linkExistingFolder(join(drive, 'E'))), /does not answer/);
  assert.equal(asking.mock.calls.filter(({ arguments: [path] }) => isSilent(path)).length, 1);
});

test('the sample is installed once and then left to the user', async (t) => {
  const { studio, api, films } = await library(t, {
    'sample-project/zolt-project.json': film('SAMPLE'),
    'sample-project/storyboard/S01.webp': 'a picture',
  });
  assert.deepEqual(await api.installSampleProject(), { ok: false, error: 'Not authenticated' });
  beginSession(studio.session, { id: 1, username: 'ann', role: 'user', mustChangePw: false });
  const first = await api.installSampleProject();
  assert.ok(existsSync(join(films, 'Sample Project', 'storyboard', 'S01.webp')));
  const path = join(films, 'Sample Project', 'zolt-project.json');
  writeFileSync(path, film('Mine now'));
  assert.deepEqual(await api.installSampleProject(), first);
  assert.equal(readFileSync(path, 'utf8'), film('Mine now'));
  // A film that was lost comes back from its backup, not as a fresh sample.
  write(join(films, 'Sample Project/.zemro-backups/zolt-project-2026-01-01T00-00-00-000Z.json'), film('Mine before'));
  rmSync(path);
  assert.deepEqual(await api.installSampleProject(), first);
  assert.match(readFileSync(path, 'utf8'), /Mine before/);
  rmSync(studio.platform.folders.program, { recursive: true });
  rmSync(join(films, 'Sample Project'), { recursive: true });
  assert.deepEqual(await api.installSampleProject(), { ok: false, error: 'Sample template not found' });
});

test('every system has its own places to look for films', async () => {
  const cases: [NodeJS.Platform, string, string[], string[]][] = [
    ['win32', 'C:\\Users\\ann', ['C:\\', 'Z:\\', 'C:\\Users\\ann'], ['C:\\', 'Z:\\']],
    ['darwin', '/Users/ann', ['/Users/ann', '/Volumes'], ['/Users/ann', '/Volumes']],
    ['linux', '/home/ann', ['/home/ann', '/mnt', '/media'], ['/home/ann', '/mnt']],
  ];
  for (const [system, home, there, expected] of cases) {
    assert.deepEqual(await listDrives(system, home, async (path) => there.includes(path)), expected, system);
  }
});

test('the scan finds every film once, newest first, and no further down than asked', async (t) => {
  const { studio, api } = await library(t);
  const root = join(studio.userData, 'drive');
  const put = (folder: string, content: string, day = 1): void => {
    const path = join(root, folder, 'zolt-project.json');
    write(path, content);
    utimesSync(path, new Date(Date.UTC(2024, 0, day)), new Date(Date.UTC(2024, 0, day, 9, 5)));
  };
  put('films/A', film('A', 2), 2);
  put('films/A/nested', '\ufeff{"project": "Legacy", "acts": []}', 3);
  for (const folder of ['.trash/B', 'node_modules/B', 'films/AppData/B']) put(folder, film('skipped'));
  put('films/Library', film('called like a folder of tools'));
  put('films/broken', '{');
  put('films/list', '{"acts": {}}');
  put('films/empty', '');
  put('1/2/3/4/5/6/7/8/9/10', film('ten levels down'));
  put('1/2/3/4/5/6/7/8/9/10/11', film('too deep'));
  put('../elsewhere', film('behind a link'));
  symlinkSync(join(root, '..', 'elsewhere'), join(root, 'link'), 'junction');
  symlinkSync(root, join(root, 'films', 'loop'), 'junction');

  const answer = await api.scanDrives([root, join(root, 'films'), join(root, 'gone')], { maxDepth: 0 });
  assert.ok(answer.ok);
  assert.deepEqual(answer.found.map(({ name, shots }) => [name, shots]), [['Legacy', 0], ['A', 2], ['called like a folder of tools', 1], ['ten levels down', 1]]);
  assert.equal(answer.found[0]?.modifiedStr, '2024-01-03 09:05:00');
  assert.equal(answer.timedOut, false);
  assert.deepEqual(studio.sent.at(-1)?.payload, { msg: 'Done', count: answer.foldersScanned });
  assert.deepEqual(await api.scanDrives([]), { ok: false, error: 'No drives specified' });

  const { found } = await scanDrives([root], 2, () => undefined);
  assert.deepEqual(found.map(({ name }) => name), ['A', 'called like a folder of tools']);
});

test('storage folders are chosen, fall back while a drive is gone, and take the models along', async (t) => {
  const { studio, api, films } = await library(t);
  const chosen = join(studio.userData, 'drive', 'films');
  assert.deepEqual(await api.setDefaultProjectDir(chosen), { ok: true, path: chosen });
  assert.equal((await api.getStoragePaths()).defaultProjectDir, chosen);
  rmSync(chosen, { recursive: true });
  assert.equal((await api.getStoragePaths()).defaultProjectDir, films);
  assert.deepEqual(await api.setDefaultProjectDir(''), { ok: true, reset: true });
  assert.ok(!(await api.setDefaultProjectDir('films')).ok);

  const usual = join(studio.userData, '3d-library');
  write(join(usual, 'chairs', 'a.glb'), 'a');
  const inside = join(usual, 'chairs', 'new');
  assert.deepEqual(await api.setLib3DDir(inside, true), { ok: true, path: inside });
  assert.deepEqual(readdirSync(inside, { recursive: true }).sort(), ['chairs', join('chairs', 'a.glb')]);
  assert.ok(existsSync(join(usual, 'chairs', 'a.glb')));
  assert.equal((await api.getStoragePaths()).lib3DDir, inside);
  const empty = join(studio.userData, 'empty');
  await api.setLib3DDir(empty, false);
  assert.deepEqual(readdirSync(empty), []);
});
