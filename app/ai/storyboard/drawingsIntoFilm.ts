import { refuse, type Answer } from '../../core/answers.ts';
import { importStoryboardPdf } from '../../intake/storyboardPdf/index.ts';
import type { ImportOrder, ImportResult } from '../../intake/storyboardPdf/types.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { storyIntoFilm, type Story } from './intoFilm.ts';

const NO_PANELS = 'No shot panels were detected in that PDF.';

/** A drawn storyboard becomes shots of a film that is there already. */
export async function drawingsIntoFilm(
  web: ModelWeb,
  folder: string,
  order: Omit<ImportOrder, 'projectFolder'>,
  into: Pick<Story, 'isReplacing' | 'hasOwnCodes'>,
): Promise<Answer<ImportResult & { isReplaced: boolean }>> {
  const read = await importStoryboardPdf(web, { ...order, projectFolder: folder });
  if (!read.shotCount) return refuse(NO_PANELS);
  const { storyboard, unreadPages } = read;
  // What is there only goes for a storyboard that could be read to its end.
  const isReplacing = into.isReplacing && !unreadPages.length;
  // The drawings bring no screenplay, and say nothing of the look.
  const answer = await storyIntoFilm(web, folder, { ...into, isReplacing, storyboard, scriptText: '', keepsName: true }, { apiKey: '' });
  return answer.ok ? { ...read, isReplaced: isReplacing, ok: true } : answer;
}
