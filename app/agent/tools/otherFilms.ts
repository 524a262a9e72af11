import { basename, isAbsolute } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import { asText, folded, nonEmptyTexts, type Dict } from '../../core/values.ts';
import { isYes, wordsIn } from '../../edits/reading.ts';
import { NO_PROJECT } from '../../edits/views/index.ts';
import {
  importCharactersFrom, importLocationsFrom, scanProjectCharacters, scanProjectLocations,
} from '../../generation/cast/takeOver.ts';
import { createNewProject } from '../../library/newProject.ts';
import { holdsFilm, lookAtFilm, PROJECT_FILE } from '../../project/projectFile/index.ts';
import { isSameFolder, sessionMark } from '../../session.ts';
import type { Studio } from '../../studio.ts';
import type { ToolResult, Turn } from '../types.ts';
import { FILM_CHANGED, lookAgain } from './changing.ts';
import { folderFor, folderNamed } from './paths.ts';
import { pickedBefore } from './pickedBefore.ts';
import type { FreeTool, FreeTools } from './tool.ts';

/** People and places that were paid for in another film of the user, and films that are new. */

const MOST_KNOWN = 60;

/** The films of this user that have a cast, the last opened first. */
async function knownFilms({ database }: Studio, open: string) {
  const links = database.listProjectLinks().slice(0, MOST_KNOWN).filter(({ folder_path }) => !isSameFolder(folder_path, open));
  const films = links.map(async ({ folder_path: folder, last_opened }) => {
    try {
      if (!(await holdsFilm(folder))) return [];
      const { name, characters } = await lookAtFilm(folder);
      if (!characters.length) return [];
      return {
        projectName: name || basename(folder),
        folder,
        lastOpened: last_opened || null,
        characters: characters.map((one) => ({ name: one.name || 'Character', description: one.description.slice(0, 160), refCount: one.references.length })),
      };
    } catch {
      // One that can't be read must not hide the others.
      return [];
    }
  });
  return (await Promise.all(films)).flat();
}

type Source = { folder: string; error?: undefined } | { error: string };

async function filmCalled(studio: Studio, open: string, wanted: string): Promise<Source> {
  const known = await knownFilms(studio, open);
  const name = folded(wanted);
  const exact = known.filter(({ projectName }) => folded(projectName.trim()) === name);
  const hits = exact.length ? exact : known.filter(({ projectName }) => folded(projectName).includes(name));
  const names = (films: typeof known): string => films.map(({ projectName }) => projectName).join(', ');
  if (!hits[0]) return { error: `Kein bekanntes Projekt heisst "${wanted}". Bekannt sind: ${names(known) || '(keins mit Charakteren)'}` };
  if (hits[1]) return { error: `Mehrere Projekte passen auf "${wanted}": ${names(hits)}. Frag den Nutzer, welches gemeint ist.` };
  return { folder: hits[0].folder };
}

/**
 * The film that a call names by its path or its name, and else the one that was named last; empty when there is none, or
 * when it is neither one of the user's films nor a folder that the assistant may look into.
 */
async function sourceOf(input: Dict, turn: Turn, studio: Studio, before = ''): Promise<Source> {
  const [path, project] = [wordsIn(input, 'path') || before, wordsIn(input, 'project')];
  if (project && !wordsIn(input, 'path')) return filmCalled(studio, turn.ctx.folder, project);
  const isListed = isAbsolute(path) && studio.database.listProjectLinks().some(({ folder_path }) => isSameFolder(folder_path, path));
  return { folder: isListed ? path : ((await folderNamed(turn, studio, path)) ?? '') };
}

/** What is alike for people and places. */
type Kind = {
  one: string;
  list: 'characters' | 'locations';
  picked: 'people' | 'places';
  title: string;
  /** A first look without any name shows which films there are. */
  isKnownFirst: boolean;
  pictures: string;
  missing: string;
  noSource: string;
  after: string;
};

const PEOPLE: Kind = {
  one: 'character',
  list: 'characters',
  picked: 'people',
  title: 'Projekt waehlen, aus dem die Charaktere uebernommen werden',
  isKnownFirst: true,
  pictures: 'reference image(s)',
  missing: 'reference file(s)',
  noSource: 'No source project yet - call list_project_characters first (it lists every project this app knows, with their characters).',
  after: '',
};
const PLACES: Kind = {
  one: 'location',
  list: 'locations',
  picked: 'places',
  title: 'Projekt waehlen, aus dem die Ortsblaetter uebernommen werden',
  isKnownFirst: false,
  pictures: 'plate(s)',
  missing: 'plate file(s)',
  noSource: 'No source project yet - call list_project_locations first.',
  after: ' Now tag the shots that play there with set_shot_location.',
};

const KNOWN =
  'These are the projects this app knows, with the characters they contain. Ask the user which project (and which characters) to take over, ' +
  'then call import_characters_from_project with `project` (the name) and `names`. Only open a folder-picker (pickFolder:true) if the project ' +
  'they mean is NOT in this list.';
const NONE_KNOWN =
  'This app knows no other project that has characters. If the user has one somewhere else on disk, call this tool again with pickFolder:true ' +
  'to open a folder-picker.';

async function tellKnown(studio: Studio, open: string): Promise<ToolResult> {
  const projects = await knownFilms(studio, open);
  return { projects, count: projects.length, note: projects.length ? KNOWN : NONE_KNOWN };
}

const listTool =
  ({ one, list, picked, title, isKnownFirst }: Kind): FreeTool =>
  async (input, turn, studio) => {
    const { folder: open } = turn.ctx;
    const source = await sourceOf(input, turn, studio);
    if (source.error !== undefined) return source;
    if (!source.folder && isKnownFirst && !wordsIn(input, 'path') && !isYes(input.pickFolder)) return tellKnown(studio, open);
    if (!open) return { error: NO_PROJECT };
    let { folder } = source;
    if (!folder) {
      try {
        folder = (await folderFor(turn, studio, '', title)) ?? '';
      } catch (error) {
        return { error: `Could not open the folder picker: ${messageOf(error)}` };
      }
      if (!folder) return { skipped: true, note: 'no project chosen' };
    }
    if (!(await holdsFilm(folder))) return { error: `In "${folder}" liegt kein ZEMRO-Projekt (${PROJECT_FILE} fehlt).` };
    const scan = await (list === 'characters' ? scanProjectCharacters(open, folder) : scanProjectLocations(open, folder));
    if (!scan.ok) return { error: scan.error };
    pickedBefore(studio)[picked] = scan.folder;
    const found = 'characters' in scan ? scan.characters : scan.locations;
    const note =
      `Ask the user which of these to take over, then call import_${list}_from_project. A ${one} whose \`exists\` is true is already in this ` +
      'project under that name.';
    return { projectName: scan.projectName, folder: scan.folder, count: found.length, [list]: found, note };
  };

const importTool =
  ({ one, list, picked, noSource, pictures, missing, after }: Kind): FreeTool =>
  async (input, turn, studio) => {
    const { folder: open } = turn.ctx;
    if (!open) return { error: NO_PROJECT };
    const source = await sourceOf(input, turn, studio, pickedBefore(studio)[picked]);
    if (source.error !== undefined) return source;
    const { folder } = source;
    if (!folder) return { error: noSource };
    const wish = { folder, names: nonEmptyTexts(input.names), all: isYes(input.all) };
    const takeOver = list === 'characters' ? importCharactersFrom : importLocationsFrom;
    const taken = await takeOver(open, wish, sessionMark(studio.session));
    if (!taken.ok) return { error: taken.error };
    pickedBefore(studio)[picked] = folder;
    await lookAgain(turn);
    turn.emit(FILM_CHANGED);
    const { imported, copied, notFound, missingCount } = taken;
    const note = [
      `Took over ${imported.length} ${one}(s) (${copied} ${pictures} copied): ${imported.join(', ')}`,
      notFound.length && `Not found in that project: ${notFound.join(', ')}`,
      missingCount && `${missingCount} ${missing} were missing in the source project.`,
    ];
    const told = note.filter(Boolean).join('. ').replace(/\.?$/, '.');
    return { ok: true, imported, copied, notFound, note: `${told} Nothing was generated, so this cost nothing.${after}` };
  };

const createProject: FreeTool = async (input, turn, studio) => {
  const name = wordsIn(input, 'name');
  if (!name) return { error: 'Wie soll der Film heißen? Ohne Namen kann ich ihn nicht anlegen.' };
  const made = await createNewProject(studio, { name, subtitle: asText(input.subtitle), description: asText(input.description) });
  if (!made.ok) return { error: made.error || 'Anlegen fehlgeschlagen.' };
  turn.created = made.folderPath;
  turn.emit(FILM_CHANGED);
  const { folder } = turn.ctx;
  return {
    ok: true,
    created: name,
    folder: made.folderPath,
    note:
      `Der Film "${name}" ist angelegt. Er ist aber NOCH NICHT GEÖFFNET${folder ? ' — du arbeitest gerade weiterhin im vorherigen Film' : ''}. Sag dem Nutzer ` +
      'kurz, dass er den neuen Film in der Filmliste öffnen soll, und mach in diesem Zug NICHTS mehr. Alles Weitere (Skript einlesen, ' +
      `Figuren übernehmen, Ortsblätter holen) gehört in die nächste Nachricht, wenn der neue Film offen ist${folder ? ' — sonst landet es im alten Film' : ''}. ` +
      'Dort beginnt ein neues Gespräch, das von diesem nichts weiß: Bitte den Nutzer, seine Wünsche (Skript, Format, Stil) dort noch einmal zu nennen.',
  };
};

export const otherFilmTools = {
  list_project_characters: listTool(PEOPLE),
  import_characters_from_project: importTool(PEOPLE),
  list_project_locations: listTool(PLACES),
  import_locations_from_project: importTool(PLACES),
  create_project: createProject,
} satisfies Partial<FreeTools>;
