import { same } from '../../../project/merge.ts';

/** What of a form the user has changed since it opened: the rest may be newer in the film by now. */
export const changesSince = <T extends object>(opened: T, now: T): Partial<T> =>
  Object.fromEntries(Object.entries(now).filter(([key, value]) => !same(value, opened[key as keyof T]))) as Partial<T>;
