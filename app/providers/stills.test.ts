/*
 * Sends whole orders through the adapters of Atlas, fal, Freepik and kie to services run by
 * startProviders, then checks what was asked, how often, and what the caller is told when
 * something fails. Each test calls setUp for services and records of its own. A test queues
 * answers with providers.next before it orders, and afterwards reads providers.asked, orders and
 * uploads. Much of it guards money: an order that may have been taken must not be placed twice.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { test, type TestContext } from 'node:test';
import { startProviders, WRONG_KEY } from '../../test/support/providers.ts';
import { SERVICES } from '../core/services.ts';
import type { Dict } from '../core/values.ts';
import { isPointless } from '../net/orders.ts';
import { hasJobFailed } from '../net/poll.ts';
import { openWeb, UNSTOPPED } from '../net/web.ts';
import type { ImageOrder } from './adapters.ts';
import { matteVideo, sam2ClickMatte } from './fal/clips.ts';
import { providerForModelKey, splitModelKey } from './index.ts';

const KEY = 'a-key-of-the-user';

async function setUp(t: TestContext) {
  const providers = await startProviders(t);
  // The addresses from startProviders are spread last, so they replace those in SERVICES.
  const web = openWeb({ ...SERVICES, ...providers.services }, 0);
  const steps: Dict[] = [];
  const stop = new AbortController();
  // UNSTOPPED comes first so that the signal and the progress callback here win over its own.
  // Through them a test can abort a run by stop and read its progress in steps.
  const run = { ...UNSTOPPED, signal: stop.signal, onProgress: (step: Dict) => void steps.push(step) };
  // The adapter gets the key without its provider. What is given is spread last, so a case can
  // replace even the prompt.
  const order = (modelKey: string, given: Partial<ImageOrder> = {}, apiKey = KEY): Promise<string[]> =>
    providerForModelKey(modelKey)!.generate(web, apiKey, { localKey: splitModelKey(modelKey).localKey, prompt: 'a lighthouse', ...given }, run);
  // Counts requests, refused ones included, while providers.orders holds only the orders that were
  // taken. Comparing the two shows whether something was tried again.
  const times = (step: string): number => providers.asked.filter((asked) => asked.step === step).length;
  return { providers, web, run, steps, stop, order, times };
}

/**
 * Each picture has its own content, so a test can tell whether pictures were dropped, doubled or
 * put in another order.
 */
const pictures = (count: number): string[] => Array.from({ length: count }, (_, index) => `data:image/jpeg;base64,${btoa(`picture ${index}`)}`);

test('a still is ordered in the fields its model takes', async (t) => {
  const { providers, order } = await setUp(t);
  const [one, two] = pictures(2);
  const prompt = 'a lighthouse';
  // A case spreads this first and then names its own fields, which replace these where they share
  // a name, as output_format does for the PNG.
  const atlas = { prompt, output_format: 'jpeg', enable_base64_output: false };
  const shaped = (ratio: string, words = prompt): string => {
    // The words are cut to make room for the shape, so a long prompt can't push it out. With 16:9
    // the added sentence has 41 characters, and of 5000 letters the first 3959 stay, 4000 in all.
    const shape = `. The aspect ratio of the picture is ${ratio}`;
    return words.slice(0, 4000 - shape.length) + shape;
  };
  const falFlux = { prompt, output_format: 'jpeg', num_images: 1 };
  // The last column is the entire input, so a field too many fails as well: a picture given to a
  // model that takes none must not show up. Sizes a model lacks become its default, as 1920*1080
  // becomes 2848*1600. Surplus pictures are cut: of 11, fal:uni-1 sends 9, and its edit form sends
  // the first as image_url and the next 7 as references.
  const cases: [modelKey: string, given: Partial<ImageOrder>, model: string, input: Dict][] = [
    ['seedream-v5-lite', { size: '1920*1080' }, 'bytedance/seedream-v5.0-lite', { ...atlas, size: '2848*1600' }],
    ['nano-banana-pro', { size: '9:16', extra: { output_format: 'png' } }, 'google/nano-banana-pro/text-to-image', { ...atlas, output_format: 'png', aspect_ratio: '9:16', resolution: '4k' }],
    ['gpt-image-2-edit', { images: [one!] }, 'openai/gpt-image-2/edit', { ...atlas, images: [one], size: '1536x1024' }],
    ['gpt-image-2', { size: '1440x2560' }, 'openai/gpt-image-2/text-to-image', { ...atlas, size: '1024x1536' }],
    // The service itself takes a single picture here, and a shape only in words.
    ['seedream-v5-edit', { images: [one!] }, 'bytedance/seedream-v5.0-lite/edit', { ...atlas, image: one, prompt: shaped('16:9') }],
    ['seedream-v5-edit', { size: '1600*2848', images: [one!, two!] }, 'bytedance/seedream-v5.0-lite/edit-sequential', { ...atlas, images: [one, two], prompt: shaped('9:16') }],
    ['seedream-v5-edit', { images: [one!], prompt: 'a'.repeat(5000) }, 'bytedance/seedream-v5.0-lite/edit', { ...atlas, image: one, prompt: shaped('16:9', 'a'.repeat(5000)) }],
    ['fal:flux-dev', { size: '1024*1280', images: [one!] }, 'fal-ai/flux/dev', { ...falFlux, image_size: { width: 1024, height: 1280 } }],
    ['fal:recraft-v3', { size: '768*1344' }, 'fal-ai/recraft/v3/text-to-image', { prompt, image_size: { width: 768, height: 1344 } }],
    ['fal:uni-1', { size: '1024*1280', images: pictures(11) }, 'luma/agent/uni-1/v1/text-to-image',
      { prompt, output_format: 'jpeg', aspect_ratio: '2:3', reference_image_urls: pictures(9) }],
    ['fal:uni-1-edit', { images: pictures(11) }, 'luma/agent/uni-1/v1/edit',
      { prompt, image_url: one, reference_image_urls: pictures(8).slice(1) }],
    ['freepik:mystic', { size: '2848*1600', images: [one!] }, 'mystic', { prompt, aspect_ratio: 'widescreen_16_9', resolution: '2k' }],
    ['freepik:flux-dev', { size: 'social_story_9_16' }, 'text-to-image/flux-dev', { prompt, aspect_ratio: 'social_story_9_16' }],
    ['kie:seedream-5-5-text-to-image', { size: '4:3|4K', images: [one!] }, 'seedream/5-5-text-to-image', { prompt, aspect_ratio: '16:9', size: '2K' }],
    ['kie:z-image', {}, 'z-image', { prompt, aspect_ratio: '16:9' }],
    ['kie:nano-banana-2-1', { size: '4:3|2K', images: ['https://files.example/a.jpg'] }, 'nano-banana-2-1',
      { prompt, aspect_ratio: '4:3', resolution: '2K', output_format: 'png', image_input: ['https://files.example/a.jpg'] }],
  ];
  for (const [modelKey, given, model, input] of cases) {
    const results = await order(modelKey, given);
    assert.match(results[0]!, /\.jpg$/, modelKey);
    const ordered = providers.orders.at(-1)!;
    assert.deepEqual({ model: ordered.model, input: ordered.input }, { model, input }, modelKey);
  }
  // One order taken for each case, even where a model was first asked in a form that it refused.
  assert.equal(providers.orders.length, cases.length);
  // The pictures that are used travel inside the order as data URLs, or have a web address
  // already, so there is nothing to upload.
  assert.equal(providers.uploads.length, 0);
});

test('fal says whether a result that failed is worth another question', async (t) => {
  const { providers, order, times } = await setUp(t);
  // Both answers are the same HTTP 500 and differ only in this header, so it alone decides: after
  // "true" the result is asked for again, after "false" the failure is final, which makes two
  // questions.
  const broken = (retryable: string) => ({ status: 500, headers: { 'X-Fal-Retryable': retryable }, body: { detail: 'worker lost' } });
  providers.next('result', broken('true'), broken('false'));
  await assert.rejects(order('fal:flux-dev'), { message: /^fal Result failed: HTTP 500 — worker lost$/ });
  assert.equal(times('result'), 2);
});

test('a form that a model has refused is not sent to it again', async (t) => {
  const { order, times } = await setUp(t);
  for (let count = 0; count < 3; count++) await order('seedream-v5-edit', { images: pictures(1) });
  // Three orders that were taken and two forms refused along the way make 5. Were the refusals
  // forgotten, each call would go through them again, 9 requests in all.
  assert.equal(times('order'), 5);
});

test('references reach kie by addresses of their own, in order, or nothing is bought', async (t) => {
  const { providers, order, steps, times } = await setUp(t);
  const edit = 'kie:seedream-5-5-image-to-image';
  // Both refusals stand in the code of the body and mean haste, though only one says 429. They
  // have to be waited out, since the order needs an address for both pictures.
  providers.next('upload', { body: { code: 429, msg: 'slow down' } }, { body: { code: 1, msg: 'The call frequency is too high' } });
  await order(edit, { images: pictures(2) });
  assert.deepEqual(providers.uploads.map(({ bytes }) => String(bytes)), ['picture 0', 'picture 1']);
  assert.equal(new Set(providers.uploads.map(({ name }) => name)).size, 2);
  // The addresses must follow the order of the pictures given, as a prompt may speak of the first
  // or second one.
  assert.deepEqual(providers.orders[0]!.input.image_urls, providers.uploads.map(({ address }) => address));
  assert.deepEqual(steps[0], { phase: 'uploading-refs', count: 2 });

  const refused = { body: { code: 402, msg: 'No credits' } };
  providers.next('upload', refused);
  await assert.rejects(order(edit, { images: pictures(3) }), { message: /^kie\.ai: reference image 1 of 3 could not be uploaded — generation aborted/ });
  await assert.rejects(order(edit), { message: /needs at least one reference image$/ });
  // Still the one order from the start of the test: neither the failed upload nor the missing
  // reference got as far as buying.
  assert.equal(times('order'), 1);
});

test('what is paid for is found again, and never bought twice', async (t) => {
  const { providers, order, times } = await setUp(t);
  const unknown = { status: 404, body: { code: 404, msg: 'not found' } };
  const busy = { status: 503, body: 'busy' };
  // Answers to the first polls after an order is taken. Even a 404 for the new job is no reason to
  // give up or order anew: the adapter keeps asking until the job is done.
  const faults: [modelKey: string, ...polls: { status?: number; body: unknown }[]][] = [
    ['seedream-v5-lite', unknown, unknown, busy],
    ['fal:flux-dev', busy, busy],
    ['freepik:mystic', busy],
    ['kie:z-image', { body: { code: 455, msg: 'maintenance' } }, { body: { code: 500, msg: 'fault' } }],
  ];
  for (const [index, [modelKey, ...polls]] of faults.entries()) {
    providers.next('poll', ...polls);
    assert.equal((await order(modelKey)).length, 1, modelKey);
    // One order more per model, however many polls went wrong.
    assert.equal(times('order'), index + 1);
  }
  for (const [modelKey] of faults) {
    const before = times('order');
    // A 500 leaves open whether the order was taken, so it is reported and not sent again.
    providers.next('order', { status: 500, body: 'out of order' });
    await assert.rejects(order(modelKey), { message: /(HTTP 500|submit failed).*out of order/ });
    assert.equal(times('order'), before + 1, modelKey);
  }
  // Turned away for haste, an order has bought nothing.
  providers.next('order', { body: { code: 429, msg: 'slow down' } });
  await order('kie:z-image');
  // Four from the first loop, none from the second, and one here, where the 429 was followed by a
  // second try.
  assert.equal(providers.orders.length, 5);
});

test('an order whose line was cut may have been taken, and one that never left has not', async (t) => {
  const { run } = await setUp(t);
  // The line is cut once data has come in, so the request has arrived but gets no answer.
  const server = createServer((line) => line.once('data', () => line.destroy())).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const web = openWeb({ ...SERVICES, atlas: address, fal: address, freepik: address, kie: address }, 0);
  // A function, since the same four orders are placed twice: while the server cuts lines and after
  // it has closed. Catching each failure as text lets Promise.all gather all four instead of
  // rejecting at the first.
  const failures = () =>
    Promise.all(
      ['seedream-v5-lite', 'fal:flux-dev', 'freepik:mystic', 'kie:z-image'].map((key) =>
        providerForModelKey(key)!.generate(web, KEY, { localKey: splitModelKey(key).localKey, prompt: 'a lighthouse' }, run).catch(String),
      ),
    );
  for (const failure of await failures()) assert.match(String(failure), /^Error: Request error: .*may have arrived, and be billed/);
  await new Promise((closed) => server.close(closed));
  // Now nothing listens at the port and no order can have left. The pattern ends right behind the
  // host, so no warning of a bill may follow.
  for (const failure of await failures()) assert.match(String(failure), /^Error: Request error: .*ECONNREFUSED [^—]* — host: 127\.0\.0\.1$/);
});

test('a refusal is told in the words of the service', async (t) => {
  const { providers, order } = await setUp(t);
  // Without an answer the order is taken and the job itself fails with the fault "too dark". With
  // one, the named step is answered so, by default the order.
  type Case = [modelKey: string, message: RegExp, answer?: { status?: number; body: unknown }, step?: 'order' | 'result'];
  const cases: Case[] = [
    ['seedream-v5-lite', /^Atlas generation failed: too dark$/],
    ['fal:flux-dev', /^fal Result failed: HTTP 422 — body\.prompt: too dark — \{/],
    ['freepik:mystic', /^Freepik generation failed: .*FAILED/],
    ['kie:z-image', /^kie\.ai generation failed: too dark$/],
    ['seedream-v5-lite', /^Atlas Submit failed: HTTP 402 — .*no credit/, { status: 402, body: { code: 402, msg: 'no credit' } }],
    ['fal:flux-dev', /^fal Submit failed: User is locked\. Reason: Exhausted balance\.$/,
      { status: 403, body: { detail: 'User is locked. Reason: Exhausted balance.' } }],
    ['fal:flux-dev', /flagged by the content filter/, { body: { images: [{ url: 'https://v3.fal.media/black.jpg' }], has_nsfw_concepts: [true] } }, 'result'],
    ['freepik:mystic', /^Freepik auth failed \(HTTP 401\) — check key\/host — Get a new key$/, { status: 401, body: { message: 'Get a new key' } }],
    ['kie:z-image', /^kie\.ai auth failed \(HTTP 401\) — check the API key$/, { body: { code: 401, msg: 'You do not have access permissions' } }],
    ['kie:z-image', /^kie\.ai: out of credits — top up at kie\.ai/, { body: { code: 402, msg: 'Insufficient credits' } }],
  ];
  for (const [modelKey, message, answer, step = 'order'] of cases) {
    if (answer) providers.next(step, answer);
    else providers.nextFault = 'too dark';
    await assert.rejects(order(modelKey), { message });
  }
});

test('a picture that a filter has blackened was refused, and is no lost result', async (t) => {
  const { providers, order } = await setUp(t);
  providers.next('result', { body: { images: [{ url: 'https://v3.fal.media/black.jpg' }], has_nsfw_concepts: [true] } });
  // The result arrives without an HTTP error, so only the filter's flag tells that it failed. It
  // must count as a failed job, not as a paid result that could still be fetched.
  await assert.rejects(order('fal:flux-dev'), hasJobFailed);
});

test('a key that its service refuses would fail all other orders too, and a refused picture only itself', async (t) => {
  const { providers, order } = await setUp(t);
  for (const modelKey of ['seedream-v5-lite', 'fal:flux-dev', 'freepik:mystic', 'kie:z-image', 'kie:seedream-5-5-image-to-image']) {
    // The picture is there for the kie model that edits: without a reference it would fail before
    // its key was tried.
    await assert.rejects(order(modelKey, { images: pictures(1) }, WRONG_KEY), isPointless, modelKey);
  }
  providers.next('order', { status: 451, body: { code: 451, msg: 'refused' } });
  // This order must fail too, but in a way that leaves other orders worth trying.
  await assert.rejects(order('seedream-v5-lite'), (error) => !isPointless(error));
});

test('a job that outlasts all patience is named, and a stop ends the wait at once', async (t) => {
  const { providers, order, stop } = await setUp(t);
  providers.polls = Infinity;
  await assert.rejects(order('kie:z-image'), {
    message: 'kie.ai poll timeout — 240s. The job is still running at kie.ai and will be billed. Keep this id to fetch it later: kie-job-1',
  });
  providers.asked.length = 0;
  providers.next('poll', undefined);
  // Not awaited yet, so that the stop can come while the job is being polled.
  const waiting = order('fal:flux-dev');
  await providers.once('poll');
  stop.abort();
  await assert.rejects(waiting, { message: 'cancelled' });
});

test('an order follows Freepik to its new name, and the key goes nowhere else', async (t) => {
  const { providers, order } = await setUp(t);
  // A 308 asks for the same request, method and body included, at another address.
  const moved = (Location: string) => ({ status: 308, headers: { Location }, body: '' });
  providers.next('order', moved(`${providers.services.freepik}/v1/ai/mystic`));
  await order('freepik:flux-dev');
  // The polls must go to the new name too, not only the order.
  assert.equal(providers.asked.at(-1)!.request, 'GET /v1/ai/mystic/freepik-job-1');
  providers.next('order', moved(`${providers.services.fal}/fal-ai/flux/dev`));
  await assert.rejects(order('freepik:mystic'), { message: /^Freepik Submit failed: HTTP 308/ });
  // Only the first order was taken; the one sent on to another service's address ended there.
  assert.equal(providers.orders.length, 1);
});

test('a subject is cut out of a clip', async (t) => {
  const { providers, web, run } = await setUp(t);
  const videoDataUrl = 'data:video/mp4;base64,AAAA';
  const { url, maskUrl } = await matteVideo(web, KEY, { videoDataUrl }, run);
  assert.match(url, /\.mp4$/);
  assert.equal(maskUrl, null);
  // Clicks are tidied for the service: 10.6 is rounded to 11, true becomes 1, and a frame before
  // the start becomes 0.
  await sam2ClickMatte(web, KEY, { videoDataUrl, prompts: [{ x: 10.6, y: 20, label: true, frameIndex: -3 }] }, run);
  assert.deepEqual(providers.orders.at(-1)!.input, { video_url: videoDataUrl, apply_mask: false, prompts: [{ x: 11, y: 20, label: 1, frame_index: 0 }] });
  providers.next('order', { status: 401, body: { detail: 'No user found' } });
  await assert.rejects(matteVideo(web, KEY, { videoDataUrl }, run), { message: 'Invalid fal key (HTTP 401)' });
});

test('an Atlas key is tried with a picture only where its balance is closed', async (t) => {
  const { providers, web, times } = await setUp(t);
  const { testKey } = providerForModelKey('seedream-v5-lite')!;
  assert.deepEqual(await testKey(web, KEY), { ok: true });
  assert.equal(times('order'), 0);
  // The free check is refused, which alone doesn't prove the key bad, so a picture is ordered and
  // its job id comes back as requestId.
  providers.next('other', { status: 403, body: { code: 403, msg: 'forbidden' } });
  assert.deepEqual(await testKey(web, KEY), { ok: true, requestId: 'atlas-job-1' });
});
