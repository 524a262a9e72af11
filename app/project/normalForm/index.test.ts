import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bigFilm } from '../../../test/support/bigFilm.ts';
import type { Dict } from '../../core/values.ts';
import { boardShots } from '../boardOrder.ts';
import type { Shot } from '../records.ts';
import { clampGrade, clampTimeline, normalizeProject, runMigrations } from './index.ts';

const load = (project: Dict) => normalizeProject(runMigrations(structuredClone(project)));
const withShots = (...shots: Dict[]): Dict => ({ acts: [{ id: 'act', layers: [{ id: 'main', shots }] }] });
const loadShot = (shot: Dict): Shot => load(withShots({ id: 's1', ...shot })).acts[0]!.layers[0]!.shots[0]!;
const pick = (record: object, keys: Dict): Dict =>
  Object.fromEntries(Object.keys(keys).map((key) => [key, (record as Dict)[key]]));

test('every value of a shot is repaired by its own rule', () => {
  const line = (text: string): Dict => ({ speaker: null, line: text });
  const cases: [stored: Dict, loaded: Dict][] = [
    [{ duration: 900 }, { duration: 600 }],
    [{ duration: '2.5' }, { duration: 2.5 }],
    [{ duration: null }, { duration: 1 / 24 }],
    [{ duration: 'abc' }, { duration: 3 }],
    [{}, { duration: 3, type: 'main', status: 'wip', desc: '', characters: [], versions: [], view: undefined }],
    [{ status: 'Work in progress!', type: 5 }, { status: 'Workinprogress', type: '5' }],
    [{ status: '!!!' }, { status: 'wip' }],
    [
      { code: ' 7 ', desc: { action: 'she runs' }, characters: ['mara', 3] },
      { code: '7', desc: '{"action":"she runs"}', characters: ['mara', '3'] },
    ],
    [{ sceneNum: '12' }, { sceneNum: 12 }],
    [
      { sceneNum: -1, locationId: 'loc 1', castLocked: 'yes', compositionLock: 0 },
      { sceneNum: undefined, locationId: undefined, castLocked: undefined, compositionLock: undefined },
    ],
    [{ title: '  A   B  ' }, { title: 'A B' }],
    [{ title: '   ' }, { title: undefined }],
    [{ story: ' one\r\ntwo ' }, { story: 'one\ntwo' }],
    [{ cameraType: 'E.C.U.' }, { cameraType: 'E.C.U.', view: undefined }],
    [{ cameraType: 'Pov' }, { cameraType: '', view: 'POV' }],
    [{ cameraType: 'MS', view: 'pov' }, { cameraType: 'MS', view: 'POV' }],
    [{ cameraType: 'Wide', view: 'POV' }, { cameraType: '', view: 'POV' }],
    [{ cameraType: 'BEV', view: '' }, { cameraType: 'BEV', view: undefined }],
    [{ view: 'from the dashboard' }, { view: 'from the dashboard' }],
    [
      { notes: 'Take 3\n  camera MOVE:   slow   push in' },
      { notes: 'Take 3\n  camera MOVE:   slow   push in', cameraMove: 'slow push in' },
    ],
    [{ notes: 'Camera move: pan', cameraMove: '   ' }, { cameraMove: undefined }],
    [
      { references: ['a.png', ''], refNotes: { 'a.png': ' the door ', 'b.png': 'gone' } },
      { references: ['a.png'], refNotes: { 'a.png': 'the door' } },
    ],
    [{ references: ['a.png'], refNotes: { 'a.png': ' ' } }, { refNotes: undefined }],
    [{ voLines: [line('Hi'), line('Ho')] }, { voLines: [{ speaker: '', line: 'Hi' }, { speaker: '', line: 'Ho' }] }],
    [{ voLines: [line('Hi')] }, { voLines: undefined }],
    [{ voLines: [line('Hi'), {}] }, { voLines: undefined }],
    [
      { src: 'a.jpg', model: 'X', versions: [{ path: '../x.png' }, { path: '' }] },
      { versions: [{ path: 'a.jpg', ts: 0, kind: 'gen', model: 'X' }] },
    ],
    [{ src: '/abs/a.jpg' }, { versions: [{ path: '/abs/a.jpg', ts: 0, kind: 'gen', model: '' }] }],
    [{ src: 'a.jpg', versions: [{ path: 'C:/x.png' }] }, { versions: [{ path: 'C:/x.png' }] }],
    [
      { videoVersions: [{ path: '/abs/a.mp4' }, { path: 'D:\\clips\\a.mp4' }, { path: '../a.mp4' }] },
      { videoVersions: [{ path: '/abs/a.mp4' }, { path: 'D:\\clips\\a.mp4' }] },
    ],
    [{ production: { day: 2 }, fromLater: [1] }, { production: { day: 2 }, fromLater: [1] }],
  ];
  for (const [stored, loaded] of cases) {
    assert.deepEqual(pick(loadShot(stored), loaded), loaded, JSON.stringify(stored));
  }
});

test('the edit is bounded, whatever a file says', () => {
  const clip = (stored: Dict): Dict => clampTimeline({ clips: [{ id: 'c', ...stored }] })!.clips![0] as Dict;
  const overlay = clampTimeline({ overlayClips: [{ track: 0 }], videoClips: [{ scale: 9 }] })!;
  assert.equal(overlay.overlayClips[0]!.track, 1);
  assert.equal(overlay.videoClips[0]!.scale, 9);
  assert.ok(!('clips' in overlay));

  const cases: [stored: Dict, loaded: Dict][] = [
    [{ duration: 0.01, track: 2.5, scale: 9 }, { duration: 1 / 24, track: 3, scale: 3 }],
    [{ duration: 'abc', track: -4 }, { duration: 3, track: 0 }],
    [{ shotId: 'S 01/a', startTime: 4000 }, { shotId: 'S01a', startTime: 4000 }],
    [{ remapKeyframes: [{ t: 1, s: 1 }] }, { remapKeyframes: [] }],
    [
      { duration: 2, remapKeyframes: [{ t: 9, s: 1 }, { t: 0, s: 0 }] },
      { remapKeyframes: [{ t: 0, s: 0 }, { t: 2, s: 1 }] },
    ],
    [
      { opacityKeyframes: [{ time: 5 }, { time: 1 }] },
      { opacityKeyframes: [{ time: 1, value: 1 }, { time: 5, value: 1 }] },
    ],
    [
      { later: 'x', list: [1, 'a'], nothing: null, deep: {}, mixed: [null] },
      { later: 'x', list: [1, 'a'], nothing: undefined, deep: undefined, mixed: undefined },
    ],
  ];
  for (const [stored, loaded] of cases) assert.deepEqual(pick(clip(stored), loaded), loaded, JSON.stringify(stored));

  const many = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`extra${index}`, index]));
  assert.equal(Object.keys(clip(many)).filter((key) => key.startsWith('extra')).length, 24);

  const hostile = clip(JSON.parse('{"__proto__": ["x"], "constructor": "x"}') as Dict);
  assert.equal(Object.getPrototypeOf(hostile), Object.prototype);

  const long = clampTimeline({ clips: Array(12_000).fill({}), audioTracks: Array(12_000).fill({}), removedShots: Array(12_000).fill('s'), subtitles: Array(12_000).fill({ text: 'Yes.' }) })!;
  assert.deepEqual([long.clips, long.audioTracks, long.removedShots, long.subtitles].map((list) => list?.length), Array(4).fill(12_000));
  const edit = clampTimeline({
    audioTracks: [{ src: 'C:\\audio\\a b.mp3', aTrack: 0.5 }],
    transition: { type: 'wipe', duration: 9 },
    placedInserts: ['a b', 'S01', 7],
    io: { in: 10, out: 5 },
    subtitles: [
      { id: 'b', start: 5, end: 3, text: 'two\nlines' }, { text: '\n' }, { id: 'a', start: 1, text: 'first' },
    ],
    markers: [1],
  })!;
  assert.equal(edit.audioTracks[0]!.src, 'Caudioa b.mp3');
  assert.equal(edit.audioTracks[0]!.aTrack, 1);
  assert.deepEqual(edit.transition, { type: 'cut', duration: 3, audioFade: 0, normalize: false });
  assert.deepEqual(edit.placedInserts, ['S01']);
  assert.deepEqual(edit.io, { in: 10, out: null });
  assert.deepEqual(edit.subtitles, [
    { id: 'a', start: 1, end: 2, text: 'first', speaker: '' },
    { id: 'b', start: 5, end: 5.5, text: 'two lines', speaker: '' },
  ]);
  assert.ok(!('markers' in edit));
});

test('grades, cast and settings keep what may be used and drop the rest', () => {
  const grade = clampGrade({ exposure: 500, lut: '../../x.cube', match: { a: [null, 'abc'], b: [300] }, extra: 1 })!;
  assert.equal(grade.exposure, 100);
  assert.equal(grade.lut, '....x.cube');
  assert.deepEqual(grade.match, { a: [0, 1], b: [255], lut: '' });
  assert.ok(!('extra' in grade));

  const project = load({
    project: 'X',
    brief: { targetSec: 90.4, notes: 'n', odd: 1 },
    ai: {
      image: { modelAnchor: { key: ' m ', by: 'admin' }, own: 1 },
      script: { file: 'C:/a.txt', scenes: [{ n: '2', text: 't' }, {}] },
    },
    characters: [{ id: 'a b', references: 'x' }, 'Ann'],
    locations: [{ id: 'a b', references: ['r', null] }],
    moodBoard: {},
    timeline: 'none',
    ownKey: { kept: true },
  });
  assert.equal(project.name, 'X');
  assert.ok(!('project' in project));
  assert.deepEqual(project.brief, {
    at: '', kind: '', presetId: '', look: '', cut: '', lang: '', targetSec: 90, notes: 'n', skipped: false,
  });
  assert.deepEqual(project.ai.image, { modelAnchor: { key: 'm', refKey: '', family: '', at: '', by: 'seed' }, own: 1 });
  assert.deepEqual(project.ai.script, { file: '', importedAt: '', scenes: [{ n: 2, num: null, slug: '', text: 't' }] });
  assert.deepEqual(
    project.characters.map(({ id, name, references }) => [id, name, references]),
    [['a b', 'Character', []], ['Ann', 'Ann', []]],
  );
  assert.match(project.locations[0]!.id, /^[0-9a-z]{7}$/);
  assert.deepEqual(project.locations[0]!.references, ['r']);
  assert.deepEqual(project.moodBoard, []);
  assert.deepEqual(project.timeline, { videoClips: [], audioTracks: [], overlayClips: [] });
  assert.deepEqual((project as Dict).ownKey, { kept: true });
});

test('anchors written as codes become ids, and those that lead nowhere are emptied', () => {
  const { acts } = load({
    acts: [{
      name: 'Dawn',
      layers: [
        { shots: [{ id: 'm1', code: 'S01', insertAfter: 'm1' }, { id: 'a b', code: 'S02' }] },
        { shots: [{ insertAfter: 'S01' }, { insertAfter: 'a b' }, { insertAfter: 'gone' }, {}] },
      ],
    }, {}],
  });
  assert.deepEqual(acts.map(({ title }) => title), ['Dawn', 'ACT 2']);
  assert.deepEqual(
    acts[0]!.layers.map(({ shots }) => shots.map(({ insertAfter }) => insertAfter || '')),
    [['', ''], ['m1', '', '', '']],
  );
});

test('shots that share an id are told apart the same way at each reading', () => {
  const act = (id: string, main: string[], insert: string): Dict => ({
    id,
    layers: [
      { id: `${id}A`, shots: main.map((id) => ({ id })) },
      { id: `${id}B`, shots: [{ id: insert, insertAfter: 'a' }] },
    ],
  });
  const film = { acts: [act('one', ['a', 'a', 'b'], 'b'), act('two', ['a', 'a-2'], 'c')] };
  const project = load(film);
  assert.deepEqual(
    boardShots(project).map(({ id, insertAfter }) => (insertAfter ? `${id} after ${insertAfter}` : id)),
    ['a', 'a-3', 'b', 'b-2 after a', 'a-4', 'a-2', 'c after a-4'],
  );
  assert.deepEqual(load(film), project);
  assert.deepEqual(load({ ...project }), project);
});

test('older formats are brought up to this one', () => {
  const cases: [schemaVersion: unknown, hasWorkspace: boolean][] = [
    [undefined, true], [1, true], [-1e300, true], ['3', true], [2, false], [2.5, false], [4, false],
  ];
  for (const [schemaVersion, hasWorkspace] of cases) {
    const project = runMigrations({ schemaVersion });
    assert.equal(project.schemaVersion, 4);
    assert.equal('workspace' in project, hasWorkspace, String(schemaVersion));
  }
});

test('a storyboard that is no list of records is damage, not a film', () => {
  const damaged: Dict[] = [
    { acts: {} }, { acts: [null] }, { acts: [{ layers: 'x' }] }, withShots(3 as never), { characters: 'Ann' },
    { characters: [null] }, { locations: [null] }, { moodBoard: [null] },
  ];
  for (const project of damaged) assert.throws(() => load(project), /The project is damaged: /, JSON.stringify(project));
});

test('a project in order stays as it is', () => {
  const film = bigFilm({ shots: 12 }) as Dict;
  assert.deepEqual(load(film), film);
  const messy = load({
    ...withShots({ title: `${'x'.repeat(119)} y`, cameraType: 'aerial', src: 'a.jpg', grade: { lut: 'a' } }),
    characters: ['Ann'],
    timeline: { clips: [{ own: 1 }, null], subtitles: [{ start: 1, text: 'a' }] },
  }) as Dict;
  assert.deepEqual(load(messy), messy);
});
