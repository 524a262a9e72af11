/*
 * Checks the retiming of shots, the transition and joins of a cut, and the time a spoken line
 * takes, mostly through tables of cases whose name or input becomes the failure message. The
 * expected seconds are worked out from the numbers in the template table, so tuning a style there
 * shifts them here. Shot lengths are compared exactly because applyCutTemplate rounds them, while
 * lineSeconds returns raw sums and gets a tolerance.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { applyCutTemplate, CUT_TEMPLATES, lineSeconds, voReadSeconds, type CutItem, type CutTemplate } from './cutTemplates.ts';

/**
 * Reads as 0.5 + 0.5 + 0.5 = 1.5 in uniform, which the floor lifts to 1.6; the longer pad of drama
 * makes it 1.9.
 */
const ONE_WORD = 'No!';
/**
 * The words decide: 6 / 2 = 3 seconds against 29 / 13, about 2.2. Pad and half a second on top
 * give 4 in uniform, 3.9 in action and 4.4 in drama.
 */
const SIX_WORDS = 'The bridge is down, run fast!';

test('shots take the lengths of the template, and no spoken line is cut off', () => {
  const learned: CutTemplate = { ...CUT_TEMPLATES.uniform, pacing: [1.2, 0.8] };
  // In the case of silent clips, the second shot would come to 4.33 but stops at its clip's 4. The
  // third keeps its authored 2, since a clip of 1 second never pulls a shot below that.
  const cases: [string, string | CutTemplate, CutItem[], number[]][] = [
    ['the rhythm varies silent shots', 'drama', Array<CutItem>(4).fill({ duration: 3 }), [4.08, 4.33, 3.84, 3.5]],
    [
      'authored holds, lines and locks', 'action',
      [
        { duration: 3 }, { duration: 12 }, { duration: 3, vo: SIX_WORDS }, { duration: 5, voSec: 2.2 },
        { duration: 8, lockDur: true },
      ],
      [2.33, 10.56, 3.9, 2.6, 8],
    ],
    ['a line ignores the range', 'drama', [{ duration: 9, vo: ONE_WORD }], [1.9]],
    [
      'the floors of silence, reading and a measured voice', 'uniform',
      [{ duration: 0.3 }, { duration: 9, vo: ONE_WORD }, { voSec: 0.5 }],
      [0.5, 1.6, 1.4],
    ],
    [
      'a lock grows only for its line', 'uniform',
      [{ duration: 0.8 }, { duration: 2, voSec: 3.5 }, { duration: 6, voSec: 3.5 }].map((item) => ({ ...item, lockDur: true })),
      [0.8, 4, 6],
    ],
    [
      'unknown keys and bad durations', 'learned:x',
      [{ duration: -1 }, {}, { duration: '9' as unknown as number }],
      [3, 3, 3],
    ],
    [
      'silent clips play to their end and no further', 'drama',
      [{ duration: 3, clipSec: 5 }, { duration: 3, clipSec: 4 }, { duration: 2, clipSec: 1 }, { duration: 3, clipSec: 3, vo: SIX_WORDS }],
      [4.08, 4, 2, 4.4],
    ],
    ['a learned pacing curve', learned, Array<CutItem>(3).fill({ duration: 3 }), [3.6, 3, 2.4]],
    ['a learned template with missing fields', { mod: 2 } as CutTemplate, [{ duration: 3 }], [6]],
  ];
  for (const [what, key, items, expected] of cases) {
    assert.deepEqual(applyCutTemplate(items, key).items.map((item) => item.duration), expected, what);
  }
});

test('a transition never takes more than half of the shortest shot, and joins within a beat are told', () => {
  const dissolve: CutTemplate = { ...CUT_TEMPLATES.uniform, transition: 'crossfade', tDur: 1 };
  const beats = ['a', 'a', undefined, 'b', 'b'].map((beatId) => ({ duration: 0.8, beatId, id: 'kept' }));
  const cut = applyCutTemplate(beats, dissolve);
  assert.deepEqual(cut.transition, { type: 'crossfade', duration: 0.4 });
  // A shot without a beat matches neither neighbour, so both joins around the undefined one are
  // false.
  assert.deepEqual(cut.hardCutEdges, [true, false, false, true]);
  assert.equal(cut.items[0]?.id, 'kept');
  assert.deepEqual(applyCutTemplate([], 'drama'), {
    items: [], transition: { type: 'crossfade', duration: 0.6 }, audio: { fade: 0.4, normalize: true }, hardCutEdges: [],
  });
});

test('reading time follows words or characters and is capped', () => {
  assert.equal(voReadSeconds(' \n '), 0);
  assert.equal(voReadSeconds('word '.repeat(100)), 18);
  // A single word would need only half a second, so the characters decide: 26 / 13 = 2, plus 0.5
  // and 0.5.
  assert.equal(voReadSeconds('x'.repeat(26)), 3);
});

test('a line needs as long as its recording and the breath of the style, else as it takes to read', () => {
  // A recording of 0 seconds counts as none and falls back to reading. The 0.4 second recording
  // with its tail of 0.2 makes 0.6 and is lifted to 1.4.
  const cases: [Parameters<typeof lineSeconds>, number][] = [
    [[{ vo: SIX_WORDS, voSec: 6 }, 'drama'], 6.9],
    [[{ vo: SIX_WORDS }, 'drama'], 4.4],
    [[{ vo: SIX_WORDS }], 4],
    [[{ vo: SIX_WORDS, voSec: 0 }, 'learned:gone'], 4],
    [[{ vo: ONE_WORD, voSec: 0.4 }, { ...CUT_TEMPLATES.action, voTail: 0.2 }], 1.4],
    [[{ vo: ' ' }, 'drama'], 0],
  ];
  for (const [given, seconds] of cases) assert.ok(Math.abs(lineSeconds(...given) - seconds) < 1e-9, JSON.stringify(given));
});
