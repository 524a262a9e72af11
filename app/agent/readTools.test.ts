/*
 * Checks what the assistant gets to read: results without sums, a journal kept within limits, and
 * plans in their tidied form. Most calls go through execReadTool with a tool's name, its input and
 * a context holding just what that tool needs, such as a film or a function that returns the
 * journal. The other calls test stripMoneyFromResult and getWorkJournal directly.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bigFilm } from '../../test/support/bigFilm.ts';
import type { Dict } from '../core/values.ts';
import { VIEWS } from '../edits/views/index.ts';
import { normalizeEntry, type JournalEntry } from './agentJournal/index.ts';
import { stripMoneyFromResult } from './money.ts';
import { execReadTool, getWorkJournal } from './readTools.ts';

test('sums are taken out of results by whole words, and nothing else is', () => {
  const result = {
    costUsd: 1, perImageCost: 1, priceEur: 1, list: [{ estCost: 2, credits: 3, costume: 'red' }], total: 4, paid: true, discount: 'cost',
  };
  // Keys decide, not values: costUsd splits into cost and usd and goes, while discount stays
  // although its value is 'cost'.
  assert.deepEqual(stripMoneyFromResult(result), { list: [{ costume: 'red' }], total: 4, paid: true, discount: 'cost' });
  const deep = (levels: number): Dict => (levels ? { in: deep(levels - 1) } : { cost: 1 });
  assert.deepEqual(stripMoneyFromResult(deep(8)), JSON.parse(JSON.stringify(deep(8)).replace('"cost":1', '')));
  // The object with the sum sits at level 8 in deep(8) and is still stripped; at level 9 it is
  // returned as it is.
  assert.deepEqual(stripMoneyFromResult(deep(9)), deep(9));

  const proj = bigFilm({ shots: 30 });
  for (const name of [...Object.keys(VIEWS.app), ...Object.keys(VIEWS.film)]) {
    const seen = execReadTool(name, {}, { proj });
    // The views must hold no money key to begin with, so stripping has to leave each answer equal.
    assert.deepEqual(stripMoneyFromResult(seen), seen, name);
  }
});

test('the journal answers within its limits, latest first', () => {
  const journal = Array.from({ length: 250 }, (_, index) => normalizeEntry({ t: index ? 'set_look' : 'gen_images', n: index })!);
  // Zero counts as no limit given and yields the default of 60, whereas -5 is raised to 1.
  const counts: [unknown, number][] = [[0, 60], [undefined, 60], [500, 200], [-5, 1], ['7.9', 7]];
  for (const [limit, count] of counts) assert.equal(getWorkJournal({ limit }, journal).count, count, String(limit));
  const { entries, total } = execReadTool('get_work_journal', { limit: 2 }, { journal: () => journal }) as { entries: JournalEntry[]; total: number };
  // The journal is kept oldest first, so the answer runs backwards from 249; total counts all
  // entries, not the two returned.
  assert.deepEqual([entries.map(({ n }) => n), total], [[249, 248], 250]);
  assert.equal(getWorkJournal({ kind: 'gen_images' }, journal).count, 1);
  assert.match(getWorkJournal({ kind: 'set_grade' }, journal).note, /^Nothing of kind "set_grade"/);
  // An unknown kind gets another note than a known one without entries, and it points to the kinds
  // there are.
  assert.match(getWorkJournal({ kind: 'generate_images' }, journal).note, /^There is no kind "generate_images".*gen_images/);
});

test('a plan comes back clean, with the order to wait', () => {
  const steps = [{ action: ' Bilder ', shots: ['S1', ' '], count: 2.5, paid: true }, { action: ' ' }, { action: 'Schnitt', count: '3' }];
  const { plan, note } = execReadTool('propose_plan', { title: 'Film', steps, questions: ['Welcher Look?'] }, {}) as { plan: Dict; note: string };
  // The blank second step is gone but the third keeps its number; 2.5 is rounded to 3, and the
  // count '3' is dropped because it is text.
  assert.deepEqual(plan.steps, [{ n: 1, action: 'Bilder', shots: ['S1'], count: 3, paid: true }, { n: 3, action: 'Schnitt' }]);
  assert.match(note, /1 open question\(s\).* 1 step\(s\) spend money/);
  assert.match(String((execReadTool('propose_plan', { title: 'Film', steps: [{}] }, {}) as Dict).error), /^A plan needs/);
});
