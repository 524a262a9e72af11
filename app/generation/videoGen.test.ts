import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { clip, picture, sound } from '../../test/support/media.ts';
import { startProviders } from '../../test/support/providers.ts';
import { SERVICES } from '../core/services.ts';
import { openWeb, UNSTOPPED, type Step } from '../net/web.ts';
import { generateAndSave, lipsyncAndSave, videoEditAndSave, type ClipOrder } from './videoGen.ts';

async function setUp(t: TestContext) {
  const projectFolder = await mkdtemp(join(tmpdir(), 'zemro-clips-'));
  t.after(() => rm(projectFolder, { recursive: true }));
  const providers = await startProviders(t);
  const web = openWeb({ ...SERVICES, ...providers.services }, 0);
  const steps: Step[] = [];
  const stop = new AbortController();
  // The spread supplies the rest of a run; the signal and the progress callback are replaced so
  // that a test can cancel and can see the steps.
  const run = { ...UNSTOPPED, signal: stop.signal, onProgress: (step: Step): void => void steps.push(step) };
  // The space in `S 01` is deliberate input for the file name, which comes out as `s_01_s1…`.
  const shot = { apiKey: 'a-key-of-the-user', projectFolder, shotId: 's1', shotCode: 'S 01', prompt: 'waves roll in' };
  // Text-to-video unless a test names another model, so a bare `make({})` needs no picture.
  const make = (order: Partial<ClipOrder>) => generateAndSave(web, { ...shot, modelKey: 'seedance-2-t2v', ...order }, run);
  const put = async (name: string, bytes: Buffer | string): Promise<string> => {
    await writeFile(join(projectFolder, name), bytes);
    return join(projectFolder, name);
  };
  return { providers, projectFolder, web, steps, stop, run, shot, make, put };
}

/**
 * Decodes the part of the data URL after the comma, which measures the picture as it was sent and
 * not the file on disk.
 */
const widthOf = async (dataUrl: unknown): Promise<number> =>
  (await sharp(Buffer.from(String(dataUrl).split(',')[1]!, 'base64')).metadata()).width;

test('a clip goes on from the frames its model takes, and lies whole in the film', async (t) => {
  const { providers, steps, make, put } = await setUp(t);
  // Wider than the 1920 pixels allowed for a frame, so the widths below prove that both frames
  // were scaled down.
  const wide = await sharp({ create: { width: 2400, height: 1200, channels: 3, background: 'teal' } }).jpeg().toBuffer();
  const firstFramePath = await put('first.jpg', wide);
  // The first address is the clip, and the second comes back as `lastFrameUrl`. With a single
  // result that field is null.
  providers.results = 2;
  const made = await make({ modelKey: 'seedance-2-i2v', firstFramePath, lastFramePath: firstFramePath, duration: 6, fileSuffix: '_k1' });
  assert.deepEqual(
    [made.relativePath, made.modelUsed, made.cost, made.lastFrameUrl],
    ['ai-video/s_01_s1_k1.mp4', 'bytedance/seedance-2.0/image-to-video', 0.56, `${providers.services.atlas}/files/2.mp4`],
  );
  assert.deepEqual(await readFile(made.absolutePath), await clip());
  const { image, last_image, ...words } = providers.orders[0]!.input;
  // The pictures are taken out of the input first, so that the remaining words can be compared
  // exactly.
  assert.deepEqual([await widthOf(image), await widthOf(last_image)], [1920, 1920]);
  assert.deepEqual(words, { prompt: 'waves roll in', duration: 6, resolution: '720p', generate_audio: true });
  // Steps that name a picture are listed by `what`, the others by `phase`. The order shows that
  // both frames are encoded before anything is submitted.
  assert.deepEqual(steps.map(({ phase, what }) => what ?? phase), ['first-frame', 'last-frame', 'submitted', 'polling', 'polling', 'downloading']);

  // Pictures that a model does not take are not even looked at.
  providers.results = 1;
  const { lastFrameUrl } = await make({ modelKey: 'veo-3.1-i2v', firstFramePath, lastFramePath: '/gone.jpg' });
  assert.equal(lastFrameUrl, null);
  // A text-to-video model returns before any path is checked, so missing files do no harm. The
  // keys below also show that an unset duration is not sent.
  await make({ firstFramePath: '/gone.jpg', referenceImagePaths: ['/gone.jpg'] });
  assert.deepEqual(Object.keys(providers.orders[2]!.input), ['prompt', 'resolution', 'generate_audio']);
});

test('references follow the still, and one that is gone leaves its place to the next', async (t) => {
  const { providers, make, put } = await setUp(t);
  const photos = await Promise.all(Array.from({ length: 12 }, async (_, index) => put(`${index}.jpg`, await picture(index))));
  // The still comes first, and eleven of the twelve references given exist. The missing one takes
  // no place, so photos 0 to 8 fill the nine that are sent.
  await make({ modelKey: 'kie:seedance-2-ref2v', firstFramePath: photos[0], referenceImagePaths: [photos[1]!, '/gone.jpg', ...photos.slice(2)] });
  assert.equal(providers.uploads.length, 9);
  // The order of the addresses matters as much as their number, because a prompt can refer to
  // pictures by their position.
  assert.deepEqual(providers.orders[0]!.input.reference_image_urls, providers.uploads.map(({ address }) => address));
});

test('a clip that can not come out is refused before it is paid for', async (t) => {
  const { providers, projectFolder, stop, make, put } = await setUp(t);
  // The cases follow one order through its checks: model, key, folder, prompt and pictures. Each
  // message is matched from its start, so a refusal by a different check would fail the test.
  const cases: [order: Partial<ClipOrder>, message: RegExp][] = [
    [{ modelKey: 'kie:none' }, /^Unknown video model: kie:none$/],
    [{ apiKey: '' }, /^No Atlas Cloud API key set$/],
    [{ projectFolder: join(projectFolder, 'gone') }, /^Project folder invalid$/],
    [{ prompt: ' ' }, /^Seedance 2\.0 · Text → Video needs a prompt\.$/],
    [{ modelKey: 'seedance-2-i2v' }, /^Image-to-video needs the storyboard frame/],
    [{ modelKey: 'seedance-2-i2v', firstFramePath: '/gone.jpg' }, /^Storyboard frame not found: \/gone\.jpg$/],
    [{ modelKey: 'seedance-2-ref2v', referenceImagePaths: ['/gone.jpg'] }, /^Reference-to-video needs the storyboard frame/],
  ];
  for (const [order, message] of cases) await assert.rejects(make(order), { message });
  // Not awaited, so the abort falls while the order is being prepared. The order is valid
  // otherwise, which leaves the signal as the only reason to reject.
  const stopped = make({ modelKey: 'seedance-2-i2v', firstFramePath: await put('first.jpg', await picture(1)) });
  stop.abort();
  await assert.rejects(stopped, { message: 'cancelled' });
  // Covers the whole table and the cancelled order at once.
  assert.equal(providers.asked.length, 0);
});

test('a clip is changed by words', async (t) => {
  const { providers, web, run, shot } = await setUp(t);
  const videoSource = 'https://files.example/clip.mp4';
  const order = { ...shot, modelKey: 'omni-flash-edit', prompt: 'make it night', videoSource, referenceImages: ['data:image/png;base64,AAAA'] };
  // The two edits run one after the other, so the second finds the first file in place and gets
  // `_2` instead of overwriting it.
  const names = [await videoEditAndSave(web, order, run), await videoEditAndSave(web, order, run)].map(({ relativePath }) => relativePath);
  assert.deepEqual(names, ['ai-video/s_01_s1_merge.mp4', 'ai-video/s_01_s1_merge_2.mp4']);
  // The clip goes out as the address it was given, without another upload, and the resolution is
  // filled in from the model.
  assert.deepEqual(providers.orders[0]!.input, {
    prompt: 'make it night', video: videoSource, images: order.referenceImages, resolution: '720p', thinking_level: 'default',
  });
});

test('a still speaks with the voice of its shot, and no other file leaves the machine', async (t) => {
  const { providers, projectFolder, web, run, shot, put } = await setUp(t);
  // The capital extension checks that the type is still recognised: the upload below is
  // `portrait.png` with `image/png`.
  const stillPath = await put('Face.PNG', await sharp(await picture(1)).png().toBuffer());
  const audioPath = await put('vo.mp3', await sound());
  const speak = (files: object) => lipsyncAndSave(web, { ...shot, stillPath, audioPath, ...files }, run);
  const secret = await put('notes.txt', 'secret');
  // Text under a picture's name, which a check of the extension alone would let through.
  const renamed = await put('renamed.jpg', 'secret');
  // Real sound, so only its place outside the film folder can be the reason for the refusal.
  const elsewhere = join(await mkdtemp(join(tmpdir(), 'zemro-elsewhere-')), 'vo.mp3');
  t.after(() => rm(join(elsewhere, '..'), { recursive: true }));
  await writeFile(elsewhere, await sound());
  for (const [files, message] of [
    [{ stillPath: '' }, /^This shot has no still image yet/],
    [{ audioPath: join(projectFolder, 'gone.mp3') }, /^This shot has no voice-over audio yet/],
    [{ stillPath: renamed }, /“renamed\.jpg” is not a picture/],
    [{ audioPath: secret }, /not an audio file/],
    [{ audioPath: elsewhere }, /outside the project folder/],
  ] as const) {
    await assert.rejects(speak(files), { message });
  }
  assert.equal(providers.asked.length, 0);

  const { relativePath } = await speak({});
  // The uploads carry plain names, so `Face.PNG` and `vo.mp3` are not passed on. The portrait goes
  // first, which the destructuring below relies on.
  assert.deepEqual(providers.uploads.map(({ name, type }) => [name, type]), [['portrait.png', 'image/png'], ['voice.mp3', 'audio/mpeg']]);
  const [image, audio] = providers.uploads.map(({ address }) => address);
  assert.deepEqual(providers.orders[0]!.input, { image, audio, resolution: '720p', prompt: shot.prompt });
  // The folder holds the returned clip and nothing else, so no partial file is left over from
  // saving.
  assert.deepEqual(await readdir(join(projectFolder, 'ai-video')), [relativePath.slice('ai-video/'.length)]);
});
