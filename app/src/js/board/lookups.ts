import { openProject, type BoardAct, type BoardLayer, type BoardShot } from './state.ts';

const layers = (): BoardLayer[] => openProject().acts.flatMap((act) => act.layers);

export const findAct = (id: string): BoardAct | null => openProject().acts.find((act) => act.id === id) ?? null;

/** A layer as notices name it: those of all acts are called alike. */
export function nameOfLayer(layer: BoardLayer): string {
  const act = openProject().acts.find(({ layers }) => layers.includes(layer));
  return [act?.title, layer.title].filter(Boolean).join(' · ') || 'layer';
}

export const findLayer = (id: string): BoardLayer | null => layers().find((layer) => layer.id === id) ?? null;

/** Those that are still there, in the order asked for; a long film is searched once for all of them. */
export function findShots(ids: Iterable<string>): BoardShot[] {
  const shots = new Map(layers().flatMap((layer) => layer.shots).reverse().map((shot) => [shot.id, shot]));
  return [...ids].flatMap((id) => shots.get(id) ?? []);
}

export const findShot = (id: string): BoardShot | null =>
  layers().flatMap((layer) => layer.shots).find((shot) => shot.id === id) ?? null;
