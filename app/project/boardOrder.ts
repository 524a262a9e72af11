import type { Act, Layer, Project, Shot } from './records.ts';

/** A shot with the layer and the act it stands in, and their indexes. */
export type ShotPlace = { shot: Shot; layer: Layer; li: number; act: Act; ai: number };

/** The records of a list that a file as stored may lack, or may have holes in. */
export const recordsOf = <T>(list: readonly T[] | null | undefined): T[] =>
  Array.isArray(list) ? (list as T[]).filter(Boolean) : [];

/** Every shot as the board lists them: act by act, layer by layer. The film plays in another order. */
export const shotPlaces = (project: Pick<Project, 'acts'>): ShotPlace[] =>
  recordsOf(project.acts).flatMap((act, ai) =>
    recordsOf(act.layers).flatMap((layer, li) => recordsOf(layer.shots).map((shot) => ({ shot, layer, li, act, ai }))),
  );

export const boardShots = (project: Pick<Project, 'acts'>): Shot[] => shotPlaces(project).map(({ shot }) => shot);

export const placeOfShot = (project: Pick<Project, 'acts'>, shotId: string): ShotPlace | undefined =>
  shotPlaces(project).find(({ shot }) => shot.id === shotId);
