/** For how long a shot is seen that has no length of its own. */
export const USUAL_SECONDS = 3;
/** No shot lasts longer, and no sound. */
export const LONGEST_SECONDS = 600;

/** For how long an animatic shows a shot, whatever its length says. */
export const heldSeconds = (duration: unknown): number =>
  typeof duration === 'number' && duration > 0 ? Math.min(duration, LONGEST_SECONDS) : USUAL_SECONDS;

/** Minutes and seconds: "1:05". */
export function clock(seconds: number): string {
  const whole = Math.round(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** The length of a film in words. */
export const lengthLabel = (seconds: number): string => (seconds < 60 ? `${Math.round(seconds)}s` : `${clock(seconds)} min`);
