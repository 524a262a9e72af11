import { orderedShots } from '../../../../project/film-order.ts';
import type { Choice } from '../../common/options.ts';
import type { BoardAct, BoardShot } from '../state.ts';

/** Which part of the film the animatic plays: one act or all, and of each the main line, a layer's letter or everything. */
export type Scope = { act: string; layer: string };

export const ALL = 'all';
export const MAIN_LINE = 'first';

const letterOf = (lt: unknown): string => (typeof lt === 'string' ? lt.toUpperCase() : '');

export const actChoices = (acts: readonly BoardAct[]): Choice[] => [
  [ALL, 'All Acts'],
  ...acts.map(({ id, title }, index): Choice => [id, title || `Act ${index + 1}`]),
];

export function layerChoices(acts: readonly BoardAct[]): Choice[] {
  const letters = new Set(acts.flatMap(({ layers }) => layers.map(({ lt }) => letterOf(lt))));
  letters.delete('');
  return [[MAIN_LINE, 'Main Cut'], ...[...letters].sort().map((letter): Choice => [letter, `Layer ${letter}`]), [ALL, 'All Layers']];
}

/** The shots in the order in which they play. What was chosen in another film may mean nothing in this one. */
export function shotsInScope(acts: readonly BoardAct[], { act, layer }: Scope): BoardShot[] {
  const playing = acts.some(({ id }) => id === act) ? acts.filter(({ id }) => id === act) : acts;
  const named = layerChoices(acts).some(([value]) => value === layer) ? layer : MAIN_LINE;
  return orderedShots(playing, {
    skipCollapsedActs: true,
    includeLayer: ({ lt }, li) => named === ALL || (named === MAIN_LINE ? li === 0 : letterOf(lt) === named),
  });
}
