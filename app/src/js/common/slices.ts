/** Slices grow while they are done faster than this. */
const QUICK_MS = 300;
const FIRST_SLICE = 12;

/** Does long work a few at a time: what comes first is there soon, and the rest can be given up. */
export async function inSlices<Item>(
  items: readonly Item[],
  work: (slice: readonly Item[]) => Promise<void>,
  goesOn: () => boolean,
): Promise<void> {
  let size = FIRST_SLICE;
  for (let done = 0; done < items.length && goesOn(); ) {
    const begun = performance.now();
    await work(items.slice(done, done + size));
    done += size;
    size = performance.now() - begun < QUICK_MS ? size * 2 : Math.max(FIRST_SLICE, size >> 1);
  }
}
