/** Writes the LUTs that come with the studio: `node --import tsx scripts/luts.ts`. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { cubeText } from '../app/generation/grading/analysis.ts';

const FOLDER = fileURLToPath(new URL('../app/src/assets/luts/', import.meta.url));
const POINTS = 17;

type Colour = readonly [red: number, green: number, blue: number];
type Step = (colour: Colour) => Colour;

const each = (colour: Colour, change: (value: number, i: number) => number): Colour => [
  change(colour[0], 0), change(colour[1], 1), change(colour[2], 2),
];
const mixed = (from: number, to: number, share: number): number => from + (to - from) * share;
const lightOf = ([red, green, blue]: Colour): number => 0.2126 * red + 0.7152 * green + 0.0722 * blue;
const smooth = (value: number): number => value * value * (3 - 2 * value);
const within = (value: number): number => Math.min(1, Math.max(0, value));

/** Darker shadows and brighter lights around the middle. */
const contrast = (amount: number): Step => (colour) => each(colour, (value) => mixed(value, smooth(within(value)), amount));
const saturation = (amount: number): Step => (colour) => each(colour, (value) => mixed(lightOf(colour), value, amount));
/** Turns light up or down by colour, most in the middle, so that black and white stay. */
const gamma = (powers: Colour): Step => (colour) => each(colour, (value, i) => within(value) ** powers[i]!);
/** Where black and white end up. */
const range = (black: Colour, white: Colour): Step => (colour) => each(colour, (value, i) => mixed(black[i]!, white[i]!, value));
/** Lays one tint over the shadows and another over the lights; black and white keep most of theirs. */
const splitTone = (shadows: Colour, lights: Colour): Step => (colour) => {
  const light = within(lightOf(colour));
  const middle = 4 * light * (1 - light);
  return each(colour, (value, i) => value + middle * mixed(shadows[i]!, lights[i]!, smooth(light)));
};
/** What the silver left on the film adds: a hard picture in black and white over the colours. */
const silver = (amount: number): Step => (colour) => {
  const light = within(lightOf(colour));
  return each(colour, (value) => mixed(value, light < 0.5 ? 2 * value * light : 1 - 2 * (1 - value) * (1 - light), amount));
};
/** Black and white as through a yellow-red filter: skin glows, skies darken. */
const monochrome: Step = ([red, green, blue]) => {
  const grey = 0.42 * red + 0.5 * green + 0.08 * blue;
  return [grey, grey, grey];
};
/** Draws blue towards teal and yellow towards orange; greens, greys and reds lie between them. */
const twoColours: Step = ([red, green, blue]) => {
  const teal = Math.max(0, Math.min(blue - red, blue - green));
  const orange = Math.max(0, Math.min(red - blue, green - blue));
  return [red - 0.25 * teal, green + 0.5 * teal - 0.22 * orange, blue];
};

const LOOKS: Readonly<Record<string, readonly Step[]>> = {
  bleach_bypass: [saturation(0.5), silver(0.65), range([0.01, 0.012, 0.015], [0.98, 0.98, 0.97])],
  cold: [saturation(0.88), gamma([1.14, 1.01, 0.87]), contrast(0.2), range([0, 0.008, 0.02], [0.96, 0.99, 1])],
  noir: [monochrome, contrast(0.75), gamma([1.08, 1.08, 1.08])],
  teal_orange: [contrast(0.3), twoColours, splitTone([-0.09, 0.015, 0.05], [0.07, 0.01, -0.08]), saturation(1.05)],
  vintage: [saturation(0.72), splitTone([0.0, 0.012, 0.01], [0.035, 0.01, -0.05]), range([0.075, 0.06, 0.07], [0.97, 0.94, 0.84])],
  warm: [gamma([0.88, 0.98, 1.13]), contrast(0.15), range([0.012, 0.005, 0], [1, 0.985, 0.94])],
};

mkdirSync(FOLDER, { recursive: true });
for (const [name, steps] of Object.entries(LOOKS)) {
  const look = (...colour: Colour): Colour => steps.reduce((now, step) => step(now), colour);
  writeFileSync(`${FOLDER}${name}.cube`, cubeText(name.replace('_', ' '), POINTS, look));
}
