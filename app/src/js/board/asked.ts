import { boardShots, placeOfShot } from '../../../project/boardOrder.ts';
import { OF_PICTURE } from '../../../project/merge.ts';
import type { Shot } from '../../../project/records.ts';
import { snapshot } from '../../../project/snapshot.ts';
import type { BoardProject, BoardShot } from './state.ts';

/**
 * What the main process was asked to change, as the film is with it, `after`, but for that alone: a step back leaves
 * everything else that has come meanwhile.
 */
export type Asked = (after: BoardProject, before: BoardProject) => BoardProject;

type Field = keyof Shot;

/** The history of a shot and what it has cost are no part of a step. */
const LOOK = [...OF_PICTURE, 'status'] as readonly Field[];
const VOICED: readonly Field[] = ['voSpeaker', 'voLines', 'voAudio', 'voAudioFor'];

function withShots(film: BoardProject, change: (shot: BoardShot) => BoardShot[]): BoardProject {
  const acts = film.acts.map((act) => ({
    ...act,
    layers: act.layers.map((layer) => ({ ...layer, shots: layer.shots.flatMap(change) })),
  }));
  return snapshot({ ...film, acts }, film);
}

/** Gives shots back what these fields held. */
function withOld(after: BoardProject, before: BoardProject, fields: readonly Field[], only?: string): BoardProject {
  const old = new Map(boardShots(before).map((shot) => [shot.id, shot]));
  return withShots(after, (shot) => {
    const was = only === undefined || only === shot.id ? old.get(shot.id) : undefined;
    return [was ? { ...shot, ...partsOf(was, fields) } : shot];
  });
}

/** What a batch puts on its shots. */
export type Brought = { shotIds: ReadonlySet<string>; fields: readonly Field[] };
export type Parts = Partial<Shot>;

export const looksOf = (shotIds: Iterable<string>): Brought => ({ shotIds: new Set(shotIds), fields: LOOK });
export const voicesOf = (shotIds: Iterable<string>): Brought => ({ shotIds: new Set(shotIds), fields: VOICED });

export const partsOf = (shot: BoardShot, fields: readonly Field[]): Parts =>
  Object.fromEntries(fields.map((field) => [field, shot[field]]));

export const withParts = (film: BoardProject, parts: ReadonlyMap<string, Parts>): BoardProject =>
  withShots(film, (shot) => [{ ...shot, ...parts.get(shot.id) }]);

export const theLines: Asked = (after, before) => withOld(after, before, ['vo', ...VOICED]);

/** People, what the film says of them, and where they play and speak. */
export const theCast: Asked = (after, before) => {
  const film = withOld(after, before, ['characters', 'castLocked', ...VOICED]);
  const { ai, timeline } = after;
  const image = ai.image && { ...ai.image, characterContext: before.ai.image?.characterContext };
  return snapshot({
    ...film,
    ai: { ...ai, image, additionalContext: before.ai.additionalContext },
    timeline: { ...timeline, subtitles: before.timeline.subtitles },
    characters: before.characters,
  }, after);
};

/** The picture or the clip that a shot shows. */
export const theLookOf =
  (shotId: string): Asked =>
  (after, before) => withOld(after, before, LOOK, shotId);

/** The shots that show the moment of another one from elsewhere, with their part of its line. */
export const theAnglesOf =
  (shotId: string): Asked =>
  (after, before) => {
    const beat = placeOfShot(after, shotId)?.shot.beatId;
    const old = new Set(boardShots(before).map(({ id }) => id));
    const film = withOld(after, before, ['beatId', 'angle', 'duration', 'vo', ...VOICED], shotId);
    return withShots(film, (shot) => (beat && beat === shot.beatId && !old.has(shot.id) ? [] : [shot]));
  };

export const theWholeFilm: Asked = (_, before) => before;

/** For what is made without changing the film. */
export const nothing: Asked = (after) => after;
