declare const CALL: unique symbol;
/** The channel of a request; its type remembers the arguments and the answer. */
export type Channel<Call> = string & { readonly [CALL]?: Call };

export const request = <Call extends (...args: never[]) => unknown>(channel: string): Channel<Call> => channel;
