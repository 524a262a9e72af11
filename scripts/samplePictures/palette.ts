/** Cold night, snow, lamplight, and one red: nothing else is in the film. */

export const INK = '#0f1820';
/**
 * From INK to WHITE each tone is lighter than the one before it.
 */
export const PITCH = '#16222f';
export const NIGHT = '#1d2e40';
export const DUSK = '#2a4056';
export const SLATE = '#3b556c';
export const STEEL = '#57708a';
export const MIST = '#7d95a6';
export const FROST = '#b5c4cc';
export const SNOW = '#e9ebe6';
export const WHITE = '#ffffff';

/**
 * These run the other way, from the palest light to the deepest.
 */
export const FLAME = '#fff3cf';
export const DAYLIGHT = '#ffe6bd';
export const BEAM = '#ffe2a6';
export const LAMP = '#ffc46b';
export const EMBER = '#d9782f';

/**
 * The woods again run from dark to light.
 */
export const DARK_BOARD = '#2e201c';
export const UMBER = '#4a3026';
export const BOARD = '#5e4030';
export const TIMBER = '#8a6245';
export const BRASS = '#9a7443';
export const PINE = '#b98a5c';

/**
 * Knitted things are filled with RED, with the other two as loose strokes, brims or shadows over
 * it.
 */
export const DARK_RED = '#7d2519';
export const RED = '#b8402c';
export const BRIGHT_RED = '#cf5a40';
export const HAIR = '#3a2420';
export const DARK_SKIN = '#8a5646';
export const SKIN = '#d39a78';
export const LIT_SKIN = '#e3ae8b';
