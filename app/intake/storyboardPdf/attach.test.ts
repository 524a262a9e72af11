import assert from 'node:assert/strict';
import { test } from 'node:test';
import { repairShot } from '../../project/normalForm/shot.ts';
import type { Act, Shot } from '../../project/records.ts';
import { attachStoryToShots, distinctShotSceneNums, matchScreenplayToShots, storyCoverageWarning } from './attach.ts';

const shot = (code: string, given: Partial<Shot> = {}): Shot => repairShot({ code, ...given });
const row = (shotId: string, story = `Story of ${shotId}`) => ({ shotId, story });

test('a shot list gives its words to shots by number, and never by position', () => {
  const cases: [codes: string[], rows: string[], taken: (string | undefined)[]][] = [
    [['S07', '8'], ['8', '7'], ['7', '8']],
    [['007', '9a', '0'], ['7', '9A', '0'], ['7', '9A', '0']],
    // A drawing without a number, counted as S01, is not shot 1.
    [['S01', '1', 'SHOT'], ['1', '2'], [undefined, '1', undefined]],
    [['9A', '9a'], ['9a', '9A'], ['9A', '9a']],
    [['5', '5'], ['5'], ['5', undefined]],
    // The second shot of scene 7 is not shot 72.
    [['S07_2', '72', 'S-07'], ['72', '7-2', '7'], ['7-2', '72', '7']],
  ];
  for (const [codes, rows, taken] of cases) {
    const shots = codes.map((code) => shot(code));
    attachStoryToShots(shots, rows.map((id) => row(id)));
    assert.deepEqual(shots.map(({ story }) => story), taken.map((id) => id && `Story of ${id}`), codes.join());
  }
});

test('a story that is there stays, and everything that found no partner is named', () => {
  const shots = [shot('1', { story: 'Mine' }), shot('2'), shot('3'), shot('S01')];
  const rows = [row('1'), row('2', 'a\r\nb'), row('4'), row('5', ' ')];
  assert.deepEqual(attachStoryToShots(shots, rows), { attached: 1, skipped: 1, shotsWithoutMatch: ['3', 'S01'], unusedRows: ['4'] });
  assert.deepEqual(shots.map(({ story }) => story), ['Mine', 'a\nb', undefined, undefined]);
  assert.equal(attachStoryToShots(shots, rows, { force: true }).attached, 2);
  assert.equal(shots[0]!.story, 'Story of 1');
});

test('a screenplay finds the scenes of the shots, and gives as much of them as there is room', () => {
  const acts = [{ layers: [{ shots: [shot('a', { sceneNum: 75 }), shot('b', { sceneNum: 73 }), shot('c')] }, { shots: [shot('d', { sceneNum: 73 }), shot('e', { sceneNum: 74 })] }] }];
  const numbers = distinctShotSceneNums(acts as Act[]);
  assert.deepEqual(numbers, [73, 74, 75]);
  const scenes = [[73, 5000], [null, 10], [75, 6000]].map(([num, length], index) => ({ n: index + 1, num: num!, slug: `Scene ${num}`, text: 'x'.repeat(length!) }));
  const match = matchScreenplayToShots({ scenes }, numbers);
  assert.deepEqual([match.matched, match.unmatched], [[73, 75], [74]]);
  assert.deepEqual(match.relevant.map(({ sceneNum, text }) => [sceneNum, text.length]), [[73, 5000], [75, 4000]]);
  assert.deepEqual(match.stored[1], { num: null, n: 2, slug: 'Scene null', chars: 10 });
  assert.equal(matchScreenplayToShots({ scenes }, numbers, { textBudget: 5000 }).relevant.length, 1);
  // What prints no numbers is known by its places, unless another scene prints them.
  const slugs = (nums: (number | null)[], isAttached?: boolean) => {
    const printed = nums.map((num, index) => ({ n: index + 1, num, slug: `${index + 1}.`, text: '' }));
    return matchScreenplayToShots({ scenes: printed, isAttached }, [1, 2]).relevant.map(({ slug }) => slug);
  };
  assert.deepEqual([slugs([null, null, null]), slugs([2, null, null])], [['1.', '2.'], ['1.']]);
  // Drawings were counted by somebody else.
  assert.deepEqual([slugs([null, null, null], true), slugs([2, null, null], true)], [[], ['1.']]);
});

test('the assistant is warned of shots that nobody described', () => {
  const warning = (shotCount: number, withoutStory: number): string => storyCoverageWarning({ shotCount, withoutStory });
  assert.match(warning(20, 20), /^⚠️ KEINER dieser 20 Shots/);
  assert.match(warning(20, 3), /^⚠️ 3 von 20 Shots/);
  assert.equal(warning(20, 0), '');
});
