import { refuse } from '../../../../core/answers.ts';
import { isDict, type Dict } from '../../../../core/values.ts';
import { cameraChosen, castChosen, lengthChosen, recast } from '../../../../film/shots/shotChoices.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import type { Shot } from '../../../../project/records.ts';
import { changeFilm } from './steps.ts';

/** How sheets bring what the user chose there into the film. */

/**
 * Fields of a shot with what they are to hold; an empty text, nothing and no take the field out of the shot. The camera
 * is one choice of many, and a length that somebody has chosen says more than one that follows a clip. Of the cast only
 * who was added or taken out counts.
 */
export type Patch = Partial<Record<Exclude<keyof Shot, 'characters'>, unknown>> & Partial<Pick<Shot, 'cameraType'>> & {
  chosenSeconds?: number;
  characters?: { before: readonly string[]; chosen: readonly string[] };
};

const isNothing = (value: unknown): boolean => value === undefined || value === null || value === '' || value === false;

/** What was chosen for a shot, in the fields that keep it. */
const kept = ({ cameraType, characters, chosenSeconds, ...values }: Patch, shot: Shot): Partial<Record<keyof Shot, unknown>> => ({
  ...values,
  ...(cameraType !== undefined && cameraChosen(cameraType, shot)),
  ...(chosenSeconds !== undefined && lengthChosen(chosenSeconds, shot)),
  ...(characters && castChosen(recast(shot.characters, characters.before, characters.chosen))),
});

function patch(shot: Shot, values: Patch): void {
  const fields = shot as unknown as Dict;
  for (const [key, value] of Object.entries(kept(values, shot))) {
    if (!isNothing(value)) fields[key] = value;
    else if (!isNothing(fields[key])) delete fields[key];
  }
}

/** Shots that others have taken out of the film are passed over. */
export async function saveShotsPatch(ids: readonly string[], values: Patch, action = 'Stapel-Blatt gesichert'): Promise<boolean> {
  if (!ids.length || !Object.keys(values).length) return true;
  const wanted = new Set(ids);
  return changeFilm(action, (film) => {
    for (const shot of boardShots(film)) if (wanted.has(shot.id)) patch(shot, values);
  });
}

export const saveShotPatch = (id: string, values: Patch): Promise<boolean> =>
  changeFilm('Blatt gesichert', (film) => {
    const shot = boardShots(film).find((one) => one.id === id);
    if (!shot) return refuse('Dieser Shot steht nicht mehr im Film.');
    return patch(shot, values);
  });

/** Sets a field of the film itself, by its dotted path. */
export const saveProjectFlag = (path: string, value: unknown): Promise<boolean> =>
  changeFilm('Einstellung geändert', (film) => {
    const keys = path.split('.');
    const last = keys.pop()!;
    let record = film as unknown as Dict;
    for (const key of keys) {
      if (!isDict(record[key])) record[key] = {};
      record = record[key] as Dict;
    }
    record[last] = value;
  });
