/*
 * Runs the export handlers on real files and reads back what they wrote; the editing XML is also
 * checked as bare text, from projects made in memory. Each handler test builds its own studio and
 * opens a film in it, because the handlers find the film through the session. Dialogs are answered
 * from studio.dialogAnswers, so an answer is pushed before the call that asks for it. The test of
 * JSON and XML puts its own saveFile in place instead, to see which names are suggested.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { bigFilm } from '../../../test/support/bigFilm.ts';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { dayStamp } from '../../core/fileNames.ts';
import { saveProject } from '../../project/projectFile/index.ts';
import type { Project, Shot } from '../../project/records.ts';
import { editingXml } from './editingXml.ts';
import { filmFileHandlers } from './filmFiles.ts';
import { shotFileHandlers } from './shotFiles.ts';

test('a still leaves in the kind its name asks for', async (t) => {
  const studio = await testStudio(t);
  const { exportShotImage } = shotFileHandlers(studio);
  // Asked before openFilm, so the session has no film yet and the refusal comes ahead of any
  // dialog.
  assert.deepEqual(await exportShotImage({ src: 'a.png', shotCode: '' }), { ok: false, error: 'No project' });
  const film = await openFilm(studio);
  const still = await sharp({ create: { width: 60, height: 40, channels: 4, background: '#f000' } }).png().toBuffer();
  await writeFile(join(film, 'a.png'), still);

  // The ending of the chosen name decides the format. No conversion exists for .tif, so out.tif
  // gets the PNG as it is.
  const cases = [['out.png', 'png'], ['out.JPG', 'jpeg'], ['out.webp', 'webp'], ['out.tif', 'png']] as const;
  for (const [name, format] of cases) {
    const path = join(studio.userData, name);
    // A file already lies under the chosen name, so the export has to replace it rather than fail
    // or pick another name.
    await writeFile(path, 'an earlier file');
    studio.dialogAnswers.push(path);
    assert.deepEqual(await exportShotImage({ src: 'a.png', shotCode: 'A' }), { ok: true, path });
    const written = await readFile(path);
    assert.equal((await sharp(written).metadata()).format, format, name);
    // Where nothing is converted the bytes must be the very same: encoding a PNG again would pass
    // the format check but not this one.
    if (format === 'png') assert.deepEqual(written, still);
  }
  studio.dialogAnswers.push(null);
  assert.deepEqual(await exportShotImage({ src: 'a.png', shotCode: 'A' }), { ok: false, error: 'cancelled' });
  // No answer is pushed for this one: a missing source is refused before the dialog opens.
  assert.deepEqual(await exportShotImage({ src: 'b.png', shotCode: 'A' }), { ok: false, error: `Source file not found: ${join(film, 'b.png')}` });
});

test('copies of many clips take free names, and one that is gone keeps no other back', async (t) => {
  const studio = await testStudio(t);
  const film = await openFilm(studio);
  const target = join(studio.userData, 'handed-over');
  await mkdir(target);
  // Differs from B_1.mp4 in case alone, so the clip with the code B/1 has to move on to B_1_2.mp4.
  await writeFile(join(target, 'b_1.MP4'), 'somebody else’s');
  // Each clip holds its own number, which tells later whose copy lies under which name.
  for (const name of ['1', '2', '3', '4', '5']) await writeFile(join(film, `${name}.mp4`), `${name}\0`);

  studio.dialogAnswers.push(target);
  const codes = ['12A', '12a', '12A', 'B/1', ''];
  const items = codes.map((shotCode, index) => ({ video: `${index + 1}.mp4`, shotCode }));
  // The two extra shots differ: a path that leads nowhere is reported as failed, while an empty
  // path is passed over and counts neither as copied nor as failed.
  const answer = await shotFileHandlers(studio).exportShotsVideos([...items, { video: 'gone.mp4', shotCode: 'X' }, { video: '', shotCode: 'Y' }]);
  assert.deepEqual(answer, { ok: true, copied: 5, failed: ['X: file not found'], folder: target });
  const copies = await Promise.all((await readdir(target)).map(async (name) => `${name} ${(await readFile(join(target, name), 'utf8')).replace('\0', '')}`));
  assert.deepEqual(copies.sort(), ['12A.mp4 1', '12A_3.mp4 3', '12a_2.mp4 2', 'B_1_2.mp4 4', 'b_1.MP4 somebody else’s', 'shot.mp4 5'].sort());
});

test('a film leaves as data that can be read back', async (t) => {
  const studio = await testStudio(t);
  const film = await openFilm(studio);
  await saveProject(film, bigFilm({ shots: 12, name: 'Café & Co' }));
  const path = join(studio.userData, 'copy.json');
  const asked: string[] = [];
  // Notes each suggested name and answers with the same path every time, so the XML later takes
  // the place of the JSON.
  const dialogs = { ...studio.platform.dialogs, saveFile: async ({ suggested }: { suggested: string }) => (asked.push(suggested), path) };
  const { exportJSON, exportXML } = filmFileHandlers({ ...studio, platform: { ...studio.platform, dialogs } });
  assert.deepEqual(await exportJSON({ stamp: '2026-12-21' }), { ok: true, path });
  // Compared as parsed data, so the layout of the text may differ from that of the project file.
  assert.deepEqual(JSON.parse(await readFile(path, 'utf8')), JSON.parse(await readFile(join(film, 'zolt-project.json'), 'utf8')));

  await saveProject(film, bigFilm({ shots: 12, history: 1, name: 'A/B: C' }));
  assert.deepEqual(await exportXML({ fps: 25, aspect: '916' }), { ok: true, path, shotsExported: 12, audioTracks: 0 });
  assert.match(await readFile(path, 'utf8'), /<xmeml version="5">/);
  assert.deepEqual(asked, [join(film, 'Café_Co_2026-12-21.json'), join(film, `A_B_ C_${dayStamp()}.xml`)]);
});

const shot = (given: Partial<Shot>): Shot => ({ src: 'a.png', code: '', audio: '', duration: 3, ...given }) as Shot;
/**
 * Each argument becomes one layer of a single act.
 */
const board = (...layers: Shot[][]): Project => ({ name: 'Metro', acts: [{ layers: layers.map((shots) => ({ shots })) }] }) as unknown as Project;
/**
 * Finds elements without attributes whose content stays on one line, since the dot does not match
 * a line break.
 */
const all = (text: string, element: string): string[] => [...text.matchAll(new RegExp(`<${element}>(.*?)</${element}>`, 'g'))].map(([, inner]) => inner!);

test('shots lie on the timeline of editing programs one behind the other, as long as they are', () => {
  const film = board([shot({ duration: 2.5 }), shot({ src: '' }), shot({ duration: 1 / 24, audio: 'b.mp3', code: 'A<\u0007' })], [shot({ duration: 400 })]);
  // Each row holds the rate, its timebase and NTSC flag, the first frames of the three shots, and
  // the length of the whole. At 25 frames a second, 2.5 seconds are 62.5 frames, so the second
  // shot begins at 63, the third at 64, and 400 seconds more end at 10,064.
  const cases = [
    [25, ['25', 'FALSE'], [0, 63, 64], 10_064],
    [29.97, ['30', 'TRUE'], [0, 75, 76], 12_064],
    [undefined, ['24', 'FALSE'], [0, 60, 61], 9661],
  ] as const;
  for (const [fps, [timebase, ntsc], starts, length] of cases) {
    const { text, ...counts } = editingXml(film, '/films/one', { fps })!;
    assert.deepEqual(counts, { shotsExported: 3, audioTracks: 1 });
    assert.deepEqual([new Set(all(text, 'timebase')), new Set(all(text, 'ntsc'))], [new Set([timebase]), new Set([ntsc])]);
    // The last start belongs to the sound, which begins on the same frame as the picture it goes
    // with.
    assert.deepEqual(all(text, 'start').map(Number), [...starts, starts[1]]);
    assert.equal(Number(all(text, 'duration')[0]), length);
    // Names with a dot are those of files and are left out. The shot without a picture takes no
    // number, so the one of 400 seconds is Shot 3.
    assert.deepEqual(all(text, 'name').filter((name) => !name.includes('.')), ['Metro', 'Shot 1', 'A_', 'Shot 3', 'A_ (audio)']);
  }
  assert.equal(editingXml(board([shot({ src: '' })]), '/films/one', {}), null);
  // Half frames would add up.
  const long = editingXml(board(Array.from({ length: 120 }, () => shot({ duration: 2.5 }))), '/films/one', { fps: 25 })!;
  // Rounding each shot to 63 frames by itself would give 7560 instead of 7500.
  assert.equal(Number(all(long.text, 'duration')[0]), 120 * 2.5 * 25);
});

test('editing programs find the files of any system, whatever they are called', () => {
  // Unless they are encoded, %25 would be read back as a bare percent sign, and # and ? would cut
  // the path short.
  const name = 'Größe 50%25 #1 & neu?.png';
  const cases = [['/home/u/Ä Film', `/home/u/Ä Film/stills/${name}`], ['D:\\Ä Film', `D:\\Ä Film\\stills\\${name}`]] as const;
  for (const [folder, path] of cases) {
    const [first, second] = all(editingXml(board([shot({ src: 'C:\\R&D\\a.png' }), shot({ src: `stills/${name}` })]), folder, {})!.text, 'pathurl');
    assert.equal(first, 'file://localhost/C:/R&amp;D/a.png');
    // The ampersand is escaped for XML on top of the URL encoding, so that is undone first. The
    // drive letter chooses by which system's rules the URL becomes a path.
    assert.equal(fileURLToPath(second!.replace('&amp;', '&'), { windows: folder.startsWith('D') }), path);
  }
});
