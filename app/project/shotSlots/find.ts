import { shotPlaces, type ShotPlace } from '../boardOrder.ts';
import type { Act, Layer, Project } from '../records.ts';
import { shotFinder } from '../shotNames.ts';
import { layerLabel, said, sameText, titleOf } from './texts.ts';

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

/** Whoever asks for a layer that isn't there hears which are, and how to do without. */
export function noLayer({ layers }: Act, reference: unknown): string {
  const there = layers.map(layerLabel).join(', ') || 'none';
  return `No layer "${said(reference)}" in that act. It has: ${there}. Leave \`layer\` out for the main line; only the user can add a layer, on the storyboard.`;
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
