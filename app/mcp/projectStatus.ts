import { messageOf } from '../core/answers.ts';
import { lastPathPart } from '../core/fileNames.ts';
import { boardShots, shotPlaces } from '../project/boardOrder.ts';
import { shotsOfFilm } from '../project/film-order.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Project, Shot } from '../project/records.ts';
import { needsImage, needsVideo } from './scope.ts';
import { budgetTold } from './spending.ts';

/** A film in a few figures, as it is on disk now. */
export async function projectStatus(folder: string) {
  const project = await loadProject(folder);
  const shots = boardShots(project);
  const ofFilm = shotsOfFilm(project);
  return {
    folder,
    name: project.name || lastPathPart(folder),
    subtitle: project.subtitle,
    acts: project.acts.length,
    shots: shots.length,
    shotsMissingImage: ofFilm.filter(needsImage).length,
    shotsMissingVideo: ofFilm.filter(needsVideo).length,
    characters: project.characters.length,
    budget: budgetTold(project.budget),
    cutGenre: project.cutGenre || 'uniform',
  };
}

/** For answers that have more to tell than how the film stands. */
export const projectStatusIfReadable = (folder: string): Promise<object> =>
  projectStatus(folder).catch((error: unknown) => ({ folder, error: `This project is open, and its file can't be read: ${messageOf(error)}` }));

export type LabelledShot = { shot: Shot; act: string; layer: string };

/** Every shot as the board lists them, with the names of where it stands. */
export const shotSummary = (project: Project): LabelledShot[] =>
  shotPlaces(project).map(({ shot, act, layer }) => ({ shot, act: act.title || act.name || '', layer: layer.name || layer.title }));
