import { areKeysTaken, byId } from '../common/elements.ts';
import { callFor, chordOf } from '../common/keys.ts';
import { callOperation } from '../common/operations.ts';
import { isCovered, uppermost, type KeyMap } from '../common/surfaces.ts';
import { notches } from './dial/rules.ts';
import { UNDO_KEYS } from './overlays.ts';
import { stepShot } from './selecting.ts';

/** The keys of the desk, and the wheel that turns the dial. */

const KEYS: KeyMap = {
  free: {
    ...UNDO_KEYS,
    ArrowRight: ['stepShot', 1],
    ArrowDown: ['stepShot', 1],
    ArrowLeft: ['stepShot', -1],
    ArrowUp: ['stepShot', -1],
    Home: ['selFirst'],
    End: ['selLast'],
    Enter: ['playCurrent'],
  },
};

/** Enter presses the control that has the focus, and nothing besides. */
const isTaken = ({ key, target }: KeyboardEvent): boolean =>
  key === 'Enter' && target instanceof Element && target.closest('button, a, summary, input, textarea') !== null;

export function installControls(): void {
  document.addEventListener('keydown', (event) => {
    if (event.isComposing || event.defaultPrevented || isTaken(event)) return;
    const surface = uppermost();
    const call = callFor(chordOf(event), surface ? (surface.keys ?? {}) : KEYS, areKeysTaken());
    if (!call) return;
    event.preventDefault();
    callOperation(...call);
  });

  // Enter then opens the player, in place of pressing once more what the mouse has pressed.
  document.addEventListener('click', ({ detail }) => {
    if (detail && !isCovered()) (document.activeElement as HTMLElement).blur();
  });

  const passed = notches();
  byId('dialwrap').addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      if (isCovered()) return;
      const shots = passed(event.deltaY);
      if (shots) stepShot(shots);
    },
    { passive: false },
  );
}
