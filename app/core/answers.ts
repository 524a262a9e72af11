import { isDict } from './values.ts';

/** What an operation answers a page: never an exception, always a sentence for the user. */
export type Refusal = { ok: false; error: string };
export type Answer<T extends object = object> = ({ ok: true } & T) | Refusal;

/** A dismissed native dialog; pages do not report it. */
export const CANCELLED = 'cancelled';

export const refuse = (error: string): Refusal => ({ ok: false, error });

/** Whether an answer refuses; some only say why. */
export const isRefusal = (answer: unknown): boolean =>
  isDict(answer) && (answer.ok === undefined ? answer.error !== undefined : answer.ok === false);

/** What the studio itself calls things in a message is no sign of why something failed. */
export const withoutNames = (message: string): string => message.replace(/“[^”]*”/g, '');

/** Why the disk refuses, in the user's words; what it refuses follows. */
const DISK_REFUSALS: Readonly<Record<string, string>> = Object.freeze({
  ENOENT: 'Not found',
  EACCES: 'You have no permission for this',
  EPERM: 'You have no permission for this',
  EROFS: 'The disk is write-protected',
  EBUSY: 'In use by another program',
  EEXIST: 'This name is taken',
  ENOTDIR: 'A file is in the way',
  ENAMETOOLONG: 'This name is too long',
  EIO: 'The disk does not answer',
});

/** Files are written under a name of the moment, which tells the user nothing. */
const NAME_OF_THE_MOMENT = /[\\/]\.\w+\.tmp(\.\w+)*$|(\.[a-z\d]{12})?\.tmp$/;

export const DISK_FULL = 'The disk is full.';

export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { code, path } = error as { code?: unknown; path?: unknown };
  if (code === 'ENOSPC' || code === 'EDQUOT') return DISK_FULL;
  const refusal = DISK_REFUSALS[String(code)];
  if (!refusal || typeof path !== 'string') return error.message || error.name;
  return `${refusal}: ${path.replace(NAME_OF_THE_MOMENT, '')}`;
}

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
