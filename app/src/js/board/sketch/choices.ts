/*
 * Keeps the drawing choices of a sketch and mirrors them on the controls of its desk. Tool,
 * colour, size and fill live on the sketch itself, while the ground is held here and so outlives
 * it. Both setters change the state first and then redraw the marks through showChoices.
 */
import { commitFloat, type Sketch } from './sketch.ts';

/** What is drawn with. */

type Choices = Pick<Sketch, 'tool' | 'colour' | 'size' | 'isFilled'>;

/** The colour below the drawing, also of sketches to come. */
let ground = '#ffffff';

export const groundColour = (): string => ground;

/** Marks on the controls what is chosen. */
export function showChoices({ desk, tool, colour, size, isFilled }: Sketch): void {
  // These strings must equal the data-choice values in the markup letter for letter, or a control
  // stays unmarked.
  const chosen = new Set([`tool ${tool}`, `colour ${colour}`, `ground ${ground}`, `filled ${isFilled}`]);
  for (const control of desk.querySelectorAll<HTMLElement>('[data-choice]')) {
    control.ariaPressed = String(chosen.has(control.dataset.choice!));
  }
  desk.dataset.tool = tool;
  desk.querySelector<HTMLInputElement>('[type=color]')!.value = colour;
  desk.querySelector<HTMLInputElement>('[type=range]')!.value = String(size);
  desk.querySelector('output')!.textContent = `${size} px`;
  const dot = desk.querySelector<HTMLElement>('.sketch-dot')!;
  Object.assign(dot.style, { width: `${size}px`, background: colour });
  dot.parentElement!.style.background = ground;
}

export function choose(sketch: Sketch, choices: Partial<Choices>): void {
  // The float is settled while the sketch still has its old tool; a new colour or size alone
  // leaves it floating.
  if (choices.tool && choices.tool !== sketch.tool) commitFloat(sketch);
  Object.assign(sketch, choices);
  showChoices(sketch);
}

/**
 * Paints nothing: the caller has to cover the sheet itself.
 */
export function chooseGround(sketch: Sketch, colour: string): void {
  ground = colour;
  showChoices(sketch);
}
