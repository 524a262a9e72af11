import { answering } from '../../../core/answers.ts';

/** For the page that asks for a film. */
export const awaitFilm = answering;
