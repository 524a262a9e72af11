import { readFile } from 'node:fs/promises';
import { isDict, listOrEmpty, valueAt } from '../../core/values.ts';
import { forgetAside, keepAside, keptAside, printOf } from '../../files/keptAside.ts';
import type { ImportOrder, PageRead, PagesKept } from './types.ts';

type Reading = Pick<ImportOrder, 'pdfPath' | 'model'>;

async function asideOf(folder: string, { pdfPath, model = '' }: Reading) {
  const bytes = await readFile(pdfPath);
  return { folder, kind: 'storyboard-import', source: printOf(bytes), print: printOf(bytes, model) };
}

/** What a page was found to hold before the studio ended. It was paid for then, and counts no more. */
const pageIn = (kept: unknown): PageRead[] => (isDict(kept) ? [{ rows: listOrEmpty(valueAt(kept, 'rows')).filter(isDict), usage: {} }] : []);

/** How many pages of a drawn storyboard are paid for already, and need no second reading. */
export const pagesPaidFor = async (folder: string, order: Reading): Promise<number> =>
  (await keptAside(await asideOf(folder, order))).flatMap(pageIn).length;

/** The pages that were read, kept in a folder until their storyboard is in a film. */
export async function paidPages(folder: string, order: Reading): Promise<{ kept: PagesKept; forget(): Promise<void> }> {
  const aside = await asideOf(folder, order);
  const answers = await keptAside(aside);
  const kept: PagesKept = {
    of: (page) => pageIn(answers[page - 1])[0],
    async keep(page, read) {
      answers[page - 1] = read;
      await keepAside(aside, answers);
    },
  };
  return { kept, forget: () => forgetAside(aside) };
}
