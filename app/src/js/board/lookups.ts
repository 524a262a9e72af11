import { openProject, type BoardAct, type BoardLayer, type BoardShot } from './state.ts';

const layers = (): BoardLayer[] => openProject().acts.flatMap((act) => act.layers);

export const findAct = (id: string): BoardAct | null => openProject().acts.find((act) => act.id === id) ?? null;

export const findLayer = (id: string): BoardLayer | null => layers().find((layer) => layer.id === id) ?? null;

export const findShot = (id: string): BoardShot | null =>
  layers().flatMap((layer) => layer.shots).find((shot) => shot.id === id) ?? null;
