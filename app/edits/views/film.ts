import { shortened, startOf } from '../../core/values.ts';
import { lookOf, type FilmLook } from '../../film/looks/filmLook.ts';
import { shotHasImage, shotHasLine, shotHasVideo } from '../../film/shots/paidWork.ts';
import { isCoverSheet } from '../../film/cast/sheetPictures.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Grade, Project } from '../../project/records.ts';

export type ProjectStatus = {
  name: string;
  acts: number;
  shots: number;
  withImage: number;
  withVideo: number;
  withVO: number;
  missingImage: number;
  missingVideo: number;
  missingVO: number;
  characters: number;
};

export function projectStatus(project: Project): ProjectStatus {
  const shots = boardShots(project);
  const withImage = shots.filter(shotHasImage).length;
  const withVideo = shots.filter(shotHasVideo).length;
  const withVO = shots.filter(shotHasLine).length;
  return {
    name: project.name || 'Untitled',
    acts: project.acts.length,
    shots: shots.length,
    withImage,
    withVideo,
    withVO,
    missingImage: shots.length - withImage,
    missingVideo: shots.length - withVideo,
    missingVO: shots.length - withVO,
    characters: project.characters.length,
  };
}

/** The continuity bible, which older films keep as the context of their script. */
export const bibleOf = ({ ai }: Project): string => ai.image?.characterContext || ai.additionalContext || '';

export type ProjectContext = {
  bible: string;
  bibleLines: number;
  look: FilmLook;
  /** The colours of the finished film; none when nobody has graded it. */
  grade: Grade | null;
  cast: { name: string; anchor: string; refs: number }[];
  note?: string;
};

export function getProjectContext(project: Project): ProjectContext {
  const { style, cineDefault, genre } = lookOf(project);
  const bible = bibleOf(project);
  return {
    bible,
    bibleLines: bible.split('\n').filter((line) => line.trim()).length,
    look: { style: startOf(style, 400), cineDefault: startOf(cineDefault, 400), genre },
    grade: project.grade ?? null,
    cast: project.characters.map(({ name, description, references }) => ({
      name,
      anchor: shortened(description, 100),
      refs: references.length,
    })),
    ...(!bible && {
      note:
        'The Continuity Bible is empty — build the world with set_project_context (locations, mood, one visual anchor ' +
        'per character/place).',
    }),
  };
}

export type CharacterList = { count: number; characters: { id: string; name: string; description: string; refCount: number }[] };

/** Two characters may share a name, so the id always comes along. */
export const listCharacters = ({ characters }: Project): CharacterList => ({
  count: characters.length,
  characters: characters.map(({ id, name, description, references }) => ({ id, name: name || 'Character', description, refCount: references.length })),
});

export type LocationList = {
  count: number;
  locations: { id: string; name: string; description: string; angles: number }[];
};

export const listLocations = ({ locations }: Project): LocationList => ({
  count: locations.length,
  locations: locations.map(({ id, name, description, references }) => ({
    id,
    name: name || 'Location',
    description,
    angles: references.filter((path) => !isCoverSheet(path)).length,
  })),
});

export type MoodBoard = { count: number; items: { path: string; tags: string; note: string }[]; note: string };

export function listMoodBoard({ moodBoard }: Project): MoodBoard {
  const items = moodBoard
    .filter(({ src }) => src)
    .map(({ src, tags, note }) => ({ path: src, tags: startOf(tags, 120), note: startOf(note, 200) }));
  return {
    count: items.length,
    items,
    note: items.length
      ? "These are the user's own reference pictures for the FEEL of the film. Look at them with read_reference_image, " +
        'then anchor the look with set_look — do not describe them back without looking.'
      : 'The mood board is empty.',
  };
}
