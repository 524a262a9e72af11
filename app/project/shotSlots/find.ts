import { shotPlaces, type ShotPlace } from '../boardOrder.ts';
import type { Act, Layer, Project } from '../records.ts';
import { shotFinder } from '../shotNames.ts';
import { said, sameText, titleOf } from './texts.ts';

export function findShot(project: Project, reference: unknown): ShotPlace | undefined {
  const [shot] = shotFinder(project)(said(reference));
  return shot && shotPlaces(project).find((place) => place.shot === shot);
}

/** By number counted from 1, by id or by title; the first act when nothing is named. */
export function findAct(project: Project, reference: unknown): { act: Act; ai: number } | undefined {
  const acts = project.acts.map((act, ai) => ({ act, ai }));
  const name = said(reference);
  if (!name) return acts[0];
  return (
    acts.find(({ ai }) => Number(name) === ai + 1) ??
    acts.find(({ act }) => act.id === name) ??
    acts.find(({ act }) => sameText(titleOf(act), name))
  );
}

/** By number counted from 1, by letter, by id or by title; the main line when nothing is named. */
export function findLayer(act: Act, reference: unknown): { layer: Layer; li: number } | undefined {
  const layers = act.layers.map((layer, li) => ({ layer, li }));
  const name = said(reference);
  if (!name) return layers[0];
  return (
    layers.find(({ li }) => Number(name) === li + 1) ??
    layers.find(({ li }) => name.toUpperCase() === String.fromCharCode(65 + li)) ??
    layers.find(({ layer }) => layer.id === name || sameText(titleOf(layer), name))
  );
}
