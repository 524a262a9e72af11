import { html } from '../../../../../core/escape.ts';
import { byId, isTextField } from '../../../common/elements.ts';
import { publish } from '../../../common/operations.ts';
import { change, desk, deskChanged, editNow, isLocked } from '../desk.ts';
import { itemsOf, switchOwnSound } from '../gestures.ts';
import { laneOf } from '../lanes.ts';
import { setLock } from '../model/changes.ts';
import { clipFields, cueFields, nothing, soundFields } from './markup.ts';
import { selected } from './selected.ts';
import './shaping.ts';
import { setClip, setCue, setSound } from './values.ts';

/** The properties of what is selected. */

const side = byId('tl-side');

let drawn = '';
let shownId: string | undefined;
let shownFor: typeof desk.selection | undefined;
/** A field is left by a press on a button, which must still be there when the press ends. */
let isPressed = false;
/** Or for the next one, which must still be there to take the keys. */
let isLeft = false;

/** Whoever is in the middle of a word would write the rest of it into the shortcuts, which cut and trim. */
function isWriting(): boolean {
  const field = document.activeElement;
  return desk.selection === shownFor && side.contains(field) && isTextField(field) && field.value !== field.defaultValue;
}

function draw(): void {
  if (isPressed || isLeft || isWriting()) return;
  shownFor = desk.selection;
  const { clip, sound, cue } = selected();
  const [item] = itemsOf(editNow(), desk.selection);
  const fields = clip ? clipFields(clip) : sound ? soundFields(sound) : cue ? cueFields(cue) : nothing(editNow());
  const isFixed = item && desk.selection.size === 1 && isLocked(laneOf(item));
  const markup = html`<fieldset class="tl-form" ${isFixed && html`disabled`}>${fields}</fieldset>`.toString();
  if (markup === drawn) return;
  drawn = markup;
  // A field that was left by the Tab key hands the keys on to the next one, which is drawn anew.
  const fieldsOf = (): HTMLElement[] => [...side.querySelectorAll<HTMLElement>('input, select, textarea, button')];
  const before = document.activeElement as HTMLElement;
  const focused = fieldsOf().indexOf(before);
  side.innerHTML = markup;
  const now = fieldsOf()[focused];
  now?.focus();
  // Whoever types there replaces what is selected.
  if (isTextField(before) && isTextField(now)) {
    if (before.selectionEnd === before.value.length && !before.selectionStart) now.select();
    else now.setSelectionRange(before.selectionStart, before.selectionEnd);
  }
  if (item?.id !== shownId) side.scrollTop = 0;
  shownId = item?.id;
}

function tlSet(name: string, text: string): void {
  const { clip, sound, cue } = selected();
  if (clip) change(name === 'length' ? 'Change clip length' : 'Edit clip', setClip(clip, name, text));
  else if (sound) change('Edit sound', setSound(sound, name, text));
  else if (cue) {
    desk.areCuesForeign = false;
    change('Edit subtitle', setCue(cue, name, text));
  }
  // What could not be read shows again what holds.
  drawn = '';
}

publish({
  tlSet,
  tlLock() {
    const { clip } = selected();
    if (clip) change(clip.lockDur ? 'Unlock length' : 'Lock length', (edit) => setLock(edit, new Set([clip.id]), !clip.lockDur));
  },
  tlOwnSound: () => switchOwnSound(selected().clip?.id ?? ''),
});

side.addEventListener('change', ({ target }) => {
  // From here on, what it says is no longer being written.
  const field = target as HTMLInputElement;
  field.defaultValue = field.value;
});
for (const type of ['change', 'focusout']) {
  side.addEventListener(type, () => {
    isLeft = true;
    setTimeout(() => {
      isLeft = false;
      if (desk.isOpen) draw();
    });
  });
}
side.addEventListener('pointerdown', ({ target }) => {
  if (!(target as Element).closest('button')) return;
  isPressed = true;
  const letGo = (): unknown => setTimeout(() => {
    isPressed = false;
    if (desk.isOpen) draw();
  });
  for (const type of ['pointerup', 'pointercancel']) document.addEventListener(type, letGo, { once: true });
});
deskChanged.follow(() => desk.isOpen && draw());
