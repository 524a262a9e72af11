import { mergeRecord } from '../../../../project/merge.ts';
import type { Act, Layer, Project, Shot } from '../../../../project/records.ts';

/** What has become of shots, by their ids. */
export type ShotChanges = ReadonlyMap<string, { was: Shot; now: Shot }>;

/** Works out once for each record what becomes of it: states of a film share most of theirs, and go on doing so. */
function once<T extends object>(work: (record: T) => T): (record: T) => T {
  const done = new Map<T, T>();
  return (record) => {
    const known = done.get(record);
    if (known) return known;
    const made = work(record);
    done.set(record, made);
    return made;
  };
}

/** The list itself where nothing in it has changed. */
function each<T>(list: T[], work: (entry: T) => T): T[] {
  const made = list.map(work);
  return made.some((entry, index) => entry !== list[index]) ? made : list;
}

/** Brings the changes of some shots into any state of their film that has these shots. */
export function bringingIn<Film extends Pick<Project, 'acts'>>(changes: ShotChanges): (film: Film) => Film {
  const shot = once<Shot>((one) => {
    const change = changes.get(one.id);
    return change ? mergeRecord(change.was, one, change.now) : one;
  });
  const layer = once<Layer>((one) => {
    const shots = each(one.shots, shot);
    return shots === one.shots ? one : { ...one, shots };
  });
  const act = once<Act>((one) => {
    const layers = each(one.layers, layer);
    return layers === one.layers ? one : { ...one, layers };
  });
  return once<Film>((film) => {
    const acts = each(film.acts, act);
    return acts === film.acts ? film : { ...film, acts };
  });
}
