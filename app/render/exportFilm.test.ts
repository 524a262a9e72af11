import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { test } from 'node:test';
import { openFilm } from '../../test/support/openFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { saveProject } from '../project/projectFile/index.ts';
import { exportFilm, type ExportWish } from './exportFilm.ts';
import { runFfmpeg } from './ffmpeg/run.ts';

test('each selection of a film gets a file of its own, and what could not be shown is told', async (t) => {
  const studio = await testStudio(t);
  const folder = await openFilm(studio);
  await runFfmpeg(studio.ffmpeg!, ['-y', '-f', 'lavfi', '-i', 'color=red:s=64x36', '-frames:v', '1', join(folder, 'red.png')]);
  const shot = (id: string, code: string, more: object = {}) => ({ id, code, src: 'red.png', duration: 1, lockDur: true, ...more });
  const long = 'A-very-long-code-of-a-shot-that-fills-the-name';
  const shots = [shot('a', 'S01', { vo: 'Here we are.' }), shot('b', 'S02', { src: 'gone.png' }), shot('c', 'S01'), shot('d', `${long}-1`), shot('e', `${long}-2`)];
  await saveProject(folder, { name: 'My Film!', acts: [{ id: 'x', layers: [{ id: 'y', shots }] }] });
  const render = async (wish: Partial<ExportWish>) => {
    const answer = await exportFilm(studio, studio.session.film!, { resolution: '480p', ...wish }, () => undefined);
    assert.equal(answer.error, undefined);
    return answer;
  };

  const whole = await render({ hasSubtitles: true, cutTemplate: 'horror' });
  assert.equal(whole.outPath, join(folder, 'export', 'My_Film_horror.mp4'));
  assert.deepEqual([whole.stats.segments, whole.stats.skipped, whole.subtitles?.burned], [4, 1, '__original']);
  assert.match(whole.notices.join(), /S02 was found; the film goes on without it/);

  const names = [];
  for (const id of ['a', 'c', 'd', 'e']) names.push(basename((await render({ shots: [id] })).outPath));
  assert.equal(new Set(names).size, 4);
  const again = await render({ shots: ['d', 'nobody'] });
  assert.deepEqual([basename(again.outPath), again.missing], [names[2], ['nobody']]);

  await writeFile(join(folder, 'red.png'), '');
  const refused = await exportFilm(studio, studio.session.film!, { resolution: '480p', shots: ['b'] }, () => undefined);
  assert.match(String(refused.error), /No shots have a clip or a still yet/);
});
