import { openProject, type BoardLayer, type BoardShot } from './state.ts';

const layers = (): BoardLayer[] => openProject().acts.flatMap((act) => act.layers);

export const findLayer = (id: string): BoardLayer | null => layers().find((layer) => layer.id === id) ?? null;

export const findShot = (id: string): BoardShot | null =>
  layers().flatMap((layer) => layer.shots).find((shot) => shot.id === id) ?? null;
