const COLOURS = ['#00F0FF', '#FF5FA2', '#7CFF6B', '#FFB45F', '#B98CFF', '#FF6B6B', '#5FE8FF'] as const;

/** The colour of whoever is added to a cast of so many. */
export const nextColour = (people: number): string => COLOURS[people % COLOURS.length]!;
