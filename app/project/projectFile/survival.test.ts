import assert from 'node:assert/strict';
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { bigFilm } from '../../../test/support/bigFilm.ts';
import type { Project } from '../records.ts';
import { loadProject, saveProject, takeRecovery } from './index.ts';

const root = mkdtempSync(join(tmpdir(), 'zemro-survival-'));
const copies: ChildProcess[] = [];
after(() => {
  for (const copy of copies) copy.kill('SIGKILL');
  rmSync(root, { recursive: true, force: true });
});

const SHOTS = 300;
const LIMIT_BLOCKS = 200;

/** Another running copy of the studio, which runs `code` on a film of its own reading. */
const otherCopy = (folder: string, code: string, shell = 'exec "$@"'): ChildProcess => {
  const program = `
    import { loadProject, saveProject } from ${JSON.stringify(new URL('index.ts', import.meta.url).href)};
    const folder = ${JSON.stringify(folder)};
    const film = await loadProject(folder);
    console.log('ready');
    ${code}`;
  const node = [process.execPath, '--import', 'tsx', '--input-type=module', '-e', program];
  const copy = spawn('sh', ['-c', shell, 'sh', ...node], { stdio: ['ignore', 'pipe', 'inherit'] });
  copies.push(copy);
  return copy;
};

const whole = (folder: string): Project => {
  const project = JSON.parse(readFileSync(join(folder, 'zolt-project.json'), 'utf8')) as Project;
  assert.equal(project.acts.flatMap(({ layers }) => layers.flatMap(({ shots }) => shots)).length, SHOTS);
  return project;
};

const onPosix = { skip: process.platform === 'win32' && 'needs a POSIX shell' };

test('a copy killed in the middle of its saves leaves a whole film', onPosix, async () => {
  const folder = mkdtempSync(join(root, 'film-'));
  await saveProject(folder, bigFilm({ shots: SHOTS, name: 'start' }));
  for (const lifetime of [15, 40, 90]) {
    const copy = otherCopy(folder, 'for (let i = 0; ; i++) await saveProject(folder, { ...film, name: `save ${i}` });');
    await once(copy.stdout!, 'data');
    await pause(lifetime);
    copy.kill('SIGKILL');
    await once(copy, 'exit');
    whole(folder);
  }
  await loadProject(folder);
  assert.equal(await takeRecovery(folder), undefined);
});

test('two copies that save at once never mix their films', onPosix, async () => {
  const folder = mkdtempSync(join(root, 'film-'));
  await saveProject(folder, bigFilm({ shots: SHOTS }));
  const both = ['one', 'two'].map((name) =>
    otherCopy(folder, `for (let i = 0; i < 15; i++) await saveProject(folder, { ...film, name: '${name} ' + i });`),
  );
  const ends = both.map((copy) => once(copy, 'exit'));
  let isOver = false;
  const over = Promise.all(ends).then((codes) => {
    isOver = true;
    return codes.map(([code]: unknown[]) => code);
  });
  while (!isOver) {
    whole(folder);
    await pause(2);
  }
  assert.deepEqual(await over, [0, 0]);
  assert.match(whole(folder).name, /^(one|two) 14$/);
  assert.deepEqual(readdirSync(folder).sort(), ['.zemro-backups', 'zolt-project.json']);
});

test('a full disk fails the save, not the film', onPosix, async () => {
  const folder = mkdtempSync(join(root, 'film-'));
  await saveProject(folder, bigFilm({ shots: SHOTS, name: 'start' }));
  const copy = otherCopy(
    folder,
    `film.name = 'too much';
    const failure = await saveProject(folder, film).then(() => undefined, (error) => error.code);
    process.exit(failure === 'EFBIG' ? 42 : 1);`,
    // No file may grow past this, which a write meets as it meets a full disk.
    `ulimit -f ${LIMIT_BLOCKS}; exec "$@"`,
  );
  assert.deepEqual(await once(copy, 'exit'), [42, null]);
  assert.equal(whole(folder).name, 'start');
  assert.deepEqual(readdirSync(folder).filter((name) => name.includes('tmp')), []);
});
