import type { ImageModelEntry } from '../../../../../providers/types.ts';
import type { Dialog } from '../../../common/dialog.ts';

/** `first` and `last` are the two frames that a clip runs between; the first one is the shot's own still. */
export type Framing = 'image' | 'first' | 'last';

export type Asking = {
  shotId: string;
  framing: Framing;
  models: readonly ImageModelEntry[];
};

/** A control of the dialog, also while another one with such a control lies over it. */
export const controlOf = <T extends HTMLElement = HTMLInputElement>({ element }: Dialog, name: string): T =>
  element.querySelector<T>(`#ig-${name}`)!;

export function readForm(dialog: Dialog<Asking>) {
  const valueOf = (name: string): string => controlOf(dialog, name).value.trim();
  const isOn = (name: string): boolean => controlOf(dialog, name).checked;
  return {
    modelKey: valueOf('model'),
    size: valueOf('size'),
    look: valueOf('look'),
    action: valueOf('prompt'),
    cine: valueOf('cine'),
    noRefs: isOn('no-refs'),
    followsSketch: isOn('comp-lock'),
    film: {
      cineDefault: valueOf('cine-default') || undefined,
      stylePrefix: valueOf('style') || undefined,
      characterContext: valueOf('char') || undefined,
    },
  };
}
