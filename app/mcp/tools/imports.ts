/*
 * Brings pictures, the texts of a shot list, characters and locations from disk into the open
 * film. The tools check what they were given, return `{ error }` where something is lacking, and
 * leave the work to functions for each subject. The import of pictures is the one that outlasts
 * its client; the two that copy from another project get their `run` from `takingOver`.
 */
import { z } from 'zod';
import { importCharactersFrom, importLocationsFrom } from '../../generation/cast/takeOver.ts';
import { picturesAsShots, picturesLeftOut } from '../../generation/picturesAsShots.ts';
import { attachShotList } from '../../intake/shotListOfFilm.ts';
import { holdsFilm } from '../../project/projectFile/index.ts';
import { tool, type FilmCall } from '../tool.ts';

/** What comes into the open film from outside, without a model being asked. */

const takenFrom = {
  path: z.string().describe('Absolute folder of the SOURCE project.'),
  names: z.array(z.string()).optional().describe('Exactly these, by name.'),
  all: z.boolean().optional().describe('All of them.'),
};

type Wish = { path: string; names?: string[]; all?: boolean };

/**
 * Makes a `run` out of a copying function, so characters and locations are refused for the same
 * reasons in the same words. The parameter has the type of the characters' importer, and whatever
 * else is passed has to fit it.
 */
const takingOver =
  (take: typeof importCharactersFrom) =>
  async ({ path, names = [], all }: Wish, { film }: FilmCall): Promise<object> => {
    const folder = path.trim();
    // The folder is checked before the selection: with a wrong path and no names, the agent hears
    // of the path first.
    if (!(await holdsFilm(folder))) return { error: 'Source project not found (pass its folder as `path`).' };
    // Blank names count as none, so `names: [" "]` without `all` is refused. One real name is
    // enough to go on, and the list is then handed over as it came.
    if (!all && !names.some((name) => name.trim())) return { error: 'Nothing selected — pass `names:[…]` or `all:true`.' };
    return take(film.folder, { folder, names, all });
  };

export const importTools = [
  tool('zemro_import_images_as_shots', {
    // Many large scans take minutes, and later calls are for the shots that come of them.
    outlasts: { isAwaited: true },
    description:
      'Take in every image in a folder (natural-sorted): one shot per image, copied into the project’s imports/. If you give up waiting, it goes on: the ' +
      'same call again gets its answer. FREE.',
    schema: {
      path: z.string().describe('Absolute path to the folder of images.'),
      limit: z.number().optional().describe('Max images to import, the first ones of the folder. Never more than 200 a call.'),
    },
    async run({ path, limit }, { film, machine, stopped: signal }) {
      if (!path.trim()) return { error: 'Pass `path` — an absolute folder of images.' };
      const answer = await picturesAsShots({ machine, folder: film.folder }, { path: path.trim(), limit, signal });
      // A refusal goes to the agent whole, since the fields read below belong to a success.
      if (!answer.ok) return answer;
      const { added, skipped, truncated, failures } = answer;
      // `skipped` is told even when it is empty, `leftOut` and `failures` only when there are
      // some. Three good pictures, a text file and a broken PNG give 3 imported, one skipped and
      // one failure.
      return {
        imported: added.length,
        codes: added.map(({ code }) => code),
        shots: added.map(({ code, id }) => ({ code, id })),
        skipped,
        ...(truncated && { leftOut: truncated, leftOutNote: picturesLeftOut(truncated) }),
        ...(failures.length && { failures }),
      };
    },
  }),

  tool('zemro_import_shot_list', {
    description:
      'Read the text table of a shot-list PDF and attach each row’s source text to the existing shot with its number. Free, no AI. The shots must ' +
      'exist already.',
    schema: {
      path: z.string().describe('Absolute path to the shot-list PDF.'),
      force: z.boolean().optional().describe('Overwrite existing story text.'),
    },
    async run({ path, force }, { film }) {
      // A blank path is answered here, before anything is opened.
      if (!path.trim()) return { error: 'Pass `path` — the shot-list PDF.' };
      return attachShotList(film.folder, path.trim(), { force });
    },
  }),

  tool('zemro_import_characters_from_project', {
    description: 'Copy characters, with their reference files, from another project into the open one. Never re-generates a paid sheet. FREE.',
    schema: takenFrom,
    run: takingOver(importCharactersFrom),
  }),

  tool('zemro_import_locations_from_project', {
    description: 'Copy locations, with their reference plates, from another project into the open one. FREE.',
    schema: takenFrom,
    run: takingOver(importLocationsFrom),
  }),
];
