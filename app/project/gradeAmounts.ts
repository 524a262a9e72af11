/** What is set of a grade in numbers, in the order of its sliders. */

/** They go both ways, and those of film and shot add up. */
export const CORRECTIONS = Object.freeze(['exposure', 'contrast', 'saturation', 'temperature', 'tint'] as const);
/** Of these the stronger one counts. */
export const EFFECTS = Object.freeze(['grain', 'vignette', 'blur', 'dirt'] as const);
export const AMOUNTS = Object.freeze([...CORRECTIONS, ...EFFECTS] as const);

export type GradeAmount = (typeof AMOUNTS)[number];

/** What the name doesn't say to somebody who can't see the slider. */
const MEANINGS: Partial<Record<GradeAmount, string>> = {
  temperature: 'warm plus, cool minus', tint: 'magenta plus, green minus', grain: 'film grain', dirt: 'dust and scratches',
};

export const isCorrection = (name: GradeAmount): boolean => CORRECTIONS.some((one) => one === name);
export const HIGHEST = 100;
export const lowestOf = (name: GradeAmount): number => (isCorrection(name) ? -HIGHEST : 0);

/** "0 to 100, film grain." */
export const amountTold = (name: GradeAmount): string => `${[`${lowestOf(name)} to ${HIGHEST}`, MEANINGS[name] ?? []].flat().join(', ')}.`;

/** A record with something for each amount. */
export const forAmounts = <Value>(make: (name: GradeAmount) => Value): Record<GradeAmount, Value> =>
  Object.fromEntries(AMOUNTS.map((name) => [name, make(name)])) as Record<GradeAmount, Value>;
