/** Date, hours and minutes as the clock on the wall showed them; an unknown time is empty. */
export function wallClock(time: number): string {
  if (Number.isNaN(time)) return '';
  const shifted = time - new Date(time).getTimezoneOffset() * 60_000;
  return new Date(shifted).toISOString().slice(0, 16).replace('T', ' ');
}

/** The links keep their times as text, in UTC. */
export const storedTime = (text: string): number => Date.parse(`${text.slice(0, 19).replace(' ', 'T')}Z`);
