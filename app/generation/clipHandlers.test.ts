import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { gate } from '../../test/support/gate.ts';
import { picture, sound } from '../../test/support/media.ts';
import { isFile } from '../files/exists.ts';
import type { Shot } from '../project/records.ts';
import type { VideoModel } from '../providers/types.ts';
import { saveProviderKey } from '../settings/keyVault.ts';
import { learnedStylesFile } from '../settings/learnedStyles.ts';
import { clipHandlers } from './clipHandlers.ts';
import { clipSeconds } from './runs/clips.ts';
import { patchShot } from './shotGen/persist.ts';
import { videoKeyForConfigured } from './videoChoice.ts';

const GREYBOX = { id: 'grey', code: 'S03', src: 'refs/a.jpg', desc: 'Rain', versions: [{ path: 'refs/a.jpg', kind: 'scene' }] };

test('a clip starts on the shot’s still and moves as the shot says', async (t) => {
  const shot = { id: 'one', code: 'S01', src: 'refs/a.jpg', srcLast: 'refs/b.jpg', desc: 'A lighthouse', motionPrompt: 'Waves roll in', cameraMove: 'Dolly in', video: 'clips/old.mp4' };
  const { providers, studio, folder, shotNow } = await filmAtWork(t, [shot, { id: 'two', code: 'S02', desc: 'Rain', cameraMove: 'Dolly in' }, GREYBOX], {
    // More than a prompt for a clip has room for, which costs the film its look in no case.
    ai: { image: { stylePrefix: 'Winter film', cineDefault: 'Grainy night', characterContext: `THE QUAY: ${'old stone '.repeat(250)}` } },
  });
  await mkdir(join(folder, 'refs'));
  for (const name of ['a', 'b']) await writeFile(join(folder, `refs/${name}.jpg`), await picture(1));
  const { generateVideo } = clipHandlers(studio);
  const wish = { shotId: 'one', modelKey: 'seedance-2-i2v' };
  const made = await generateVideo(wish);
  assert.ok(made.ok && !made.persistWarning, JSON.stringify(made));
  const { input } = providers.orders[0]!;
  assert.match(String(input.prompt), /^Waves roll in\. .*Winter film/s);
  assert.doesNotMatch(String(input.prompt), /Camera move/);
  assert.ok(input.image && input.last_image);
  const { video, videoVersions, videoModel, src, videoPoster } = await shotNow();
  assert.deepEqual([video, videoModel, src, videoPoster], [made.relativePath, made.modelLabel, 'refs/a.jpg', undefined]);
  assert.deepEqual(videoVersions.map(({ path }) => path), ['clips/old.mp4', video]);

  assert.ok((await generateVideo({ ...wish, customPrompt: 'The lamp goes out', useLastFrame: false })).ok);
  assert.match(String(providers.orders[1]!.input.prompt), /^The lamp goes out\. .*Winter film$/);
  assert.equal(providers.orders[1]!.input.last_image, undefined);
  assert.match(JSON.stringify(await generateVideo({ ...wish, shotId: 'two' })), /needs the storyboard frame/);

  const alone = await generateVideo({ shotId: 'two', modelKey: 'seedance-2-t2v' });
  assert.ok(alone.ok && alone.poster, JSON.stringify(alone));
  assert.match(String(providers.orders.at(-1)!.input.prompt), /^Rain\. Camera move: .*closer.*Grainy night$/s);
  const second = await shotNow('two');
  assert.deepEqual([second.src, second.videoPoster], [alone.poster, alone.poster]);
  assert.ok(await isFile(join(folder, alone.poster)));

  for (const [modelKey, words] of [['seedance-2-ref2v', /these words win.*Grainy night$/s], ['seedance-2-i2v', /looks as it does there.*Winter film$/s]] as const) {
    assert.ok((await generateVideo({ shotId: 'grey', modelKey })).ok);
    assert.match(String(providers.orders.at(-1)!.input.prompt), words);
  }

  await patchShot(folder, 'one', (fresh) => void (fresh.srcLast = fresh.src));
  assert.ok((await generateVideo(wish)).ok);
  assert.equal(providers.orders.at(-1)!.input.last_image, undefined);
});

test('a clip is as long as its line, and shaped like its still or the film, unless somebody says otherwise', async (t) => {
  const vo = 'Nobody has lit the lamp up there since the storm took the bridge away';
  const { providers, studio, folder } = await filmAtWork(t, [{ id: 'one', code: 'S01', src: 'tall.jpg', desc: 'A lighthouse', duration: 4, vo }]);
  await writeFile(join(folder, 'tall.jpg'), await sharp(await picture(1)).rotate(90).toBuffer());
  const cases: [wish: object, duration: number, ratio: string][] = [
    [{ modelKey: 'veo-3.1-i2v' }, 8, '9:16'],
    [{ modelKey: 'kie:seedance-2-fast-i2v' }, 8, 'adaptive'],
    [{ modelKey: 'veo-3.1-i2v', duration: 4, ratio: '16:9' }, 4, '16:9'],
    // Made from words alone, it has no still to follow.
    [{ modelKey: 'seedance-2-t2v' }, 8, '16:9'],
  ];
  for (const [wish, ...expected] of cases) {
    assert.ok((await clipHandlers(studio).generateVideo({ shotId: 'one', modelKey: '', ...wish })).ok);
    const { duration, ratio, aspect_ratio: shape } = providers.orders.at(-1)!.input;
    assert.deepEqual([duration, ratio ?? shape], expected, JSON.stringify(wish));
  }
});

test('many clips are as long as their shots and lines need', async (t) => {
  const line = 'Nobody has lit the lamp up there since the storm took the bridge away';
  const short = 'Who lit the lamp up there last night?';
  const { folder, providers, studio, shotNow, seen } = await filmAtWork(t, [{ id: 'one', code: 'S01', desc: 'Rain', duration: 7 }]);
  await writeFile(join(folder, 'line.mp3'), await sound());
  const slow = { id: 'slow', name: 'Slow', profile: { voPad: 1 } };
  await writeFile(learnedStylesFile(studio.userData), JSON.stringify([slow]));
  const recorded = { vo: line, voAudio: 'line.mp3', voAudioFor: '' };
  const cases: [shot: Partial<Shot>, cutGenre: string, length: number][] = [
    [{ duration: 3 }, 'uniform', 5], [{ duration: 4, vo: line }, 'uniform', 10], [{ duration: 12 }, 'uniform', 10],
    [{ vo: short }, 'uniform', 5], [{ vo: short }, 'drama', 10], [{ vo: short }, 'learned:slow', 10],
    [recorded, 'drama', 5], [{ ...recorded, voAudioFor: 'other words' }, 'uniform', 10],
  ];
  const model = { durations: [10, 5] } as unknown as VideoModel;
  for (const [given, cutGenre, length] of cases) {
    const shot = { id: 'x', duration: 3, vo: '', voAudio: '', voAudioFor: '', ...given } as Shot;
    assert.deepEqual(await clipSeconds(studio, { folder, proj: { cutGenre, timeline: { videoClips: [], overlayClips: [], audioTracks: [] } } }, [shot], model), [length], JSON.stringify([given, cutGenre]));
  }

  const answer = await clipHandlers(studio).generateVideoBatch({ shots: await seen('one', 'gone'), modelKey: 'seedance-2-t2v' });
  assert.ok(answer.ok);
  const { success: [made], ...others } = answer.results;
  assert.deepEqual([made?.shotId, made?.file], ['one', (await shotNow()).video]);
  assert.deepEqual(others, { failed: [], leftOut: [{ shotId: 'gone', code: '' }], cancelled: false });
  assert.equal(providers.orders[0]!.input.duration, 7);
});

test('a shot whose clip is being made gets no second one from a batch, nor the other way round', async (t) => {
  const { providers, studio, seen } = await filmAtWork(t, [{ id: 'one', code: 'S01', desc: 'Rain' }, { id: 'two', code: 'S02', desc: 'Snow' }]);
  const { generateVideo, generateVideoBatch } = clipHandlers(studio);
  const modelKey = 'seedance-2-t2v';
  const both = gate();
  providers.next('poll', { until: both.opened }, { until: both.opened });
  const single = generateVideo({ shotId: 'one', modelKey });
  await providers.once('poll');
  const batch = generateVideoBatch({ shots: await seen('one', 'two', 'two'), modelKey });
  await providers.once('poll', 2);
  assert.match(JSON.stringify(await generateVideo({ shotId: 'two', modelKey })), /already running/);
  both.open();
  const answer = await batch;
  assert.ok((await single).ok && answer.ok);
  const { success, failed } = answer.results;
  assert.deepEqual([success.map(({ code }) => code), failed.map(({ code }) => code), providers.orders.length], [['S02'], ['S01'], 2]);
});

test('clips are offered by whoever has a key, and by the first provider when nobody has', async (t) => {
  const { studio } = await filmAtWork(t, []);
  const { listVideoModels } = clipHandlers(studio);
  const offered = async (): Promise<string> => [...new Set((await listVideoModels()).map(({ provider }) => provider))].join(' ');
  assert.equal(await offered(), 'atlas kie');
  saveProviderKey(studio, 'atlas', '');
  assert.equal(await offered(), 'kie');
  const shared = (await listVideoModels())[0]!;
  assert.equal(videoKeyForConfigured(studio, shared.localKey), shared.key);
  saveProviderKey(studio, 'kie', '');
  assert.equal(await offered(), 'atlas');
});
