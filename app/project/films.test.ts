/*
 * Lets two holders share one temporary folder, the second through a link to it, and checks on the
 * real lock file that work of one name runs once at a time, that leaving ends only the leaver's
 * work, and that the lock goes with the last holder.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { refuse } from '../core/answers.ts';
import type { Job } from '../jobs/jobs.ts';
import { createFilms, isRefused, type Film } from './films.ts';

/**
 * Resolves only when its signal aborts, so such a job stays under way until its holder leaves.
 */
const untilEnded = ({ signal }: Job): Promise<string> =>
  new Promise((resolve) => signal.addEventListener('abort', () => resolve('ended')));

test('two who hold a film exclude each other’s work, end only their own, and keep each other’s lock', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-films-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const films = createFilms(() => undefined);
  const hold = async (path: string): Promise<Film> => {
    const film = await films.hold(path);
    assert.ok(!isRefused(film));
    return film;
  };
  const isLocked = (): boolean => existsSync(join(folder, '.zemro-lock'));
  const link = `${folder}-link`;
  await symlink(folder, link, 'junction');
  t.after(() => rm(link));
  // Awaited one after the other, since the name the first holder used is the one both work under.
  const [window, agent] = [await hold(folder), await hold(link)];
  assert.equal(agent.folder, folder);

  const batch = window.jobs.run('batch', '', untilEnded);
  const film = agent.jobs.run('film', '', untilEnded);
  assert.deepEqual(await agent.jobs.run('batch', 'busy', untilEnded), refuse('busy'));
  assert.deepEqual([agent.jobs.stop('batch'), agent.jobs.abort('batch')], [false, false]);

  await films.letGo(window);
  assert.equal(await batch, 'ended');
  assert.deepEqual([agent.jobs.isBusy(), isLocked()], [true, true]);
  assert.equal(await agent.jobs.run('batch', 'busy', async () => 'free again'), 'free again');

  // The window is no longer among the holders, so this must not release the lock the agent still
  // has.
  await films.letGo(window);
  assert.ok(isLocked(), 'who has left leaves no second time');
  await films.letGo(agent);
  assert.equal(await film, 'ended');
  assert.deepEqual([films.isBusy(), isLocked()], [false, false]);
});
