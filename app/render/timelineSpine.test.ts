import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildSpine, lastEnd, schwarzStuecke, type SpineItem } from './timelineSpine.ts';

const clip = (startTime: number | null, duration: number, more: Partial<SpineItem> = {}) => ({
  startTime,
  item: { kind: 'clip', input: `at-${startTime}`, duration, ...more },
});

test('gaps are filled, and what comes from rounding is none', () => {
  const cases: [clips: ReturnType<typeof clip>[], ends: [overlays: number, audio: number], chain: (string | number)[], length: number, hasGaps: boolean][] = [
    [[clip(0, 4), clip(10, 2)], [0, 0], ['at-0', 6, 'at-10'], 12, true],
    [[clip(10, 2), clip(0, 4)], [0, 15], ['at-0', 6, 'at-10', 3], 15, true],
    [[clip(0, 4), clip(4.03, 2)], [0, 0], ['at-0', 'at-4.03'], 6.03, false],
    [[clip(0, 4), clip(3.5, 2)], [0, 0], ['at-0', 'at-3.5'], 6, true],
    [[clip(0, 4), clip(3.99, 2)], [0, 0], ['at-0', 'at-3.99'], 6, false],
    [[clip(9, 4), clip(null, 2)], [0, 0], ['at-9', 'at-null'], 6, false],
    [[], [8, 0], [8], 8, true],
    [[], [0, 0], [], 0, false],
  ];
  for (const [clips, ends, chain, length, hasGaps] of cases) {
    const spine = buildSpine(clips, ...ends);
    const inOrder = spine.items.map((item) => (item.kind === 'black' ? item.duration : (item as SpineItem).input));
    assert.deepEqual([inOrder, spine.filmLen, spine.hasGaps], [chain, length, hasGaps]);
  }
  assert.equal(buildSpine([]).totalDur, 0.1);
  assert.deepEqual([1500, 600.03, 0.04].map((gap) => schwarzStuecke(gap).map(({ duration }) => duration)), [[600, 600, 300], [600], []]);
  assert.equal(lastEnd([{ startTime: 3, duration: 2 }, { startTime: 4 }]), 5);
});

test('only clips that sound keep their sound, at their own time and place', () => {
  const { clipAudio } = buildSpine([
    clip(2, 4, { trimStart: 1 }),
    clip(6, 4, { muteClipAudio: true }),
    clip(10, 4, { remapKeyframes: [{}, {}] }),
    clip(14, 4, { kind: 'still' }),
    clip(18, 4, { speed: 2 }),
  ]);
  assert.deepEqual(clipAudio, [
    { input: 'at-2', place: 1, absStart: 2, duration: 4, trimStart: 1, speed: 1 },
    { input: 'at-18', place: 5, absStart: 18, duration: 4, trimStart: 0, speed: 2 },
  ]);
});
