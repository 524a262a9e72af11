/** What is lost when the page goes before the end, as a question asks it. */
export type Loss = { title: string; message: string };

const underWay = new Set<Loss>();

/** For work that is paid for, or takes long, and that only this page can bring to its end: it is not left unasked meanwhile. */
export async function paidWork<T>(loss: Loss, work: () => Promise<T>): Promise<T> {
  // The same may be under way twice.
  const own = { ...loss };
  underWay.add(own);
  try {
    return await work();
  } finally {
    underWay.delete(own);
  }
}

/** What leaving now would lose first. */
export const paidWorkUnderWay = (): Loss | undefined => underWay.values().next().value;
