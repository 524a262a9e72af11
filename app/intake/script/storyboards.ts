import { listOrEmpty } from '../../core/values.ts';
import type { Loose, ScriptScene } from '../../project/records.ts';

type Storyboard<Act> = { name: string; subtitle: string; color: string; description: string; acts: Act[] };
type NumberedShots = { acts: { layers: { shots: { sceneNum: number }[] }[] }[] };

const DEFAULT_COLOUR = '#00F8FF';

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
    acts: usable.flatMap(({ acts }) => acts.filter(Boolean)),
  };
}

const isSceneNumber = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;

/**
 * Ties the shots of a part that holds exactly one scene to that scene, and counts them. The
 * scene's `n` is its place in the whole script, not in the part.
 */
export function stampSceneNumbers(
  storyboard: Loose<NumberedShots> | null | undefined,
  chunkScenes: readonly Pick<ScriptScene, 'n' | 'num'>[] | null | undefined,
): number {
  const [scene, ...others] = chunkScenes ?? [];
  const sceneNum = scene?.num ?? scene?.n;
  if (others.length || !isSceneNumber(sceneNum)) return 0;
  const shots = listOrEmpty(storyboard?.acts)
    .flatMap((act) => listOrEmpty(act?.layers))
    .flatMap((layer) => listOrEmpty(layer?.shots))
    .filter((shot) => shot && !isSceneNumber(shot.sceneNum));
  for (const shot of shots) shot.sceneNum = sceneNum;
  return shots.length;
}
