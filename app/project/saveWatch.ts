/** Saves of the open film that are being written, and how many have failed so far. */
export type SaveWatch = { running: number; failures: number };

export const newSaveWatch = (): SaveWatch => ({ running: 0, failures: 0 });

/** Keeps the books while a save is written, so that closing knows about it. */
export async function watchSave<T extends { ok: boolean }>(watch: SaveWatch, save: () => Promise<T>): Promise<T> {
  watch.running += 1;
  let settled = false;
  try {
    const answer = await save();
    settled = answer.ok;
    return answer;
  } finally {
    watch.running -= 1;
    if (!settled) watch.failures += 1;
  }
}
