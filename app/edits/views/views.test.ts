import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bigFilm } from '../../../test/support/bigFilm.ts';
import { filmOfActs as film } from '../../../test/support/edits.ts';
import type { Dict } from '../../core/values.ts';
import type { Project } from '../../project/records.ts';
import { execView, type ReadContext } from './index.ts';
import { imageReviewTargets } from './selection.ts';

const read = (name: string, input: Dict, context: ReadContext): Dict => execView(name, input, context) as Dict;
const rows = (answer: Dict, list = 'shots'): Dict[] => answer[list] as Dict[];
const codes = (answer: Dict): unknown[] => rows(answer).map(({ code }) => code);

test('what needs a film says so, what needs none answers', () => {
  assert.match(String(read('project_status', {}, {}).error), /^No project is open\. .* create_project/);
  assert.equal(read('constructor', {}, { proj: film([]) }).error, 'Unknown tool: constructor');
  assert.equal(read('list_presets', {}, {}).count, 0);
  const broken = { acts: [{ layers: [{ shots: [{}] }] }] } as unknown as Project;
  assert.equal(typeof read('list_shots', {}, { proj: broken }).error, 'string');
});

test('shots are listed by act, each with what is there and where it plays', () => {
  const proj = film(
    [
      [
        { id: 'a', code: 'S1', desc: 'x'.repeat(200), story: 'Rain.', src: 'a.jpg', beatId: 'b1', locationId: 'gone' },
        { id: 'b', code: 'S2', beatId: 'b1', angle: 'Wide master', cameraType: 'CU', locationId: 'hall' },
        { id: 'c', code: 'S3', beatId: 'b1', angle: 'OTS-A', duration: 7.5, vo: 'Go.', references: ['panel.png'] },
      ],
      [{ id: 'd', code: 'S4', beatId: 'alone' }],
    ],
    { locations: [{ id: 'hall', name: 'Hall' }] },
  );
  const all = read('list_shots', {}, { proj, selectedShotIds: ['b'] });
  assert.deepEqual([all.act, all.count, all.selectedCount], [null, 4, 1]);
  assert.deepEqual(all.shots, [
    {
      code: 'S1', desc: `${'x'.repeat(89)}…`, story: 'Rain.', seconds: 3, hasImage: true, hasVideo: false, hasVO: false,
      location: '? (gone — deleted)', beat: 'b1', beatAnchor: 'S2',
    },
    {
      code: 'S2', desc: '', seconds: 3, hasImage: false, hasVideo: false, hasVO: false,
      camera: 'CU', location: 'Hall', beat: 'b1', beatAnchor: 'this shot', selected: true,
    },
    {
      code: 'S3', desc: '', noSourceText: true, seconds: 7.5, hasImage: false, hasVideo: false, hasVO: true,
      camera: 'OTS-A', beat: 'b1', beatAnchor: 'S2',
    },
    { code: 'S4', desc: '', seconds: 3, hasImage: false, hasVideo: false, hasVO: false },
  ]);
  const cases: [unknown, string[]][] = [[2, ['S4']], ['2', ['S4']], ['', ['S1', 'S2', 'S3', 'S4']], [0, ['S1', 'S2', 'S3', 'S4']], ['0', ['S1', 'S2', 'S3', 'S4']]];
  for (const [act, expected] of cases) assert.deepEqual(codes(read('list_shots', { act }, { proj })), expected, String(act));
  for (const act of [3, 'two']) assert.match(String(read('list_shots', { act }, { proj }).error), /^No act "\w+" — this film has 2 act/);
});

test('whoever changes a part of something can read the whole of it first', () => {
  const description = `${'A tall woman. '.repeat(40)}A red coat.`;
  const proj = film([], { characters: [{ id: 'anna', name: 'Anna', description }], grade: { on: true, grain: 20 } });
  assert.equal(rows(read('list_characters', {}, { proj }), 'characters')[0]!.description, description);
  assert.equal((read('get_project_context', {}, { proj }).grade as Dict).grain, 20);
});

test('a long film fits into a conversation', () => {
  const proj = bigFilm({ shots: 1300 });
  const first = read('list_shots', {}, { proj });
  assert.deepEqual([first.count, first.truncated, first.totalMatched], [300, true, 1300]);
  assert.equal(read('list_shots', { act: 13 }, { proj }).count, 100);
  const all = codes(first);
  for (let page = first; page.truncated; all.push(...codes(page))) {
    const [, after] = /`after`: "([^"]+)"/.exec(String(page.note))!;
    page = read('list_shots', { after }, { proj });
  }
  assert.equal(new Set(all).size, 1300);
  assert.equal(all.length, 1300);
  assert.match(String(read('list_shots', { after: 'S9999' }, { proj }).error), /^No shot with code\/id "S9999"/);
  const oneAct = film([Array.from({ length: 301 }, (_, index) => ({ id: `i${index}`, code: `A${index}` }))]);
  assert.deepEqual(codes(read('list_shots', { act: 1, after: 'A299' }, { proj: oneAct })), ['A300']);
  assert.equal(read('list_shots', { act: 1 }, { proj: oneAct }).count, 300);

  const selected = read('list_selected_shots', {}, { proj });
  assert.deepEqual([selected.source, selected.count, selected.totalMatched], ['all', 60, 1300]);
  assert.match(String(selected.note), /^Showing the first 60 of 1300 shots\..* No screenplay is stored/);
});

test('a shot is found by code before id, with every still it has held', () => {
  const versions = [{ path: 'old.jpg', ts: 1, kind: '', model: '' }, { path: 'new.jpg', ts: 2, kind: 'edit', model: 'm' }];
  const proj = film([[{ id: 's05', code: 'S1' }, { id: 'x', code: 'S05', src: 'old.jpg', versions }]]);
  const found = read('list_shot_versions', { code: '', shot: ' s05 ' }, { proj });
  assert.deepEqual([found.shot, found.current, rows(found, 'versions').map(({ path }) => path)], ['S05', 'old.jpg', ['new.jpg', 'old.jpg']]);
  assert.match(String(read('list_shot_versions', {}, { proj }).error), /^Name the shot/);
  assert.match(String(read('list_shot_versions', { code: 'S99' }, { proj }).error), /^No shot with code\/id "S99"/);
});

test('drawings that no shot follows are named', () => {
  const proj = film([[{ code: 'S1', references: ['p1.png'] }, { code: 'S2' }]]);
  const projectImages = Array.from({ length: 131 }, (_, index) => `p${index}.png`);
  const sketches = read('list_shot_sketches', {}, { proj, projectImages });
  assert.deepEqual(sketches.shotsWithoutReference, ['S2']);
  assert.deepEqual(sketches.counts, { shots: 2, withReference: 1, orphans: 130 });
  assert.equal((sketches.orphanImages as string[]).length, 120);
});

test('only pictures that nobody has found a place for count as drawings without a shot', () => {
  const still = (path: string, ts = 0, kind = 'gen') => ({ src: path, versions: [{ path, ts, kind, model: 'm' }] });
  const mirrored = { src: 'storyboard/panel.png', versions: [{ path: 'storyboard/panel.png', ts: 0, kind: 'gen', model: 'm', isLayout: true }] };
  const shots = [mirrored, still('ai-generated/made.jpg'), still('other/made.jpg', 9), still('storyboard/drawn.png'), still('imports/mine.png', 9, 'adopt')];
  const proj = film([shots], { characters: [{ id: 'm', references: ['characters/mara.jpg'] }], locations: [{ id: 'h', references: ['hall.jpg'] }] });
  const projectImages = [...shots.map(({ src }) => src), 'characters/mara.jpg', 'hall.jpg', 'ai-generated/charsheet-tom-1_front.jpg', 'ai-generated/agent-uploads/sketch.png'];
  assert.deepEqual(read('list_shot_sketches', {}, { proj, projectImages }).orphanImages, ['storyboard/drawn.png', 'imports/mine.png', 'ai-generated/agent-uploads/sketch.png']);
});

test('names win over marks, and bring all that a prompt is written from', () => {
  const dialogue = [{ speaker: 'Mara', line: 'Go.' }, { speaker: 'Jonas', line: 'No.' }];
  const shots = [
    { id: 'a', code: 'S05', characters: ['m', 'j', 'nobody'], references: ['1.png', '2.png'], sceneNum: 3, story: '  ' },
    { id: 'b', code: 'S06', vo: 'Go.', voSpeaker: 'Mara', angle: 'OTS-A', blocking: 'Mara left', motionPrompt: 'She turns.' },
    { id: 'c', code: 'S07', sceneNum: 3, story: 'She waits.' },
    { id: 's07', code: 'S08', sceneNum: 9, story: 'He leaves.', vo: 'Go.\nNo.', voSpeaker: 'Mara', voLines: dialogue },
  ];
  const characters = [{ id: 'm', name: 'Mara', references: ['1', '2', '3'] }, { id: 'j', name: 'Jonas', references: ['4'] }];
  const scenes = [{ n: 3, num: null, slug: 'HALL', text: 'Mara waits.' }, { n: 1, num: 1, slug: 'X', text: 'x' }];
  const proj = film([shots], { characters, ai: { script: { file: 's.txt', importedAt: '', scenes } } });

  const named = read('list_selected_shots', { codes: ['s07', ' S05', ''] }, { proj, selectedShotIds: ['b'] });
  assert.deepEqual([named.source, codes(named)], ['codes', ['S05', 'S07']]);
  assert.deepEqual(read('list_selected_shots', { codes: ['S05', 'S99'] }, { proj }).unknownCodes, ['S99']);
  assert.deepEqual([rows(named)[0]!.refImageCount, rows(named)[0]!.noSourceText, named.withoutSourceText], [6, undefined, undefined]);
  assert.deepEqual(named.scenes, { 3: { slug: 'HALL', text: 'Mara waits.' } });
  const drawn = read('list_selected_shots', {}, { proj: film([[{ code: 'S1', references: ['panel.png'] }, { code: 'S2' }]]) });
  assert.deepEqual([rows(drawn).map(({ noSourceText }) => noSourceText), drawn.withoutSourceText], [[true, undefined], 1]);
  // Whoever drew shot 3_01 meant scene 3 as it is printed, not the third of a screenplay without numbers.
  const sketches = [3, 1].map((sceneNum) => ({ code: `${sceneNum}_01`, sceneNum, model: 'STORYBOARD', references: ['panel.png'] }));
  const beside = read('list_selected_shots', {}, { proj: film([[...shots.slice(0, 1), ...sketches]], { ai: proj.ai }) });
  assert.deepEqual(rows(beside).map(({ sceneNum, noSourceText }) => [sceneNum, noSourceText]), [[3, undefined], [undefined, true], [1, undefined]]);
  const marked = read('list_selected_shots', { codes: [] }, { proj, selectedShotIds: ['b'] });
  assert.deepEqual([marked.source, codes(marked)], ['selection', ['S06']]);
  const { camera, staging, motion } = rows(marked)[0]!;
  assert.deepEqual([camera, staging, motion], ['OTS-A', 'Mara left', 'She turns.']);
  const spoken = rows(read('list_selected_shots', { codes: ['S06', 'S08'] }, { proj })).map(({ speaker, lines }) => [speaker, lines]);
  assert.deepEqual(spoken, [['Mara', undefined], [undefined, dialogue]], 'whoever casts the voices has to know who speaks');
});

test('a review shows few stills and says what it could not show', () => {
  const proj = film([Array.from({ length: 9 }, (_, index) => ({ id: `i${index}`, code: `S${index}`, src: index ? 's.jpg' : '' }))]);
  const all = Array.from({ length: 9 }, (_, index) => `S${index}`);
  for (const [limit, shown] of [[10, 6], [2.7, 2], [undefined, 4], [0, 4]] as const) {
    assert.equal(imageReviewTargets(proj, all, [], limit).targets.length, shown, String(limit));
  }
  const review = imageReviewTargets(proj, ['s99', 'i3', 'S0', 'S99', 'x'], ['i1']);
  assert.deepEqual(review.targets.map(({ code }) => code), ['S3']);
  assert.deepEqual([review.withoutImage, review.unknownCodes], [['S0'], ['s99', 'x']]);
  assert.match(imageReviewTargets(proj, all, [], 6).note!, /with `shots` for the rest: S7, S8$/);
  assert.equal(imageReviewTargets(proj, undefined, []).source, 'none');
});

test('models come cheapest first, the film’s own in front, and without a price', () => {
  const model = (key: string, cost: number) => ({
    key, label: key, provider: 'p', refCapable: true, refRequired: false, textToImage: true, maxRefs: 1, cost,
  });
  const models = [model('Big', 0.04), model('one', 0.01), model('two', 0.01)];
  const keys = (answer: Dict): unknown[] => rows(answer, 'models').map(({ key, anchor, cost }) => [key, anchor, cost]);
  const none = read('list_models', {}, { models });
  assert.deepEqual(keys(none), [['one', undefined, undefined], ['two', undefined, undefined], ['Big', undefined, undefined]]);
  assert.ok(!('anchor' in none));
  const proj = film([], { ai: { image: { modelAnchor: { key: 'big', refKey: 'two', family: 'f', at: '', by: 'user' } } } });
  assert.deepEqual(keys(read('list_models', {}, { proj, models })), [
    ['two', 'reference-sibling', undefined], ['Big', true, undefined], ['one', undefined, undefined],
  ]);
});
