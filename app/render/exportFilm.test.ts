/*
 * Runs exportFilm on real files: FFmpeg makes small pictures and a sound, a project is saved
 * around them, and the answers and the files in the export folder are checked. In each test a
 * local `render` fills in 480p and fails on any error, so expected refusals call exportFilm
 * directly. The steps build on each other, since the files one export leaves are what the next one
 * finds; they can't be reordered freely.
 */
import assert from 'node:assert/strict';
import { mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { test } from 'node:test';
import { openFilm } from '../../test/support/openFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { isFile } from '../files/exists.ts';
import { saveProject } from '../project/projectFile/index.ts';
import { exportFilm, type ExportWish } from './exportFilm.ts';
import { runFfmpeg } from './ffmpeg/run.ts';

test('an export that lies elsewhere replaces nothing there, whatever the film is called', async (t) => {
  const studio = await testStudio(t);
  const folder = await openFilm(studio);
  await runFfmpeg(studio.ffmpeg!, ['-y', '-f', 'lavfi', '-i', 'color=red:s=64x36', '-frames:v', '1', join(folder, 'red.png')]);
  const videos = join(folder, '../videos');
  await mkdir(videos);
  // The export folder is a link, so films land in a folder that holds other people's files.
  await symlink(videos, join(folder, 'export'));
  for (const name of ['Wedding.mp4', 'wedding_2.de.srt']) await writeFile(join(videos, name), name);
  const shots = ['1', '2', '1-2'].map((code) => ({ id: `s${code}`, code, src: 'red.png', duration: 1, lockDur: true }));
  const render = async (name: string, wish: Partial<ExportWish> = {}) => {
    await saveProject(folder, { name, acts: [{ id: 'x', layers: [{ id: 'y', shots }] }] });
    const answer = await exportFilm(studio, studio.session.film!, { resolution: '480p', ...wish }, () => undefined);
    assert.equal(answer.error, undefined);
    return basename(String(answer.outPath));
  };
  // `Wedding.mp4` blocks the plain name despite its capital, and a subtitle file alone blocks
  // `_2`, which leaves `_3`.
  assert.equal(await render('wedding'), 'wedding_3.mp4');
  assert.equal(await readFile(join(videos, 'Wedding.mp4'), 'utf8'), 'Wedding.mp4');
  assert.equal(await render('_'.repeat(60_000)), 'movie.mp4');
  // Each ß takes two bytes in UTF-8, so 300 of them are 600 bytes. File systems commonly limit a
  // name to 255 bytes, hence the count in bytes, not characters.
  assert.ok(Buffer.byteLength(await render('ß'.repeat(300), { shots: ['1', '2'] })) < 200);

  // Removes the link only; the folder it points to stays.
  await rm(join(folder, 'export'));
  // Codes 1 and 2 together must not be named like the single shot 1-2, or one export would replace
  // the other.
  assert.notEqual(await render('Fog', { shots: ['1', '2'] }), await render('Fog', { shots: ['1-2'] }));
});

test('each selection of a film gets a file of its own, and what could not be shown is told', async (t) => {
  const studio = await testStudio(t);
  const folder = await openFilm(studio);
  await runFfmpeg(studio.ffmpeg!, ['-y', '-f', 'lavfi', '-i', 'color=red:s=64x36', '-frames:v', '1', join(folder, 'red.png')]);
  const shot = (id: string, code: string, more: object = {}) => ({ id, code, src: 'red.png', duration: 1, lockDur: true, ...more });
  await runFfmpeg(studio.ffmpeg!, ['-y', '-f', 'lavfi', '-i', 'sine=d=1', join(folder, 'voice.mp3')]);
  const long = 'A-very-long-code-of-a-shot-that-fills-the-name';
  // Each shot has its own part to play: `a` has a recording of other words, `b` names a file that
  // isn't there, `d` has a line without a recording, and `f` has no picture. `a` and `c` share a
  // code, while `d` and `e` differ only at the end of a long one.
  const shots = [shot('a', 'S01', { vo: 'Here we are.', voAudio: 'voice.mp3', voAudioFor: 'other words' }), shot('b', 'S02', { src: 'gone.png' }), shot('c', 'S01'), shot('d', `${long}-1`, { vo: 'Not recorded.' }), shot('f', 'S09', { src: '' }), shot('e', `${long}-2`)];
  const backgrounds = { id: 'z', title: 'BG', name: 'BACKGROUNDS', shots: [shot('bg', 'BG 01')] };
  // The style named here does not exist, and the clip on the timeline makes this a film with an
  // edit of its own; both must lead to notices.
  const film = { name: 'My Film!', cutGenre: 'learned:gone', workspace: { aspect: '916' }, timeline: { clips: [{ id: 'cut', shotId: 'a', startTime: 0, duration: 1 }] } };
  await saveProject(folder, { ...film, acts: [{ id: 'x', layers: [{ id: 'y', shots }, backgrounds] }] });
  const render = async (wish: Partial<ExportWish>) => {
    const answer = await exportFilm(studio, studio.session.film!, { resolution: '480p', ...wish }, () => undefined);
    assert.equal(answer.error, undefined);
    return answer;
  };

  const whole = await render({ hasSubtitles: true, cutTemplate: 'HORROR' });
  assert.equal(whole.outPath, join(folder, 'export', 'My_Film_horror.mp4'));
  // Of six shots S09 is dropped before reading and so isn't counted as skipped; S02 fails on
  // reading and is.
  assert.deepEqual([whole.stats.segments, whole.stats.skipped, whole.subtitles?.burned], [4, 1, '__original']);
  assert.match(whole.notices.join(), /S02 was found; the film goes on without it.*recording of S01 says other words/);
  assert.match(whole.notices.join(), /edit of its own on the timeline, and this export is not it.*neither a clip nor a still yet: S09\..*no recording yet: A-very-long/);
  assert.deepEqual([whole.width, whole.height], [480, 854]);

  const ownSubtitles = whole.outPath.replace('.mp4', '.__original.srt');
  assert.ok(await isFile(ownSubtitles));
  await render({ cutTemplate: 'horror' });
  assert.equal(await isFile(ownSubtitles), false, 'players would show them with the new film');
  // From here on the file no longer holds what the export wrote, so it must be kept: left alone by
  // an export without subtitles, moved to `_2` by one with them.
  await writeFile(ownSubtitles, 'Corrected by hand');
  await render({ cutTemplate: 'horror' });
  assert.equal(await readFile(ownSubtitles, 'utf8'), 'Corrected by hand', 'however soon after the film');
  const anew = await render({ hasSubtitles: true, cutTemplate: 'horror' });
  assert.match(await readFile(ownSubtitles, 'utf8'), /Here we are/);
  assert.equal(await readFile(ownSubtitles.replace('.srt', '_2.srt'), 'utf8'), 'Corrected by hand');
  assert.match(anew.notices.join(), /My_Film_horror\.__original\.srt was there .* called My_Film_horror\.__original_2\.srt now/);
  const unchanged = await render({ hasSubtitles: true, cutTemplate: 'horror' });
  assert.doesNotMatch(unchanged.notices.join(), /was there/, 'its own it replaces');

  const inGoneStyle = await render({});
  assert.equal(basename(inGoneStyle.outPath), 'My_Film.mp4');
  assert.match(inGoneStyle.notices.join(), /cut style isn’t on this computer/);
  const unknown = await exportFilm(studio, studio.session.film!, { resolution: '480p', cutTemplate: 'noir' }, () => undefined);
  assert.match(String(unknown.error), /^There is no cut template "noir"\. Available: drama, /);

  const unheardOf = await exportFilm(studio, studio.session.film!, { resolution: '144p' }, () => undefined);
  assert.match(String(unheardOf.error), /^There is no export size "144p"\. Available: 1080p, /);

  const names = [];
  // Neither the shared code nor the long common beginning may lead to the same file name.
  for (const id of ['a', 'c', 'd', 'e']) names.push(basename((await render({ shots: [id] })).outPath));
  assert.equal(new Set(names).size, 4);
  assert.match((await render({ shots: ['bg'], filmName: 'my_film' })).outPath, /my_film_BG_01_\w+\.mp4$/);
  const again = await render({ shots: ['d', 'nobody'] });
  // An id that no shot has is reported, but doesn't change the name: the file is that of `d`
  // alone.
  assert.deepEqual([basename(again.outPath), again.missing], [names[2], ['nobody']]);

  // Whoever is told of a failure tries again what its user has stopped.
  const stopped = await exportFilm(studio, studio.session.film!, { resolution: '480p' }, () => undefined, AbortSignal.abort());
  assert.equal(stopped.error, 'cancelled');

  await writeFile(join(folder, 'red.png'), '');
  // The only chosen shot names a picture that is gone, so the export is refused instead of giving
  // an empty film.
  const refused = await exportFilm(studio, studio.session.film!, { resolution: '480p', shots: ['b'] }, () => undefined);
  assert.match(String(refused.error), /No shots have a clip or a still yet/);
});
