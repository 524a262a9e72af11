import { setTimeout as wait } from 'node:timers/promises';

/** Something that stands still until a test has seen what there is to see: `until` in an answer of a stand-in waits for `opened`. */
export function gate(): { opened: Promise<void>; open(): void } {
  let open = (): void => undefined;
  const opened = new Promise<void>((resolve) => (open = resolve));
  return { opened, open };
}

/** Looks until something holds that nobody tells of. */
export async function when(isSo: () => unknown): Promise<void> {
  while (!(await isSo())) await wait(5);
}
