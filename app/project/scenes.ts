import type { Script, ScriptScene } from './records.ts';

type Scene = Pick<ScriptScene, 'n' | 'num'>;

/** By what shots name a scene: the number that it prints, else its place. */
export const numberOfScene = ({ n, num }: Scene): number => num ?? n;

/**
 * The scenes of a screenplay by their numbers. Where one prints what is the place of another, the number is its own. Only
 * shots that came from the screenplay are counted by its places: beside drawings, the third scene may be any.
 */
export function scenesByNumber({ scenes, isAttached }: Pick<Script, 'scenes' | 'isAttached'> = { scenes: [] }): Map<number, ScriptScene> {
  const byPlace = isAttached ? [] : scenes.filter(({ num }) => num === null);
  return new Map([...byPlace, ...scenes.filter(({ num }) => num !== null)].map((scene) => [numberOfScene(scene), scene]));
}
