import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { bitmap, picture } from '../../test/support/media.ts';
import { startProviders } from '../../test/support/providers.ts';
import { SERVICES } from '../core/services.ts';
import { openWeb, UNSTOPPED, type Step } from '../net/web.ts';
import { modelDefForKey } from '../providers/index.ts';
import { pickCharacterRefs } from '../film/prompts/refSlots.ts';
import { generateAndSave, refEncodingForModel, type ImageGenResult, type StillOrder } from './imageGen.ts';

async function setUp(t: TestContext) {
  const projectFolder = await mkdtemp(join(tmpdir(), 'zemro-stills-'));
  t.after(() => rm(projectFolder, { recursive: true }));
  const providers = await startProviders(t);
  const web = openWeb({ ...SERVICES, ...providers.services }, 0);
  const steps: Step[] = [];
  const stop = new AbortController();
  const run = { ...UNSTOPPED, signal: stop.signal, onProgress: (step: Step): void => void steps.push(step) };
  const make = (order: Partial<StillOrder> = {}): Promise<ImageGenResult> =>
    generateAndSave(
      web,
      { apiKey: 'a-key-of-the-user', modelKey: 'seedream-v5-lite', prompt: 'a lighthouse', projectFolder, shotId: 's1', shotCode: 'Act 1 / Shot 3', ...order },
      run,
    );
  const folder = join(projectFolder, 'ai-generated');
  const photos = (count: number): Promise<string[]> =>
    Promise.all(
      Array.from({ length: count }, async (_, index) => {
        const path = join(projectFolder, `photo${index}.jpg`);
        await writeFile(path, await picture(index));
        return path;
      }),
    );
  return { providers, projectFolder, folder, steps, stop, run, make, photos };
}

test('a bought still lies whole in the film, under a name of its own', async (t) => {
  const { providers, folder, steps, make } = await setUp(t);
  providers.results = 3;
  providers.next('download', { status: 503, body: 'busy' });
  const first = await make({ fileSuffix: '_edit_1.5' });
  assert.deepEqual(first, {
    relativePath: 'ai-generated/act_1___shot_3_s1_edit_15.jpg',
    absolutePath: join(folder, 'act_1___shot_3_s1_edit_15.jpg'),
    modelUsed: 'bytedance/seedream-v5.0-lite',
    modelLabel: 'Seedream v5.0 Lite',
    extraOutputs: [2, 3].map((number) => `${providers.services.atlas}/files/${number}.jpg`),
  });
  assert.deepEqual(await readFile(first.absolutePath), await picture(1));
  assert.deepEqual(steps.map(({ phase }) => phase), ['submitted', 'polling', 'polling', 'downloading']);
  await make({ fileSuffix: '_edit_1.5' });
  assert.deepEqual(await readdir(folder), ['act_1___shot_3_s1_edit_15.jpg', 'act_1___shot_3_s1_edit_15_2.jpg']);
  assert.equal(providers.orders.length, 2);
});

test('references go as the model takes them', async (t) => {
  const { providers, steps, make, photos } = await setUp(t);
  const paths = await photos(5);
  const sent = (): string[] => providers.orders.at(-1)!.input.images as string[];
  // What lies behind the last one that fits is not even looked at.
  await make({ modelKey: 'qwen-image-edit-plus', referenceImagePaths: [...paths.slice(0, 3), 'gone.jpg'], refMaxDim: 320 });
  assert.equal(sent().length, 3);
  const { width } = await sharp(Buffer.from(sent()[0]!.split(',')[1]!, 'base64')).metadata();
  assert.equal(width, 320);
  assert.deepEqual(steps.find(({ phase }) => phase === 'refs-encoded')?.count, 3);

  await make({ referenceImagePaths: paths });
  assert.deepEqual([sent(), steps.find(({ phase }) => phase === 'refs-ignored')], [undefined, { phase: 'refs-ignored', count: 5, model: 'Seedream v5.0 Lite' }]);

  const raw = Array.from({ length: 10 }, (_, index) => `data:image/png;base64,${btoa(String(index))}`);
  await make({ modelKey: 'gpt-image-2-edit', rawImages: raw, referenceImagePaths: ['gone.jpg'] });
  assert.deepEqual(sent(), raw.slice(0, 8));
});

test('too much to carry is left out from the end, never the first', async (t) => {
  const { providers, projectFolder, steps, make } = await setUp(t);
  const noise = join(projectFolder, 'noise.webp');
  // It can't be drawn, so it goes as it is; there is room for two.
  await writeFile(noise, bitmap(2_000_000));
  await make({ modelKey: 'nano-banana-pro-edit-ultra', referenceImagePaths: [noise, noise, noise, noise] });
  assert.equal((providers.orders[0]!.input.images as string[]).length, 2);
  assert.deepEqual(steps.find(({ phase }) => phase === 'refs-budget'), { phase: 'refs-budget', kept: 2, dropped: 2, totalKB: 5208 });
});

test('what can be known before is refused before anything is bought', async (t) => {
  const { providers, projectFolder, stop, make, photos } = await setUp(t);
  const [photo] = await photos(1);
  const notes = join(projectFolder, 'notes.txt');
  await writeFile(notes, 'secret');
  const edit = 'seedream-v5-edit';
  const cases: [order: Partial<StillOrder>, message: string][] = [
    [{ modelKey: 'kie:none' }, 'Unknown model: kie:none'],
    [{ apiKey: '' }, 'No Atlas Cloud API key set'],
    [{ prompt: ' abcd ' }, 'Prompt too short'],
    [{ projectFolder: join(projectFolder, 'gone') }, 'Project folder invalid'],
    [{ modelKey: edit, referenceImagePaths: [] }, 'Model "Seedream v5 Edit (Reference Mode)" needs at least 1 reference image'],
    [{ modelKey: edit, referenceImagePaths: [photo!, '/gone.jpg'] }, 'Reference image not found: /gone.jpg'],
    [{ modelKey: edit, referenceImagePaths: [notes] }, `Reference is not a supported image file: ${notes}`],
  ];
  for (const [order, message] of cases) await assert.rejects(make(order), { message });
  const stopped = make({ modelKey: edit, referenceImagePaths: [photo!] });
  stop.abort();
  await assert.rejects(stopped, { message: 'cancelled' });
  assert.equal(providers.asked.length, 0);
});

test('a result that is no picture is told', async (t) => {
  const { providers, make } = await setUp(t);
  providers.next('download', { body: Buffer.alloc(300) });
  await assert.rejects(make(), { message: 'Job atlas-job-1 — Image was generated but could not be saved to disk: written file is too small (300 bytes)' });
});

test('photos are shared fairly among characters', () => {
  const cast = [['a1', 'a2', 'a3', 'a4', 'a5', 'a6'], ['b1', 'b2', 'b3'], ['c1', 'a1', 'c3', 'c4']];
  assert.deepEqual(pickCharacterRefs(cast, 5), ['a1', 'b1', 'c1', 'a2', 'b2']);
  assert.deepEqual(pickCharacterRefs(cast, 14, 3), ['a1', 'b1', 'c1', 'a2', 'b2', 'a3', 'b3', 'c3']);
  assert.deepEqual(pickCharacterRefs([], 5), []);
});

test('dear models see references larger', () => {
  const encoding = (key: string) => refEncodingForModel(modelDefForKey(key)!).maxDim;
  assert.deepEqual(['gpt-image-2-edit', 'nano-banana-pro-ultra', 'kie:nano-banana-pro', 'kie:nano-banana-2'].map(encoding), [1536, 1536, 1536, 1280]);
});
