import assert from 'node:assert/strict';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { openFilm } from '../../test/support/openFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { soundHandlers } from './sounds.ts';

/** The start of a real file, which is all that is looked at. */
const WAV = Buffer.from('RIFF\x24\0\0\0WAVEfmt ', 'latin1');

test('sounds are copied into the film, each under a name of its own', async (t) => {
  const studio = await testStudio(t);
  const { pickAudio, importAudio } = soundHandlers(studio, async (path) => (path.endsWith('.WAV') ? 120 : 0));
  const folder = join(studio.userData, 'sounds');
  await mkdir(folder);
  const file = (name: string): string => join(folder, name);
  await writeFile(file('Door Slam.WAV'), WAV);
  assert.equal(await importAudio('s1', file('Door Slam.WAV')), null);
  assert.equal(await pickAudio('s1'), null);

  const film = await openFilm(studio);
  const cases = [['s-1', 's-1'], ['new', 'new'], ['new', 'new'], ['../é', 'audio']] as const;
  const paths = await Promise.all(
    cases.map(async ([shot, start]) => {
      const answer = await importAudio(shot, file('Door Slam.WAV'));
      assert.ok(answer?.ok);
      assert.deepEqual([answer.name, answer.seconds], ['Door Slam.WAV', 120]);
      assert.match(answer.relativePath, new RegExp(`^audio/${start}_door_slam_\\w+\\.WAV$`));
      assert.deepEqual(await readFile(join(film, answer.relativePath)), WAV);
      return answer.relativePath;
    }),
  );
  assert.equal(new Set(paths).size, cases.length);

  studio.dialogAnswers.push([], [file('Door Slam.WAV')]);
  assert.equal(await pickAudio('s1'), null);
  assert.equal((await pickAudio('s1'))?.ok, true);
});

test('what is no sound is refused with the reason', async (t) => {
  const studio = await testStudio(t);
  const film = await openFilm(studio);
  const { importAudio } = soundHandlers(studio, async (path) => (path.endsWith('.WAV') ? 120 : 0));
  for (const name of ['notes.txt', 'README', 'page.mp3']) await writeFile(join(film, name), 'Sign in to download');
  const cases = [
    ['notes.txt', 'Not an audio file (txt)'],
    ['README', 'Not an audio file (no extension)'],
    ['page.mp3', '“page.mp3” holds no sound.'],
    ['gone.mp3', 'File not found'],
    ['', 'File not found'],
  ] as const;
  for (const [name, error] of cases) {
    assert.deepEqual(await importAudio('s1', name && join(film, name)), { ok: false, error });
  }
});
