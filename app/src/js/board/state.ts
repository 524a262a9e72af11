import type { CustomShotType } from '../../../settings/types.ts';
import type { Act, Layer, Project, Shot } from '../../../project/records.ts';

/** A shot as the board holds it: keys that begin with "_" live on the page alone. */
export type BoardShot = Shot & {
  /** Raised when the file behind an unchanged path is a new one. */
  _cv?: number;
  /** The card's thumbnail; empty when there can be none, absent while nobody knows. */
  _thumb?: string;
};
export type BoardLayer = Omit<Layer, 'shots'> & { shots: BoardShot[] };
export type BoardAct = Omit<Act, 'layers'> & { layers: BoardLayer[] };
export type BoardProject = Omit<Project, 'acts'> & {
  acts: BoardAct[];
  /** The folder it was loaded from. */
  _folder?: string;
  /** The digest of the file it was loaded from or last written to. */
  _rev?: string;
};

/**
 * The page's one copy of the open film and of how it is looked at. Every module reads and edits
 * it in place. Undo, a restored backup and a reload replace the whole project, so code that has
 * waited for something looks its records up again by id.
 */
export const board = {
  project: null as BoardProject | null,
  projectFolder: '',
  /** The user's own camera shot types; null while nobody knows them. */
  customShotTypes: null as CustomShotType[] | null,

  view: 'grid',
  /** Key of the frame's ratio. */
  aspect: '169',
  /** Ids of the selected shots, in the order they were added; some may be gone by now. */
  selection: new Set<string>(),
  /** Shots whose card plays the clip in place of the still. */
  videoShown: new Set<string>(),

  /** While stills or clips are made in a batch, or the assistant works, the main process writes the file too. */
  batchInFlight: false,
  agentInFlight: false,
};

/** The open film, as what the browser keeps of it is named. */
export const filmHere = (): { id?: string; folder: string } => ({ id: board.project?.id, folder: board.projectFolder });

/** The open film, for operations that only exist while there is one. */
export function openProject(): BoardProject {
  if (!board.project) throw new Error('No project is open on the board.');
  return board.project;
}
