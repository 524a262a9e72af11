/*
 * Answers questions about the open film and saves nothing. Nearly every call loads the project
 * anew from its folder, so that it tells what is stored now, and then hands it to a view or a
 * lookup that does the work. Shots, their names and their summaries are matched within that one
 * loaded project, partly by object identity, so a call must not mix two loads. A shot that isn't
 * found gives an answer with an `error`. The presets are built in and need no film.
 */
import { z } from 'zod';
import { BUILTIN_PRESETS } from '../../film/directorPrompts/index.ts';
import { execView } from '../../edits/views/index.ts';
import { listShots, type ShotList } from '../../edits/views/shots.ts';
import { versionsListe } from '../../generation/shotGen/history.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { shotNames } from '../../project/shotNames.ts';
import { findShot } from '../../project/shotSlots/index.ts';
import { shotSummary } from '../projectStatus.ts';
import { tool } from '../tool.ts';

/** How the open film stands, and what is in it. */

const firstOf = (...names: (string | undefined)[]): string => names.map((name) => name?.trim()).find(Boolean) ?? '';

export const readingTools = [
  tool('zemro_list_shots', {
    description:
      'The shots of the open project in board order: id, code, a short description, what each has so far and where it plays. At most 300 a call; ' +
      'the answer says how to go on. zemro_get_shot tells all of one. Free.',
    schema: {
      act: z.number().optional().describe('Only this act, counted from 1.'),
      after: z.string().optional().describe('The code or id of the last shot you know: the list goes on behind it.'),
    },
    async run(args, { film }) {
      const project = await loadProject(film.folder);
      // The view can tell which shots are selected. There is no selection here, so it gets an
      // empty one, and its `selectedCount` is dropped below.
      const list = listShots(project, args, { selectedShotIds: [] });
      // An answer without `shots` is not a list, and goes back as it is.
      if (!('shots' in list)) return list;
      const { act, count, shots, selectedCount: _, ...more } = list as ShotList;
      const nameOf = shotNames(project);
      // The rows are looked up by their code, so this maps code to id over the whole board, not
      // just the page. If two shots had the same code, the later one would win.
      const ids = new Map(boardShots(project).map((shot) => [nameOf(shot).code, shot.id]));
      // `id` is put first, so it leads each row, and an `id` of the row's own would override it.
      return { act, count, ...more, shots: shots.map((row) => ({ id: ids.get(row.code), ...row })) };
    },
  }),

  tool('zemro_get_shot', {
    description: 'Everything about one shot, addressed by its code (for example C01_F01) or its id. Free.',
    schema: {
      shot: z.string().optional().describe('The shot’s code or id.'),
      code: z.string().optional().describe('Alias of shot.'),
      id: z.string().optional().describe('Alias of shot.'),
    },
    async run({ shot, code, id }, { film }) {
      // The first name that isn't blank counts, trimmed: a `shot` of spaces with `code` "S01"
      // gives "S01".
      const named = firstOf(shot, code, id);
      if (!named) return { error: 'Which shot? Pass `shot` with its code or id.' };
      const project = await loadProject(film.folder);
      const found = findShot(project, named);
      // Compares objects, which works because both come from the same `project`. If nothing was
      // found, undefined matches no entry and the error below is returned.
      const labelled = shotSummary(project).find((one) => one.shot === found?.shot);
      return labelled ?? { error: `No shot with code/id "${named}" (zemro_list_shots shows them).` };
    },
  }),

  ...(['characters', 'locations'] as const).map((kind) =>
    tool(`zemro_list_${kind}`, {
      description:
        kind === 'characters'
          ? 'The cast of the open project: id, name, description and how many reference pictures each has. Free.'
          : 'The locations of the open project: id, name, description and how many reference pictures each has. Free.',
      schema: {},
      async run(_args, { film }) {
        // `kind` is at once the field of the project, the key in the answer and the end of the
        // tool's name, so one body serves the cast and the locations. A new kind must be a list
        // whose entries have `references`.
        const all = (await loadProject(film.folder))[kind];
        const rows = all.map(({ id, name, description, references }) => ({ id, name, description, references: references.length }));
        return { count: rows.length, [kind]: rows };
      },
    }),
  ),

  tool('zemro_list_shot_versions', {
    description: 'Every still that a shot has held, newest first, with its path and origin: the input for zemro_use_shot_version. Free.',
    schema: {
      code: z.string().optional().describe('The shot’s code or id.'),
      shot: z.string().optional().describe('Alias of code.'),
    },
    async run({ code = '', shot: alias }, { film }) {
      // `shot` wins when both are given. Unlike in zemro_get_shot, the name isn't trimmed here.
      const named = alias || code;
      const project = await loadProject(film.folder);
      const shot = findShot(project, named)?.shot;
      // `current` is a path, to be compared with the paths of the versions.
      return shot ? { shot: shotNames(project)(shot).code, current: shot.src, versions: versionsListe(shot) } : { error: `No shot with code/id "${named}".` };
    },
  }),

  tool('zemro_get_project_context', {
    description: 'The continuity bible, the film’s look, its colour grade and a short summary of its cast. Read it before zemro_set_project_context. Free.',
    schema: {},
    // The views go by the tool's name without its prefix, and take the project as `proj`.
    run: async (_args, { film }) => execView('get_project_context', {}, { proj: await loadProject(film.folder) }),
  }),

  tool('zemro_list_selected_shots', {
    description:
      'What is needed to write prompts: for each named shot the full prompt, the camera, staging and motion that win over it, cast, author’s text and ' +
      'spoken line, and the screenplay scenes they belong to. At most 60 shots a call; without codes the first ones of the film. Free.',
    schema: { codes: z.array(z.string()).optional().describe('Shot codes or ids.') },
    // The codes go to the view as they came; neither the limit nor the choice of the first shots
    // is made here.
    run: async (args, { film }) => execView('list_selected_shots', args, { proj: await loadProject(film.folder) }),
  }),

  tool('zemro_list_presets', {
    description: 'The built-in director styles for breaking a script down. Styles saved in the app are not listed. Free.',
    schema: {},
    run() {
      // The id stands in for a style whose name is empty, so `label` always has something to show.
      const presets = Object.entries(BUILTIN_PRESETS).map(([id, { name }]) => ({ id, label: name || id }));
      return { count: presets.length, presets };
    },
  }),

  tool('zemro_analyze_project', {
    description: 'What stands between the open film and its cut: counts, issues with suggestions, and the single next step. Call it to decide what to do next. Free.',
    schema: {},
    run: async (_args, { film }) => execView('analyze_project', {}, { proj: await loadProject(film.folder) }),
  }),
];
