import { isTyping } from './elements.ts';
import { isCovered } from './surfaces.ts';

const LOOK_EVERY_MS = 300;

/** Whether the user is in the middle of something: typing, dragging, or in a dialog. */
export const isBusy = (): boolean => isCovered() || isTyping() || document.querySelector(':active') !== null;

export async function whenFree(): Promise<void> {
  while (isBusy()) await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
}
