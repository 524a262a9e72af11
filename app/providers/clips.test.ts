import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import { startProviders } from '../../test/support/providers.ts';
import { SERVICES } from '../core/services.ts';
import type { Dict } from '../core/values.ts';
import { openWeb, UNSTOPPED, type Step } from '../net/web.ts';
import type { VideoOrder } from './adapters.ts';
import { splitModelKey, videoProviderForModelKey } from './index.ts';

/**
 * Called anew in each test, since the checks count orders and uploads from zero and expect certain
 * job numbers.
 */
async function setUp(t: TestContext) {
  const providers = await startProviders(t);
  const web = openWeb({ ...SERVICES, ...providers.services }, 0);
  const steps: Step[] = [];
  // The controller is not kept, so nothing can abort this signal and a run ends only by its result
  // or an error.
  const run = { ...UNSTOPPED, signal: new AbortController().signal, onProgress: (step: Step): void => void steps.push(step) };
  // `given` is spread last, so a case may replace the prompt. The blanks around the default prompt
  // show that it is trimmed.
  const order = (modelKey: string, given: Partial<VideoOrder> = {}): Promise<string[]> =>
    videoProviderForModelKey(modelKey)!.generate(web, 'a-key-of-the-user', { localKey: splitModelKey(modelKey).localKey, prompt: ' waves roll in ', ...given }, run);
  return { providers, steps, order };
}

const START = 'https://files.example/start.jpg';
const END = 'https://files.example/end.jpg';
const PICTURE = 'data:image/jpeg;base64,AAAA';

test('a clip is ordered in the fields its model takes', async (t) => {
  const { providers, order } = await setUp(t);
  const prompt = 'waves roll in';
  const frames = { firstFrame: START, lastFrame: END };
  const all = { ...frames, referenceImages: [START], duration: 5, resolution: '720p', ratio: '16:9', generateAudio: false };
  // The comparison is strict, so a field missing from `input` must not be sent. `all` offers more
  // than many models take: kling-2.6-pro-i2v loses the end frame, resolution and ratio, and hailuo
  // cuts 3000 letters to 2000 and keeps only its fixed field beside them.
  const cases: [modelKey: string, given: Partial<VideoOrder>, input: Dict][] = [
    ['seedance-2-i2v', all, { prompt, image: START, last_image: END, duration: 5, resolution: '720p', ratio: '16:9', generate_audio: false }],
    ['seedance-2-ref2v', all, { prompt, reference_images: [START], duration: 5, resolution: '720p', ratio: '16:9', generate_audio: false }],
    ['kling-2.6-pro-i2v', all, { prompt, image: START, duration: 5, sound: false, cfg_scale: 0.5 }],
    ['veo-3.1-t2v', {}, { prompt, generate_audio: true }],
    ['minimax-h3-i2v', { ...all, resolution: '2K' }, { prompt, image: START, end_image: END, duration: 5, resolution: '2K' }],
    ['veo-3.1-t2v', { resolution: '1080p', generateAudio: false }, { prompt, resolution: '1080p', generate_audio: false }],
    ['kling-2.6-pro-t2v', {}, { prompt, sound: true, cfg_scale: 0.5, aspect_ratio: '16:9' }],
    ['kling-2.6-pro-t2v', { ratio: '9:16' }, { prompt, sound: true, cfg_scale: 0.5, aspect_ratio: '9:16' }],
    ['hailuo-2.3-pro-t2v', { ...all, prompt: 'x'.repeat(3000) }, { prompt: 'x'.repeat(2000), enable_prompt_expansion: true }],
    ['kie:wan-3-i2v', { ...all, resolution: '480p' }, { prompt, first_frame_url: START, last_frame_url: END, duration: 5, resolution: '480P', aspect_ratio: '16:9', audio: false }],
    ['kie:seedance-2-5-i2v', { firstFrame: START, resolution: '4k', ratio: '16:9' }, { prompt, first_frame_url: START, resolution: '4k', aspect_ratio: 'adaptive', generate_audio: true }],
    ['kie:kling-4-t2v', { ratio: '2:1' }, { prompt, aspect_ratio: '16:9' }],
    ['kie:kling-4-flash-i2v', { firstFrame: START, lastFrame: PICTURE }, { prompt, first_frame_url: START }],
    ['kie:kling-v3-turbo-i2v', all, { prompt, image_urls: [START], duration: '5', resolution: '720p' }],
  ];
  // The orders run one after another, because `orders.at(-1)` has to be the one just placed.
  for (const [modelKey, given, input] of cases) {
    assert.match((await order(modelKey, given))[0]!, /\.mp4$/, modelKey);
    assert.deepEqual(providers.orders.at(-1)!.input, input, modelKey);
  }
  // Whoever has chosen a size pays for no other one.
  await assert.rejects(order('veo-3.1-t2v', { resolution: '4k' }), /resolution: one of 720p, 1080p/);
  // The refused 4k order is not counted as bought. No upload took place either: the one inline
  // picture was an end frame for kling-4-flash, which does not take it.
  assert.deepEqual([providers.orders.length, providers.uploads.length], [cases.length, 0]);
});

test('a picture that does not reach kie ends the clip before it is bought', async (t) => {
  const { providers, steps, order } = await setUp(t);
  // The refusal stands in the body's `code`, and the message has to pass on both its words and its
  // number.
  providers.next('upload', { body: { code: 402, msg: 'No credits' } });
  await assert.rejects(order('kie:seedance-2-i2v', { firstFrame: PICTURE }), {
    message: /^kie\.ai: the start frame could not be uploaded to kie — clip aborted .* kie said: No credits \(code 402\)$/,
  });
  // The list has one entry, but an empty one, which does not count as a reference.
  await assert.rejects(order('kie:seedance-2-ref2v', { referenceImages: [''] }), { message: /needs at least one reference image\.$/ });
  // An image model needs no prompt by default; this one asks for it with `needsPrompt`, and a
  // blank does not do.
  await assert.rejects(order('minimax-h3-i2v', { firstFrame: START, prompt: ' ' }), { message: /needs a prompt\.$/ });
  assert.equal(providers.orders.length, 0);
  // Only the first order got as far as an upload. The other two failed on their own contents,
  // before any progress was told.
  assert.deepEqual(steps, [{ phase: 'uploading-refs', count: 1 }]);
});

test('a clip that fails, or outlasts all patience, is told in words that help', async (t) => {
  const { providers, order } = await setUp(t);
  // Each service gets two orders, one that fails and one that never ends, and the job numbers run
  // on across both: Atlas has 1 and 2, kie 3 and 4. The 480 seconds are the 240 polls of Atlas,
  // two seconds apart.
  for (const [modelKey, failed, late] of [
    ['seedance-2-t2v', /^Video generation failed: too dark$/, /^Video poll timeout — 480s — the job is still running at the provider and will be billed\. .*: atlas-job-2$/],
    ['kie:seedance-2-t2v', /^kie\.ai video generation failed: too dark$/, /^kie\.ai video poll timeout — 900s\. The job is still running .*: kie-job-4$/],
  ] as const) {
    providers.nextFault = 'too dark';
    await assert.rejects(order(modelKey), { message: failed });
    // With endless polls the job stays unfinished, so the wait runs out. The message must then
    // give the job's id, as the clip is still billed.
    providers.polls = Infinity;
    await assert.rejects(order(modelKey), { message: late });
    // Set back for the next round, whose first job has to reach its failure.
    providers.polls = 1;
  }
});
