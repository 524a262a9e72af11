import { boardShots } from '../../../../project/boardOrder.ts';
import { revive, snapshot } from '../../../../project/snapshot.ts';
import { board, openProject, type BoardProject, type BoardShot } from '../state.ts';

let latest: BoardProject | undefined;

/** The film as the board holds it now. */
export const boardNow = (): BoardProject => (latest = snapshot(openProject(), latest));

function keepPageKnowledge(from: BoardShot, to: BoardShot): void {
  if (from._cv !== undefined) to._cv = from._cv;
  if (from._thumb !== undefined && from.src === to.src) to._thumb = from._thumb;
}

/** Puts another state of the same film on the board, without drawing it; `now` is what the board holds. */
export function putOnBoard(state: BoardProject, now = boardNow()): void {
  const before = openProject();
  const { _folder, _rev } = before;
  const shots = new Map(boardShots(before).map((shot) => [shot.id, shot]));
  const project = { ...revive(state, now, before), _folder, _rev };
  for (const shot of boardShots(project)) {
    const old = shots.get(shot.id);
    if (old && old !== shot) keepPageKnowledge(old, shot);
  }
  board.project = project;
  latest = state;
}
