import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createPurse } from '../../mcp/spending.ts';
import { notBegun, pointless } from '../../net/orders.ts';
import { jobFailed } from '../../net/poll.ts';
import type { Run } from '../../net/web.ts';
import { buyInTurn, type Piece } from './inTurn.ts';

const submitted = { phase: 'submitted' };

/** What each piece does, in a letter. */
const KINDS: Readonly<Record<string, (run: Run, stop: () => void) => string>> = {
  made: () => 'made',
  refused: () => {
    throw new Error('refused');
  },
  lost({ onProgress }) {
    onProgress(submitted);
    throw new Error('no result');
  },
  failed({ onProgress }) {
    onProgress(submitted);
    throw jobFailed('too dark');
  },
  empty: () => {
    throw pointless('no credit');
  },
  'stopped after': (_, stop) => {
    stop();
    return 'made';
  },
  'stopped before': (_, stop) => {
    stop();
    throw notBegun();
  },
  // Of this piece alone, while the run goes on.
  withdrawn: () => {
    throw notBegun();
  },
};

test('a run buys one piece after the other, until going on is pointless or somebody stops it', async () => {
  const cases: [kinds: string[], outcomes: string[], end: string | undefined, spent: number][] = [
    [['made', 'unwanted', 'impossible', 'refused', 'made'], ['made', 'left out', 'impossible', 'refused', 'made'], undefined, 2],
    [['made', 'empty', 'made'], ['made', 'no credit'], 'no credit', 1],
    [['stopped after', 'made'], ['made'], 'stopped', 1],
    [['made', 'stopped before', 'made'], ['made'], 'stopped', 1],
    [['withdrawn', 'made'], ['cancelled', 'made'], undefined, 1],
    [['lost', 'refused', 'lost', 'made'], ['no result', 'refused', 'no result'], 'results never came', 2],
    [['lost', 'made', 'lost', 'failed', 'lost', 'made'], ['no result', 'made', 'no result', 'too dark', 'no result', 'made'], undefined, 6],
    [Array<string>(9).fill('made'), Array<string>(7).fill('made'), 'beyond limit', 7],
  ];
  for (const [kinds, wanted, end, spent] of cases) {
    let isStopping = false;
    const purse = createPurse(7);
    const pieces = kinds.map((kind): Piece<string> => ({
      async prepare() {
        if (kind === 'unwanted') return undefined;
        if (kind === 'impossible') throw new Error(kind);
        return { price: 1, buy: async (run) => KINDS[kind]!(run, () => void (isStopping = true)) };
      },
    }));
    const ran = await buyInTurn(pieces, { signal: new AbortController().signal, isStopping: () => isStopping }, purse);
    const told = ran.outcomes.map((outcome) => (outcome === 'left out' ? outcome : 'made' in outcome ? outcome.made : (outcome.error as Error).message));
    assert.deepEqual([told, purse.spent], [wanted, spent], kinds.join());
    const why = typeof ran.end === 'object' ? (ran.end.error as Error).message : ran.end;
    if (end) assert.match(why!, new RegExp(end));
    else assert.equal(why, undefined, kinds.join());
  }
});
