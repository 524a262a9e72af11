import { LONGEST_MOVE } from '../../core/cameraVocab.ts';
import { LONGEST_SECONDS, USUAL_SECONDS } from '../../core/lengths.ts';
import { clampNumber, readNumber } from '../../core/values.ts';

/** How much a film keeps of what a shot is given. Whoever asks for it says so, and takes no more. */
export const SHOT_LIMITS = Object.freeze({
  /** In characters. */
  title: 120,
  story: 4000,
  blocking: 600,
  vantage: 300,
  cameraMove: LONGEST_MOVE,
  refNote: 300,
  /** The shortest shot is one frame; whoever names a length names more than that. */
  seconds: Object.freeze({ shortest: 1 / 24, shortestNamed: 0.5, longest: LONGEST_SECONDS }),
});

const { shortest, shortestNamed, longest } = SHOT_LIMITS.seconds;

export const SECONDS_TOLD = `${shortestNamed} to ${longest}`;

/** The length of a shot that is made or written over; the usual one where none is named. */
export const secondsFrom = (named: unknown): number =>
  clampNumber(readNumber(named) > 0 ? named : USUAL_SECONDS, shortest, longest, USUAL_SECONDS);
