/*
 * Runs the looking tools through FREE_TOOLS against a film folder made for each test, with real
 * picture, clip and sound files written into it. The first test checks which images and words a
 * model receives, and which files are held back; the second checks that lengths and findings come
 * from the files on disk. What the shots claim and what lies on disk differ on purpose, and the
 * assertions rest on those differences.
 */
import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { filmAtWork } from '../../../test/support/filmAtWork.ts';
import { clip, picture, sound } from '../../../test/support/media.ts';
import { testTurn } from '../../../test/support/turns.ts';
import type { Dict } from '../../core/values.ts';
import type { ToolResult } from '../types.ts';
import type { FreeToolName } from '../toolTable.ts';
import { FREE_TOOLS } from './index.ts';

/** What a model gets to see, in order: the words, and a mark for each picture. */
const seen = (result: ToolResult): string[] =>
  (result.__imageBlocks as { type: string; text?: string }[]).map((block) => block.text ?? 'picture');

test('stills are shown beside their sketches, and nothing that is no picture of the film', async (t) => {
  const sketch = { references: ['refs/sketch.jpg'], compositionLock: true };
  // Each shot covers one case: S01 has a still and a sketch, S02 points to a file that is no
  // picture, S03 points outside the folder, and S04 has no still. S02 also lists the sketch as a
  // version made by a model, which the reference checks below rely on.
  const shots = [
    { id: 'a', code: 'S01', src: 'refs/a.jpg', story: 'A fox under the pier', cameraType: 'CU', blocking: 'The fox left', ...sketch },
    { id: 'b', code: 'S02', src: 'refs/secret.jpg', versions: [{ path: 'refs/sketch.jpg', kind: 'edit', model: 'seedream', ts: 1 }] },
    { id: 'c', code: 'S03', src: '/etc/hostname.jpg' },
    { id: 'd', code: 'S04' },
  ];
  const { folder, studio } = await filmAtWork(t, shots);
  await mkdir(join(folder, 'refs'));
  for (const name of ['a', 'sketch']) await writeFile(join(folder, `refs/${name}.jpg`), await picture(1));
  // Lies inside the film and has a picture's name, so only the attempt to draw it can keep it from
  // being sent.
  await writeFile(join(folder, 'refs/secret.jpg'), 'a key');
  const turn = await testTurn(folder);
  const ask = async (name: FreeToolName, input: Dict = {}) => FREE_TOOLS[name](input, turn, studio);

  const review = await ask('review_shot_images', { shots: ['s01', 'S02', 'S03'] });
  // The order matters as much as the words: sketch, its label, still, its yardstick.
  assert.match(seen(review).slice(0, 4).join(' | '), /^picture \| Das ist die SKIZZE.* S01 \(kompositionsgebunden.* \| picture \| That image is shot S01\. The AUTHOR'S text.*A fox.*camera CU, staging "The fox left"/);
  assert.match(JSON.stringify(review), /Could not read: S02, S03\./);
  // Three targets, one sketch shown: 3 - 1 leaves 2 without.
  assert.deepEqual([review.reviewed, review.withSketch, review.withoutSketch], [1, 1, 2]);
  assert.match(seen(await ask('review_shot_images', { shots: ['S01', 'S04', 'S99'] })).join(' | '), /No shot is called S99.* \| 1 of them have no image yet: S04/);
  assert.match(String((await ask('review_shot_images', { shots: ['S04'] })).note), /no image yet \(S04\)/);
  assert.match(String((await ask('review_shot_images')).note), /^Nothing to review/);

  assert.match(seen(await ask('read_reference_image', { path: 'refs/a.jpg' })).join(), /^picture,.*set_look/);
  // The same tool leaves out set_look here, since this path is among the versions of S02 with a
  // model named.
  assert.match(seen(await ask('read_reference_image', { path: 'refs/sketch.jpg' })).join(), /^picture,.*made in this film(?!.*set_look)/);
  assert.match(String((await ask('read_reference_image', { path: 'refs/secret.jpg' })).error), /^Could not read the reference image/);
  // An empty list stands for a dialog closed without a choice.
  studio.dialogAnswers.push([]);
  assert.deepEqual(await ask('read_reference_image', { path: '/none.jpg' }), { skipped: true, note: 'no image chosen' });
  // Both calls come without input, so the provider has to be checked before anything else is asked
  // for.
  turn.provider = 'openai';
  for (const tool of ['read_reference_image', 'review_shot_images'] as const) assert.match(String((await ask(tool)).error), /Claude-Modell/);
});

test('clips and recordings are measured as they are, not as they were reported', async (t) => {
  // S01 claims 9 seconds and a recording made for another line, S02 names a clip that is never
  // written, and S03 has neither media nor a line, so it must not turn up in the report.
  const shots = [
    { id: 'a', code: 'S01', duration: 9, video: '../a.mp4', vo: 'Hello', voAudio: 'a.mp3', voAudioFor: 'other' },
    { id: 'b', code: 'S02', video: 'gone.mp4', vo: 'Hello' },
    { id: 'c', code: 'S03' },
  ];
  const { folder, studio } = await filmAtWork(t, shots);
  // Linked media may lie beside the film.
  await writeFile(join(folder, '../a.mp4'), await clip());
  await writeFile(join(folder, 'a.mp3'), await sound());
  const turn = await testTurn(folder);
  const report = await FREE_TOOLS.review_shot_media({}, turn, studio);
  const [first, second, ...others] = report.shots as Dict[];
  // Each length must begin with a digit from 1 to 9, so a clip or recording measured as 0 s fails.
  assert.match(`${String(first!.clip)}; ${String(first!.stimme)}`, /^[1-9][\d.]* s, \d+x\d+, Ton: (ja|nein); [1-9][\d.]* s$/);
  assert.deepEqual([second!.clip, second!.stimme, others], ['fehlt auf der Platte', 'nicht gesprochen', []]);
  const findings = (report.findings as Dict[]).map(({ shot, code }) => `${String(shot)} ${String(code)}`);
  // Looks for these four findings and lets others stand beside them.
  for (const one of ['S01 clip_laenge', 'S01 vo_veraltet', 'S02 clip_weg', 'S02 vo_fehlt']) assert.ok(findings.includes(one), one);
  // Two shots qualify and one is measured, which leaves 1.
  assert.match(String((await FREE_TOOLS.review_shot_media({ limit: 1 }, turn, studio)).note), /^1 further shot/);
});
