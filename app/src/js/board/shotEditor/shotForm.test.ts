import assert from 'node:assert/strict';
import { test } from 'node:test';
import { voNeedsGen } from '../../../../film/speech/recordings.ts';
import { repairShot } from '../../../../project/normalForm/shot.ts';
import { SHOT_LIMITS } from '../../../../project/normalForm/shotLimits.ts';
import type { Character, Shot } from '../../../../project/records.ts';
import type { ChosenMedia } from '../chooseMedia.ts';
import { addedShot, editsOf, formOf, type ShotForm } from './shotForm.ts';

const cast = [{ name: 'Mara' } as Character];
const voLines = [{ speaker: '', line: 'Night.' }, { speaker: 'MARA', line: 'Who is there?' }];

const stored = (fields: Partial<Shot> = {}): Shot =>
  repairShot({
    id: 's1', code: 'S01', title: 'Platform', desc: 'Mara waits', cameraType: 'CU', duration: 4, model: 'Flux',
    src: 'a.png', srcLast: 'z.png', video: 'a.mp4', characters: ['mara'], vo: 'Night.\nWho is there?', voLines, ...fields,
  });

/** The shot after these fields were typed over and saved. */
function saved(shot: Shot, typed: Partial<ShotForm>, picked?: ChosenMedia): Shot {
  const opened = formOf(shot);
  return { ...shot, ...editsOf({ ...opened, ...typed }, opened, shot, cast, picked) };
}

/** As the film's file has it, without empty keys. */
const written = (shot: Shot): unknown => JSON.parse(JSON.stringify(shot));

test('a saved form changes what was typed over and nothing else', () => {
  assert.deepEqual(saved(stored(), {}), { ...stored(), castLocked: true });

  const cases: [typed: Partial<ShotForm>, expected: Partial<Shot>, shot?: Partial<Shot>][] = [
    [{ code: ' ', model: ' ' }, { code: '', model: '' }],
    [{ title: ` ${'x'.repeat(SHOT_LIMITS.title + 9)}` }, { title: 'x'.repeat(SHOT_LIMITS.title) }],
    [{ title: ' ' }, { title: undefined }],
    [{ duration: '2.75' }, { duration: 2.75 }],
    [{ duration: '' }, { duration: 3 }],
    [{ duration: '0' }, { duration: 3 }],
    [{ lockDur: true }, { lockDur: true }],
    [{ lockDur: false }, { lockDur: undefined }, { lockDur: true }],
    [{ spoken: { dialogue: 'MARA: Hello?' } }, { vo: 'Hello?', voSpeaker: 'MARA', voLines: undefined }],
    [{ spoken: { vo: ' Hello? ', voSpeaker: '' } }, { vo: 'Hello?', voLines: undefined }],
    [{ spoken: { vo: 'MARA: Komm rauf!', voSpeaker: '' } }, { vo: 'Komm rauf!', voSpeaker: 'MARA', voLines: undefined }],
    [{ spoken: { vo: 'SOS: das war alles.', voSpeaker: '' } }, { vo: 'SOS: das war alles.', voLines: undefined }],
    [{ characters: [] }, { characters: [], castLocked: true }],
    [{ blocking: ' ' }, { blocking: undefined }, { blocking: 'Mara left' }],
    [{ notes: 'Loud\nCamera move: crane up' }, { notes: 'Loud\nCamera move: crane up', cameraMove: 'crane up' }, { notes: 'Camera move: pan' }],
    [{ notes: 'Loud' }, { notes: 'Loud', cameraMove: undefined }, { notes: 'Camera move: pan' }],
    [{ notes: 'Loud' }, { notes: 'Loud', cameraMove: 'pan' }, { cameraMove: 'pan' }],

    [{ src: ' ' }, { src: 'a.png', video: 'a.mp4' }],

    [{ cameraType: 'POV' }, { cameraType: '', view: 'POV' }, { view: 'LOW' }],
    [{ cameraType: 'Drone' }, { cameraType: 'Drone', view: undefined }, { view: 'LOW' }],
    [{ cameraType: 'WS' }, { cameraType: 'WS', view: 'LOW' }, { view: 'LOW' }],
    [{ cameraType: 'WS' }, { cameraType: 'WS', view: undefined }, { cameraType: '', view: 'LOW' }],
    [{ cameraType: '' }, { cameraType: '', view: undefined, angle: undefined }, { view: 'LOW', angle: 'CU' }],
    [{ cameraType: '' }, { cameraType: '', view: undefined }, { angle: 'MASTER' }],
    [{ cameraType: '' }, { angle: undefined }, { cameraType: '', angle: 'OTS-A' }],
    [{ desc: 'x' }, { desc: 'x', voLines: undefined }, { vo: 'Day.' }],
    [{ desc: 'x' }, { desc: 'x' }, { cameraType: '', view: 'INSERT' }],
  ];
  for (const [typed, expected, shot] of cases) {
    const before = stored(shot);
    assert.deepEqual(written(saved(before, typed)), written({ ...before, castLocked: true, ...expected }), JSON.stringify(typed));
  }
});

test('a picked file replaces the still and the clip together', () => {
  for (const picked of [{ src: 'c.png', video: '', seconds: 0 }, undefined]) {
    const { src, srcLast, video, videoVersions } = saved(stored(), { src: 'c.png' }, picked);
    assert.deepEqual([src, srcLast, video, videoVersions.map(({ path }) => path)], ['c.png', '', '', ['a.mp4']]);
  }
  const clip = saved(stored(), { src: 'frame.jpg' }, { src: 'frame.jpg', video: '/takes/b.mp4', seconds: 5.2 });
  assert.deepEqual([clip.src, clip.video], ['frame.jpg', '/takes/b.mp4']);
});

test('what arrived in the shot while the form was open stays', () => {
  const opened = formOf(stored());
  const edits = editsOf({ ...opened, desc: 'typed' }, opened, stored({ src: 'paid.png', video: 'paid.mp4' }), cast);
  assert.deepEqual(edits, { desc: 'typed', castLocked: true });
  const { characters } = editsOf({ ...opened, characters: ['kai'] }, opened, stored({ characters: ['mara', 'tom'] }), cast);
  assert.deepEqual(characters, ['tom', 'kai']);
});

test('a recording goes out of date with its words and with their speaker', () => {
  const recorded = { vo: 'Night.', voSpeaker: 'MARA', voLines: undefined, voAudio: 'a.mp3' };
  const needsVoice = (vo: string, voSpeaker: string): boolean => voNeedsGen(saved(stored(recorded), { spoken: { vo, voSpeaker } }));
  assert.deepEqual([needsVoice('Day.', 'MARA'), needsVoice('Night.', 'KAI'), needsVoice('Night.', 'Mara')], [true, true, false]);
  assert.equal(saved(stored(recorded), { spoken: { vo: '', voSpeaker: 'MARA' } }).voAudio, '');
});

test('a new shot has all that was filled in, and names for what was left out', () => {
  const { id, ...blank } = addedShot({ ...formOf(), code: ' ' }, cast);
  assert.match(id, /^[0-9a-z]{7}$/);
  const { id: _, ...expected } = repairShot({ code: 'NEW SHOT', model: '—' });
  assert.deepEqual(blank, expected);

  const shot = addedShot(
    { ...formOf(), code: 'S02', src: 'frame.jpg', duration: '5.2', characters: ['mara'] },
    cast,
    { src: 'frame.jpg', video: 'takes/b.mp4', seconds: 5.2 },
  );
  const { code, src, video, duration, castLocked } = shot;
  assert.deepEqual([code, src, video, duration, castLocked], ['S02', 'frame.jpg', 'takes/b.mp4', 5.2, true]);
});
