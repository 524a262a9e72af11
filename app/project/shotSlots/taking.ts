import { repairAnchors, snapshotMainLines, type RepairReport } from '../film-order.ts';
import type { Project, Shot } from '../records.ts';

type Film = Pick<Project, 'acts'>;

/** Takes shots out of their layers, and answers them in the order of the board. */
export function takeShots({ acts }: Film, isTaken: (shot: Shot) => boolean): Shot[] {
  const taken: Shot[] = [];
  for (const layer of acts.flatMap(({ layers }) => layers)) {
    const staying = layer.shots.filter((shot) => !isTaken(shot) || !taken.push(shot));
    if (staying.length < layer.shots.length) layer.shots = staying;
  }
  return taken;
}

/** Makes a change that may take shots off a main line. The inserts that played after them then play after a neighbour. */
export function keepingInserts<T>(film: Film, change: () => T): { answer: T } & RepairReport {
  const before = snapshotMainLines(film.acts);
  const answer = change();
  return { answer, ...repairAnchors(film.acts, before) };
}
