import { CANCELLED, messageOf } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';
import { inAgentsWords } from './agentWords.ts';

/** What an agent gets from every tool: one record, as text. */
export type ToolResult = { content: [{ type: 'text'; text: string }]; isError?: true };

const inWords = (answer: Dict): ToolResult => ({ content: [{ type: 'text', text: JSON.stringify(inAgentsWords(answer), null, 2) }] });

const refused = (answer: Dict): ToolResult => ({ ...inWords({ ok: false, ...answer }), isError: true });

/** Whoever is still there to hear that a call was cancelled has not done it. */
const reasonOf = (error: unknown): string =>
  messageOf(error) === CANCELLED ? 'Stopped by the user in ZEMRO. Ask them before you try again.' : messageOf(error);

export const fail = (error: unknown): ToolResult => refused({ error: reasonOf(error) });

/** A refusal keeps what it names beside its reason. One that says `ok: false` and more has also done something. */
export function resultOf(answer: object): ToolResult {
  const { error, ok: isDone, ...named } = answer as Dict;
  const isRefusal = error !== undefined && (isDone === undefined || (isDone === false && !Object.keys(named).length));
  return isRefusal ? refused({ error: reasonOf(error), ...named }) : inWords({ ok: true, ...answer });
}

export const recordOf = ({ content: [{ text }] }: ToolResult): Dict => JSON.parse(text) as Dict;

/** The same answer with more to tell, and no less a refusal or a success for it. */
export const tellingToo = (answer: ToolResult, more: Dict): ToolResult => ({
  ...inWords({ ...recordOf(answer), ...more }),
  ...(answer.isError && { isError: true }),
});

/** What another call has done already. By now the shot may have other words, and its agent want a new picture for them. */
export const toldBefore = (answer: ToolResult): ToolResult =>
  tellingToo(answer, {
    toldBefore:
      'This was done for an earlier call just like this one: nothing was done or spent now. Unless it says otherwise, the same call once more does all of it ' +
      'anew: if something was left to order, order that alone, by its ids.',
  });
