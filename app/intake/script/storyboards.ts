import { namesApart } from '../../core/fileNames.ts';
import { listOrEmpty } from '../../core/values.ts';
import type { Loose, ScriptScene } from '../../project/records.ts';
import { joinActs } from './acts.ts';

type Storyboard<Act> = { name: string; subtitle: string; color: string; description: string; acts: Act[] };
type Shots<Shot> = { layers: { shots: Shot[] }[] };
type NumberedShots = { acts: Shots<{ sceneNum: number }>[] };

const DEFAULT_COLOUR = '#00F8FF';

const shotsOf = <Shot>(act: Loose<Shots<Shot>> | null | undefined): Loose<Shot>[] =>
  listOrEmpty(act?.layers).flatMap((layer) => listOrEmpty(layer?.shots).filter((shot) => shot !== null));

export const beatsOf = (acts: readonly object[]): string[] =>
  acts.flatMap((act) => shotsOf<{ beatId: string }>(act).flatMap(({ beatId }) => beatId || []));

/**
 * Every answer counts its moments from "b1", and the shots of one moment share its set: what carries a name that is
 * taken would be drawn in the set of another scene. Such moments get a name of their own.
 */
export function keepBeatsApart<Act extends object>(acts: readonly Act[], taken: readonly string[]): Act[] {
  const renamed = namesApart(taken, beatsOf(acts));
  const rename = <Shot extends { beatId?: string | null } | null>(shot: Shot): Shot =>
    shot?.beatId && renamed.has(shot.beatId) ? { ...shot, beatId: renamed.get(shot.beatId) } : shot;
  return acts.map((act) => {
    const { layers } = act as Loose<Shots<{ beatId: string }>>;
    if (!Array.isArray(layers)) return act;
    return { ...act, layers: layers.map((layer) => layer && { ...layer, shots: listOrEmpty(layer.shots).map(rename) }) };
  });
}

/**
 * One storyboard from those of a script's parts. Shot codes may repeat across them; the board
 * renumbers codes when it shows them.
 */
export function mergeStoryboards<Act extends object>(
  parts: readonly (Partial<Storyboard<Act>> | null | undefined)[],
): Storyboard<Act> {
  const usable = parts.filter((part) => Array.isArray(part?.acts)) as (Partial<Storyboard<Act>> & { acts: Act[] })[];
  const head = usable.find(({ name, subtitle, acts }) => name || subtitle || acts.length) ?? usable[0];
  return {
    name: head?.name || '',
    subtitle: head?.subtitle || '',
    color: head?.color || DEFAULT_COLOUR,
    description: head?.description || '',
    acts: usable.reduce<Act[]>((all, { acts }) => joinActs(all, keepBeatsApart(acts.filter(Boolean), beatsOf(all))), []),
  };
}

const isSceneNumber = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;
const isNumbered = (shot: { sceneNum?: number | null }): shot is { sceneNum: number } => isSceneNumber(shot.sceneNum);

/**
 * Ties the shots of a part to the scenes of the whole script, in which a scene's `n` is its place: a model that finds
 * no printed numbers counts the scenes of its part from 1. Shots without a number get that of the part's only scene;
 * answers how many.
 */
export function stampSceneNumbers(
  storyboard: Loose<NumberedShots> | null | undefined,
  chunkScenes: readonly Pick<ScriptScene, 'n' | 'num'>[] | null | undefined,
): number {
  const scenes = chunkScenes ?? [];
  const [scene, ...others] = scenes;
  const shots = listOrEmpty(storyboard?.acts).flatMap((act) => shotsOf<{ sceneNum: number }>(act));
  const [numbered, bare] = [shots.filter(isNumbered), shots.filter((shot) => !isNumbered(shot))];
  const firstScene = scene?.n ?? 1;
  const countsFromOne = numbered.every(({ sceneNum }) => sceneNum <= scenes.length) && numbered.some(({ sceneNum }) => sceneNum < firstScene);
  if (countsFromOne && scenes.every(({ num }) => num === null)) {
    for (const shot of numbered) shot.sceneNum = scenes[shot.sceneNum - 1]?.n ?? shot.sceneNum;
  }
  const sceneNum = scene?.num ?? scene?.n;
  if (others.length || !isSceneNumber(sceneNum)) return 0;
  for (const shot of bare) shot.sceneNum = sceneNum;
  return bare.length;
}
