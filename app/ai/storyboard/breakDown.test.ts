/*
 * Checks `breakDown` with a reader that makes up its answers: a failed part leaves the others in
 * place and can be read later, and leaving the loop begins no further part.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { GeneratedAnswer } from '../types.ts';
import { breakDown, joinedParts, partsOfScript, unread, type PartWish } from './breakDown.ts';

/**
 * Each scene has about 4,800 characters of text, enough for the splitter to make a part of each;
 * the tests count on three parts.
 */
const scene = (number: number): string => `${number}. INT. ROOM ${number} - DAY\n${'Somebody waits. '.repeat(300)}`;
const parts = partsOfScript({ script: [1, 2, 3].map(scene).join('\n'), detail: 'maximum', targetSec: 90 });

const answerTo = (title: string): GeneratedAnswer => {
  const shots = [{ code: 'S01', beatId: 'b1' }];
  const storyboard = { name: title, subtitle: '', color: '', description: '', acts: [{ title, subtitle: '', layers: [{ shots }] }] };
  return { ok: true, storyboard, usage: { input_tokens: 2, output_tokens: 1 } } as unknown as GeneratedAnswer;
};

test('a part that fails costs none of the others, and is read later in its place', async () => {
  const made = unread(parts);
  const asked: PartWish[] = [];
  const come: number[] = [];
  const read = async (wish: PartWish, index: number): Promise<GeneratedAnswer> => {
    asked.push(wish);
    // The first round makes three calls, so the second part fails there and succeeds on the
    // fourth.
    if (index === 1 && asked.length < 4) throw new Error('The line is dead.');
    return answerTo(`ACT ${index + 1}`);
  };
  for await (const index of breakDown(parts, [0, 1, 2], made, read)) come.push(index);
  // The failed index is yielded too; its place stays null.
  assert.deepEqual([come, made.storyboards.map(Boolean), made.error], [[0, 1, 2], [true, false, true], 'The line is dead.']);

  for await (const _ of breakDown(parts, [1], made, read));
  // 90 seconds over three equal parts make 30, and the acts already read on both sides are passed
  // along.
  assert.deepEqual([asked[3]!.targetSec, asked[3]!.place?.actsBefore, asked[3]!.place?.actsAfter], [30, ['ACT 1'], ['ACT 3']]);
  const { acts } = joinedParts(made);
  assert.deepEqual(acts.map(({ title, layers }) => [title, layers[0]!.shots[0]!.sceneNum]), [['ACT 1', 1], ['ACT 2', 2], ['ACT 3', 3]]);
  // Three answers of 2 and 1 tokens; the failure adds nothing.
  assert.deepEqual(made.usage, { input_tokens: 6, output_tokens: 3 });
});

test('whoever stops pays for no further part', async () => {
  const made = unread(parts);
  let paid = 0;
  for await (const _ of breakDown(parts, [0, 1, 2], made, async () => answerTo(`ACT ${++paid}`))) break;
  assert.deepEqual([paid, made.storyboards.map(Boolean)], [1, [true, false, false]]);
});
