import type { DirectorPreset } from '../../../film/directorPrompts/presetTypes.ts';
import type { StyleLook } from '../../../film/looks/promptStyles.ts';
import type { Character, Shot } from '../../../project/records.ts';
import type { OpenProject, ProjectCard } from '../../../project/types.ts';
import type { ImageModelEntry, VideoModelEntry } from '../../../providers/types.ts';
import type { Draft } from './newFilm/draft.ts';

/** A shot as the desk holds it: `_thumb` is its small picture, empty when there can be none. */
export type DeskShot = Shot & { _thumb?: string; _cv?: number };

/** SCRIPT, IMAGES, MOTION, EXPORT. */
export type Step = 0 | 1 | 2 | 3;

/** What the desk shows and works on. Every module of the page reads and writes it in place. */
export const S = {
  /** The user's films, the one opened last first. */
  projects: [] as ProjectCard[],
  project: null as OpenProject | null,
  folder: '',
  /** The very records of `project`, in the order in which the film plays. */
  shots: [] as DeskShot[],
  characters: [] as Character[],
  /** Index of the selected shot. */
  sel: 0,
  step: 1 as Step,

  /** A script that was broken into shots, which are in no film yet. */
  newFilmDraft: null as Draft | null,

  /** A script is being read, and only this page can take the answer. */
  scriptInFlight: false,

  /** A piece of work is running, which the work bar tells of. */
  busy: false,
  /** Every shot that can have a small picture has one. */
  thumbsDone: false,

  /** Only models whose service has a key. */
  models: [] as readonly ImageModelEntry[],
  modelKey: '',
  /** Of the settings, for films that don't say otherwise. */
  usualModel: '',
  usualSize: '',
  videoModels: [] as readonly VideoModelEntry[],
  presets: [] as readonly DirectorPreset[],
  /** How a script is broken into shots. */
  presetId: 'neutral-structural',
  looks: [] as readonly StyleLook[],
};

export const hasProject = (): boolean => S.project !== null;
export const shotIdx = (id: string): number => S.shots.findIndex((shot) => shot.id === id);
export const countWith = (field: 'src' | 'video'): number => S.shots.filter((shot) => shot[field]).length;
export const totalSecs = (): number => S.shots.reduce((sum, { duration }) => sum + (Number(duration) || 0), 0);
export const actCount = (): number => S.project?.acts.length ?? 0;
