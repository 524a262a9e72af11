/*
 * Draws the form for the one selected clip, sound or subtitle, or a summary in its place, and
 * turns what is typed there into a step of the edit. While the desk is open, a change it tells of
 * builds the markup anew, and the panel is filled only if that differs from the last one drawn.
 * Typed values go by tlSet to the setters, whose answers are functions from edit to edit that
 * change applies.
 */
import { html } from '../../../../../core/escape.ts';
import { byId } from '../../../common/elements.ts';
import { publish } from '../../../common/operations.ts';
import { toast } from '../../../common/toast.ts';
import { change, desk, deskChanged, editNow, isLocked, shotsNow } from '../desk.ts';
import { itemsOf, switchOwnSound } from '../gestures.ts';
import { laneOf } from '../lanes.ts';
import { setLock } from '../model/changes.ts';
import { panelIn } from '../panel.ts';
import { clipFields, cueFields, nothing, soundFields } from './markup.ts';
import { selected } from './selected.ts';
import './shaping.ts';
import { setClip, setCue, setSound } from './values.ts';

/** The properties of what is selected. */

const side = byId('tl-side');

const panel = panelIn(side, draw);
let drawn = '';
let shownId: string | undefined;

function draw(): void {
  // Leaving here keeps drawn as it was, so a later call still notices the difference.
  if (!panel.isFree()) return;
  const { clip, sound, cue } = selected();
  const [item] = itemsOf(editNow(), desk.selection);
  const fields = clip ? clipFields(clip) : sound ? soundFields(sound) : cue ? cueFields(cue) : nothing(editNow());
  const isFixed = item && desk.selection.size === 1 && isLocked(laneOf(item));
  const markup = html`<fieldset class="tl-form" ${isFixed && html`disabled`}>${fields}</fieldset>`.toString();
  if (markup === drawn) return;
  drawn = markup;
  panel.fill(markup);
  if (item?.id !== shownId) side.scrollTop = 0;
  shownId = item?.id;
}

/**
 * Typing "soon" as a length leaves the markup equal to the drawn one, so without the reset of
 * drawn the wrong text would stay in its field.
 */
function tlSet(name: string, text: string): void {
  const { clip, sound, cue } = selected();
  if (clip) change(name === 'length' ? 'Change clip length' : 'Edit clip', setClip(clip, name, text));
  else if (sound) change('Edit sound', setSound(sound, name, text, shotsNow()));
  else if (cue) change('Edit subtitle', setCue(cue, name, text));
  else toast('It is no longer on the timeline');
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

deskChanged.follow(() => desk.isOpen && draw());
