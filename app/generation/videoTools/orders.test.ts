import assert from 'node:assert/strict';
import { existsSync, readdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { filmAtWork } from '../../../test/support/filmAtWork.ts';
import { gate } from '../../../test/support/gate.ts';
import { clip, picture, scenes } from '../../../test/support/media.ts';
import { changeProject, loadProject } from '../../project/projectFile/index.ts';
import { probeMedia } from '../../render/ffmpeg/probes.ts';
import { saveProviderKey } from '../../settings/keyVault.ts';
import { matteHandlers } from './matte.ts';
import { mergeHandlers } from './merge.ts';

test('a subject is cut out of a small silent copy, and gets the sound of its footage back', async (t) => {
  const { studio, folder, providers } = await filmAtWork(t, [{ id: 'one' }]);
  const { aiMatte } = matteHandlers(studio);
  await scenes(folder, 'take.mp4', [24], '1601x901');
  assert.match(JSON.stringify(await aiMatte({ fgPath: 'take.mp4' })), /No fal key/);

  saveProviderKey(studio, 'fal', 'a-key');
  const made = await aiMatte({ fgPath: 'take.mp4', shotCode: 'S 01' });
  assert.ok(made.ok, JSON.stringify(made));
  const sent = join(folder, 'sent.mp4');
  await writeFile(sent, Buffer.from(String(providers.orders[0]!.input.video_url).split(',')[1]!, 'base64'));
  const [copy, matte] = await Promise.all([sent, join(folder, made.mattePath)].map((path) => probeMedia(studio.ffmpeg!, path)));
  assert.deepEqual([copy!.w, copy!.h, copy!.hasAudio, matte!.hasAudio], [1280, 720, false, true]);
  assert.match(made.mattePath, /^comp\/s_01_matte_\w+\.mov$/);
  assert.equal(readdirSync(join(folder, 'comp')).length, 1);
});

test('a model makes a clip anew for its shot, which is looked for before anything is sent', async (t) => {
  const { studio, folder, providers, shotNow } = await filmAtWork(t, [{ id: 'one', video: 'take.mp4', status: 'missing' }]);
  const { aiMerge } = mergeHandlers(studio);
  await scenes(folder, 'take.mp4', [24]);
  await writeFile(join(folder, 'sky.jpg'), await picture(1));
  const wish = { shotId: 'one', shotCode: 'S01', fgPath: 'take.mp4', prompt: 'Put the sky behind her', refImagePath: 'sky.jpg' };

  const gone = await aiMerge({ ...wish, shotId: 'gone' });
  assert.deepEqual([gone.ok, providers.asked.length], [false, 0]);

  const merging = aiMerge(wish);
  assert.match(JSON.stringify(await aiMerge(wish)), /already running/);
  const made = await merging;
  assert.ok(made.ok, JSON.stringify(made));
  const [{ input, model }] = providers.orders as [(typeof providers.orders)[number]];
  assert.deepEqual([model, input.video, (input.images as string[]).length], ['google/gemini-omni-flash/video-edit', providers.uploads[0]!.address, 1]);
  assert.match(String(input.prompt), /^Put the sky behind her Keep the SAME subject/);
  // The stand-in answers two seconds for one.
  assert.ok((await probeMedia(studio.ffmpeg!, join(folder, made.relativePath))).dur < 1.1);
  const { src, video, status, videoVersions, totalGenCost } = await shotNow();
  assert.deepEqual([video, status, videoVersions.length, totalGenCost], [made.relativePath, 'wip', 2, 0.14]);
  assert.ok(src && existsSync(join(folder, src)), 'a frame of it is seen on the card');
});

test('a clip that was merged for a shot that is gone is paid for all the same, and named', async (t) => {
  const { studio, folder, providers } = await filmAtWork(t, [{ id: 'one' }, { id: 'two' }]);
  await writeFile(join(folder, 'take.mp4'), await clip());
  const deletion = gate();
  providers.next('poll', { until: deletion.opened });
  const merging = mergeHandlers(studio).aiMerge({ shotId: 'one', fgPath: 'take.mp4', prompt: 'Put the sky behind her' });
  await providers.once('poll');
  await changeProject(folder, ({ acts }) => void acts[0]!.layers[0]!.shots.shift());
  deletion.open();
  const made = await merging;
  assert.ok(!made.ok && existsSync(join(folder, made.relativePath!)) && made.error.includes(made.relativePath!), JSON.stringify(made));
  assert.equal((await loadProject(folder)).budget.total, 0.14);
});
