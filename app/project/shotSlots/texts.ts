import { folded } from '../../core/values.ts';
import type { Act, Layer } from '../records.ts';

/** A refusal is a sentence for a language model: what was wrong and what to pass instead. */
export type SlotRefusal = { ok?: undefined; error: string };
export type SlotAnswer<T> = ({ ok: true; error?: undefined } & T) | SlotRefusal;

export const NO_PROJECT: SlotRefusal = Object.freeze({ error: 'No project is open.' });

/**
 * What a caller wrote, as text. Nothing but an absent value counts as nothing said: a 0 or a
 * record in place of a name has to be refused by that name, not taken for "wherever you like".
 */
export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : value == null ? '' : JSON.stringify(value);

export const said = (value: unknown): string => textOf(value).trim();

export const saidList = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(said).filter((text) => text !== '') : [];

export const sameText = (one: unknown, other: unknown): boolean => folded(said(one)) === folded(said(other));

export const titleOf = (record: Act | Layer): string => said(record.title) || said(record.name);
export const actLabel = (act: Act, ai: number): string => titleOf(act) || `Act ${ai + 1}`;
export const layerLabel = (layer: Layer, li: number): string =>
  titleOf(layer) || `Layer ${String.fromCharCode(65 + li)}`;
