import { isDrawn } from './drawnShots.ts';
import type { Script, ScriptScene, Shot } from './records.ts';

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

/** Which scene a shot is from. Whoever drew it counted scenes by the numbers that the screenplay prints. */
export function sceneFinder(script: Pick<Script, 'scenes' | 'isAttached'> = { scenes: [] }): (shot: Shot) => ScriptScene | undefined {
  const [all, printed] = [scenesByNumber(script), scenesByNumber({ ...script, isAttached: true })];
  return (shot) => (isDrawn(shot) ? printed : all).get(shot.sceneNum ?? NaN);
}
