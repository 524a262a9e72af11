import { lastPathPart, withoutExtension } from '../../core/fileNames.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Character, ImageVersion, Location, Project, Shot } from '../../project/records.ts';
import { castInPicture, shiftedFormNames } from '../cast/presence.ts';
import { isCoverSheet } from '../cast/sheetPictures.ts';
import { isMaster } from '../shots/shotChoices.ts';
import { pickCharacterRefs, refCapFor, type TakesRefs } from './refSlots.ts';

/** Which pictures go to the model with a shot, in which order, and what each of them shows. */

export type Reference = {
  /** As the film names the file. */
  path: string;
  /** The frame that the clip begins with, an earlier still of the same moment, the shot's own, its place, or a person. */
  shows: 'start' | 'moment' | 'own' | 'place' | 'person';
  /** Of the person it shows. */
  name?: string;
};

type IsThere = (path: string) => boolean;
const anywhere: IsThere = () => true;

/** Beyond this a shot of several people would show the first of them only. */
const PHOTOS_IN_COMPANY = 3;

function photosOf({ references }: Character, useSheet: boolean): string[] {
  const sheet = useSheet && references.find(isCoverSheet);
  return sheet ? [sheet] : references.filter((path) => !isCoverSheet(path));
}

/** The photos of whoever is in the picture as a human. */
export function castPhotos(project: Project, shot: Shot, cap: number, isThere = anywhere): Reference[] {
  const shifted = shiftedFormNames(project, shot);
  const useSheet = project.ai.image?.useCharacterSheet === true;
  const people = castInPicture(project, shot)
    .filter(({ name }) => !shifted.includes(name))
    .map((character) => ({ name: character.name, photos: photosOf(character, useSheet).filter(isThere) }))
    .filter(({ photos }) => photos.length > 0);
  const paths = pickCharacterRefs(people.map(({ photos }) => photos), cap, people.length > 1 ? PHOTOS_IN_COMPANY : undefined);
  return paths.map((path) => ({ path, shows: 'person', name: people.find(({ photos }) => photos.includes(path))!.name }));
}

/** The shot of each moment that its other angles are staged like, by the moment's id. */
export type Moments = ReadonlyMap<string, Shot>;

/** Read once for many shots: it takes a look at the whole film. */
export function momentsOf(project: Pick<Project, 'acts'>): Moments {
  const moments = new Map<string, Shot>();
  for (const shot of boardShots(project)) {
    const primary = shot.beatId && moments.get(shot.beatId);
    if (shot.beatId && (!primary || (isMaster(shot) && !isMaster(primary)))) moments.set(shot.beatId, shot);
  }
  return moments;
}

/** Of stills that the user has rendered from a 3D scene, or drawn. */
export const HANDMADE_KINDS: readonly string[] = ['scene', 'drawing'];

/** Of what a shot may have held without ever having had a finished still. */
const UNFINISHED_KINDS = [...HANDMADE_KINDS, 'flip', 'last'];

/**
 * People, clothes and light are not in a still yet that is also what it was to be made from, or that is handmade. A
 * finished one may have been drawn over or mirrored; then the shot has held that, too.
 */
export function isDraft({ src, references: [layout], versions }: Shot): boolean {
  const shown = versions.find(({ path }) => path === src);
  const isUnfinished = ({ path, kind, isLayout }: ImageVersion): boolean => isLayout === true || path === layout || UNFINISHED_KINDS.includes(kind);
  return src === layout || shown?.kind === 'scene' || (shown !== undefined && versions.every(isUnfinished));
}

/** The still that all other angles of a moment are staged like; none for the shot that holds it. */
export function momentStill(moments: Moments, { id, beatId }: Shot): string {
  const primary = beatId ? moments.get(beatId) : undefined;
  return !primary || primary.id === id || isDraft(primary) ? '' : primary.src;
}

const PLACE_VIEWS = ['establishing', 'reverse', 'corner-left', 'corner-right', 'high-angle', 'entrance', 'detail'];

/** From where a place is best seen for a size or a viewpoint of the camera. */
const VIEWS_FOR: Readonly<Record<string, string[]>> = Object.freeze({
  EWS: ['establishing'],
  WS: ['establishing'],
  WIDE: ['establishing'],
  MASTER: ['establishing'],
  AERIAL: ['high-angle'],
  MWS: ['corner-left'],
  MS: ['corner-left'],
  OTS: ['reverse'],
  REVERSE: ['reverse'],
  POV: ['reverse', 'entrance'],
  CU: ['detail'],
  ECU: ['detail'],
  MACRO: ['detail'],
  INSERT: ['detail'],
  DUTCH: ['corner-left'],
});

/** A sheet of a place names each picture's view at the end of its file name. */
const viewIn = (plate: string): string => withoutExtension(lastPathPart(plate)).split('_').at(-1)!.toLowerCase();

export function plateFor({ references }: Location, { view, cameraType, angle }: Shot, isThere = anywhere): string | undefined {
  const plates = references.filter((path) => !isCoverSheet(path) && isThere(path));
  // Where the camera stands says more about what is behind the subject than how close it is.
  const camera = [view, cameraType, angle].map((code) => code?.trim().toUpperCase() ?? '').find((code) => Object.hasOwn(VIEWS_FOR, code));
  const wanted = [...(camera ? VIEWS_FOR[camera]! : []), ...PLACE_VIEWS];
  return wanted.map((one) => plates.find((plate) => viewIn(plate) === one)).find(Boolean) ?? plates[0];
}

const whoseIs = ({ characters }: Project, path: string): string | undefined =>
  characters.find(({ references }) => references.includes(path))?.name;

/** What a shot has to show itself. A sketch of its layout says how it begins, which its last frame is shown by the first one. */
export const ownReferences = ({ references, compositionLock }: Shot, hasFirstFrame: boolean): string[] =>
  hasFirstFrame && compositionLock ? references.slice(1) : references;

/** The references of a still as they are sent. A page asks without `isThere`, since it can't look. */
export function stillReferences(
  project: Project,
  shot: Shot,
  model: TakesRefs,
  isThere = anywhere,
  moments = momentsOf(project),
  isLastFrame = false,
): Reference[] {
  const cap = refCapFor(model);
  const start = isLastFrame && !isDraft(shot) && isThere(shot.src) ? shot.src : '';
  const staged: Reference = start ? { path: start, shows: 'start' } : { path: momentStill(moments, shot), shows: 'moment' };
  const location = project.locations.find(({ id }) => id === shot.locationId);
  const plate = location && plateFor(location, shot, isThere);
  const all: Reference[] = [
    staged,
    ...ownReferences(shot, start !== '').map((path): Reference => ({ path, shows: 'own', name: whoseIs(project, path) })),
    { path: plate ?? '', shows: 'place' },
    ...castPhotos(project, shot, cap, isThere),
  ];
  const first = new Map<string, Reference>();
  for (const reference of all) {
    if (reference.path && isThere(reference.path) && !first.has(reference.path)) first.set(reference.path, reference);
  }
  return [...first.values()].slice(0, cap);
}
