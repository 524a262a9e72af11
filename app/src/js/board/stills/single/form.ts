import type { ImageModelEntry } from '../../../../../providers/types.ts';
import { changesSince } from '../../../common/changesSince.ts';
import type { Dialog } from '../../../common/dialog.ts';
import { findShot } from '../../lookups.ts';
import { filmWords } from '../filmLook.ts';
import { readFields, type Fields } from '../following.ts';

/** `first` and `last` are the two frames that a clip runs between; the first one is the shot's own still. */
export type Framing = 'image' | 'first' | 'last';

/** What pictures are made from. Some of it holds for the whole film. */
export type Words = {
  action: string;
  /** Where everything stands; models follow it before the action. */
  staging: string;
  cine: string;
  followsSketch: boolean;
  look: string;
  cineDefault: string;
  stylePrefix: string;
  characterContext: string;
};

export const WORDS: Fields<Words> = Object.freeze({
  action: '#ig-prompt',
  staging: '#ig-staging',
  cine: '#ig-cine',
  followsSketch: '#ig-comp-lock',
  look: '#ig-look',
  cineDefault: '#ig-cine-default',
  stylePrefix: '#ig-style',
  characterContext: '#ig-char',
});

/** As the film has them by now. Its staging says how a clip begins, and nothing of its last frame. */
export function wordsNow(shotId: string, framing: Framing): Words | undefined {
  const shot = findShot(shotId);
  if (!shot) return undefined;
  const { desc, blocking = '', cine = '', compositionLock } = shot;
  return { action: desc.trim(), staging: framing === 'last' ? '' : blocking.trim(), cine: cine.trim(), followsSketch: compositionLock === true, ...filmWords() };
}

export type Asking = {
  shotId: string;
  framing: Framing;
  models: readonly ImageModelEntry[];
  /** The fields as the film filled them in. */
  opened?: Words;
};

/** A control of the dialog, also while another one with such a control lies over it. */
export const controlOf = <T extends HTMLElement = HTMLInputElement>({ element }: Dialog, name: string): T =>
  element.querySelector<T>(`#ig-${name}`)!;

export function readForm(dialog: Dialog<Asking>) {
  const valueOf = (name: string): string => controlOf(dialog, name).value.trim();
  const words = readFields<Words>(dialog, WORDS);
  return {
    modelKey: valueOf('model'),
    size: valueOf('size'),
    noRefs: controlOf(dialog, 'no-refs').checked,
    words,
    /** What of them is the user's. The rest may have been written anew by others, and the film's own words count. */
    typed: changesSince(dialog.data.opened ?? words, words),
  };
}
