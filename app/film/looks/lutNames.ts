import { folded } from '../../core/values.ts';

export const IS_CUBE = /\.cube$/i;

/** `teal_orange.cube` is shown as "Teal Orange". */
export const lutLabel = (name: string): string =>
  name.replace(IS_CUBE, '').replace(/[_-]+/g, ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase());

/** The LUT that somebody calls by the name of its file, or as it is shown. */
export const lutCalled = (names: readonly string[], wanted: string): string | undefined =>
  names.find((name) => name === wanted) ??
  names.find((name) => folded(name) === folded(wanted)) ??
  names.find((name) => folded(lutLabel(name)) === folded(lutLabel(wanted)));
