import type { ScriptScene } from './records.ts';

type Scene = Pick<ScriptScene, 'n' | 'num'>;

/** By what shots name a scene: the number that it prints, else its place. */
export const numberOfScene = ({ n, num }: Scene): number => num ?? n;

/** The scenes of a screenplay by their numbers. Where one prints what is the place of another, the number is its own. */
export const scenesByNumber = <One extends Scene>(scenes: readonly One[]): Map<number, One> =>
  new Map(
    [...scenes.filter(({ num }) => num === null), ...scenes.filter(({ num }) => num !== null)].map((scene) => [numberOfScene(scene), scene]),
  );
