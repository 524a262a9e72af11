/*
 * Pins down the rules that decide who speaks a line, how its numbers are read, whether its
 * recording still fits and which lines a run takes. The tests hand small made-up shots and casts
 * straight to the functions, so no service or project file is involved. Most of them are tables of
 * inputs and expected results, where a new rule is best added as another row.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { voKey, voKeyForShot, voNeedsGen } from '../../film/speech/recordings.ts';
import { resolveVoiceId } from '../../film/speech/speakers.ts';
import type { Character, Project, Shot } from '../../project/records.ts';
import { estimateCost, voShotsFor } from './lines.ts';
import { expandForSpeech } from './spokenText.ts';

/**
 * By default a shot has neither words nor a recording; the cast covers the fields that these rules
 * don't read.
 */
const shot = (given: Partial<Shot>): Shot => ({ id: 'a', vo: '', voSpeaker: '', voAudio: '', voAudioFor: '', ...given }) as Shot;

test('each speaker has their voice, however a screenplay names them', () => {
  // "Nobody" is in the cast without a voice and falls to the narrator. It must not slip on to
  // "Nobody Else", although "NOOR" alone does find "Noor Reed".
  const characters = [
    { name: 'Lena', voiceId: 'lena' }, { name: 'Warden', voiceId: 'warden' }, { name: 'Nobody', voiceId: null },
    { name: 'Noor Reed', voiceId: 'noor' }, { name: 'Nobody Else', voiceId: 'else' },
  ] as Character[];
  const voice = (speaker: string, voicePool?: string[]): string =>
    resolveVoiceId(speaker, { narratorVoiceId: 'narrator', characters, voicePool });
  const cases: Record<string, string[]> = {
    lena: ['LENA (V.O.)', "Lena (CONT'D)", 'LENA CONT’D', 'LENA V. O.', 'lena_', 'LENA O.S.'],
    noor: ['NOOR', 'Noor Reed (V.O.)'],
    warden: ['THE WARDEN', 'The Warden (whispers)'],
    narrator: ['', ' ', 'NARRATOR', 'Erzähler', 'V.O.', 'vo', 'OFF', 'Off-Stimme', 'Voice-Over', '(V.O.)', 'Nobody', 'Voss'],
  };
  for (const [expected, speakers] of Object.entries(cases)) {
    for (const speaker of speakers) assert.equal(voice(speaker), expected, speaker);
  }
  // The empty entry must never be chosen. A name keeps its voice from call to call, and these six
  // names together reach all three usable voices.
  const pool = ['one', '', 'two', 'three'];
  assert.equal(voice('Voss', pool), voice('Voss', pool));
  assert.deepEqual(new Set(['Voss', 'Okon', 'Mara', 'Jonas', 'Ida', 'Tom'].map((name) => voice(name, pool))), new Set(['one', 'two', 'three']));
  assert.equal(resolveVoiceId('Voss', {}), '');
});

test('numbers and clock times are spoken in the language of their line', () => {
  // "die" and "war" are words in both languages, so neither may settle the language alone. "Uhr"
  // beside a time makes that time German even in an English sentence. Seconds are dropped, 25:00
  // is no clock time, and a 1 before a German noun stays a digit, since "ein" or "eine" depends on
  // the noun.
  const cases: Record<string, string> = {
    'Um 17:17 Uhr': 'Um siebzehn Uhr siebzehn',
    'Es ist 1:00': 'Es ist ein Uhr',
    'Um 1 Uhr': 'Um ein Uhr',
    'at 7:05': 'at seven oh five',
    'at 20:00:30 sharp': "at twenty o'clock sharp",
    'at 25:00': 'at 25:00',
    'We meet at 8:30 Uhr': 'We meet at acht Uhr dreißig',
    'Das dauert 21 Tage': 'Das dauert einundzwanzig Tage',
    'Die Tür war 40 Jahre zu': 'Die Tür war vierzig Jahre zu',
    '21 days': 'twenty-one days',
    'At -5 degrees': 'At -5 degrees',
    'Men die in 30 days': 'Men die in thirty days',
    'The war took 30 years': 'The war took thirty years',
    'Die Frau war 30': 'Die Frau war dreißig',
    '12 men die in war': 'twelve men die in war',
    'Nur 1 Tag und 1 Nacht, dann sind wir 2': 'Nur 1 Tag und 1 Nacht, dann sind wir zwei',
    'It costs $20, not 20 € or £ 5': 'It costs $20, not 20 € or £ 5',
    '3D, 50%, 1.5, 12,5, 20 °C, 1990, room 7.': '3D, 50%, 1.5, 12,5, 20 °C, 1990, room 7.',
  };
  for (const [text, spoken] of Object.entries(cases)) assert.equal(expandForSpeech(text), spoken);
});

test('a recording is known by the words and speakers it was made from', () => {
  // The exact keys are fixed because a recording is recognised by comparing them: other results
  // for the same words would no longer match marks made earlier.
  assert.deepEqual([voKey('abc'), voKey('')], ['3772q3:3', '45h:0']);
  const voLines = [{ speaker: 'MARA', line: 'Who?' }, { speaker: 'JONAS', line: 'Me.' }];
  const dialogue = shot({ vo: 'Who?\nMe.', voSpeaker: 'MARA', voLines, voAudio: 'a.mp3' });
  assert.match(voKeyForShot(dialogue), /^dlg:/);
  const recorded = { ...dialogue, voAudioFor: voKeyForShot(dialogue) };
  // Another speaker, other words or a missing file each call for a new recording. In the last row
  // there is a file but no mark of what it was made from, so nothing can be compared and it counts
  // as fitting.
  const cases: [shot: Shot, needs: boolean][] = [
    [recorded, false],
    [{ ...recorded, voLines: [voLines[0]!, { speaker: 'IDA', line: 'Me.' }] }, true],
    [{ ...recorded, vo: 'Who?' }, true],
    [{ ...recorded, voAudio: '' }, true],
    [{ ...recorded, vo: 'Other words', voAudioFor: '' }, false],
  ];
  for (const [given, needs] of cases) assert.equal(voNeedsGen(given), needs);
});

test('a run speaks what is missing, in the order of the film and in the words it is given', () => {
  // Shot b has a recording without a mark and so isn't missing, while c has no words. The insert
  // sits on another layer but follows a, which puts "Four" before "Two".
  const shots = [shot({ id: 'a', vo: 'One' }), shot({ id: 'b', vo: 'Two', voAudio: 'b.mp3' }), shot({ id: 'c' })];
  const insert = shot({ id: 'd', vo: 'Four', insertAfter: 'a' });
  const project = { acts: [{ layers: [{ shots }, { shots: [insert] }] }] } as unknown as Project;
  const said = (wish: Parameters<typeof voShotsFor>[1]): string[] => voShotsFor(project, wish).map(({ vo }) => vo);
  assert.deepEqual(said({}), ['One', 'Four', 'Two']);
  assert.deepEqual(said({ onlyMissing: true }), ['One', 'Four']);
  // The ids choose shots but don't order them: b still comes before c. The text given for c makes
  // a silent shot speak in this run.
  assert.deepEqual(said({ shotIds: ['c', 'b'], textById: { c: 'Three' } }), ['Two', 'Three']);
  // " Hallo " counts 5 characters once trimmed, and 5 × 0.5 = 2.5 is rounded up to 3; the blank
  // line counts for nothing.
  assert.deepEqual(estimateCost([shot({ vo: ' Hallo ' }), shot({ vo: ' ' })], { creditPerChar: 0.5 }), { lines: 1, chars: 5, credits: 3 });
});
