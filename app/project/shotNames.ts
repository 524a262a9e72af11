import { asText } from '../core/values.ts';
import { boardShots } from './boardOrder.ts';
import { nameKey } from './names.ts';
import type { Project, Shot } from './records.ts';

/** The names alone, for lists that only say which shots. */
export const codesIn = (project: Pick<Project, 'acts'>, shots: readonly Pick<Shot, 'id' | 'code'>[]): string[] => {
  const nameOf = shotNames(project);
  return shots.map((shot) => nameOf(shot).code);
};

/** What tools call a shot: `code` finds it and no other. `shownCode` is what the board calls it, where that is something else. */
export type ShotName = { code: string; shownCode?: string };

/** Copies keep their code, and a shot may have none: whoever acts on a shot by its name would get another one, or all of them. */
export function shotNames(project: Pick<Project, 'acts'>): (shot: Pick<Shot, 'id' | 'code'>) => ShotName {
  const bearers = new Map<string, number>();
  for (const { code } of boardShots(project)) bearers.set(nameKey(code), (bearers.get(nameKey(code)) ?? 0) + 1);
  return ({ id, code }) => {
    const shownCode = asText(code).trim();
    if (shownCode && (bearers.get(nameKey(code)) ?? 0) <= 1) return { code: shownCode };
    return { code: id, ...(shownCode && { shownCode }) };
  };
}

/** Why nobody can tell which shot is meant by a code, for whatever can't be taken back or costs money; nothing when it is one. */
export function refuseNamesakes(project: Pick<Project, 'acts'>, code: string): string | undefined {
  const named = boardShots(project).filter((shot) => code.trim() && nameKey(shot.code) === nameKey(code));
  return named[1] && `Several shots are called ${named[0]!.code}, so nothing was done. Pass the id of the one that is meant: ${named.map(({ id }) => id).join(', ')}.`;
}
