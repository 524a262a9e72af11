import { messageOf } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import type { Project } from '../../project/records.ts';
import type { Known, View } from '../types.ts';
import { analyzeProject } from './analysis.ts';
import { listCapabilities, listModels, listPresets, listVideoModels, listVoices } from './catalogues.ts';
import { getProjectContext, listCharacters, listLocations, listMoodBoard, projectStatus } from './film.ts';
import { projectReadiness } from './readiness.ts';
import { selectedShots } from './selection.ts';
import { listShots, listShotSketches, listShotVersions } from './shots.ts';

/** A view of what this machine and its user have. A film that is open may have a say in it. */
export type AppView = (project: Project | undefined, input: Dict, known: Known) => object;

/** Every view by the name of its tool. */
export const VIEWS = Object.freeze({
  app: Object.freeze({
    list_presets: listPresets,
    list_capabilities: listCapabilities,
    list_models: listModels,
    list_video_models: listVideoModels,
    list_voices: listVoices,
  } satisfies Record<string, AppView>),
  film: Object.freeze({
    project_status: projectStatus,
    get_project_context: getProjectContext,
    list_shots: listShots,
    list_selected_shots: selectedShots,
    list_characters: listCharacters,
    list_locations: listLocations,
    list_shot_versions: listShotVersions,
    list_shot_sketches: listShotSketches,
    list_mood_board: listMoodBoard,
    analyze_project: analyzeProject,
    project_readiness: projectReadiness,
  } satisfies Record<string, View<object>>),
});
export type ViewName = keyof typeof VIEWS.app | keyof typeof VIEWS.film;

/** What a door hands in: the film, when one is open, and as much as it knows. */
export type ReadContext = Partial<Known> & { proj?: Project | null; folder?: string };

const NOTHING: Known = Object.freeze({
  selectedShotIds: [], presets: [], models: [], videoModels: [], voices: [], cutStyles: [], luts: [], projectImages: [],
});

export const NO_PROJECT = 'No project is open. Ask the user to open a project first; for a new film, make one with create_project.';
const UNREADABLE =
  "A project is open, but its file can't be read just now. Tell the user so: its drive may be away, and Tools → Backups has earlier states.";

/** Why there is no film to work on, for a door that knows whether a folder is open. */
export const noFilm = ({ folder }: { folder?: string }): { error: string } => ({ error: folder ? UNREADABLE : NO_PROJECT });

/** Answers by name what can be asked without changing anything. Never raises. */
export function execView(name: string, input: Dict, { proj, folder, ...given }: ReadContext): object {
  const known = { ...NOTHING, ...given };
  const { app, film }: { app: Readonly<Record<string, AppView>>; film: Readonly<Record<string, View<object>>> } = VIEWS;
  try {
    if (Object.hasOwn(app, name)) return app[name]!(proj ?? undefined, input, known);
    if (!proj) return noFilm({ folder });
    return Object.hasOwn(film, name) ? film[name]!(proj, input, known) : { error: `Unknown tool: ${name}` };
  } catch (error) {
    return { error: messageOf(error) };
  }
}
