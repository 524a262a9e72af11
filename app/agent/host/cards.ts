import { messageOf, refuse, type Answer } from '../../core/answers.ts';
import { someOf } from '../../core/count.ts';
import { hexId } from '../../core/ids.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { knownAs } from '../../project/shotNames.ts';
import { asText, listOrEmpty, readNumber, startOf, type Dict } from '../../core/values.ts';
import type { ConfirmEvent, PaidAction, ToolResult, Turn } from '../types.ts';
import { assetsChanged, FILM_CHANGED } from '../tools/changing.ts';
import { countMade } from '../loop/history.ts';
import { writeLedger } from '../records.ts';

/** Nothing is spent before its card is confirmed: this is the only place where paid work of the assistant begins. */

type Waiting = { event: ConfirmEvent; action: PaidAction; turn: Turn; settle(result: ToolResult): void };

/** What becomes of whatever had not begun when a turn was ended. */
export const skipped = ({ reason }: AbortSignal): ToolResult => ({ skipped: true, note: asText(reason) || 'stopped by user' });

const SHOTS_NAMED = 8;

/** A model may have mistaken one shot for another, and whoever agrees to a number alone pays for the wrong one. */
function whoseWork({ shotIds }: PaidAction, { ctx: { proj } }: Turn): { whose?: string[] } {
  const shots = proj && shotIds.length ? boardShots(proj).filter(({ id }) => shotIds.includes(id)) : [];
  return shots.length ? { whose: [`${shots.length === 1 ? 'shot' : 'shots'} ${someOf(shots.map(knownAs), SHOTS_NAMED)}`] } : {};
}

export type Cards = {
  /** Shows the card of some work and waits until it is confirmed and done, declined, or its turn ends. */
  park(turn: Turn, tool: string, toolUseId: string, action: PaidAction): Promise<ToolResult>;
  /** The user's click. Of several clicks on one card the first counts. */
  decide(reqId: string, approved: boolean): Promise<Answer<Dict>>;
  /** The card that waits for a click. */
  open(): ConfirmEvent | null;
};

const TOO_LATE = 'This card is no longer open: the assistant has been stopped, or it has been answered already.';

export function createCards(): Cards {
  const waiting = new Map<string, Waiting>();

  async function run({ action, turn }: Waiting): Promise<ToolResult> {
    const { kind, shotIds } = action;
    const { ctx: { folder }, conversation, emit } = turn;
    const result = await action.run().catch((error: unknown): ToolResult => ({ generated: 0, error: messageOf(error) }));
    conversation.spent += Math.max(0, readNumber(result.cost)) || 0;
    if (Number(result.generated) > 0 && shotIds.length) emit(assetsChanged(kind, shotIds));
    emit({ type: 'spend', spent: conversation.spent, cap: null });
    if (result.imported === true) emit(FILM_CHANGED);
    const failed = listOrEmpty(result.failures as unknown[]).length;
    const error = startOf(asText(result.error), 200);
    const made = countMade(result);
    turn.made += made;
    writeLedger(folder, { tool: kind, approved: true, done: true, generated: made, failed, ...(error && { error }) });
    return result;
  }

  return {
    park: (turn, tool, toolUseId, action) =>
      new Promise((settle) => {
        const { signal, conversation: { spent } } = turn;
        if (signal.aborted) return settle(skipped(signal));
        const reqId = toolUseId || hexId();
        const event: ConfirmEvent = { ...whoseWork(action, turn), ...action.card, type: 'confirm', reqId, tool, spent, cap: null };
        waiting.set(reqId, { event, action, turn, settle });
        signal.addEventListener('abort', () => waiting.delete(reqId) && settle(skipped(signal)), { once: true });
        turn.emit(event);
      }),

    async decide(reqId, approved) {
      const card = waiting.get(reqId);
      if (!card) return refuse(TOO_LATE);
      waiting.delete(reqId);
      const { action: { kind, shotIds }, turn: { ctx: { folder } }, settle } = card;
      const decision = { tool: kind, count: shotIds.length };
      if (!approved) {
        writeLedger(folder, { ...decision, approved: false, note: 'declined' });
        settle({ skipped: true, note: 'user declined' });
        return { ok: true, approved: false };
      }
      // Before the work, so that it is known of even when the studio ends in the middle.
      writeLedger(folder, { ...decision, approved: true });
      const result = await run(card);
      settle(result);
      return { ...result, ok: true, approved: true };
    },

    open: () => [...waiting.values()].at(-1)?.event ?? null,
  };
}
