import { cardKey } from './card.ts';
import { elementOf } from './pieces.ts';

/** What is being made for a shot shows on its card, on the button that makes it. */

const BUTTONS = { still: '.cbtn-ai', clip: '.cbtn-vid' } as const;

export type Making = keyof typeof BUTTONS;

const atWork: Record<Making, Set<string>> = { still: new Set(), clip: new Set() };

export const isAtWork = (making: Making, shotId: string): boolean => atWork[making].has(shotId);

function mark(making: Making, shotId: string): void {
  const button = elementOf(cardKey(shotId))?.querySelector(BUTTONS[making]);
  button?.classList.toggle('generating', isAtWork(making, shotId));
}

export function setAtWork(making: Making, shotId: string, isIt: boolean): void {
  if (isIt) atWork[making].add(shotId);
  else atWork[making].delete(shotId);
  mark(making, shotId);
}

/** For cards that were drawn anew. */
export function showWork(): void {
  for (const making of ['still', 'clip'] as const) for (const shotId of atWork[making]) mark(making, shotId);
}
