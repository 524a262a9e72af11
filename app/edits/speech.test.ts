import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOf, given } from '../../test/support/edits.ts';
import { voDialogueOf } from '../film/speech/dialogue.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import { boardShots } from '../project/boardOrder.ts';
import type { AudioTrackClip } from '../project/records.ts';
import { applyShotVo, applyVoiceAssignment } from './speech.ts';

const rows = [{ speaker: 'MARA', line: 'Who is there?' }, { speaker: 'KAI', line: 'Only me.' }];
const film = () =>
  filmOf(
    [
      { id: 'a', code: 'S01', vo: 'Night.', voSpeaker: 'KAI', voAudio: 'a.mp3' },
      { id: 'b', code: 'S02', vo: 'Who is there?\nOnly me.', voSpeaker: 'MARA', voLines: rows, voAudio: 'b.mp3' },
    ],
    { characters: [{ id: 'm', name: 'Mara' }] },
  );

test('a shot says one line, or a dialogue', () => {
  const cases: [input: object, vo: string, voSpeaker: string, isDialogue: boolean][] = [
    [{ code: 's01', line: ' Dark\r\n  night. ' }, 'Dark\n night.', 'KAI', false],
    [{ code: 'a', lines: [{ speaker: 'MARA', line: 'Who\nis there?' }, 'Me.'] }, 'Who is there?\nMe.', 'MARA', true],
    [{ code: 'S01', lines: ['Me.'] }, 'Me.', '', false],
    [{ code: 'S01', lines: ['MARA: Who?', { speaker: '', line: 'KAI: Me.' }, { speaker: 'KAI', line: 'Note: it is five.' }] }, 'Who?\nMe.\nNote: it is five.', 'MARA', true],
    [{ code: 'S01', line: 'Dark.', speaker: '' }, 'Dark.', 'KAI', false],
    [{ code: 'S01', line: 'Mara: Dark night.' }, 'Dark night.', 'Mara', false],
    [{ code: 'S01', line: 'MARA: Who?\nKAI: Me.' }, 'Who?\nMe.', 'MARA', true],
    [{ code: 'S01', vo: 'Dark.', speaker: 'MARA' }, 'Dark.', 'MARA', false],
    [{ code: 'S01', lines: [] }, '', 'KAI', false],
    [{ code: 'S01', lines: [], line: 'Dark.', speaker: 'MARA' }, 'Dark.', 'MARA', false],
    [{ code: 'S01', lines: ['Me.'], line: '', speaker: '' }, 'Me.', '', false],
    [{ code: 'S01', speaker: null, edits: [] }, 'Night.', '', false],
    [{ code: 'S01', speaker: 'MARA', line: '', lines: [] }, 'Night.', 'MARA', false],
  ];
  for (const [input, vo, voSpeaker, isDialogue] of cases) {
    const project = film();
    const answer = applyShotVo(project, { ...input }, given());
    const [shot] = boardShots(project);
    assert.deepEqual([shot!.vo, shot!.voSpeaker, voDialogueOf(shot!) !== undefined], [vo, voSpeaker, isDialogue], JSON.stringify(input));
    assert.deepEqual([answer.updated, answer.cleared], vo ? [1, 0] : [0, 1]);
  }
  const project = film();
  applyShotVo(project, { code: 'S02', line: 'Nobody.' }, given());
  assert.equal(boardShots(project)[1]!.voLines, undefined);
});

test('a recording belongs to the words it speaks', () => {
  const project = film();
  const [shot] = boardShots(project);
  const set = (input: object) => applyShotVo(project, { code: 'S01', ...input }, given()).needsRerecord;
  assert.deepEqual([set({ speaker: 'Kai (V.O.)' }), voNeedsGen(shot!)], [undefined, false]);
  assert.deepEqual([set({ line: 'Day.' }), voNeedsGen(shot!)], [['S01'], true]);
  assert.deepEqual([set({ line: 'Night.' }), voNeedsGen(shot!)], [undefined, false]);
  assert.deepEqual([set({ speaker: 'KAI (2)' }), voNeedsGen(shot!)], [['S01'], true]);
  assert.deepEqual([set({ line: '' }), shot!.voAudio], [undefined, '']);

  const otherVoice = applyShotVo(project, { code: 'S02', lines: [rows[0], { ...rows[1], speaker: 'NOOR' }] }, given());
  assert.deepEqual(otherVoice.needsRerecord, ['S02']);
});

test('a line that can’t be kept whole is refused', () => {
  const cases: [input: object, why: RegExp][] = [
    [{}, /^Which shot\?/],
    [{ code: 'S01' }, /^Nothing to set for S01/],
    [{ code: 'X', line: 'a' }, /^None of those shot codes exist/],
    [{ code: 'S02', speaker: 'KAI' }, /^S02 holds a dialogue of 2 lines/],
    [{ code: 'S01', line: 'x'.repeat(2001) }, /is 2001 characters; the limit is 2000\. Split/],
    [{ code: 'S01', lines: ['a', ' '] }, /^Line 2 for S01 is empty/],
    [{ code: 'S01', lines: ['a', 5] }, /^Line 2 for S01 is not/],
    [{ code: 'S01', lines: Array(13).fill('a') }, /^S01 gets 13 dialogue lines/],
    [{ code: 'S01', lines: ['a'], line: 'b' }, /^For S01 pass EITHER/],
  ];
  for (const [input, why] of cases) assert.match(String(applyShotVo(film(), { ...input }, given()).error), why);
  const answer = applyShotVo(film(), { edits: [{ code: 'S01', line: 'a' }, { line: 'b' }, { code: 'S02' }] }, given());
  assert.deepEqual(answer.notFound, ['?', 'S02 (no line/speaker given)']);
});

test('voices are given to the narrator and to the cast', () => {
  const voices = [{ voice_id: 'v1', name: 'Rachel', category: '', labels: {} }];
  const project = film();
  const edits = [{ speaker: 'Erzähler', voice: 'rachel' }, { speaker: 'mara', voice: 'v1' }, { speaker: 'Noor', voice: 'v1' }, { speaker: 'Mara', voice: 'Bill' }];
  const answer = applyVoiceAssignment(project, { edits }, given({ voices }));
  assert.deepEqual([project.narrationVoiceId, project.characters[0]!.voiceId], ['v1', 'v1']);
  assert.deepEqual(answer.assigned, ['NARRATOR', 'Mara'].map((speaker) => ({ speaker, voice: 'Rachel', voiceId: 'v1' })));
  assert.equal(answer.note, 'Some entries were skipped — unknown speakers: Noor — unknown voices: Bill.');

  // Both spoke in the narrator's voice, for want of their own.
  const recast = film();
  recast.narrationVoiceId = 'v0';
  const { needsRerecord } = applyVoiceAssignment(recast, { speaker: 'Mara', voice: 'v1' }, given({ voices }));
  assert.deepEqual([needsRerecord, boardShots(recast).map(voNeedsGen)], [['S02'], [false, true]]);
  assert.equal(applyVoiceAssignment(recast, { speaker: 'Mara', voice: 'v1' }, given({ voices })).needsRerecord, undefined);
  recast.timeline.audioTracks = [{ shotId: 'a', voiceId: 'own' } as AudioTrackClip];
  // What the narrator says for others in a dialogue is another matter.
  assert.deepEqual(applyVoiceAssignment(recast, { speaker: 'Narrator', voice: 'v1' }, given({ voices })).needsRerecord, ['S02']);

  assert.ok(applyVoiceAssignment(film(), { speaker: 'V.O.', voice: 'abcd_123' }, given()).ok);
  assert.match(String(applyVoiceAssignment(film(), { speaker: 'V.O.', voice: 'abcd_123' }, given({ areVoicesUnknown: true })).error), /could not be fetched/);
  const refused = applyVoiceAssignment(film(), { speaker: 'V.O.', voice: 'abcd' }, given());
  assert.deepEqual([refused.ok, refused.error], [false, 'Assigned nothing. Unknown voices (not in list_voices): abcd.']);
});
