const SHORTEST = 0.5;
const LONGEST = 120;

/** The next half second; a shot of no length would vanish from the film for no visible reason. */
export const movedLength = (seconds: number, by: number): number =>
  Math.round(Math.min(LONGEST, Math.max(SHORTEST, seconds + by)) * 2) / 2;
