/*
 * Checks the arithmetic of cutLearn on small inputs whose results can be worked out by hand. The
 * tests follow the path of the data: a printed report becomes frames, frames become cuts, cuts
 * become shot lengths, and those become a profile, a template or a merged profile. The tempo is
 * tested apart, on made-up loudness.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  clusterCuts, cutsToShotDurations, mergeProfiles, parseSceneCuts, profileFromDurations, profileToCutTemplate, tempoFromEnergy,
} from './cutLearn.ts';

test('changes of scene are read from what each filter prints', () => {
  // The first score has no time yet and is dropped. Time 2 is told twice, with 0.4 and 0.3, and
  // keeps the higher score; 1.00049 is rounded to 1 and sorted to the front.
  const report = [
    '[Parsed_metadata_1 @ 0x55] lavfi.scene_score=0.9',
    'frame=    1 fps=0.0 q=-0.0 size=N/A time=00:00:00.04 speed=7.63x    \r[Parsed_metadata_1 @ 0x55] frame:48   pts:24576   pts_time:2\r',
    '[Parsed_metadata_1 @ 0x55] lavfi.scene_score=0.400000\r',
    '[scdet @ 0x55] lavfi.scd.score: 14.032, lavfi.scd.time: 1.00049',
    '[Parsed_metadata_1 @ 0x55] frame:48   pts:24576   pts_time:2',
    '[Parsed_metadata_1 @ 0x55] lavfi.scene_score=0.3',
  ];
  assert.deepEqual(parseSceneCuts(report.join('\n')), [{ time: 1, score: 14.032 }, { time: 2, score: 0.4 }]);
  const late = 'frame:48   pts:1234567890   pts_time:1234.57\nlavfi.scene_score=0.4';
  // With the ticks known, 1234567890 / 1000000 wins over the coarser 1234.57 and is not rounded.
  assert.deepEqual(parseSceneCuts(late, 1_000_000), [{ time: 1234.56789, score: 0.4 }]);
});

test('frames that belong together are one cut, and what they last tells a dissolve', () => {
  // The gap of 0.5 is measured from the latest frame, not the first, so the last case grows to a
  // span of 1.2. A span of 0.15 or more is soft.
  const cases: [number[], ReturnType<typeof clusterCuts>][] = [
    [[10.4, 10, 10.2], [{ time: 10, span: 0.4, type: 'soft' }]],
    [[10, 10.1], [{ time: 10, span: 0.1, type: 'hard' }]],
    [[10, 10.6], [{ time: 10, span: 0, type: 'hard' }, { time: 10.6, span: 0, type: 'hard' }]],
    [[1, 1.4, 1.8, 2.2], [{ time: 1, span: 1.2, type: 'soft' }]],
  ];
  for (const [times, expected] of cases) assert.deepEqual(clusterCuts(times.map((time) => ({ time, score: 1 }))), expected);
});

test('shots lie between the cuts', () => {
  const cuts = [5, 0.03, 2, { time: 2.05 }, 9.97];
  // 0.03 is too near the start, 2.05 too near 2, and 9.97 lies past 9.98 - 0.05.
  assert.deepEqual(cutsToShotDurations(cuts, 9.98), [2, 3, 4.98]);
  assert.deepEqual(cutsToShotDurations(cuts.slice(0, 4)), [2, 3]);
});

test('a cut is measured, and made into a template', () => {
  const steady = profileFromDurations([2, 4, 6], { transitions: { hard: 2 } });
  const { avg, median, std, p10, p90, pacing } = steady;
  assert.deepEqual([avg, median, std, p10, p90], [4, 4, 2, 2, 6]);
  // Eight stretches over three shots: each takes at least one, so shots repeat.
  assert.deepEqual(pacing, [0.5, 0.5, 0.5, 1, 1, 1, 1.5, 1.5]);
  assert.deepEqual(profileToCutTemplate(steady), {
    label: 'Learned', min: 2, max: 6, mod: 1, rhythm: 0.4, voPad: 0.48, transition: 'cut', tDur: 0, audioFade: 0.04,
    normalize: false, pacing, bpm: 0,
    hint:
      'CUT FEEL — learned from a reference film: average shot 4s, hard cuts, highly varied rhythm. ' +
      'Match this pacing and transition feel; hold spoken lines their full length.',
  });

  const soft = profileFromDurations([1.5, 1.5, 2.5, 3, 1.2, 0.9, 4, 2.2], { transitions: { hard: 2, soft: 5 }, softSpan: 0.62 });
  assert.deepEqual([soft.avg, soft.median, soft.std, soft.cv, soft.p10, soft.p90], [2.1, 1.85, 1.04, 0.495, 1.2, 3]);
  const { transition, tDur, audioFade, rhythm, voPad, mod } = profileToCutTemplate(soft, 5);
  // Limits at work: 2.1 * 0.12 = 0.252 is raised to 0.3, and the variation of 0.495 is held at
  // 0.4.
  assert.deepEqual([transition, tDur, audioFade, rhythm, voPad, mod], ['crossfade', 0.62, 0.5, 0.4, 0.3, 0.42]);
  assert.equal(profileToCutTemplate(profileFromDurations([])).min, 0.6);
});

test('the profiles of several films become one', () => {
  const one = { ...profileFromDurations([2, 4], { normalize: true, source: 'a.mp4', transitions: { hard: 1 } }), pacing: [1.2, 0.8] };
  const other = { ...profileFromDurations([6, 6, 6], { source: 'b.mp4', transitions: { soft: 1 } }), pacing: [1.2, 0.8] };
  const merged = mergeProfiles([one, null, other])!;
  // The null is left out of the means. One of two films with sound is enough for `normalize`.
  assert.deepEqual([merged.count, merged.avg, merged.normalize, merged.source], [3, 4.5, true, 'a.mp4 + b.mp4']);
  assert.deepEqual(merged.pacing, [1.2, 1.14, 1.09, 1.03, 0.97, 0.91, 0.86, 0.8]);
  assert.equal(merged.transitions.dominant, 'hard');
  assert.equal(mergeProfiles([one]), one);
  assert.equal(mergeProfiles([]), null);
});

test('the tempo is that of what grows loud again and again', () => {
  const beats = (every: number): number[] => Array.from({ length: 400 }, (_, i) => (i % every ? 0.1 : 1));
  const { bpm, confidence } = tempoFromEnergy(beats(10));
  assert.ok(bpm === 120 && confidence > 0.9);
  assert.equal(tempoFromEnergy(beats(16)).bpm, 75);
  assert.equal(tempoFromEnergy(beats(10).slice(0, 15)).bpm, 0);
  // Silence still yields a tempo here, so only the confidence tells that there is none.
  assert.equal(tempoFromEnergy(Array.from({ length: 99 }, () => 0)).confidence, 0);
});
