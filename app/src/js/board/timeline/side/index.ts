import { html } from '../../../../../core/escape.ts';
import { byId } from '../../../common/elements.ts';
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

let drawn = '';
let shownId: string | undefined;
/** A field is left by a press on a button, which must still be there when the press ends. */
let isPressed = false;

function draw(): void {
  if (isPressed) return;
  const { clip, sound, cue } = selected();
  const [item] = itemsOf(editNow(), desk.selection);
  const fields = clip ? clipFields(clip) : sound ? soundFields(sound) : cue ? cueFields(cue) : nothing(editNow());
  const isFixed = item && desk.selection.size === 1 && isLocked(laneOf(item));
  const markup = html`<fieldset class="tl-form" ${isFixed && html`disabled`}>${fields}</fieldset>`.toString();
  if (markup === drawn) return;
  drawn = markup;
  const side = byId('tl-side');
  // A field that was left by the Tab key hands the keys on to the next one, which is drawn anew.
  const fieldsOf = (): HTMLElement[] => [...side.querySelectorAll<HTMLElement>('input, select, textarea, button')];
  const focused = fieldsOf().indexOf(document.activeElement as HTMLElement);
  side.innerHTML = markup;
  if (focused >= 0) fieldsOf()[focused]?.focus();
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
  draw();
}

publish({
  tlSet,
  tlLock() {
    const { clip } = selected();
    if (clip) change(clip.lockDur ? 'Unlock length' : 'Lock length', (edit) => setLock(edit, new Set([clip.id]), !clip.lockDur));
  },
  tlOwnSound: () => switchOwnSound(selected().clip?.id ?? ''),
});

byId('tl-side').addEventListener('pointerdown', ({ target }) => {
  if (!(target as Element).closest('button')) return;
  isPressed = true;
  const letGo = (): unknown => setTimeout(() => {
    isPressed = false;
    if (desk.isOpen) draw();
  });
  for (const type of ['pointerup', 'pointercancel']) document.addEventListener(type, letGo, { once: true });
});
deskChanged.follow(() => desk.isOpen && draw());
