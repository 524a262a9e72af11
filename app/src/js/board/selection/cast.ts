import type { BoardShot } from '../state.ts';

const plays = (shot: BoardShot, characterId: string): boolean => shot.characters.includes(characterId);

/** How many of the shots a character plays in, in the words of the cast menu. */
export function castTag(shots: readonly BoardShot[], characterId: string): string {
  const count = shots.filter((shot) => plays(shot, characterId)).length;
  if (count === 0) return '+ add';
  return count === shots.length ? '✓ all' : `${count}/${shots.length}`;
}

export const allPlay = (shots: readonly BoardShot[], characterId: string): boolean =>
  shots.every((shot) => plays(shot, characterId));

/** Takes a character out of shots that all have it, or adds it where it is missing; answers how many shots that changed. */
export function toggleCharacter(shots: readonly BoardShot[], characterId: string): number {
  const leaves = allPlay(shots, characterId);
  const changed = shots.filter((shot) => plays(shot, characterId) === leaves);
  for (const shot of changed) {
    shot.characters = leaves ? shot.characters.filter((id) => id !== characterId) : [...shot.characters, characterId];
  }
  for (const shot of shots) {
    // A cast chosen by hand stays, whatever names the shot's text holds.
    if (shot.characters.length > 0) shot.castLocked = true;
    else delete shot.castLocked;
  }
  return changed.length;
}
