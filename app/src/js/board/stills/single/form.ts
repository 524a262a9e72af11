import type { ImageModelEntry } from '../../../../../providers/types.ts';
import { changesSince } from '../../../common/changesSince.ts';
import type { Dialog } from '../../../common/dialog.ts';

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
  const isOn = (name: string): boolean => controlOf(dialog, name).checked;
  const words: Words = {
    action: valueOf('prompt'),
    staging: valueOf('staging'),
    cine: valueOf('cine'),
    followsSketch: isOn('comp-lock'),
    look: valueOf('look'),
    cineDefault: valueOf('cine-default'),
    stylePrefix: valueOf('style'),
    characterContext: valueOf('char'),
  };
  return {
    modelKey: valueOf('model'),
    size: valueOf('size'),
    noRefs: isOn('no-refs'),
    words,
    /** What of them is the user's. The rest may have been written anew by others, and the film's own words count. */
    typed: changesSince(dialog.data.opened ?? words, words),
  };
}
