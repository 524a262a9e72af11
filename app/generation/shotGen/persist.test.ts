import assert from 'node:assert/strict';
import { appendFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { bigFilm } from '../../../test/support/bigFilm.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject, PROJECT_FILE, resultsSince, saveProject } from '../../project/projectFile/index.ts';
import { showStill } from './history.ts';
import { patchShot, saveGenPatch } from './persist.ts';

test('results land on their shots however many come at once, and not at all where they cannot be attached', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-results-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const ids = Array.from({ length: 12 }, (_, index) => `s${index}`);
  const shots = ids.map((id) => ({ id, code: id }));
  await saveProject(folder, { name: 'Film', acts: [{ id: 'a', title: 'A', layers: [{ id: 'l', shots }] }] });

  const answers = await Promise.all(ids.map((id) => patchShot(folder, id, (shot) => void (shot.src = `ai-generated/${id}.png`))));
  assert.ok(answers.every(({ ok }) => ok));
  assert.deepEqual(boardShots(await loadProject(folder)).map(({ src }) => src), ids.map((id) => `ai-generated/${id}.png`));

  const { _rev } = await loadProject(folder);
  assert.deepEqual(await patchShot(folder, 'gone', () => undefined), { ok: false, error: 'Target shot was deleted.' });
  const half = await saveGenPatch(folder, (project) => {
    project.name = 'Half a change';
    throw new Error('No place for it');
  });
  assert.deepEqual(half, { ok: false, error: 'No place for it' });
  assert.equal((await loadProject(folder))._rev, _rev);
});

test('only the shots that results have changed are asked for, unless others have written the film', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-results-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  await saveProject(folder, bigFilm({ shots: 9 }));
  const { _rev, acts } = await loadProject(folder);
  const [one, two] = acts[0]!.layers[0]!.shots;
  const changedSince = async (rev: string) => (await resultsSince(folder, rev))?.shots.map(({ id, title }) => [id, title]);
  assert.equal(await changedSince(_rev), undefined);
  const revisions = [_rev];
  for (const [id, title] of [[one!.id, 'draft'], [two!.id, 'new'], [one!.id, 'final']] as const) {
    await patchShot(folder, id, (shot) => void (shot.title = title));
    revisions.push((await loadProject(folder))._rev);
  }
  assert.deepEqual(await Promise.all(revisions.map(changedSince)), [
    [[one!.id, 'final'], [two!.id, 'new']],
    [[one!.id, 'final'], [two!.id, 'new']],
    [[one!.id, 'final']],
    [],
  ]);
  await appendFile(join(folder, PROJECT_FILE), '\n');
  assert.equal(await changedSince(_rev), undefined);
});

test('results that follow each other leave the film as one save would, with what others write in between', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-results-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const film = bigFilm({ shots: 30 });
  await saveProject(folder, film);
  const file = join(folder, PROJECT_FILE);
  const shots = boardShots(film);
  for (const [index, shot] of shots.slice(0, 12).entries()) {
    const still = { path: `ai-generated/new${index}.jpg`, kind: 'gen' };
    const result = (fresh: typeof shot): void => showStill(fresh, 'src', still);
    assert.deepEqual(await patchShot(folder, shot.id, result), { ok: true });
    result(shot);
    if (index % 4 !== 3) continue;
    // Written in its place by another program, and as long as before.
    const title = `Platform, BEAT ${index + 1}`;
    await writeFile(file, (await readFile(file, 'utf8')).replace(shot.title!, title));
    shot.title = title;
  }
  const withoutTimes = (text: string): string => text.replace(/"ts": \d+/g, '');
  assert.equal(withoutTimes(await readFile(file, 'utf8')), withoutTimes(JSON.stringify(film, null, 2)));
});
