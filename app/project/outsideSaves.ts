import { AsyncLocalStorage } from 'node:async_hooks';

/**
 * Who hears of the saves that no page asked for. A page takes over by itself what it has asked for; of what the
 * assistant or an agent from outside writes it has to be told, and they need not think of it.
 */

/** Whether the page that asked is still the one on screen. */
const asking = new AsyncLocalStorage<() => boolean>();

/** Runs what a page has asked for, to its last save. When the page has gone by then, the one after it has to be told. */
export const askedByPage = <T>(isThere: () => boolean, work: () => T): T => asking.run(isThere, work);

/** Whether the page that has asked for this is there to hear the answer. */
export const isAwaited = (): boolean => asking.getStore()?.() === true;

type Listener = (folder: string) => void;
const listeners = new Set<Listener>();

export const onOutsideSave = (listener: Listener): void => void listeners.add(listener);

export function tellSaved(folder: string): void {
  if (!isAwaited()) for (const listener of listeners) listener(folder);
}
