import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { picture } from '../../../test/support/media.ts';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { testTurn } from '../../../test/support/turns.ts';
import { saveProject } from '../../project/projectFile/index.ts';
import { exportTools } from './exporting.ts';

test('what is spoken is burned into the finished film, unless the user wants none of it', async (t) => {
  const studio = await testStudio(t);
  const folder = await openFilm(studio);
  await writeFile(join(folder, 'a.jpg'), await picture(1));
  const shot = { id: 'a', code: 'S01', src: 'a.jpg', duration: 1, lockDur: true, vo: 'Here we are.' };
  await saveProject(folder, { name: 'Harbour', acts: [{ id: 'x', layers: [{ id: 'y', shots: [shot] }] }] });
  const turn = await testTurn(folder);
  for (const [subtitles, words] of [[undefined, /burned-in subtitles/], [false, /voice-over line\(s\), ~/], ['off', /voice-over line\(s\), ~/]] as const) {
    const done = await exportTools.export_film({ resolution: '480p', subtitles }, turn, studio);
    assert.match(String(done.note), words, JSON.stringify(done));
  }
});
