import { refuse, type Answer } from '../../core/answers.ts';
import { importStoryboardPdf } from '../../intake/storyboardPdf/index.ts';
import { paidPages } from '../../intake/storyboardPdf/paidPages.ts';
import type { ImportOrder, ImportResult } from '../../intake/storyboardPdf/types.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { storyIntoFilm, type Story } from './intoFilm.ts';

type DrawingsOrder = Omit<ImportOrder, 'projectFolder' | 'kept'>;

const NO_PANELS = 'No shot panels were detected in that PDF.';
const STOPPED = 'It was stopped. The pages that were read are kept: import the same storyboard again, and only the rest is paid for.';

/** A drawn storyboard becomes shots of a film that is there already. */
export async function drawingsIntoFilm(
  web: ModelWeb,
  folder: string,
  order: DrawingsOrder,
  into: Pick<Story, 'isReplacing'>,
): Promise<Answer<ImportResult & { isReplaced: boolean }>> {
  const { kept, forget } = await paidPages(folder, order);
  const read = await importStoryboardPdf(web, { ...order, projectFolder: folder, kept });
  // Pages that nobody has been asked about would stand in the film as one shot each.
  if (order.mayAsk?.() === false) return refuse(STOPPED);
  const [unread] = read.unreadPages;
  if (unread && read.unreadPages.length === read.pages && !read.withStory) return refuse(`No page could be read: ${unread.error}`);
  if (!read.shotCount) {
    // Whoever tries again hopes for better answers.
    await forget();
    return refuse(NO_PANELS);
  }
  const { storyboard, unreadPages } = read;
  // What is there only goes for a storyboard that could be read to its end.
  const isReplacing = into.isReplacing && !unreadPages.length;
  // The drawings bring no screenplay, and say nothing of the look.
  const answer = await storyIntoFilm(web, folder, { ...into, isReplacing, storyboard, scriptText: '', keepsName: true }, { apiKey: '' });
  if (!answer.ok) return answer;
  // Whoever tries again for the pages that could not be read pays for those alone.
  if (!unreadPages.length) await forget();
  return { ...read, isReplaced: isReplacing, ok: true };
}
