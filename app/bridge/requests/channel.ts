import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';

declare const CALL: unique symbol;
/** The channel of a request; its type remembers the arguments and the answer. */
export type Channel<Call> = string & { readonly [CALL]?: Call };

export const request = <Call extends (...args: never[]) => unknown>(channel: string): Channel<Call> => channel;

/** The form of a request until its feature is built and gives it a closer one. */
export type Ask = (options?: Dict) => Answer<Dict>;
