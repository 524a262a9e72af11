import { messageOf } from '../../core/answers.ts';
import type { Stopping } from '../../jobs/jobs.ts';
import { isNotBegun, isPointless, mayBeBilled, pointless } from '../../net/orders.ts';
import { hasJobFailed } from '../../net/poll.ts';
import type { Run, Step } from '../../net/web.ts';
import type { Purse } from './client.ts';

/** Something that is bought when its turn comes. */
export type Piece<Made> = {
  /** Asked when its turn comes; reads the film anew. Nothing: no longer wanted. Throws why it can't be ordered. */
  prepare(): Promise<{ price?: number; buy(run: Run): Promise<Made> } | undefined>;
};

export type Outcome<Made> = { made: Made } | { error: unknown } | 'left out';

/** One outcome for each piece begun; `end` tells why the others were not. */
export type Ran<Made> = { outcomes: Outcome<Made>[]; end?: 'stopped' | 'beyond limit' | { error: unknown } };

/** What is told of each piece that a run has not come to, unless somebody has stopped it. */
export function notBegunFor({ end }: Pick<Ran<unknown>, 'end'>): string | undefined {
  if (end === 'beyond limit') return 'Not begun: the spending limit would be crossed.';
  return typeof end === 'object' ? `Not begun: ${messageOf(end.error)}` : undefined;
}

const GONE = 'Not begun: whoever had ordered them has stopped, or is gone.';

/** What is told at the end of work that hasn't come to all of its pieces. Whoever has stopped it themselves knows why. */
export const leftTold = (left: number, total: number, { isStopping }: Pick<Stopping, 'isStopping'>, reason = isStopping() ? '' : GONE): string[] =>
  left ? [`${left} / ${total} left. ${reason}`.trim()] : [];

/** How many results in a row were paid for and never came. Runs that belong together share it. */
export type Losses = { inARow: number };

/** So many results in a row that are paid for and never came are no accident. */
const MOST_LOST = 2;
const LOST = 'The service took the last two orders, and their results never came. They may be billed, so nothing further was ordered.';

/**
 * Buys results one after the other. One that fails costs the others nothing, unless they would all end like it. After
 * Stop nothing is begun, and what a service has in hand comes to its end.
 */
export async function buyInTurn<Made>(pieces: readonly Piece<Made>[], { signal, isStopping }: Stopping, purse?: Purse, lost: Losses = { inARow: 0 }): Promise<Ran<Made>> {
  const outcomes: Outcome<Made>[] = [];
  for (const piece of pieces) {
    if (isStopping()) return { outcomes, end: 'stopped' };
    let isTaken = false;
    try {
      const order = await piece.prepare();
      if (!order) {
        outcomes.push('left out');
        continue;
      }
      const { price = 0, buy } = order;
      if (purse?.covers(price) === false) return { outcomes, end: 'beyond limit' };
      const buyTelling = (tell?: (step: Step) => void): Promise<Made> =>
        buy({
          signal,
          isStopping,
          onProgress(step) {
            isTaken ||= step.phase === 'submitted';
            tell?.(step);
          },
        });
      outcomes.push({ made: await (purse ? purse.pay(price, buyTelling) : buyTelling()) });
      lost.inARow = 0;
    } catch (error) {
      // Whoever stops a single piece means that one alone.
      if (isNotBegun(error) && isStopping()) return { outcomes, end: 'stopped' };
      outcomes.push({ error });
      if (isPointless(error)) return { outcomes, end: { error } };
      if (hasJobFailed(error)) lost.inARow = 0;
      else if (isTaken || mayBeBilled(error)) lost.inARow += 1;
      if (lost.inARow >= MOST_LOST) return { outcomes, end: { error: pointless(LOST) } };
    }
  }
  return { outcomes };
}
