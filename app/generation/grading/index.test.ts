/*
 * Runs the grading handlers on a real film folder with real pictures, and judges the results by
 * their pixels. openGrading builds a studio and a film whose one picture is a chart of eight
 * colours; drawChart and readChart share its layout, and apart compares two readings. Answers to
 * file dialogs are queued in studio.dialogAnswers before the call that asks for them, so their
 * order has to follow the order of the calls. The LUT test builds on itself: files brought in
 * early decide which names are free later.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { saveProject } from '../../project/projectFile/index.ts';
import type { Grade } from '../../project/records.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import { findLut } from '../../render/luts.ts';
import { renderHandlers } from '../../render/renderHandlers.ts';
import type { Studio } from '../../studio.ts';
import { gradingHandlers } from './index.ts';

/**
 * Eight patches in two rows of four. Their order fixes the place of each in drawChart and
 * readChart.
 */
const CHART = ['#735244', '#c29682', '#627a9d', '#576c43', '#bb5695', '#0885a1', '#f3f3f2', '#343434'];
/**
 * Red runs fastest in a cube file, so the second row is the answer for pure red, and here it is
 * pure blue.
 */
const SWAPPED = ['0 0 0', '0 0 1', '0 1 0', '0 1 1', '1 0 0', '1 0 1', '1 1 0', '1 1 1'];
/** As other programs write it: red and blue change places. */
const CUBE = `\ufeffTITLE "x"\r\n# a note\r\nLUT_3D_SIZE 2\r\nLUT_3D_INPUT_RANGE 0.0 1.0\r\n\r\n${SWAPPED.join('\r\n')}\r\n`;

/**
 * The size, 320 by 180 with patches of 80 by 90, is what readChart counts on.
 */
async function drawChart(path: string): Promise<void> {
  const patches = CHART.map(async (background, i) => ({
    input: await sharp({ create: { width: 80, height: 90, channels: 3, background } }).png().toBuffer(),
    left: (i % 4) * 80,
    top: i < 4 ? 0 : 90,
  }));
  await sharp({ create: { width: 320, height: 180, channels: 3, background: '#000' } }).composite(await Promise.all(patches)).png().toFile(path);
}

/** The colour in the middle of each patch. */
async function readChart(path: string): Promise<number[][]> {
  // Without alpha there are three bytes to a point, which the sum below relies on.
  const { data, info } = await sharp(path).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  return CHART.map((_, i) => {
    // Patch 5 is the second of the lower row: row 135, column 80 + 40 = 120, so in a picture 320
    // wide it starts at byte (135 * 320 + 120) * 3 = 129960.
    const at = ((i < 4 ? 45 : 135) * info.width + (i % 4) * 80 + 40) * 3;
    return [...data.subarray(at, at + 3)];
  });
}

/**
 * The largest difference in a single channel of any patch, so one wrong colour can't hide behind
 * seven good ones.
 */
const apart = (one: number[][], other: number[][]): number =>
  Math.max(...one.flatMap((colour, i) => colour.map((value, channel) => Math.abs(value - other[i]![channel]!))));

/**
 * Makes a film with a shot `one` that has the chart as its still, and a shot `empty` without a
 * picture. `look` is the grade of the whole film, `grade` that of the shot, and whatever else is
 * given changes the studio, such as `ffmpeg: null`.
 */
async function openGrading(t: TestContext, { look, grade, ...given }: { look?: Partial<Grade>; grade?: Partial<Grade> } & Partial<Studio> = {}) {
  const studio = await testStudio(t, given);
  const folder = await openFilm(studio);
  // FFmpeg would read the sign as the first of a series.
  const shot = { id: 'one', code: 'SC 12/A', src: 'still 100%d.png', grade };
  await drawChart(join(folder, shot.src));
  await saveProject(folder, { name: 'Film', grade: look, acts: [{ id: 'a', layers: [{ id: 'l', shots: [shot, { id: 'empty' }] }] }] });
  return { studio, folder, shot, grading: gradingHandlers(studio) };
}

test('a shot has the same colours in its exported still and in the film', async (t) => {
  const look = { temperature: 30, lut: 'Swap it', lutAmount: 40 };
  const grade = { exposure: 20, contrast: 25, saturation: 60, tint: -30 };
  const { studio, folder, shot, grading } = await openGrading(t, { look, grade });
  await mkdir(join(folder, 'luts'));
  await writeFile(join(folder, 'luts', 'Swap it.cube'), CUBE);
  const [still, film, frame] = ['still.png', 'film.mp4', 'frame.png'].map((name) => join(studio.userData, name)) as [string, string, string];
  // The export asks first and gets the still's path; the making of the film asks second.
  studio.dialogAnswers.push(still, film);

  const exported = await grading.exportGradedImage({ shotId: 'one' });
  assert.deepEqual(exported, { ok: true, path: still, graded: true, notices: [] });
  const item = { id: 'one', src: shot.src, duration: 0.2, lockDur: true, grade };
  // The second shot differs in grain and dirt alone. The colours are compared in the first, where
  // no noise disturbs them, and the black bar is taken from the second.
  const items = [item, { ...item, grade: { ...grade, grain: 100, dirt: 100 } }];
  const rendered = await renderHandlers(studio).assembleFinalCut({ items, width: 320, height: 240, colorGrade: look });
  assert.ok(rendered.ok, JSON.stringify(rendered));
  // The chart is 180 high in a film of 240, which leaves 30 black rows above and below. The first
  // crop takes the middle, the second the top 20 rows, well inside the bar.
  const filters = 'scale=flags=accurate_rnd+full_chroma_int,format=rgb24,split[a][b];[a]crop=320:180[frame];[b]crop=320:20:0:0[bar]';
  const bar = join(studio.userData, 'bar.png');
  // One frame is kept of the picture, the first. The bar is written over again with every frame,
  // so what remains is the last one, from the shot with grain and dirt.
  await runFfmpeg(studio.ffmpeg!, ['-i', film, '-filter_complex', filters, '-map', '[frame]', '-frames:v', '1', frame, '-map', '[bar]', '-update', '1', bar]);

  const graded = await readChart(still);
  // Without this, two pictures that both missed their grade would pass the comparison below.
  assert.ok(apart(graded, await readChart(join(folder, shot.src))) > 60, 'the grade is seen');
  assert.ok(apart(graded, await readChart(frame)) <= 6, 'and is the same in both');
  assert.ok((await sharp(bar).stats()).channels.every(({ max }) => max < 3), 'what lies around the picture stays black, under grain too');
});

test('an export tells what it lacks of its grade', async (t) => {
  const grade = { lut: 'gone.cube' };
  // A lost LUT alone leaves nothing to apply, so the picture is not graded; with `vhs` beside it
  // the rest of the grade still is. Without FFmpeg a plain picture is written and the notice says
  // why.
  const cases: [given: Parameters<typeof openGrading>[1], graded: boolean, notice?: RegExp][] = [
    [{}, false],
    [{ grade }, false, /“gone\.cube” can’t be found/],
    [{ grade: { ...grade, vhs: true } }, true, /“gone\.cube” can’t be found/],
    [{ grade: { vhs: true }, ffmpeg: null }, false, /FFmpeg is missing/],
  ];
  for (const [given, graded, notice] of cases) {
    const { studio, grading } = await openGrading(t, given);
    studio.dialogAnswers.push(join(studio.userData, 'still.png'));
    const exported = await grading.exportGradedImage({ shotId: 'one' });
    assert.ok(exported.ok, JSON.stringify(exported));
    assert.equal(exported.graded, graded);
    // Where a case names no notice, the pattern matches empty text alone, so an unexpected notice
    // fails.
    assert.match(exported.notices.join(), notice ?? /^$/);
    assert.equal((await sharp(exported.path).metadata()).width, 320);
  }
});

test('a matched still takes on the colours of its reference, and every match keeps its table', async (t) => {
  const { studio, folder, shot, grading } = await openGrading(t);
  // Each channel is scaled and shifted without reaching 0 or 255: red ends at 0.6 * 255 + 60 = 213
  // at most. Nothing is cut off, so a gain and an offset can undo it all.
  await sharp(join(folder, shot.src)).linear([0.6, 0.7, 0.5], [60, 20, 90]).toFile(join(folder, 'wanted.png'));
  const match = async () => {
    const answer = await grading.gradeMatchReference({ shotId: 'one', refFile: 'wanted.png' });
    assert.ok(answer.ok, JSON.stringify(answer));
    return answer.grade.match;
  };
  const { lut } = await match();
  assert.equal(lut, 'match_sc-12-a.cube');
  assert.equal((await match()).lut, 'match_sc-12-a_2.cube');

  const seen = await grading.previewLUT({ shotId: 'one', lut });
  assert.ok(seen.ok, JSON.stringify(seen));
  const thumbnail = join(studio.userData, 'thumbnail.png');
  const small = sharp(Buffer.from(seen.dataUrl.split(',')[1]!, 'base64'));
  assert.equal((await small.metadata()).width, 512);
  // Back to the chart's own width, as readChart looks for the patches at fixed places.
  await small.resize(320).toFile(thumbnail);
  assert.ok(apart(await readChart(thumbnail), await readChart(join(folder, 'wanted.png'))) <= 2);
});

test('LUTs of other programs join the library, and what is none stays out', async (t) => {
  const { studio, folder, grading } = await openGrading(t);
  const library = async () => Object.values(await grading.listLUTs()).map((luts) => luts.map(({ label }) => label).join());
  const [bundled] = await library();
  assert.equal(bundled, 'Bleach Bypass,Cold,Noir,Teal Orange,Vintage,Warm');

  // The file lies in the film's folder itself and not in its `luts`, so it doesn't count as one of
  // the film's tables.
  const bring = async (name: string, text: string) => {
    await writeFile(join(folder, name), text);
    studio.dialogAnswers.push([join(folder, name)]);
    return grading.importLUT();
  };
  assert.deepEqual(await bring('My LUT (final).cube', CUBE), { ok: true, name: 'My LUT _final_.cube' });
  // A damaged one would keep a whole film from being made.
  for (const text of ['LUT_1D_SIZE 2\n0 0 0\n1 1 1\n', CUBE.replace('0 1 1', '0 1'), CUBE.replace('0 1 1', '0 1 -')]) {
    // The three are a LUT of one dimension, one with a row of two numbers, and one with a sign
    // where a number belongs.
    assert.deepEqual(await bring('none.cube', text), { ok: false, error: 'This file holds no 3D LUT.' });
  }
  assert.deepEqual(await library(), [bundled, 'My LUT  Final ']);
  // The text is kept as it came, with its byte order mark and its line ends.
  assert.equal(await readFile(join(studio.userData, 'luts', 'My LUT _final_.cube'), 'utf8'), CUBE);
  assert.equal((await grading.previewLUT({ shotId: 'one', lut: 'My LUT _final_' })).ok, true);
  studio.dialogAnswers.push([]);
  assert.deepEqual(await grading.importLUT(), { ok: false, cancelled: true });
  // Films that use the one of that name go on using it.
  assert.deepEqual(await bring('Warm.cube', CUBE), { ok: true, name: 'Warm_2.cube' });
  // A bundled LUT has the name Warm, so the check for an equal table under that name is passed
  // over, and the same file comes in again under the next number.
  assert.deepEqual(await bring('Warm.cube', CUBE), { ok: true, name: 'Warm_3.cube' });
  assert.deepEqual((await readdir(join(studio.userData, 'luts'))).sort(), ['My LUT _final_.cube', 'Warm_2.cube', 'Warm_3.cube']);

  const other = CUBE.replace('0 1 1', '0 0 1');
  // The same table under a free name is found in the library and gets its old name back, with no
  // second file.
  assert.deepEqual(await bring('My LUT (final).cube', CUBE), { ok: true, name: 'My LUT _final_.cube' });
  assert.deepEqual(await bring('My LUT (final).cube', other), { ok: true, name: 'My LUT _final__2.cube' });

  // The film's own come before those of the library, so that a film looks alike everywhere.
  assert.equal(await findLut(studio, folder, 'my lut  final '), join(studio.userData, 'luts', 'My LUT _final_.cube'));
  await mkdir(join(folder, 'luts'), { recursive: true });
  await writeFile(join(folder, 'luts', 'My LUT _final_.cube'), other);
  // Both folders now hold this name with different tables, and the film's wins.
  assert.equal(await findLut(studio, folder, 'My LUT _final_.cube'), join(folder, 'luts', 'My LUT _final_.cube'));
  // A film from somebody else may bring a pipe, and whoever reads that waits for ever.
  if (process.platform !== 'win32') execFileSync('mkfifo', [join(folder, 'luts', 'pipe.cube')]);
  // An import compares itself with the tables in the film's folder, so a read that waits on the
  // pipe would never come to this answer.
  assert.equal((await bring('Pipe.cube', CUBE)).ok, true);

  // The calls run one after the other while the list is built. `none.cube` is there since the
  // damaged LUTs were tried, but it holds text.
  const refusals: [answer: unknown, error: string][] = [
    [await grading.previewLUT({ shotId: 'one', lut: '../x' }), 'LUT not found'],
    [await grading.gradeAuto({ shotId: 'empty' }), 'No image'],
    [await grading.gradeMatchReference({ shotId: 'one', refFile: 'gone.png' }), 'Image missing'],
    [await grading.gradeMatchReference({ shotId: 'one', refFile: 'none.cube' }), '“none.cube” can’t be read as a picture.'],
  ];
  for (const [answer, error] of refusals) assert.deepEqual(answer, { ok: false, error });
});
