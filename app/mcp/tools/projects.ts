/*
 * Lists the films, opens or creates one, and tells how the open one stands. Opening and creating
 * both end in the `open` that comes with the call, and whatever it answers is a refusal that goes
 * back unchanged. Before an existing film is opened, its name must lead to exactly one folder and
 * its lock must be free or given up. Expected failures are answers with an `error`, not
 * exceptions.
 */
import { hostname } from 'node:os';
import { z } from 'zod';
import { makeProject } from '../../library/newProject.ts';
import { getDefaultProjectDir } from '../../library/storageFolders.ts';
import { checkLock, hasEnded, recoveryOf, type LockRecord } from '../../project/projectFile/index.ts';
import { configuredServices } from '../../settings/keyVault.ts';
import { foldersCalled, listedFilms } from '../findFilm.ts';
import { projectStatus, projectStatusIfReadable } from '../projectStatus.ts';
import { tool } from '../tool.ts';

/** Which films there are, and which one agents work on. */

/** Why a lock that nobody has refreshed for long may still be somebody's. */
function mayBeHeld({ pid, host }: LockRecord): string {
  // A process number means something only on the computer it came from. For this one, the caller
  // has already found that the process has not ended; for another one, only the host is worth
  // naming.
  return host === hostname()
    ? `Project lock is stale but its process (pid ${pid}) is still running — close that ZEMRO window first.`
    : `The project has an old lock from another computer (${host}). Open it once in ZEMRO to take it over.`;
}

export const projectTools = [
  tool('zemro_status', {
    description:
      'The providers that have a key (names only, never the keys), the folder new projects go into and the project that is open now. Free. ' +
      'Call this first.',
    schema: {},
    // This can be called before any film is open, and `openProject` is null then.
    run: async (_args, { machine, film }) => ({
      encryptionAvailable: machine.platform.secrets.available,
      configuredProviders: configuredServices(machine),
      defaultProjectDir: await getDefaultProjectDir(machine),
      openProject: film ? await projectStatusIfReadable(film.folder) : null,
    }),
  }),

  tool('zemro_list_projects', {
    description: 'The projects that the ZEMRO app lists, with name, shot count and folder. Open one with zemro_open_project. Read-only. Free.',
    schema: {},
    async run(_args, { machine }) {
      const projects = await listedFilms(machine);
      return { count: projects.length, projects };
    },
  }),

  tool('zemro_open_project', {
    description:
      'Open a project by its absolute folder path or by its name; all later tools work on it, those of all connected agents. Takes the project’s lock, ' +
      'and is refused while another program has it. The film on the screen of the ZEMRO app that serves you can be opened too: you then work on it ' +
      'together. Free.',
    schema: { project: z.string().describe('Absolute project folder path, or the project name') },
    async run({ project }, { machine, open }) {
      const [folder, ...others] = await foldersCalled(machine, project);
      if (!folder) return { error: `Project not found: ${project} (try an absolute folder path)` };
      // Picking the first match could open the wrong film. The folders listed here can be passed
      // back as `project`, which takes a path as well as a name.
      if (others.length) return { error: `Several projects are called "${project}". Pass the folder of the one you mean: ${[folder, ...others].join(', ')}` };
      const lock = await checkLock(folder);
      if (!lock.ok) {
        const { conflict: { pid }, ageSeconds } = lock;
        return {
          error: `Project is locked by another process (pid ${pid}, ~${ageSeconds}s ago) — is it open in the ZEMRO app? Close it there first.`,
        };
      }
      // A lock that is in order may still carry a stale record. It stops the call unless its
      // process has ended or its host is "unknown", where there is nobody to point to.
      const { stale } = lock;
      if (stale && !hasEnded(stale) && stale.host !== 'unknown') return { error: mayBeHeld(stale) };
      // Force is used only to take over a stale lock that passed the test above; without a stale
      // record the film is opened the ordinary way.
      const refusal = await open(folder, { force: stale !== undefined });
      if (refusal) return refusal;
      const recovered = await recoveryOf(folder);
      // Without a recovery `note` is falsy, and the spread below adds nothing to the answer.
      const note = recovered && `The file of this project was damaged or missing: this is its backup of ${recovered}. What was done after that may be missing.`;
      return { opened: await projectStatus(folder), ...(note && { note }) };
    },
  }),

  tool('zemro_create_project', {
    description:
      'Create a new project in a folder of its own below the default project folder, and open it; all later tools work on it. "blank" begins like ' +
      'the app’s blank storyboard, with one act and one empty shot S01; without a template there are no acts yet, and zemro_add_shots makes the ' +
      'first. The ZEMRO app lists the project once it has been opened there. Free.',
    schema: {
      name: z.string().describe('Project name (also the folder name; sanitised)'),
      template: z.enum(['blank', 'empty']).optional().describe('"blank": one act with one empty shot S01. "empty" (default): no acts yet.'),
    },
    async run({ name, template }, { machine, open }) {
      if (!name.trim()) return { error: 'Empty name' };
      // "empty" and no template at all come to the same: no `template` is passed on.
      const made = await makeProject(machine, { name, ...(template === 'blank' && { template: 'blank-board.json' }) });
      if (!made.ok) return made;
      // No lock is checked and no force is used, as the folder has just been made. If this is
      // refused, the new project stays on the disk and only the refusal is returned.
      const refusal = await open(made.folderPath);
      return refusal ?? { created: await projectStatus(made.folderPath) };
    },
  }),

  tool('zemro_project_status', {
    description: 'The open project in a few figures: acts, shots, what lacks a still or a clip, cast size, budget. Free.',
    schema: {},
    run: (_args, { film }) => projectStatus(film.folder),
  }),
];
