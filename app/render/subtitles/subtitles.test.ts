import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Project } from '../../project/records.ts';
import { buildCues, cueItems, type CueItem } from './cues.ts';
import { cuesToSrt, escapeForLibass, secToSrtTime } from './srt.ts';

test('cues keep step with the picture', () => {
  const said = (duration?: number): CueItem => ({ duration, vo: 'Wait.' });
  const lines = [{ speaker: 'MARA', line: 'Who is it?' }, { speaker: 'JONAS', line: 'It is only the water, go back.' }];
  const cases: [items: CueItem[], overlap: number, times: [start: number, end: number][]][] = [
    [[said(3), said(3), said(3)], 0.5, [[0, 2.5], [2.5, 5], [5, 8]]],
    [[{ duration: 4 }, said(2)], 0, [[4, 6]]],
    [[said(0), said(-1), said()], 0, [[0, 3], [3, 6], [6, 9]]],
    [[said(1), said(0.2), said(1)], 0.5, [[0, 0.5], [0.5, 0.8], [0.6, 1.6]]],
    [[{ duration: 4, vo: 'both', lines }, said(1)], 0, [[0, 1], [1, 4], [4, 5]]],
    [[{ duration: 4, vo: 'one', lines: [lines[0]!, { speaker: '', line: ' ' }] }], 0, [[0, 4]]],
  ];
  for (const [items, overlap, times] of cases) {
    assert.deepEqual(buildCues(items, { overlap }).map(({ start, end }) => [start, end]), times);
  }
  assert.deepEqual(buildCues([{ duration: 4, vo: 'both', lines }]).map(({ speaker }) => speaker), ['MARA', 'JONAS']);
});

test('a dialogue is told line by line only while its shot still says the same', () => {
  const voLines = [{ speaker: 'MARA', line: 'Who?' }, { speaker: '', line: 'Night.' }];
  const shot = { id: 'a', vo: 'Who?\nNight.', voSpeaker: 'MARA', voLines };
  const project = { acts: [{ layers: [{ shots: [shot] }] }] } as unknown as Project;
  const [same, changed, black] = cueItems([{ ...shot, duration: 2 }, { ...shot, vo: 'Who is it?' }, { duration: 1 }], project);
  assert.deepEqual([same!.lines, changed!.lines, black], [voLines, undefined, { duration: 1, vo: '', speaker: undefined }]);
});

test('subtitles are written as players read them', () => {
  const cue = (text: string, speaker = '') => buildCues([{ duration: 1.5, vo: text, speaker }])[0]!;
  assert.equal(
    cuesToSrt([cue('Go\r\n  on.\n\nNow.', 'MARA\n(V.O.)'), cue('Night.', 'Erzähler')]),
    '1\n00:00:00,000 --> 00:00:01,500\nMARA (V.O.): Go on. Now.\n\n2\n00:00:00,000 --> 00:00:01,500\nNight.\n',
  );
  const isNamed = (speaker: string): boolean => cuesToSrt([cue('Night.', speaker)]).includes(': Night.');
  assert.deepEqual(['Narrator', 'VOICEOVER', 'voice over', 'Voice-Over', 'VO', 'V.O.', 'OFF'].map(isNamed), [false, false, false, false, false, true, true]);
  assert.doesNotMatch(cuesToSrt([cue('Night.', 'MARA')], { speaker: false }), /MARA/);
  assert.deepEqual(
    [6.9996, -3, NaN, 3723.5, 360_000].map(secToSrtTime),
    ['00:00:07,000', '00:00:00,000', '00:00:00,000', '01:02:03,500', '100:00:00,000'],
  );
  assert.equal(escapeForLibass('{\\b1}bold'), '\\{\\b1\\}bold');
});
