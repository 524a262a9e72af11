import { aspectOf } from '../../../../film/shape.ts';
import { S } from '../state.ts';
import { SB_ASPECTS, SB_SIZES, sbGeom, type Geometry, type Size } from './geometry.ts';
import type { Row } from './rows.ts';

/** What is true while the wall is open. */
export type Wall = {
  rows: readonly Row[];
  total: number;
  geometry: Geometry;
  /** The shots that have a card, in the order of the cards. */
  order: readonly string[];
  sel: Set<string>;
  /** The card clicked last, where a range begins. */
  last?: string;
};

export const W = {
  open: undefined as Wall | undefined,

  // How the wall is looked at outlives its closing.
  size: 0,
  aspect: SB_ASPECTS[0]!,
  /** Shots whose cards play the clip. */
  clips: new Set<string>(),
};

export const sbS = (): Size => SB_SIZES[W.size]!;
export const geometryNow = (): Geometry => sbGeom(sbS(), W.aspect.ratio);

/** In the order in which the film plays. */
export const sbSelIds = (): string[] => W.open?.order.filter((id) => W.open!.sel.has(id)) ?? [];

/** The shape in which the film's pictures are made. */
export const aspectOfFilm = (): typeof W.aspect => {
  const own = S.project && aspectOf(S.project, S.usualSize);
  return SB_ASPECTS.find(({ key }) => key === own) ?? W.aspect;
};
