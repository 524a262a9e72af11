import { messageOf } from '../core/answers.ts';
import { isDict } from '../core/values.ts';

/** What an agent gets from every tool: one record, as text. */
export type ToolResult = { content: [{ type: 'text'; text: string }]; isError?: true };

const inWords = (answer: object): ToolResult => ({ content: [{ type: 'text', text: JSON.stringify(answer, null, 2) }] });

export const ok = (answer: object): ToolResult => inWords({ ok: true, ...answer });

export const fail = (error: unknown): ToolResult => ({ ...inWords({ ok: false, error: messageOf(error) }), isError: true });

/** A refusal with more to say than why, such as a file that was bought and is on no shot, is an answer like any other. */
const isPlainRefusal = (answer: object): answer is { error: unknown } =>
  isDict(answer) && answer.error !== undefined && (answer.ok === undefined || (answer.ok === false && Object.keys(answer).length === 2));

export const resultOf = (answer: object): ToolResult => (isPlainRefusal(answer) ? fail(answer.error) : ok(answer));
