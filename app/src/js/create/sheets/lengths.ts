import { SHOT_LIMITS } from '../../../../project/normalForm/shotLimits.ts';

const LONGEST = 120;

/** The next half second; a shot of no length would vanish from the film for no visible reason. */
export const movedLength = (seconds: number, by: number): number =>
  Math.round(Math.min(LONGEST, Math.max(SHOT_LIMITS.seconds.shortestNamed, seconds + by)) * 2) / 2;
