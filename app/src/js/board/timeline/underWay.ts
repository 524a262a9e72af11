import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';

/** One line about work that takes a while, with the way to stop it. */

let stop: (() => void) | undefined;

export function showWork(words: string, onStop?: () => void): void {
  stop = onStop;
  byId('tl-work').hidden = false;
  byId('tl-work-words').textContent = words;
  byId('tl-work-stop').hidden = !onStop;
}

export const endWork = (): void => void (byId('tl-work').hidden = true);

publish({ tlStopWork: () => stop?.() });
