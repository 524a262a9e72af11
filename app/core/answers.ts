/** What an operation answers a page: never an exception, always a sentence for the user. */
export type Refusal = { ok: false; error: string };
export type Answer<T extends object = object> = ({ ok: true } & T) | Refusal;

/** A dismissed native dialog; pages do not report it. */
export const CANCELLED = 'cancelled';

export const refuse = (error: string): Refusal => ({ ok: false, error });

/** The one answer of everything the studio is still to learn. */
export const notBuiltYet = (): Refusal =>
  refuse('ZEMRO can’t do this yet: this part of the studio is still being built.');

export const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message || error.name : String(error);

/** Runs an operation whose failure is an answer. */
export async function answering<T extends object>(
  work: () => T | Promise<T>,
  prefix = '',
): Promise<T | Refusal> {
  try {
    return await work();
  } catch (error) {
    return refuse(prefix + messageOf(error));
  }
}
