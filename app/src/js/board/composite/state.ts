import type { KeyWish } from '../../../../generation/types.ts';
import { topDialog, type Dialog } from '../../common/dialog.ts';
import { screenOf } from './key.ts';

/** What the dialog holds besides its fields. */

export type Foreground = { path: string; name: string; /** It brings its own transparency. */ preKeyed: boolean };
export type Background = { path: string; name: string; isImage: boolean };
export type View = 'footage' | 'key' | 'matte';

export type Composite = {
  shotId: string;
  shotCode: string;
  fg?: Foreground;
  bg?: Background;
  view: View;
  /** The next click into the picture chooses the colour of the screen. */
  isPicking: boolean;
};

export type CompositeDialog = Dialog<Composite>;

export const compositeDialog = (): CompositeDialog => topDialog<Composite>()!;

export const control = <T extends HTMLElement = HTMLInputElement>({ element }: Dialog, name: string): T => element.querySelector<T>(`#vc-${name}`)!;

/** What is laid over what, and how the screen is taken out; nothing while one of the two is missing. */
export function readKey(dialog: CompositeDialog): KeyWish | undefined {
  const { fg, bg } = dialog.data;
  if (!fg || !bg) return undefined;
  const [similarity, blend] = ['similarity', 'blend'].map((name) => Number(control(dialog, name).value));
  return {
    fgPath: fg.path, preKeyed: fg.preKeyed, bgPath: bg.path, bgIsImage: bg.isImage,
    ...screenOf(control(dialog, 'colour').value), similarity, blend, despill: control(dialog, 'despill').checked,
  };
}
