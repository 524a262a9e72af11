/*
 * Tests the cards that hold back paid work until the user's click, together with what they write
 * to the ledger. Each test opens a film of its own, parks work under an id, then decides the card
 * or stops the turn. The outcome is checked in the parked promise, the turn's events and spending,
 * and the ledger as read back from disk.
 */
import assert from 'node:assert/strict';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { testTurn, type TestTurn } from '../../../test/support/turns.ts';
import type { Dict } from '../../core/values.ts';
import type { PaidAction, ToolResult } from '../types.ts';
import { createCards, type Cards } from './cards.ts';
import { LEDGER_FILE } from '../records.ts';

type Desk = { turn: TestTurn; cards: Cards; ran: number; ledger(): Dict[]; park(id: string, run: PaidAction['run']): Promise<ToolResult> };

async function desk(t: TestContext): Promise<Desk> {
  const folder = await openFilm(await testStudio(t));
  const turn = await testTurn(folder);
  const cards = createCards();
  const file = join(folder, LEDGER_FILE);
  // The counter is raised on this object, so tests read here.ran; a destructured ran would stay at
  // 0.
  const here: Desk = {
    turn,
    cards,
    ran: 0,
    // A ledger not yet written reads as empty, and the time is dropped from each entry so that
    // whole entries can be compared.
    ledger: () => (existsSync(file) ? readFileSync(file, 'utf8').trim().split('\n').map((line) => JSON.parse(line) as Dict) : []).map(({ ts: _, ...entry }) => entry),
    park: (id, run) => {
      const counted = (): Promise<ToolResult> => {
        here.ran += 1;
        return run();
      };
      return cards.park(turn, 'generate_images', id, { kind: 'images', shotIds: ['a', 'b'], card: { count: 2 }, run: counted });
    },
  };
  return here;
}

const made = async (): Promise<ToolResult> => ({ generated: 1, cost: 0.4, failures: [{ shot: 'S02' }] });

test('two clicks on one card buy once, and what was agreed to stands in the ledger before it is done', async (t) => {
  const here = await desk(t);
  const { turn, cards, ledger, park } = here;
  const result = park('one', async () => {
    // Checked inside the work itself, when the approval must already be on disk and the closing
    // entry not yet.
    assert.deepEqual(ledger(), [{ tool: 'images', count: 2, approved: true }]);
    return made();
  });
  assert.deepEqual(cards.open(), { type: 'confirm', reqId: 'one', tool: 'generate_images', count: 2, spent: 0, cap: null });
  // decide takes the card off the waiting list before it first awaits, so the second and third
  // calls find none, although the first is still at work.
  const clicks = await Promise.all([cards.decide('one', true), cards.decide('one', true), cards.decide('one', false)]);
  assert.deepEqual(clicks.map(({ ok }) => ok), [true, false, false]);
  assert.deepEqual([here.ran, (await result).generated, turn.conversation.spent, cards.open()], [1, 1, 0.4, null]);
  assert.deepEqual(turn.events.map(({ type }) => type), ['confirm', 'assets-changed', 'spend']);
  assert.deepEqual(ledger()[1], { tool: 'images', approved: true, done: true, generated: 1, failed: 1 });
});

test('nothing is spent on a card that is declined, on one whose turn has ended, or on none', async (t) => {
  const here = await desk(t);
  const { turn, cards, ledger, park } = here;
  const declined = park('one', made);
  assert.deepEqual(await cards.decide('one', false), { ok: true, approved: false });
  assert.deepEqual(await declined, { skipped: true, note: 'user declined' });
  const stopped = park('two', made);
  // Stopping settles the open card by itself, without a click and without a ledger entry.
  turn.stop();
  assert.deepEqual(await stopped, { skipped: true, note: 'stopped by user' });
  for (const id of ['two', 'never', '']) assert.equal((await cards.decide(id, true)).ok, false);
  // The turn has already ended here, so park answers at once and shows no card.
  assert.deepEqual(await park('three', made), { skipped: true, note: 'stopped by user' });
  assert.deepEqual([here.ran, ledger()], [0, [{ tool: 'images', count: 2, approved: false, note: 'declined' }]]);
});

test('work that breaks is answered to the model and written down; Stop leaves its result alone', async (t) => {
  const { turn, cards, ledger, park } = await desk(t);
  const broken = park('one', async () => {
    throw new Error('The service is down.');
  });
  await cards.decide('one', true);
  // The failure arrives as a result, not a rejection, so the awaiting turn goes on.
  assert.deepEqual(await broken, { generated: 0, error: 'The service is down.' });
  assert.deepEqual(ledger()[1], { tool: 'images', approved: true, done: true, generated: 0, failed: 0, error: 'The service is down.' });
  const partly = park('two', async () => {
    // The card left the waiting list on approval, so the stop finds nothing to settle and the
    // work's own result, generated 1, comes through.
    turn.stop();
    return made();
  });
  await cards.decide('two', true);
  assert.equal((await partly).generated, 1);
});
