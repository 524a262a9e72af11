/*
 * Runs two long requests over the whole board: places for loose inserts, and headings read off the
 * stills. Both follow the same path: gather the shots, ask the user, wait under paidWork with the
 * shared notice showing, then apply the answer to the board as it is by then through edit. What
 * was noted before the request, the asked keys or the old titles, decides which shots may still be
 * changed. Inserts get a place even without an answer, while headings need one.
 */
import { answering, messageOf, refuse } from '../../../../core/answers.ts';
import { valueAt } from '../../../../core/values.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { api } from '../../common/api.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { paidWork } from '../../common/paidWork.ts';
import { ask } from '../../common/questions.ts';
import { progressToast, toast } from '../../common/toast.ts';
import { edit } from '../edit.ts';
import { findShots } from '../lookups.ts';
import { openProject, type BoardShot } from '../state.ts';
import { insertsToPlace, placeInserts } from './insertPlaces.ts';

/** What a language model can do for all shots of the board. It takes a while, and the user may go on working. */

const READING_MS = 7000;

const INSERTS = {
  title: 'Places for the inserts are still being looked for. Leave the board?',
  message: 'The request is paid for, and its answer would be lost.',
};
const HEADINGS = {
  title: 'Headings are still being written. Leave the board?',
  message: 'They are paid for, and would be lost.',
};

const notice = progressToast();

const autoPlaceInserts = oneAtATime(async (): Promise<void> => {
  const asked = insertsToPlace(openProject().acts);
  if (!asked.wishes.length) return toast('No un-placed inserts — every insert/cutaway already has a position (or there are none).', READING_MS);
  const isWanted = await ask({
    title: `Auto-place ${asked.keys.size} insert/cutaway clip(s) across ${asked.wishes.length} act(s)?`,
    message:
      "Claude picks the best main shot for each; anything it can't match is spread evenly. Inserts you already placed by hand stay " +
      'untouched.',
    yes: 'Place them',
  });
  if (!isWanted) return;
  notice.tell('Auto-placing inserts…');
  const answer = await paidWork(INSERTS, () => answering(() => api.placeInserts(asked.wishes)));
  notice.end();
  // Without an answer the empty map matches nothing, and placeInserts spreads the inserts evenly.
  // With 4 main shots and 2 inserts, round(4/3) = 1 and round(8/3) = 3 put them behind the first
  // and the third shot.
  const map = answer.ok ? answer.map : {};
  // The acts are read again here, since the board may have changed during the request. An insert
  // that has got a place meanwhile is left alone and not counted.
  const placed = edit('Auto-place inserts', () => placeInserts(openProject().acts, asked, map));
  toast(`✓ Placed ${placed} insert(s)${Object.keys(map).length ? '' : ' (even spread — no AI key/result)'}`, READING_MS);
});

/** The shots to write headings for, once the user has agreed to it. */
async function shotsToLabel(): Promise<BoardShot[]> {
  const shots = boardShots(openProject());
  const withStill = shots.filter(({ src }) => src);
  const bare = shots.length - withStill.length;
  const [labelled, unlabelled] = [withStill.filter(({ title }) => title), withStill.filter(({ title }) => !title)];
  // Of 10 shots with 8 stills and 5 headings, the 3 without a heading become the targets and this
  // question is skipped. It comes up when all 8 have one; a no then leaves the empty unlabelled
  // list, which ends in 'Nothing to label.'
  const isAgain =
    !unlabelled.length &&
    labelled.length > 0 &&
    (await ask({
      title: `Every shot with an image already has a heading (${labelled.length}).`,
      message: 'Write them again from the images?',
      yes: 'Write again',
    }));
  const targets = isAgain ? labelled : unlabelled;
  if (!targets.length) {
    const isBare = bare > 0 && !labelled.length;
    toast(isBare ? `No shot has an image yet — there is nothing to read. (${bare} shot(s) without a still.)` : 'Nothing to label.', READING_MS);
    return [];
  }
  const skipped = bare ? `${bare} shot(s) without a still are skipped — headings are read off the image.\n\n` : '';
  const isWanted = await ask({
    title: `Let Claude look at ${targets.length} rendered still(s) and write a short heading for each?`,
    message: `${skipped}The image prompts stay untouched and nothing is re-generated. This costs vision tokens, not image money.`,
    yes: 'Write headings',
  });
  return isWanted ? targets : [];
}

/**
 * Lets progress events through while a request runs; one that came after notice.end() would
 * otherwise bring the notice back.
 */
let isReading = false;

api.onTitleShotsProgress(({ done, total }) => {
  if (isReading) notice.tell(`Reading images… ${Math.min(done, total)} / ${total}`);
});

/** Writes the headings that came to the shots as they are by now; what was typed meanwhile stays. */
function takeHeadings(titles: object, before: ReadonlyMap<string, string | undefined>): number {
  // The shots are looked up anew by id. A title that differs from the one noted before the request
  // was changed meanwhile and stays, and a shot without a heading in the answer is passed over.
  const shots = findShots(before.keys()).filter(({ id, title }) => valueAt(titles, id) && title === before.get(id));
  if (shots.length) edit('Label shots from images', () => shots.forEach((shot) => (shot.title = String(valueAt(titles, shot.id)))));
  return shots.length;
}

const labelShotsFromImages = oneAtATime(async (): Promise<void> => {
  // Checked before any question, so nobody agrees to work that cannot start.
  if (!(await hasKeyFor('texts'))) return;
  const targets = await shotsToLabel();
  if (!targets.length) return;
  const before = new Map(targets.map(({ id, title }) => [id, title]));
  const bare = boardShots(openProject()).filter(({ src }) => !src).length;
  isReading = true;
  notice.tell(`Reading ${targets.length} image(s)…`);
  const wish = { shots: targets.map(({ id, code, src }) => ({ id, code: code || id, src })), style: openProject().ai.image?.stylePrefix ?? '' };
  // A rejection becomes an ordinary refusal here, so the flag and the notice below are reset in
  // that case too.
  const answer = await paidWork(HEADINGS, () => api.titleShots(wish)).catch((error: unknown) => ({ ...refuse(messageOf(error)), titles: undefined }));
  isReading = false;
  notice.end();
  // Done before answer.ok is looked at: a refusal can still carry headings written before it broke
  // off.
  const written = takeHeadings(answer.titles ?? {}, before);
  if (!answer.ok) {
    const reason = answer.error || 'unknown error';
    return toast(written ? `Wrote ${written} heading(s), then it broke off: ${reason}` : `Labelling failed: ${reason}`, READING_MS);
  }
  const empty = targets.length - written;
  // Counts of 0 drop out: 8 targets, 7 written and nothing bare gives '✓ 7 heading(s) written · 1
  // shot(s) came back empty'.
  const more = [empty && `${empty} shot(s) came back empty`, bare && `${bare} without a still skipped`].filter(Boolean);
  toast([`✓ ${written} heading(s) written`, ...more].join(' · '), READING_MS);
});

publish({ autoPlaceInserts, labelShotsFromImages });
