import { readFile } from 'node:fs/promises';
import { isDict, listOrEmpty, valueAt } from '../../core/values.ts';
import { answerIn, forgetAside, isGivenUp, keepAside, keptAside, onceMoreInVain, printOf, reasonIn } from '../../files/keptAside.ts';
import type { ImportOrder, PageRead, PagesKept, UnreadPage } from './types.ts';

type Reading = Pick<ImportOrder, 'pdfPath'>;

/**
 * Beside no film: the board makes a new one of a storyboard, and the assistant and outside agents bring it into one that is
 * there. Whichever of them goes on, and with whichever model, finds what another one has left.
 */
async function asideOf(userData: string, { pdfPath }: Reading) {
  const print = printOf(await readFile(pdfPath));
  return { folder: userData, kind: 'storyboard-import', source: print, print };
}

/** What a page was found to hold before the studio ended. It was paid for then, and counts no more. */
function pageIn(kept: unknown): PageRead | undefined {
  const answer = answerIn(kept);
  return answer && { rows: listOrEmpty(valueAt(answer, 'rows')).filter(isDict), usage: {} };
}

/** How many pages of a drawn storyboard need no further reading. */
export const pagesPaidFor = async (userData: string, order: Reading): Promise<number> =>
  (await keptAside(await asideOf(userData, order))).filter((kept) => pageIn(kept) ?? isGivenUp(kept)).length;

type Paid = {
  kept: PagesKept;
  /** Counts the failures of pages that could not be read, and answers those that are worth another attempt. */
  toReadAgain(unread: readonly UnreadPage[]): Promise<UnreadPage[]>;
  forget(): Promise<void>;
};

/** The pages that were read, kept until their storyboard is in a film. */
export async function paidPages(userData: string, order: Reading): Promise<Paid> {
  const aside = await asideOf(userData, order);
  const answers = await keptAside(aside);
  return {
    kept: {
      folder: userData,
      of: (page) => pageIn(answers[page - 1]),
      async keep(page, read) {
        answers[page - 1] = read;
        await keepAside(aside, answers);
      },
      givenUp: (page) => (isGivenUp(answers[page - 1]) ? reasonIn(answers[page - 1]) : undefined),
    },
    async toReadAgain(unread) {
      const failed = unread.filter(({ isForNow }) => !isForNow);
      for (const { page, error } of failed) answers[page - 1] = onceMoreInVain(answers[page - 1], error);
      if (failed.length) await keepAside(aside, answers);
      return unread.filter(({ page }) => !isGivenUp(answers[page - 1]));
    },
    forget: () => forgetAside(aside),
  };
}
