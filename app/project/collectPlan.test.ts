import assert from 'node:assert/strict';
import { test } from 'node:test';
import { assetSlots, entkommt, remapRefNotes, storyboardName, trimVersions } from './collectPlan.ts';
import type { Project, Shot } from './records.ts';

test('every file a project names is on the list, and can be replaced there', () => {
  // As a file may hold it: no normal form, keys missing, holes in lists.
  const project = {
    acts: [null, { layers: [{ shots: [
      { id: 's1', src: 'a.png', srcLast: '', voAudio: 'vo.mp3', _thumb: 't.jpg', references: ['r.png', ''], grade: { match: { lut: 'm.cube' } } },
      { code: 'S02', video: 'b.mp4', grade: { match: { lut: '../m.cube' } } },
    ] }, {}] }],
    characters: [{ id: 'c1', references: ['c.png'] }],
    locations: [{ name: 'Pier', references: ['l.png'] }],
    moodBoard: [{ src: 'm.png' }, { src: '' }],
    timeline: { audioTracks: [{ src: 'vo.mp3' }, { src: 'music.mp3' }, { src: 'music.mp3' }] },
    grade: { match: { lut: 'm.cube' } },
  } as unknown as Project;
  const listed = assetSlots(project).map(({ get, code, field, kind, silent }) =>
    [get(), code, field, kind, ...(silent ? ['silent'] : [])].join(' '));
  assert.deepEqual(listed, [
    'a.png s1 src image',
    'vo.mp3 s1 voAudio audio',
    't.jpg s1 _thumb derived silent',
    'r.png s1 reference image',
    ' s1 reference image',
    'b.mp4 S02 video video',
    'c.png character:c1 reference image',
    'l.png location:Pier reference image',
    'm.png mood-board src image',
    'vo.mp3 timeline src audio silent',
    'music.mp3 timeline src audio',
    'music.mp3 timeline src audio silent',
    'luts/m.cube s1 match.lut table',
    'luts/m.cube film match.lut table silent',
  ]);
  for (const slot of assetSlots(project)) slot.set(`new/${String(slot.get())}`);
  assert.deepEqual(project.acts[1]!.layers[0]!.shots[0]!.references, ['new/r.png', 'new/']);
  assert.deepEqual(project.timeline.audioTracks.map(({ src }) => src), ['new/vo.mp3', 'new/music.mp3', 'new/music.mp3']);
});

test('notes follow their references, and histories lose what was not copied', () => {
  const shot = {
    references: ['imports/a_2.png', 'b.png'],
    refNotes: { '/old/a.png': 'the coat', 'b.png': 'the hat', 'gone.png': 'nothing' },
    versions: [{ path: '.\\ai\\x.png' }, { path: 'ai/y.png' }, null],
    videoVersions: [{ path: '/elsewhere/clip.mp4' }],
  } as unknown as Shot;
  remapRefNotes(shot, new Map([['/old/a.png', 'imports/a_2.png']]));
  assert.deepEqual(shot.refNotes, { 'imports/a_2.png': 'the coat', 'b.png': 'the hat' });
  assert.equal(trimVersions(shot, new Set(['ai/x.png'])), 3);
  assert.equal(shot.versions.length, 1);
});

test('clips are named in board order, each by a name of its own', () => {
  const cases: [number, string, string, string, shots?: number][] = [
    [1, '73_01', '.mp4', '001_73_01.mp4'],
    [12, 'X', '.mp4', '0012_X.mp4', 1320],
    [12, 'A/B:C ', '.MOV', '012_A_B_C.MOV'],
    [12, ' ', '', '012_shot12.mp4'],
    [1000, 'X', '.webm', '1000_X.webm'],
    [2, 'Taken', '.mp4', '002_Taken_3.mp4'],
  ];
  const used = new Set(['002_taken.mp4', '002_taken_2.mp4']);
  for (const [position, code, extension, name, shots = 60] of cases) {
    assert.equal(storyboardName(position, shots, code, extension, used), name);
  }
  assert.ok(Buffer.byteLength(storyboardName(1, 1, '長'.repeat(400), '.mp4', used)) < 256);
});

test('a path that climbs out of its folder is known by where it leads', () => {
  for (const path of ['../x', 'a/../../x', 'a\\..\\..\\x', '..']) assert.ok(entkommt(path), path);
  for (const path of ['a/../x', '', '/x', '..x/y', 'a..b']) assert.ok(!entkommt(path), path);
});
