/*
 * Changes many shots in one go: the marked ones, or a single shot copied to another layer. Each
 * operation gathers its shots first, makes the whole change inside one `edit` with a label, and
 * then reports in a toast. Moving, copying and deleting also clear the marks, while status and
 * cast leave them, so that another change can follow on the same shots.
 */
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { copyShots, moveShots, removeShots } from '../structure/arranging.ts';
import { edit } from '../edit.ts';
import { findLayer, findShot, nameOfLayer } from '../lookups.ts';
import { openProject } from '../state.ts';
import { allPlay, toggleCharacter } from './cast.ts';
import { clearSelection, selectedShots } from './marking.ts';

const idsOf = (shots: readonly { id: string }[]): Set<string> => new Set(shots.map(({ id }) => id));

export function bulkMoveTo(layerId: string): void {
  const target = findLayer(layerId);
  if (!target) return;
  // Shots already in the target are left out, also from the number reported: of five marked with
  // two at home there, three move.
  const moving = selectedShots().filter((shot) => !target.shots.includes(shot));
  const kept = edit('Bulk move shots', () => moveShots(openProject().acts, idsOf(moving), target));
  clearSelection();
  toast(`✓ ${moving.length} MOVED → ${nameOfLayer(target)}${kept ? ` · ${kept} anchor(s) kept in place` : ''}`);
}

export function bulkCopyTo(layerId: string): void {
  const target = findLayer(layerId);
  if (!target) return;
  // Unlike a move, this includes shots that already lie in the target; they get a copy beside
  // them.
  const originals = selectedShots();
  edit('Bulk copy shots', () => copyShots(openProject().acts, originals, target));
  clearSelection();
  toast(`✓ ${originals.length} COPIED → ${nameOfLayer(target)}`);
}

export function duplicateShotTo(shotId: string, layerId: string): void {
  const [shot, target] = [findShot(shotId), findLayer(layerId)];
  if (!shot || !target) return toast('ERROR: shot or layer not found');
  edit('Duplicate shot', () => copyShots(openProject().acts, [shot], target));
  toast(`✓ DUPLIZIERT → ${nameOfLayer(target)}`);
}

export function bulkSetStatus(status: string): void {
  const shots = selectedShots();
  edit('Bulk set status', () => shots.forEach((shot) => (shot.status = status)));
  toast(`✓ ${shots.length} STATUS → ${status.toUpperCase()}`);
}

export function bulkToggleChar(characterId: string): void {
  const shots = selectedShots();
  // `allPlay` is true for an empty list, so without this the toast would speak of a removal from
  // no shots.
  if (shots.length === 0) return;
  // Must be read before the edit: toggling turns the answer round. With the character in two of
  // four shots it is false, so the other two gain it and the toast says "added to 2".
  const leaves = allPlay(shots, characterId);
  const changed = edit(`Bulk ${leaves ? 'remove' : 'add'} character`, () => toggleCharacter(shots, characterId));
  const name = openProject().characters.find(({ id }) => id === characterId)?.name ?? 'Character';
  toast(`✓ "${name}" ${leaves ? 'removed from' : 'added to'} ${changed}`);
}

export async function bulkDelete(): Promise<void> {
  // Held while the question is open, so exactly the shots that were counted in it are deleted,
  // even if the marks change meanwhile.
  const shots = selectedShots();
  if (shots.length === 0 || !(await ask({ title: `Delete ${shots.length} shot(s)?`, yes: 'Delete', danger: true }))) return;
  const { removed, reanchored } = edit(`Bulk delete (${shots.length})`, () => removeShots(openProject().acts, idsOf(shots)));
  // A deleted shot would otherwise keep its mark and be marked again if it came back.
  clearSelection();
  toast(`✓ ${removed} DELETED${reanchored ? ` · ${reanchored} insert(s) re-anchored` : ''}`);
}

publish({ bulkMoveTo, bulkCopyTo, duplicateShotTo, bulkSetStatus, bulkToggleChar, bulkDelete });
