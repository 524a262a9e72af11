import { answering, type Refusal } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { paidWork } from '../../common/paidWork.ts';
import './overlay.ts';

/** One line about work that takes a while, with the way to stop it. */

const VOICES = {
  title: 'Voices are still being recorded. Leave the board?',
  message: 'What is under way is paid for, and would be missing on the timeline. The voices that are there stay.',
};

let stop: (() => void) | undefined;
let stops = 0;

/** Tells from then on whether Stop has been pressed since: work may consist of several runs, and none begins after it. */
export function hearingStop(): () => boolean {
  const before = stops;
  return () => stops > before;
}

export function showWork(words: string, onStop?: () => void): void {
  stop = onStop;
  byId('tl-work').hidden = false;
  byId('tl-work-words').textContent = words;
  byId('tl-work-stop').hidden = !onStop;
}

export const endWork = (): void => void (byId('tl-work').hidden = true);

/** Shows voices that are made from here, which come one by one; whoever stops them pays for the one under way. */
export const showVoices = (words = 'Generating voices…'): void =>
  showWork(words, () => {
    showWork('Stopping after this line…');
    void api.cancelVoiceOvers();
  });

/**
 * Does one piece after the other, and shows which is at its turn, until one answers that it was the last, or Stop is
 * pressed. Answers how many had their turn.
 */
export async function oneByOne<Piece>(what: string, pieces: readonly Piece[], work: (piece: Piece) => Promise<boolean>): Promise<number> {
  const isStopped = hearingStop();
  let isOver = false;
  let begun = 0;
  while (begun < pieces.length && !isOver && !isStopped()) {
    showWork(`${what} ${begun + 1} of ${pieces.length}…`, () => showWork('Stopping after this recording…'));
    isOver = !(await work(pieces[begun++]!));
  }
  endWork();
  return begun;
}

/** Asks for a recording that is put on the timeline once it is there: until then the board is not left unasked. */
export const recording = <Answer extends object>(ask: () => Promise<Answer>): Promise<Answer | Refusal> =>
  paidWork(VOICES, () => answering<Answer | Refusal>(ask));

api.onVoProgress(({ current, total, shotCode }) => {
  const isOurs = !byId('tl-work').hidden;
  if (isOurs && total) showVoices(`Voice ${current} of ${total}${shotCode ? ` · ${shotCode}` : ''}…`);
});

publish({
  tlStopWork() {
    stops++;
    stop?.();
  },
});
