import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { CutTemplate } from '../../../../film/cutting/cutTemplates.ts';
import type { FinalCutAnswer, FinalCutProgress, LearnedCutStyle } from '../../../../render/types.ts';
import { cutHint, doneNotice, renderStatus, templateFor, timeLeft, type Without } from './words.ts';

const profile = { label: 'Pulse', transition: 'crossfade' } as CutTemplate;
const styles = [
  { id: 'cs_1', name: 'Pulse', source: 'a.mp4', description: 'Restless.', profile },
  { id: 'cs_2', source: 'b.mp4', description: '', stats: { avg: 2.1, transitions: { dominant: 'soft' } } },
] as unknown as LearnedCutStyle[];

test('a style is told, and handed over with its own template', () => {
  const hints: Record<string, string> = {
    uniform: 'No genre — keeps each shot’s duration, hard cuts.',
    horror: 'Re-times shot pacing for Horror · dip-to-black.',
    'learned:cs_1': 'Learned from “a.mp4” — Restless.',
    'learned:cs_2': 'Learned from “b.mp4” — Ø 2.1s/shot, soft cuts',
    'learned:gone': '',
    toString: '',
  };
  for (const [key, expected] of Object.entries(hints)) assert.equal(cutHint(key, styles), expected, key);
  assert.deepEqual(['horror', '', 'learned:cs_1', 'learned:gone'].map((key) => templateFor(key, styles)), ['horror', 'uniform', profile, 'uniform']);
});

test('a render tells what it does, and how long it still takes', () => {
  const cases: [FinalCutProgress, string][] = [
    [{ phase: 'normalize', step: 0, total: 15 }, 'Normalizing shot 1 / 8…'],
    [{ phase: 'normalize', step: 14, total: 15 }, 'Normalizing shot 8 / 8…'],
    [{ phase: 'loudnorm' }, 'Evening out the loudness…'],
  ];
  for (const [progress, expected] of cases) assert.equal(renderStatus(progress, 8), expected);
  const left: [ms: number, done: number, toDo: number, expected: string][] = [
    [1000, 50, 50, ''], [9000, 1, 99, ''], [10_000, 50, 40, 'about 10 s left'], [60_000, 30, 70, 'about 3 min left'],
    [600_000, 10, 90, 'about 1 h 30 min left'],
  ];
  for (const [ms, done, toDo, expected] of left) assert.equal(timeLeft(ms, done, toDo), expected);
});

test('the last notice sums up the film', () => {
  const film = (stats: object, subtitles: object | null = null, without?: Without) =>
    doneNotice({ stats: { clips: 5, stills: 2, skipped: 0, voices: 0, cut: 'uniform', transition: 'cut', seconds: 132.4, ...stats }, subtitles } as Extract<FinalCutAnswer, { ok: true }>, without);
  assert.equal(film({}), '✓ EDITING DONE — 5 clips + 2 stills · 2:12 min');
  assert.equal(
    film({}, null, { recordings: 4, inserts: 3 }),
    '✓ EDITING DONE — 5 clips + 2 stills · 2:12 min · without its 4 recorded line(s), since AI Voices was off · 3 inserts left out with their layers',
  );
  assert.match(film({}, null, { recordings: 4, isDeclined: true }), /recorded line\(s\), since you declined the voices that were missing$/);
  assert.equal(
    film({ skipped: 1, voices: 4 }, { burned: null, tracks: 2, languages: ['en', 'fr'] }),
    '✓ EDITING DONE — 5 clips + 2 stills (1 skipped) · 2:12 min · 🎙 4 voice(s) · subtitles — 2 track(s): en, fr',
  );
  assert.equal(
    film({ cut: profile, transition: 'crossfade' }, { burned: 'de', tracks: 0, languages: [] }),
    '✓ EDITING DONE — 5 clips + 2 stills · 2:12 min · Pulse · crossfades · subtitles — burned-in: DE',
  );
});
