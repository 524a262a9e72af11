import { api } from './api.ts';
import { ask } from './questions.ts';

const WORDS = {
  title: 'Something is not finished yet',
  message: "ZEMRO is still working on the film that is open. Anything unfinished will be lost, even if you've paid for it.",
  yes: 'Leave it anyway',
  no: 'Stay',
};

/** Before another film is opened, or nobody's: whatever is still being made for the open one ends with it. */
export const mayLeaveFilm = async (next?: number, words = WORDS): Promise<boolean> =>
  !(await api.isAtWork(next)) || ask({ ...words, danger: true });
