/** For how long a shot is seen that has no length of its own. */
export const USUAL_SECONDS = 3;
const MOST_SECONDS = 600;

/** For how long an animatic shows a shot, whatever its length says. */
export const heldSeconds = (duration: unknown): number =>
  typeof duration === 'number' && duration > 0 ? Math.min(duration, MOST_SECONDS) : USUAL_SECONDS;

/** The length of a film in words. */
export function lengthLabel(seconds: number): string {
  const whole = Math.round(seconds);
  return seconds < 60 ? `${whole}s` : `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')} min`;
}
