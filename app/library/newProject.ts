import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { refuse, type Answer } from '../core/answers.ts';
import { allowedInNames, lastPathPart } from '../core/fileNames.ts';
import { hexId } from '../core/ids.ts';
import { isDict, textOrEmpty, type Dict } from '../core/values.ts';
import { ifThere } from '../files/ifThere.ts';
import { nameSpeakers } from '../film/speech/dialogue.ts';
import { anchorFor, capabilityEntry, seedAnchor } from '../providers/modelAnchor.ts';
import { offeredImageModels, payableImageModels } from '../settings/modelLists.ts';
import { defaultImageModel } from '../settings/settings.ts';
import type { Machine, Studio } from '../studio.ts';
import { boardShots } from '../project/boardOrder.ts';
import { codesApart } from '../project/codesApart.ts';
import { holdsFilm, normalizeProject, saveProject, summaryOf } from '../project/projectFile/index.ts';
import type { Project } from '../project/records.ts';
import type { NewProject, TemplateSummary } from '../project/types.ts';
import { getDefaultProjectDir, isForAllFilms } from './storageFolders.ts';

type Desk = Pick<Studio, 'database' | 'platform' | 'userData'>;

const templatesDir = ({ platform }: Pick<Machine, 'platform'>): string => join(platform.folders.program, 'app', 'templates');

const isTemplate = (name: string): boolean => name.endsWith('.json');

export async function listTemplates(desk: Desk): Promise<TemplateSummary[]> {
  const folder = templatesDir(desk);
  const files = (await readdir(folder).catch(() => [])).filter(isTemplate);
  const summaries = files.map(async (file) => {
    try {
      const content = await readFile(join(folder, file));
      const { description } = JSON.parse(content.toString()) as Dict;
      return { file, description: textOrEmpty(description), ...summaryOf(content, file) };
    } catch (error) {
      console.warn(`[projects] template ${file} cannot be read:`, error);
      return [];
    }
  });
  return (await Promise.all(summaries)).flat();
}

const RESERVED = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

/** The name of a film as that of a folder which every system can hold. */
export function folderNameFor(name: string): string {
  const folder = allowedInNames(name.replace(/\s+/g, ' '))
    .trim()
    .slice(0, 80)
    // Windows drops final dots and blanks, and would not find the folder again; nor is half a character a name.
    .replace(/(?<![. \ud800-\udbff])[. \ud800-\udbff]+$/, '');
  return RESERVED.test(folder) ? `${folder}_` : folder || 'Untitled';
}

async function createFolder(parent: string, name: string): Promise<string> {
  await mkdir(parent, { recursive: true });
  for (let n = 1; ; n++) {
    const folder = join(parent, n > 1 ? `${name} (${n})` : name);
    try {
      await mkdir(folder);
      return folder;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Files that systems put into folders by themselves. */
const isUnseen = (name: string): boolean => /^(\.|desktop\.ini$|thumbs\.db$)/i.test(name);

/** Where a new film goes when its user has chosen a folder: a film is all that lies in its folder, so it gets an empty one. */
export async function folderForFilm(desk: Desk, chosen: string, name: string): Promise<string> {
  const isFree = (await readdir(chosen)).every(isUnseen) && !(await isForAllFilms(desk, chosen));
  return isFree ? chosen : createFolder(chosen, folderNameFor(name));
}

/** The films that lie side by side in a folder. */
export async function filmsWithin(folder: string): Promise<string[]> {
  const inner = (await readdir(folder, { withFileTypes: true })).filter((entry) => entry.isDirectory() && !isUnseen(entry.name));
  const films = await Promise.all(inner.map(async ({ name }) => ((await holdsFilm(join(folder, name))) ? [name] : [])));
  return films.flat();
}

/** From its first day a film has an image model of its own, which a change of the default leaves alone. */
function withAnchor(desk: Pick<Machine, 'database' | 'platform' | 'userData'>, film: Dict): Dict {
  const payable = payableImageModels(desk);
  const seed = seedAnchor(defaultImageModel(desk), (payable.length ? payable : offeredImageModels(desk)).map(capabilityEntry));
  if (!seed || anchorFor(film).key) return film;
  const ai = isDict(film.ai) ? film.ai : {};
  const image = isDict(ai.image) ? ai.image : {};
  return { ...film, ai: { ...ai, image: { ...image, modelAnchor: { ...seed, at: new Date().toISOString() } } } };
}

/** What every new film begins with, whatever it is made from. */
const asNewFilm = (desk: Pick<Machine, 'database' | 'platform' | 'userData'>, film: Dict): Dict => withAnchor(desk, { ...film, id: hexId() });

/** A storyboard as a film of its own: whoever speaks is no part of the line, and each code means one shot. */
export function filmOfStoryboard(desk: Desk, storyboard: Dict): Project {
  const film = normalizeProject(asNewFilm(desk, storyboard));
  const shots = boardShots(film);
  nameSpeakers(shots, film.characters);
  codesApart(shots, []);
  return film;
}

/** Creates a film in a folder of its own; it is neither opened nor listed. */
export async function makeProject(desk: Pick<Machine, 'database' | 'platform' | 'userData'>, wish: NewProject): Promise<Answer<{ folderPath: string; colour: string }>> {
  const name = textOrEmpty(wish.name).trim();
  if (!name) return refuse('Project name required');
  const subtitle = textOrEmpty(wish.subtitle).trim();
  const color = textOrEmpty(wish.color);
  const description = textOrEmpty(wish.description).trim();

  const folderPath = await createFolder(await getDefaultProjectDir(desk), folderNameFor(name));
  const file = lastPathPart(textOrEmpty(wish.template));
  const template = isTemplate(file) && (await ifThere(readFile(join(templatesDir(desk), file), 'utf8')));
  const start: Dict = template
    ? (JSON.parse(template) as Dict)
    : { name, subtitle: '', color: '#00F0FF', description, acts: [] };
  const film = { ...start, name, ...(subtitle && { subtitle }), ...(color && { color }) };
  await saveProject(folderPath, asNewFilm(desk, film));
  return { ok: true, folderPath, colour: color || textOrEmpty(start.color) };
}

/** Creates a film and links it; it is not opened. */
export async function createNewProject(desk: Desk, wish: NewProject): Promise<Answer<{ id: number; folderPath: string }>> {
  const made = await makeProject(desk, wish);
  if (!made.ok) return made;
  const { folderPath, colour } = made;
  return { ok: true, id: desk.database.linkProject(folderPath, textOrEmpty(wish.name).trim(), colour), folderPath };
}
