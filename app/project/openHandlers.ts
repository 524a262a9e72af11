/*
 * Answers what a page asks about the film in the window: opening, loading and saving it, its
 * backups, and its link in the library. Opening leaves a folder and a link in the session, and the
 * later loads and saves take the film to work on from there, not from the page. A save first
 * compares that folder with the one the page names, then writes through the project file
 * functions, and updates the library only once the write has succeeded. Refusals and errors come
 * back as answers that carry a message.
 */
import { setImmediate as otherRequests } from 'node:timers/promises';
import { filmFolder, leaveProject } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, messageOf, refuse, type Answer } from '../core/answers.ts';
import { isDict, textOrEmpty } from '../core/values.ts';
import { folderKey } from '../files/folderKey.ts';
import { isFolder } from '../files/exists.ts';
import type { Studio } from '../studio.ts';
import { createOpening, touchLink } from './opening.ts';
import {
  changeProject, checkLock, isReplaced, listBackups, openFilm, restoreBackup, resultsSince, saveProject, takeRecovery,
} from './projectFile/index.ts';
import type { LoadedProject } from './records.ts';
import { watchSave } from './saveWatch.ts';
import type { OpenProject, Saving } from './types.ts';
import { takeChanges } from './unsaved.ts';

type OpenMember =
  | 'openProject' | 'openProjectForce' | 'loadProject' | 'loadResults' | 'saveProject' | 'saveChanges' | 'listBackups' | 'restoreBackup'
  | 'updateProjectMeta' | 'unlinkProject' | 'isAtWork';

/**
 * The folder is set on the loaded object itself, not on a copy. `saveProject` compares it when the
 * film comes back, to tell a save meant for another film.
 */
const asOpen = (project: LoadedProject, folder: string): OpenProject => Object.assign(project, { _folder: folder });

/** A film as a page sends it. */
async function valueIn(bytes: Uint8Array): Promise<unknown> {
  // The decoder drops a leading byte-order mark, which `JSON.parse` would refuse.
  const text = new TextDecoder().decode(bytes);
  // Each of the two steps takes a long film tens of milliseconds.
  await otherRequests();
  return JSON.parse(text);
}

/** Lets the user know that the film on the screen is not the one saved last. */
async function tellRecovery({ platform }: Studio, folder: string): Promise<void> {
  // Taking the notice also removes it, so one recovery is told once, not at each loading.
  const backup = await takeRecovery(folder);
  if (!backup) return;
  // The stamp is in UTC; this shows it in the time zone of the machine.
  const time = new Date(backup).toLocaleString('en', { dateStyle: 'long', timeStyle: 'short' });
  const question = {
    kind: 'warning' as const,
    title: 'Project recovered',
    message: `The file of this project was damaged or missing. ZEMRO opened the backup of ${time} instead.`,
    detail:
      'Changes made after that time may be missing. ' +
      'A damaged file is kept in the project folder, with “corrupt” in its name.',
    buttons: ['OK'] as [string],
  };
  // Not awaited: the film loads while the dialog is still open, and a dialog that fails is only
  // logged.
  platform.dialogs.message(question).catch((error: unknown) => console.error('[projects]', question.message, error));
}

const FOREIGN = 'Project changed — this save belonged to another project and was not written.';

export function openHandlers(studio: Studio): Handlers<OpenMember> {
  const { database, jobs, session } = studio;
  // Made once for all requests, because the queue that keeps two openings from overlapping lives
  // inside it.
  const open = createOpening(studio);

  /** The library shows the film as it was saved last. */
  const showInLibrary = (link: number, { name, color }: { name?: unknown; color?: unknown }): void =>
    touchLink(() => database.updateProjectLink(link, { display_name: textOrEmpty(name), display_color: textOrEmpty(color) }));

  return {
    openProject: (id, options) => open(id, options),
    // The third argument skips the lock check and takes the lock from whoever holds it.
    openProjectForce: (id, options) => open(id, options, true),
    // With link 3 open and jobs running, asking for 4 gives true at once. Asking for 3 gives true
    // only if another film now lies in the open folder. Without running jobs it is false.
    isAtWork: async (next) => jobs.isBusy() && (session.current?.projectLinkId !== next || (await isReplaced(filmFolder(session) ?? ''))),

    async loadProject() {
      const folder = filmFolder(session);
      if (!folder) return { error: 'No active project' };
      try {
        const project = await openFilm(folder);
        // Comes after the opening, since it is that reading which may fall back on a backup.
        await tellRecovery(studio, folder);
        return asOpen(project, folder);
      } catch (error) {
        return { error: messageOf(error) };
      }
    },

    // Null says that the folder asked about is not the open one.
    loadResults: (folder, rev) => (folder === filmFolder(session) ? resultsSince(folder, textOrEmpty(rev)) : null),

    saveProject: (given, rev) =>
      watchSave(studio.saves, () =>
        answering<Saving>(async () => {
          // Folder and link are read once, before the first await. A film opened while the data is
          // still being parsed therefore does not receive this save.
          const { projectFolder: folder, projectLinkId: link } = session.current ?? {};
          if (!folder || link === undefined) return refuse('No active project');
          const data: unknown = given instanceof Uint8Array ? await valueIn(given) : given;
          // Written, it would cost the film all its shots.
          if (!isDict(data) || !Array.isArray(data.acts)) return refuse('This is not a whole project, so it was not saved.');
          // A page that still shows film A after B was opened sends the folder of A and is
          // refused. Data without `_folder` passes unchecked.
          if (data._folder !== undefined && folderKey(textOrEmpty(data._folder)) !== folderKey(folder)) {
            return refuse(FOREIGN);
          }
          // With a revision, a save based on an older reading is answered as stale instead of
          // replacing newer work.
          const saved = await saveProject(folder, data, typeof rev === 'string' ? rev : undefined);
          if (saved.ok) showInLibrary(link, data);
          return saved;
        }),
      ),

    saveChanges: (given, changes) =>
      watchSave(studio.saves, () =>
        answering<Answer>(async () => {
          const { projectFolder: folder, projectLinkId: link } = session.current ?? {};
          if (!folder || link === undefined) return refuse('No active project');
          // Changes do not show which film they belong to, so this comparison is made even when no
          // folder was given.
          if (folderKey(textOrEmpty(given)) !== folderKey(folder)) return refuse(FOREIGN);
          // What `takeChanges` returns becomes the answer, and one with `ok: false` leaves the
          // film as it was. Only when it returns nothing do name and colour go out, for the
          // library.
          const taken = await changeProject(folder, (film) => takeChanges(textOrEmpty(changes), film) ?? { ok: true as const, name: film.name, color: film.color });
          if (!taken.ok) return taken;
          showInLibrary(link, taken);
          return { ok: true };
        }),
      ),

    listBackups() {
      const folder = filmFolder(session);
      return folder ? listBackups(folder) : [];
    },

    restoreBackup: (filename) =>
      answering(async () => {
        const folder = filmFolder(session);
        if (!folder) return refuse('No project');
        // The folder goes along as it does after loading, so the next save of the restored film
        // passes the folder check.
        return { ok: true, data: asOpen(await restoreBackup(folder, textOrEmpty(filename)), folder) };
      }),

    updateProjectMeta: (id, meta) =>
      answering(async () => {
        const folder = database.getProjectLink(id)?.folder_path;
        if (folder === undefined) return refuse('Project link not found');
        if (!(await isFolder(folder))) return refuse('Folder no longer exists');
        const lock = await checkLock(folder);
        if (!lock.ok && folder !== filmFolder(session)) {
          return refuse(`This project is open in another ZEMRO window (pid ${lock.conflict.pid}) — rename it there.`);
        }
        const renamed = await changeProject(folder, (project) => {
          // A blank name or an empty colour keeps the old value, while a blank subtitle clears it:
          // `{ name: ' ', subtitle: ' ' }` leaves the name and empties the subtitle.
          project.name = textOrEmpty(meta.name).trim() || project.name;
          if (typeof meta.subtitle === 'string') project.subtitle = meta.subtitle.trim();
          project.color = textOrEmpty(meta.color) || project.color;
          const { name, subtitle, color } = project;
          return { ok: true as const, name, subtitle, color };
        });
        touchLink(() => database.updateProjectLinkMeta(id, { display_name: renamed.name, display_color: renamed.color }));
        return renamed;
      }),

    unlinkProject: (id) =>
      answering(async () => {
        // Left for the list of films, it is still held, and another copy could not open it.
        if (session.current?.projectLinkId === id) {
          if (jobs.isBusy()) return refuse('ZEMRO is still working on this film. Let it finish, or stop it first.');
          // If leaving fails, the link stays in the library and in the session. Afterwards the
          // session must forget both fields, or saves would still go to the folder that was given
          // up.
          await leaveProject(studio);
          delete session.current.projectFolder;
          delete session.current.projectLinkId;
        }
        // A link that is not open comes straight here, even while jobs are running.
        database.unlinkProject(id);
        return { ok: true };
      }),
  };
}
