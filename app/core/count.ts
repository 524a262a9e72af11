/** The first of many names, and how many others there are. */
export function someOf(names: readonly string[], most = 12): string {
  const rest = names.length - most;
  return names.slice(0, most).join(', ') + (rest > 0 ? ` … + ${rest}` : '');
}

/** "1 shot", "2 shots". */
export const count = (number: number, noun: string): string => `${number} ${noun}${number === 1 ? '' : 's'}`;
