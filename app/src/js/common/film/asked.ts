import { boardShots, placeOfShot } from '../../../../project/boardOrder.ts';
import { OF_PICTURE } from '../../../../project/merge.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { snapshot } from '../../../../project/snapshot.ts';

/**
 * What the main process was asked to change, as the film is with it, `after`, but for that alone: a step back leaves
 * everything else that has come meanwhile. `answer` is what it answered, as text.
 */
export type Asked = <Film extends Project>(after: Film, before: Film, answer: string) => Film;

type Field = keyof Shot;

/** The history of a shot and what it has cost are no part of a step. A colour match goes and comes back with its picture. */
const LOOK = [...OF_PICTURE, 'status', 'grade'] as readonly Field[];
const RECORDED: readonly Field[] = ['voAudio', 'voAudioFor'];
const VOICED: readonly Field[] = ['voSpeaker', 'voLines', ...RECORDED];
const SAID: readonly Field[] = ['vo', ...VOICED];

function withShots<Film extends Project>(film: Film, change: (shot: Shot) => Shot[]): Film {
  const acts = film.acts.map((act) => ({
    ...act,
    layers: act.layers.map((layer) => ({ ...layer, shots: layer.shots.flatMap(change) })),
  }));
  return snapshot({ ...film, acts }, film);
}

const isNewlySpoken = (now: Parts, before: Parts): boolean => Boolean(now.voAudio) && now.voAudio !== before.voAudio;

/** Gives shots back what these fields held. A recording that has come in the same moment is somebody else's, and stays. */
function withOld<Film extends Project>(after: Film, before: Film, fields: readonly Field[], only?: string): Film {
  const old = new Map(boardShots(before).map((shot) => [shot.id, shot]));
  return withShots(after, (shot) => {
    const was = only === undefined || only === shot.id ? old.get(shot.id) : undefined;
    if (!was) return [shot];
    const ours = isNewlySpoken(shot, was) ? fields.filter((field) => !RECORDED.includes(field)) : fields;
    return [{ ...shot, ...partsOf(was, ours) }];
  });
}

export type Parts = Partial<Shot>;

/** What a batch puts on its shots. Others may give these shots something too, so `isOwn` tells what came of its answer. */
export type Brought = {
  shotIds: ReadonlySet<string>;
  fields: readonly Field[];
  isOwn(now: Parts, before: Parts, answer: string): boolean;
};

/** Whether a shot has begun to show a file that the main process names in its answer. */
const showsAnswer = (now: Parts, before: Parts, answer: string): boolean =>
  (['src', 'srcLast', 'video'] as const).some((slot) => now[slot] && now[slot] !== before[slot] && answer.includes(JSON.stringify(now[slot])));

export const looksOf = (shotIds: Iterable<string>): Brought => ({ shotIds: new Set(shotIds), fields: LOOK, isOwn: showsAnswer });
export const voicesOf = (shotIds: Iterable<string>): Brought => ({
  shotIds: new Set(shotIds),
  fields: RECORDED,
  isOwn: isNewlySpoken,
});
/** Lines for silent shots. */
export const linesOf = (shotIds: Iterable<string>): Brought => ({
  shotIds: new Set(shotIds),
  fields: SAID,
  isOwn: (now, before) => !before.vo?.trim() && Boolean(now.vo?.trim()),
});

export const partsOf = (shot: Shot, fields: readonly Field[]): Parts =>
  Object.fromEntries(fields.map((field) => [field, shot[field]]));

export const withParts = <Film extends Project>(film: Film, parts: ReadonlyMap<string, Parts>): Film =>
  withShots(film, (shot) => [{ ...shot, ...parts.get(shot.id) }]);

export const theLines: Asked = (after, before) => withOld(after, before, SAID);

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

/** A sketch that is shown in place of another one has taken its place among the references, too. */
const lookOf = ({ src, references }: Shot, was: Shot): readonly Field[] =>
  src !== was.src && references.includes(src) ? [...LOOK, 'references', 'refNotes'] : LOOK;

/** The pictures or the clips that shots show. */
export const theLookOf =
  (...shotIds: string[]): Asked =>
  (after, before, answer) => {
    const wanted = new Set(shotIds);
    const old = new Map(boardShots(before).map((shot) => [shot.id, shot]));
    return withShots(after, (shot) => {
      const was = wanted.has(shot.id) ? old.get(shot.id) : undefined;
      return [was && showsAnswer(shot, was, answer) ? { ...shot, ...partsOf(was, lookOf(shot, was)) } : shot];
    });
  };

/** The shots that show the moment of another one from elsewhere, with their part of its line. */
export const theAnglesOf =
  (shotId: string): Asked =>
  (after, before) => {
    const beat = placeOfShot(after, shotId)?.shot.beatId;
    const old = new Set(boardShots(before).map(({ id }) => id));
    const film = withOld(after, before, ['beatId', 'angle', 'duration', 'vo', ...VOICED], shotId);
    return withShots(film, (shot) => (beat && beat === shot.beatId && !old.has(shot.id) ? [] : [shot]));
  };

/** What the film says of one person, and no other. */
export const thePerson =
  (id: string): Asked =>
  (after, before) => {
    const was = before.characters.filter((one) => one.id === id);
    return snapshot({ ...after, characters: after.characters.map((one) => was.find((old) => old.id === one.id) ?? one) }, after);
  };

/** What becomes of a shot for money, and the history of it. */
const MADE = [...LOOK, ...RECORDED, 'versions', 'videoVersions', 'lastGenCost', 'lastVideoCost', 'totalGenCost'] as readonly Field[];

/** A script with all that it says of the film. It makes no picture: one that has come in the same moment stays. */
export const theScript: Asked = (after, before) => {
  const now = new Map(boardShots(after).map((shot) => [shot.id, shot]));
  return withShots(before, (shot) => {
    const shown = now.get(shot.id);
    return [shown ? { ...shot, ...partsOf(shown, MADE) } : shot];
  });
};

/** For what is made without changing the film. */
export const nothing: Asked = (after) => after;
