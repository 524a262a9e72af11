import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { answering, refuse, type Answer } from '../../core/answers.ts';
import { unreadTold } from '../../intake/storyboardPdf/account.ts';
import { importStoryboardPdf } from '../../intake/storyboardPdf/index.ts';
import { paidPages } from '../../intake/storyboardPdf/paidPages.ts';
import type { ImportOrder, ImportResult } from '../../intake/storyboardPdf/types.ts';
import type { Film } from '../../project/films.ts';
import type { GeneratedStoryboard } from '../../project/generated.ts';
import type { Machine } from '../../studio.ts';
import { oneStoryAtATime, refuseOrder, storyIntoFilm, unlessWorkedOn, type Story } from './intoFilm.ts';

type DrawingsOrder = Omit<ImportOrder, 'projectFolder' | 'kept'>;

type Desk = Pick<Machine, 'web' | 'userData'>;
type Into = Pick<Story, 'isReplacing'>;
type Imported = ImportResult & { isReplaced: boolean };

const NO_PANELS = 'No shot panels were detected in that PDF.';
const KEPT = 'The pages that were read are kept: import the same storyboard again, and only the rest is paid for.';
const STOPPED = 'It was stopped.';
const NOTHING_YET =
  'Nothing is in the film yet, and the pages that could be read are kept: import the same storyboard again, and only the others are read and paid for. ' +
  'One that fails twice by itself goes in as one shot that shows the whole page.';

/** Whoever tries again has them cut out anew, and nobody would ever find these. */
async function removeDrawings(folder: string, { acts }: GeneratedStoryboard): Promise<void> {
  const drawings = new Set(acts.flatMap(({ layers }) => layers.flatMap(({ shots }) => shots.flatMap(({ src }) => (typeof src === 'string' && src) || []))));
  for (const drawing of drawings) {
    await rm(join(folder, drawing)).catch((error: unknown) => console.warn('[storyboard] a drawing stays:', error));
  }
}

/**
 * A drawn storyboard becomes shots of a film that is there already. As long as some of its pages may still be read nothing
 * goes in, or whoever tries again would have all others twice.
 */
export const drawingsIntoFilm = (desk: Desk, film: Film, order: DrawingsOrder, into: Into): Promise<Answer<Imported>> =>
  // Also of pages that are paid for, all drawings are cut out anew.
  oneStoryAtATime(film, async () => (await refuseOrder(film.folder)) ?? readInto(desk, film, order, into));

async function readInto({ web, userData }: Desk, film: Film, order: DrawingsOrder, into: Into): Promise<Answer<Imported>> {
  const { folder } = film;
  const mayReplace = await unlessWorkedOn(film);
  const { kept, toReadAgain, forget } = await paidPages(userData, order);
  const read = await importStoryboardPdf(web, { ...order, projectFolder: folder, kept });
  const { storyboard, unreadPages } = read;
  const lacking = await toReadAgain(unreadPages);
  const hasLeft = () => (order.mayAsk?.() === false ? refuse(STOPPED) : null);
  const why = hasLeft() ? [STOPPED, KEPT] : lacking.length ? [...unreadTold(lacking), NOTHING_YET] : [];
  if (why.length) {
    await removeDrawings(folder, storyboard);
    return refuse(why.join(' '));
  }
  if (!read.shotCount) {
    // Whoever tries again hopes for better answers.
    await forget();
    return refuse(NO_PANELS);
  }
  // What is there only goes for a storyboard that could be read to its end.
  const isReplacing = into.isReplacing && !unreadPages.length;
  // The drawings bring no screenplay, and say nothing of the look.
  const story: Story = { ...into, isReplacing, storyboard, scriptText: '', keepsName: true, mayReplace };
  const answer = await answering(() => storyIntoFilm(web, folder, story, { apiKey: '', hasLeft }));
  if (!answer.ok) return refuse(`${answer.error} ${KEPT}`);
  await forget();
  return { ...read, isReplaced: answer.isReplaced, ok: true };
}
