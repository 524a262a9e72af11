import { areKeysTaken } from '../../common/elements.ts';
import { callOperation, publish } from '../../common/operations.ts';
import { uppermost, type KeyMap } from '../../common/surfaces.ts';
import { save } from '../persistence/index.ts';
import { KEYS, shortcutFor } from './shortcutTable.ts';

/** Nothing that has the focus would take a space bar for itself. */
const isSpaceFree = (): boolean => !document.activeElement?.matches('input, button, a, summary');

function keysNow(): KeyMap {
  const surface = uppermost();
  if (surface) return surface.keys ?? KEYS.covered;
  return document.body.classList.contains('timeline-view') ? KEYS.timeline : KEYS.board;
}

document.addEventListener('keydown', (event) => {
  if (event.isComposing || (event.key === ' ' && !isSpaceFree())) return;
  const call = shortcutFor(event, keysNow(), areKeysTaken());
  if (!call) return;
  event.preventDefault();
  callOperation(...call);
});

/** In a form, what was typed there is what its user wants to save. */
function saveNow(): void {
  const form = uppermost()?.element;
  const { activeElement, body } = document;
  // A button that is at work leaves the keys to nobody.
  const hasKeys = activeElement === body || form?.contains(activeElement);
  const button = hasKeys && form?.querySelector<HTMLElement>('[data-saves]');
  if (button) button.click();
  else void save(true);
}

publish({ saveNow });
