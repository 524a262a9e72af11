/*
 * Serves requests about the films this machine knows: cards for the list, links to folders the
 * user picks, scans of drives, and films made from a template or the sample. Except for
 * createNewProject, which links in its own module, whatever adds a film ends in the inner link
 * function. That function reads the film from its folder before it writes to the database, so the
 * list holds only the path and a few remembered details. Expected obstacles come back as refusals
 * instead of being thrown.
 */
import { cp, mkdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ProjectLink } from '../accounts/database.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, CANCELLED, refuse } from '../core/answers.ts';
import { nonEmptyTexts, textOrEmpty } from '../core/values.ts';
import { atomicWrite } from '../files/atomicWrite.ts';
import { isFolder } from '../files/exists.ts';
import { ifThere } from '../files/ifThere.ts';
import { askedInTime, isAnswering, notAnswering } from '../files/inTime.ts';
import type { Studio } from '../studio.ts';
import { getDisplayInfo, holdsFilm, isReplaced, loadProject, lookAtFilm, PROJECT_FILE } from '../project/projectFile/index.ts';
import type { LinkedProject, ProjectCard } from '../project/types.ts';
import { listDrives, scanDrives } from './driveScan.ts';
import { createNewProject, filmsWithin, listTemplates } from './newProject.ts';
import { getDefaultProjectDir, isForAllFilms } from './storageFolders.ts';

type LibraryMember =
  | 'listProjects' | 'linkExistingFolder' | 'pickAndLink' | 'listDrives' | 'scanDrives'
  | 'listProjectTemplates' | 'createNewProject' | 'installSampleProject';

const SCAN_DEPTH = 10;

const FOR_ALL_FILMS = 'All your new films go into this folder. Choose the folder of one film, or create one for a new film in here.';

const MOST_NAMED = 5;

const severalFilms = (names: readonly string[]): string => {
  // With seven films the message names five and ends in "2 more". With five or fewer this number
  // is zero or negative, and nothing is added.
  const others = names.length - MOST_NAMED;
  const named = [...names.slice(0, MOST_NAMED), ...(others > 0 ? [`${others} more`] : [])].join(', ');
  return `This folder is no film: it holds ${named}. Choose the folder of one film, or an empty one for a new film.`;
};

/** A film as its folder shows it now; on a drive that does not answer, as the list remembers it. */
async function cardOf({ id, folder_path, last_opened, display_name, display_color }: ProjectLink): Promise<ProjectCard> {
  const look = () => Promise.all([getDisplayInfo(folder_path), isFolder(folder_path)]);
  // A drive that does not answer is never looked at, because the first check ends the expression.
  // A look that yields nothing leads to the same remembered card.
  const found = (await isAnswering(folder_path)) && (await askedInTime(`card ${folder_path}`, look));
  if (!found) {
    const shown = { display_name: display_name || basename(folder_path), display_subtitle: '', display_color, shot_count: 0 };
    // isSilent tells this card from that of a folder which is really gone: there exists is false
    // too, but isSilent is not set.
    return { id, folder_path, last_opened, exists: false, isSilent: true, ...shown };
  }
  const [{ name, subtitle, color, shotCount = 0, filmId }, exists] = found;
  const shown = { display_name: name, display_subtitle: subtitle, display_color: color, shot_count: shotCount };
  // Without a film id the field is left out altogether, not sent as undefined.
  return { id, folder_path, last_opened, exists, ...shown, ...(filmId && { film_id: filmId }) };
}

/** The films this machine knows. Each stays in its own folder; the library keeps links to them. */
export function libraryHandlers(studio: Studio): Handlers<LibraryMember> {
  const { database, platform, session } = studio;

  // Reading comes first, so a film that cannot be loaded throws before a link to it is stored.
  async function link(folderPath: string): Promise<{ ok: true } & LinkedProject> {
    // Whoever works on the film that lay here before goes on undisturbed, until this one is opened.
    const project = (await isReplaced(folderPath)) ? Object.assign(await lookAtFilm(folderPath), { _rev: '' }) : await loadProject(folderPath);
    return { ok: true, id: database.linkProject(folderPath, project.name, project.color), folderPath, project };
  }

  return {
    // Cards are made side by side but keep the order of the links. One that rejects would fail the
    // whole list, which is why cardOf answers for silent drives itself.
    listProjects: () => Promise.all(database.listProjectLinks().map(cardOf)),

    linkExistingFolder: (folder) =>
      answering(async () => {
        // Asked before isFolder, so that a drive which is merely silent is not reported as a
        // folder that does not exist.
        if (!(await isAnswering(textOrEmpty(folder)))) return notAnswering(folder);
        return (await isFolder(textOrEmpty(folder))) ? link(folder) : refuse('Folder does not exist');
      }),

    pickAndLink: () =>
      answering(async () => {
        const folder = await platform.dialogs.openFolder({ title: 'Select project folder (or create a new one)' });
        if (!folder) return refuse(CANCELLED);
        // The order of these checks decides. A folder that is itself a film is linked even if
        // others lie inside it; only then do films side by side, and after them the folder for all
        // new films, lead to a refusal.
        if (await holdsFilm(folder)) return link(folder);
        // Looks one level down only, and skips folders whose names begin with a dot.
        const inner = await filmsWithin(folder);
        if (inner.length) return refuse(severalFilms(inner));
        return (await isForAllFilms(studio, folder)) ? refuse(FOR_ALL_FILMS) : link(folder);
      }),

    listDrives: () => listDrives(platform.system, platform.folders.home),

    scanDrives: (roots, options) =>
      answering(async () => {
        const chosen = nonEmptyTexts(roots);
        if (!chosen.length) return refuse('No drives specified');
        const report = (msg: string, count: number): void => studio.send('projects:scanProgress', { msg, count });
        // A depth of 0 counts as not given and becomes 10, because of the ||.
        return { ok: true as const, ...(await scanDrives(chosen, options?.maxDepth || SCAN_DEPTH, report)) };
      }),

    listProjectTemplates: () => listTemplates(studio),
    createNewProject: (wish) => answering(() => createNewProject(studio, wish)),

    installSampleProject: () =>
      answering(async () => {
        if (!session.current) return refuse('Not authenticated');
        // The name is fixed, so a second call comes back to the same folder, where createFolder
        // would have made "Sample Project (2)". While the chosen drive is silent, this is the
        // usual folder instead.
        const folder = join(await getDefaultProjectDir(studio), 'Sample Project');
        await mkdir(folder, { recursive: true });
        // The user may have worked on it since it was installed.
        if (!(await holdsFilm(folder))) {
          const source = join(platform.folders.program, 'app', 'sample-project');
          // Read before anything is copied, so a missing sample is refused without leaving
          // pictures behind.
          const sample = await ifThere(readFile(join(source, PROJECT_FILE)));
          if (!sample) return refuse('Sample template not found');
          // Its pictures come first, so that a film cut short on its way is not taken for installed.
          await cp(source, folder, { recursive: true, force: false, filter: (path) => basename(path) !== PROJECT_FILE });
          // With force off, the copy leaves files that are already there alone. A further try
          // after a broken one therefore adds what is absent and ends with this write.
          await atomicWrite(join(folder, PROJECT_FILE), sample);
        }
        const { id, folderPath } = await link(folder);
        return { ok: true as const, id, folderPath };
      }),
  };
}
