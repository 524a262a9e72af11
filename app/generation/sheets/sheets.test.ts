import assert from 'node:assert/strict';
import { cp, mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { filmAtWork } from '../../../test/support/filmAtWork.ts';
import { gate } from '../../../test/support/gate.ts';
import { languageModels } from '../../../test/support/languageModels.ts';
import { picture } from '../../../test/support/media.ts';
import { showFilm, takeOverFilm } from '../../../test/support/openFilm.ts';
import { normalizeProject } from '../../project/normalForm/index.ts';
import { changeProject, loadProject } from '../../project/projectFile/index.ts';
import { leaveProject } from '../../session.ts';
import { plateFor } from '../../film/prompts/shotReferences.ts';
import { saveApiKey } from '../../settings/keyVault.ts';
import { castHandlers } from '../cast/castHandlers.ts';
import { makeSheet } from './index.ts';
import { makeSheetInFilm } from './intoFilm.ts';
import type { SheetCall } from './plan.ts';
import { sheetHandlers } from './sheetHandlers.ts';
import type { KeptSheet, Sheet, SheetProgress, SheetWish } from './types.ts';

const MODELS = { modelKey: 'seedream-v5-lite', editModelKey: 'gpt-image-2-edit' };

async function atDesk(t: TestContext) {
  const models = await languageModels(t);
  const desk = await filmAtWork(t, [{ id: 'one', code: 'S1' }], {}, models.services);
  saveApiKey(desk.studio, 'a-key');
  const steps: SheetProgress[] = [];
  return {
    ...desk, models, steps,
    look: (look: object) => models.reply(/return STRICT JSON/, { text: `\`\`\`json\n${JSON.stringify(look)}\n\`\`\`` }),
    make: (wish: SheetWish) => makeSheet(desk.studio, desk.studio.session.film!, { ...MODELS, ...wish }, (step) => steps.push(step)),
    pictures: async () => (await readdir(join(desk.folder, 'ai-generated')).catch(() => [])).sort(),
  };
}

const told = ({ results }: Sheet): string[] => results.map((result) => `${result.view}: ${'path' in result ? 'made' : result.error.replace(/.*(refused).*/, '$1')}`);

test('an empty account is asked for no further view', async (t) => {
  const { look, make, providers } = await atDesk(t);
  look({ name: 'Mara', description: 'a woman' });
  providers.next('order', {}, { status: 402, body: { code: 402, msg: 'refused' } });
  const sheet = await make({ concept: 'a detective', views: ['front', 'side', 'back'] });
  assert.ok(sheet.ok, JSON.stringify(sheet));
  assert.deepEqual([told(sheet), providers.orders.length], [['front: made', 'side: refused', 'back: refused'], 1]);
});

test('a person’s views are made from the first one, and a failed one costs the others nothing', async (t) => {
  const { folder, look, make, models, providers, steps, studio } = await atDesk(t);
  const name = 'Détective & <Noir> of the Seventh Precinct, weathered and tired';
  look({ name, description: 'a woman in a charcoal coat', views: { side: 'The woman from her left side' } });
  providers.next('order', {}, { status: 451, body: { code: 451, msg: 'refused' } });
  const sheet = await make({ concept: 'a detective', views: ['side', 'back', 'front', '../', 'face-closeup'] });
  assert.ok(sheet.ok, JSON.stringify(sheet));
  assert.deepEqual(told(sheet), ['front: made', 'side: refused', 'back: made', 'face-closeup: made']);
  assert.equal(sheet.name, name.slice(0, 60));
  const [cover, front, back] = sheet.references;
  assert.match(cover!, /^ai-generated\/charsheet-d-tective-noir-of-the-[a-z0-9]{8}_SHEET\.jpg$/);
  assert.deepEqual([front, back], [cover!.replace('SHEET', 'front'), cover!.replace('SHEET', 'back')]);
  const { width, height } = await sharp(await readFile(join(folder, cover!))).metadata();
  assert.deepEqual([width, height], [3184, 1214]);

  const [first, , third] = providers.orders;
  assert.equal(first!.input.prompt, 'a woman in a charcoal coat — front view, full body, neutral A-pose, facing camera');
  assert.deepEqual([first!.model, third!.model].map((model) => /edit/.test(model)), [false, true]);
  assert.deepEqual((await loadProject(folder)).budget.byModel, { 'Seedream v5.0 Lite': 0.003, 'GPT Image 2 Edit (Reference Mode)': 0.02 });
  assert.equal(models.asked[0]!.body.max_tokens, 6000);
  assert.deepEqual(steps.map((step) => ('view' in step ? `${step.view} ${step.current}/${step.total}` : step.phase)), [
    'thinking', 'front 1/4', 'side 2/4', 'back 3/4', 'face-closeup 4/4', 'done',
  ]);

  // Paid for, and nobody's yet.
  const { listKeptSheets } = sheetHandlers(studio);
  assert.deepEqual(await listKeptSheets(), [{ name: sheet.name, description: sheet.description, references: sheet.references }]);
  await castHandlers(studio).saveCharacter({ name: 'Detective', references: sheet.references });
  assert.deepEqual(await listKeptSheets(), []);
});

test('stopped during the third view, a sheet has three, and a second one is refused meanwhile', async (t) => {
  const { folder, look, make, pictures, providers, studio } = await atDesk(t);
  look({ name: 'Tom', description: 'a man of 61', views: {} });
  const third = gate();
  providers.next('download', {}, {}, { until: third.opened });
  const making = make({ concept: 'a man' });
  await providers.once('download', 3);
  assert.match(JSON.stringify(await make({ concept: 'another' })), /already being generated/);
  // Nobody can take an unfinished sheet, but whoever loses the power finds it at the next start.
  const note = (await pictures()).find((name) => name.endsWith('.json'));
  assert.match(await readFile(join(folder, 'ai-generated', note!), 'utf8'), /_front\.jpg.*_three-quarter\.jpg/s);
  assert.deepEqual(await sheetHandlers(studio).listKeptSheets(), []);
  await sheetHandlers(studio).cancelCharacterSheet();
  third.open();
  const sheet = await making;
  assert.ok(sheet.ok);
  assert.deepEqual(told(sheet), ['front: made', 'three-quarter: made', 'side: made', 'back: cancelled', 'full-body: cancelled', 'face-closeup: cancelled']);
  assert.deepEqual([providers.orders.length, sheet.references.length], [3, 4]);
});

test('a picture becomes the first view, and needs no model of its own', async (t) => {
  const { folder, look, make, models, providers } = await atDesk(t);
  look({ name: '«Ж»', description: 'a man in oilskins', views: {} });
  await mkdir(join(folder, 'refs'));
  await writeFile(join(folder, 'refs/Me.JPG'), await picture(1));
  const sheet = await make({ seedImage: 'refs/Me.JPG', views: ['front', 'side'], modelKey: '' });
  assert.ok(sheet.ok);
  const [front] = sheet.results;
  assert.ok(front && 'path' in front && front.fromSeed);
  assert.match(front.path, /\/charsheet-character-[a-z0-9]+_front\.jpg$/);
  assert.deepEqual(await readFile(join(folder, front.path)), await picture(1));
  assert.equal(providers.orders.length, 1);
  assert.match(JSON.stringify(models.asked[0]!.body), /"media_type":"image\/jpeg"/);
});

test('a sheet for somebody of the cast shows their photo from all sides, in place of their earlier sheet', async (t) => {
  const { folder, look, providers, studio } = await atDesk(t);
  look({ name: 'A keeper', description: 'a woman in oilskins', views: {} });
  await mkdir(join(folder, 'characters'));
  await writeFile(join(folder, 'characters/me.jpg'), await picture(1));
  const earlier = 'ai-generated/charsheet-mara-1_front.jpg';
  await changeProject(folder, ({ characters }) => {
    characters.push(...normalizeProject({
      characters: [{ id: 'm', name: 'Mara', references: [earlier, 'characters/me.jpg'] }, { id: 't', name: 'Tom', description: 'a tall man' }],
    }).characters);
  });
  const views = ['front', 'side'];
  const made = await sheetHandlers(studio).generateCharacterSheet({ ...MODELS, charId: 'm', concept: 'a keeper', views });
  assert.ok(made.ok, JSON.stringify(made));
  assert.deepEqual([made.name, made.unsaved, providers.orders.length], ['Mara', undefined, 1]);
  const people = async () => (await loadProject(folder)).characters;
  assert.deepEqual((await people())[0]!.references, [...made.references, 'characters/me.jpg']);
  assert.deepEqual(await readFile(join(folder, made.references[1]!)), await picture(1));

  // The one of this name gets it, also where a model would name them otherwise.
  for (const name of ['TOM', 'Tom (as a child)']) {
    const sheet = await makeSheetInFilm(studio, studio.session.film!, { ...MODELS, concept: 'a man', views, name }, { onProgress: () => undefined });
    assert.ok(sheet.ok, JSON.stringify(sheet));
  }
  assert.deepEqual((await people()).map(({ name, description, references }) => [name, description, references.length]), [
    ['Mara', 'a woman in oilskins', 4], ['Tom', 'a tall man', 3], ['Tom (as a child)', 'a woman in oilskins', 3],
  ]);
});

test('whoever asks again for a sheet gets what it lacks, and any other call makes a whole one in its place', async (t) => {
  const { folder, look, providers, studio } = await atDesk(t);
  look({ name: 'Somebody', description: 'a woman in oilskins', views: {} });
  await mkdir(join(folder, 'characters'));
  await writeFile(join(folder, 'characters/me.jpg'), await picture(1));
  await sharp(await picture(1)).avif().toFile(join(folder, 'characters/pier.avif'));
  await changeProject(folder, (project) => {
    const { characters, locations } = normalizeProject({
      characters: [{ id: 'l', name: 'Lisa Berg', references: ['characters/me.jpg'] }, { id: 't1', name: 'Tom Reed' }, { id: 't2', name: 'Tom Hale' }],
      locations: [{ id: 'q', name: 'Quay' }, { id: 'p', name: 'Pier', references: ['characters/pier.avif'] }],
    });
    Object.assign(project, { characters, locations });
  });
  const ask = (wish: SheetCall) => makeSheetInFilm(studio, studio.session.film!, { ...MODELS, ...wish }, { onProgress: () => undefined });
  const refused = { status: 451, body: { code: 451, msg: 'refused' } };
  const lisa = { name: 'Lisa', concept: 'a keeper' };
  const quay: SheetCall = { kind: 'location', name: 'quay', concept: 'a quay' };
  const steps: [why: string, wish: SheetCall, orders: number, views: string[], answers?: object[]][] = [
    ['it breaks off', { ...lisa, views: ['front', 'side', 'back'] }, 1, ['SHEET', 'front', 'back'], [refused]],
    ['the same call, by the name in its answer', { ...lisa, name: 'Lisa Berg', views: ['back', 'side', 'front'] }, 1, ['2_SHEET', 'front', 'back', 'side']],
    ['a view more', { ...lisa, views: ['expression-smile', 'side'] }, 1, ['3_SHEET', 'front', 'back', 'side', 'expression-smile']],
    ['the same call once it is whole', { ...lisa, views: ['front', 'side', 'back'] }, 2, ['SHEET', 'front', 'side', 'back']],
    ['it breaks off', { ...quay, views: ['establishing', 'detail', 'reverse'] }, 2, ['SHEET', 'establishing', 'reverse'], [{}, refused]],
    ['what is left to order', { ...quay, views: ['detail'] }, 1, ['2_SHEET', 'establishing', 'reverse', 'detail']],
    ['the first call, which wants no more', { ...quay, views: ['establishing', 'detail'] }, 2, ['SHEET', 'establishing', 'detail']],
  ];
  for (const [why, wish, orders, views, answers = []] of steps) {
    providers.orders.length = 0;
    providers.next('order', ...answers);
    const sheet = await ask(wish);
    assert.ok(sheet.ok, JSON.stringify(sheet));
    const { characters: [owner, ...others], locations: [place] } = await loadProject(folder);
    const pictures = (wish.kind ? place! : owner!).references.filter((path) => path !== 'characters/me.jpg');
    assert.deepEqual(pictures.map((path) => path.replace(/^[^_]*_|\.jpg$/g, '')), views, why);
    assert.equal(providers.orders.length, orders, why);
    assert.deepEqual([new Set(pictures.map((path) => path.split('_')[0])).size, others.length], [1, 2], why);
  }
  providers.orders.length = 0;
  const pier = await ask({ kind: 'location', name: 'Pier', concept: 'a pier', views: ['reverse', 'detail'] });
  assert.deepEqual([pier.ok && told(pier), providers.orders.length], [['establishing: made', 'reverse: made', 'detail: made'], 2], 'its photo is neither of them');

  const { length } = providers.asked;
  for (const [wish, why] of [
    [{ ...lisa, views: ['side'] }, /has these views already: side\..*front/],
    [{ ...lisa, name: 'Tom' }, /Tom Reed \(t1\), Tom Hale \(t2\)/],
    [{ concept: 'x', charId: 'gone' }, /deleted/],
  ] as [SheetCall, RegExp][]) assert.match(JSON.stringify(await ask(wish)), why);
  assert.equal(providers.asked.length, length);
  assert.deepEqual((await readdir(folder)).filter((name) => name.includes('sheets')), []);
});

test('a sheet that the board had begun when the studio was killed goes on from the desk', async (t) => {
  const { folder, look, providers, studio } = await atDesk(t);
  look({ name: 'Mara', description: 'a woman in a grey coat', views: {} });
  const { generateCharacterSheet: order, listKeptSheets } = sheetHandlers(studio);
  const wish = { ...MODELS, concept: 'a detective', views: ['front', 'side', 'back', 'expression-smile'] };
  const third = gate();
  providers.next('download', {}, {}, { until: third.opened });
  const making = order(wish);
  await providers.once('download', 3);
  const asItWas = join(folder, '../as-it-was');
  await cp(folder, asItWas, { recursive: true });
  third.open();
  await making;

  showFilm(studio, asItWas);
  providers.orders.length = 0;
  assert.match(JSON.stringify(await order(wish)), /“Mara” .*waits in the Characters Library/);
  const [{ name, description, references }] = (await listKeptSheets()) as [KeptSheet];
  const mara = await castHandlers(studio).saveCharacter({ name, description, references });
  assert.ok(mara.ok);
  assert.equal(providers.orders.length, 0);
  // The desk has a person’s description, and no field for other words or views.
  const rest = await order({ ...MODELS, concept: description, charId: mara.id });
  assert.ok(rest.ok, JSON.stringify(rest));
  assert.deepEqual([providers.orders.length, (await loadProject(asItWas)).characters[0]!.references.length], [5, 8]);
});

test('all views of a room are there for its shots', async (t) => {
  const { look, make, providers } = await atDesk(t);
  look({ name: 'Diner', description: 'a narrow diner', views: {} });
  const sheet = await make({ kind: 'location', concept: 'a diner' });
  assert.ok(sheet.ok);
  assert.deepEqual([sheet.kind, providers.orders.length, sheet.references.length], ['location', 7, 8]);
  const place = { id: 'd', name: sheet.name, description: sheet.description, references: sheet.references };
  const plate = (cameraType: string) => /_([a-z-]+)\.jpg$/.exec(plateFor(place, { cameraType } as never)!)?.[1];
  assert.deepEqual([plate('WS'), plate('CU'), plate('AERIAL')], ['establishing', 'detail', 'high-angle']);
});

test('what can’t be made says why before anything is paid for', async (t) => {
  const { folder, make, models, pictures, providers } = await atDesk(t);
  await writeFile(join(folder, 'clip.mp4'), 'a clip');
  await writeFile(join(folder, 'fake.png'), 'no picture');
  const cases: [SheetWish, RegExp][] = [
    [{}, /^Describe the character or pick/],
    [{ kind: 'location' }, /^Describe the room/],
    [{ seedImage: 'clip.mp4' }, /not found or not an image: clip\.mp4/],
    [{ seedImage: 'fake.png' }, /^Could not read the reference image/],
    [{ concept: 'x', modelKey: '' }, /^No front image model/],
    [{ concept: 'x', modelKey: 'toString' }, /^Unknown image model: toString/],
    [{ concept: 'x', editModelKey: 'nobody:edit' }, /^Unknown reference model/],
    [{ concept: 'x', editModelKey: '' }, /^Seedream v5\.0 Lite can't see the first view/],
    [{ concept: 'x', modelKey: 'fal:flux-dev' }, /^No fal.*key set \(for image generation\)/],
  ];
  for (const [wish, error] of cases) {
    const answer = await make(wish);
    assert.match(answer.ok ? '' : answer.error, error);
  }
  for (const [error, told] of [
    [{ status: 401, type: 'authentication_error', message: 'invalid x-api-key' }, /key was rejected/],
    [{ status: 400, type: 'invalid_request_error', message: 'Your credit balance is too low' }, /no API credit/],
  ] as const) {
    models.reply(/return STRICT JSON/, { error });
    assert.match(JSON.stringify(await make({ concept: 'x' })), told);
  }
  assert.deepEqual([providers.orders.length, await pictures()], [0, []]);
});

test('nobody is described for a film that somebody else has taken over', async (t) => {
  const { folder, make, models } = await atDesk(t);
  await takeOverFilm(folder);
  const taken = await make({ concept: 'a man' });
  assert.ok(!taken.ok);
  assert.match(taken.endedBy!, /^Another copy of the studio works on this film now/);
  assert.equal(models.asked.length, 0);
});

test('when the film is left, what was made by then waits in its folder', async (t) => {
  const { folder, look, make, pictures, providers, studio } = await atDesk(t);
  look({ name: 'Tom', description: 'a man of 61', views: {} });
  providers.polls = 0;
  providers.next('poll', {}, {}, undefined);
  const making = make({ concept: 'a man' });
  await providers.once('poll', 3);
  await leaveProject(studio);
  const sheet = await making;
  assert.ok(sheet.ok);
  assert.deepEqual([providers.orders.length, sheet.references.length, (await pictures()).length], [3, 3, 4]);
  assert.match(await readFile(join(folder, sheet.references[0]!.replace('_SHEET.jpg', '.json')), 'utf8'), /"name": "Tom"/);
});
