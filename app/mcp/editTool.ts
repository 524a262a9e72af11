import { isAbsolute, relative } from 'node:path';
import { z, type ZodRawShape } from 'zod';
import { hexId } from '../core/ids.ts';
import { asText, isDict, listOrEmpty, type Dict } from '../core/values.ts';
import type { Asked, Edit, Given } from '../edits/types.ts';
import { isWithin } from '../files/isWithin.ts';
import { BUILTIN_PRESETS } from '../film/directorPrompts/index.ts';
import type { Film } from '../project/films.ts';
import { changeProject } from '../project/projectFile/index.ts';
import type { Machine } from '../studio.ts';
import { tool, type Tool } from './tool.ts';
import type { FilmToolName } from './toolTable.ts';

/** The free tools that change a film as everybody may: texts and schema are theirs, what they do stands in `edits/`. */

const OUTSIDE = Object.freeze({
  selectedShotIds: [],
  models: [],
  videoModels: [],
  voices: [],
  cutStyles: [],
  luts: [],
  projectImages: [],
  stamp: () => String(Date.now()),
  newId: hexId,
});

/** What this door knows. */
const given = (): Given => ({
  ...OUTSIDE,
  presets: Object.entries(BUILTIN_PRESETS).map(([id, { name }]) => ({ id, name })),
});

const withCode = (input: Dict): Dict => {
  // Some clients send every argument there is, most of them empty.
  const code = [input.code, input.id, input.shot].find((name) => asText(name).trim());
  return code === undefined ? input : { ...input, code };
};

/** How agents name a shot, and several at once. */
export const shotSelector = {
  shot: z.string().optional().describe('Alias of code.'),
  code: z.string().optional().describe('The shot’s code, e.g. S03, or its id. Leave out when you pass edits.'),
  id: z.string().optional().describe('Shot id (alternative to code).'),
  edits: z.array(z.any()).optional().describe('Batch form: [{code, …field…}, …] to set many shots at once.'),
};

/** Edits know a shot by `code` alone. */
export const addressed = (args: Dict): Dict => ({
  ...withCode(args),
  ...(args.edits !== undefined && { edits: listOrEmpty(args.edits).map((edit) => (isDict(edit) ? withCode(edit) : edit)) }),
});

/** Agents know where the film lies, and name its files by their full paths. */
export const pathInFilm = (folder: string, path: string): string => (isAbsolute(path) && isWithin(folder, path) ? relative(folder, path) : path);

type EditTool<Done extends object> = {
  description: string;
  schema: ZodRawShape;
  /** What the edit reads; without it, the arguments with their shots under `code`. */
  input?(args: Dict): Dict;
  /** What it has to know of this machine. */
  known?(machine: Machine): Partial<Given>;
  /** What the agent reads; without it, all that the edit answers. */
  tell?(done: Done, args: Dict): object;
};

/** Does what everybody may ask for to the film that agents have open. */
export const changeFilm = <Done extends object>({ folder }: Film, edit: Edit<Done>, input: Dict, known: Partial<Given> = {}): Promise<Asked<Done>> =>
  changeProject(folder, (project) => edit(project, input, { ...given(), ...known }));

/** For an edit that reads the arguments under their own names. */
export const asGiven = (args: Dict): Dict => args;

export const editTool = <Name extends FilmToolName, Done extends object>(
  name: Name,
  edit: Edit<Done>,
  { description, schema, input = addressed, known, tell = (done) => done }: EditTool<Done>,
): Tool<Name> => ({
  ...tool<FilmToolName, ZodRawShape>(name, {
    description,
    schema,
    async run(args, { film, machine }) {
      const answer = await changeFilm(film, edit, input(args), known?.(machine));
      return answer.error === undefined ? tell(answer, args) : answer;
    },
  }),
  name,
});
