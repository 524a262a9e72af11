import assert from 'node:assert/strict';
import { test } from 'node:test';
import { chosenScript, formatSec, parseTargetSec, partsNamed, readAnew } from './rules.ts';

test('a wished length is read as people write it', () => {
  const cases: [text: string, seconds: number][] = [
    ['', 0], ['60', 60], ['1:00', 60], ['1:5', 65], ['90s', 90], ['2,5', 3], ['4,5', 5], ['1.4', 3], ['2 min', 120], ['1,5 Minuten', 90], ['1 min. 30', 90], ['1:30 min', 90], ['0', 0], ['-10', 0],
    ['1h', 3600], ['1 Std. 30', 5400], ['1h 30s', 3630], ['1:30:00', 5400], ['abc', 0], ['1:60', 3], ['120:00', 7200], ['10000', 7200], ['Infinity', 0],
  ];
  for (const [text, seconds] of cases) assert.equal(parseTargetSec(text), seconds, text);
  assert.deepEqual([45, 60, 605, 7200].map(formatSec), ['45s', '1:00', '10:05', '120:00']);
});

test('parts are named by numbers and ranges, and nothing useful means all of them', () => {
  const all = [0, 1, 2, 3, 4, 5, 6, 7, 8];
  const cases: [text: string, parts: number[]][] = [
    ['', all], ['4', [3]], ['2,5', [1, 4]], ['3-7', [2, 3, 4, 5, 6]], ['7 - 3', [2, 3, 4, 5, 6]], ['0,10', all],
    ['2, 2, 1-2', [0, 1]], ['a,3', [2]], ['3 5', all], ['8-99', [7, 8]],
  ];
  for (const [text, parts] of cases) assert.deepEqual(partsNamed(text, 9), parts, text);
});

test('a new reading leaves what it is not asked for, and gives up unasked only a whole answer for a whole one', () => {
  const cases: [last: string, wanted: number[], kept: string, isAskedFirst: boolean][] = [
    ['', [0, 1], '--', false], ['ab', [0, 1], '--', false], ['ab', [1], 'a-', false],
    ['a-', [1], 'a-', false], ['a-', [0, 1], '--', true], ['a-', [0], '--', true], ['-b', [0], '-b', false],
    // Cut into other parts, none can stay.
    ['abc', [0, 1], '--', false], ['abc', [1], '--', true], ['a-c', [1], '--', true],
  ];
  const listed = (parts: string): (string | null)[] => [...parts].map((part) => (part === '-' ? null : part));
  for (const [last, wanted, kept, isAskedFirst] of cases) {
    const anew = readAnew(listed(last), { parts: 2, wanted, canStay: last.length === 2 });
    assert.deepEqual(anew, { storyboards: listed(kept), isAskedFirst }, `${last} ${wanted.join()}`);
  }
});

test('a film is taken out of its document while it is there', () => {
  const [one, two] = ['Story 1 (0:30)\nRain.', 'Story 2\nSun.'];
  const script = `Our approach\n${one}\n${two}`;
  assert.deepEqual(['all', '1', '7'].map((film) => chosenScript(script, film)), [script, two, script]);
  assert.equal(chosenScript(one, '1'), one);
});
