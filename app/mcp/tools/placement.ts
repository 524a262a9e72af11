/*
 * Defines the tools that change a shot's beat, camera, location, characters, duration and
 * reference pictures. Most are declared through `editTool`, which pairs an entry of `EDITS` with a
 * schema and, where needed, hooks that reshape the arguments (`input`), add outside knowledge
 * (`known`) or shorten the answer (`tell`). References take a path of their own: they are checked
 * against the project and its folder first, and only what passes goes to `changeFilm`. `withList`
 * serves both characters and references, letting a caller send one text in place of a list.
 */
import { z } from 'zod';
import { asText, isDict, listOrEmpty, type Dict } from '../../core/values.ts';
import { checkReferences } from '../../edits/references.ts';
import { EDITS } from '../../edits/index.ts';
import { isPictureIn } from '../../files/mediaFile.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { SECONDS_TOLD } from '../../project/normalForm/shotLimits.ts';
import { readLearnedStyles } from '../../settings/learnedStyles.ts';
import { addressed, asGiven, changeFilm, editTool, pathInFilm, shotSelector } from '../editTool.ts';
import { tool } from '../tool.ts';

/** Where a shot stands: its camera, place, people, length and moment. */

const FREE = 'FREE — writes to the open project, spends nothing.';

const shots = z.array(z.string()).optional().describe('Shot codes or ids.');
const scope = z.enum(['all', 'selected']).optional().describe('"all" for every shot. Nothing is selected for outside agents.');

/** One text where a list is meant. */
const asList = (value: unknown): unknown => (typeof value === 'string' ? (value.trim() ? [value] : []) : value);

/**
 * Makes an `input` hook that turns the named field into a list, at the top level and inside each
 * of `edits`. "Anna" becomes ["Anna"], blank text becomes an empty list, and "Anna, Ben" stays one
 * entry because nothing is split. A field that was not given stays absent, which keeps "not
 * mentioned" apart from "clear it".
 */
const withList = (name: string) => (args: Dict): Dict => {
  const listed = (record: Dict): Dict => (name in record ? { ...record, [name]: asList(record[name]) } : record);
  const { edits, ...input } = addressed(args);
  // Entries of `edits` that are not records are dropped, and the key is left out altogether when
  // the caller sent none.
  return { ...listed(input), ...(edits !== undefined && { edits: listOrEmpty(edits).filter(isDict).map(listed) }) };
};

export const placementTools = [
  editTool('zemro_set_shot_beat', EDITS.set_shot_beat, {
    description: `Set a shot’s story beat: groups two or more shots that show one moment, so that they keep its staging. The earliest must have a still. Name them in \`shots\`; \`code\`, \`edits\` and \`beat\` are not read. ${FREE}`,
    schema: { ...shotSelector, beat: z.string().optional().describe('Without effect: the group gets an id of its own.'), scope, shots },
    // Only these two keys go on to the edit, so a `beat`, `code` or `edits` in the call has no
    // effect even though the schema accepts it.
    input: ({ shots: named, scope: wanted }) => ({ shots: named, scope: wanted }),
  }),
  editTool('zemro_set_shot_camera', EDITS.set_shot_camera, {
    description: `Set a shot’s camera size/angle. ${FREE}`,
    schema: {
      ...shotSelector,
      camera: z.string().optional().describe('ECU, CU, MCU, MS, MWS, WS, EWS, or POV, OTS, AERIAL, TOP, LOW, HIGH, DUTCH, MACRO, INSERT. Empty clears it.'),
    },
  }),
  editTool('zemro_set_shot_location', EDITS.set_shot_location, {
    description: `Tag shots with a location (for location-sheet references). Name them in \`shots\`; \`code\` and \`edits\` are not read. ${FREE}`,
    schema: { ...shotSelector, location: z.string().optional().describe('A location’s name or id; empty clears the tag.'), scope, shots },
    // Here `id` is the location's, since the shots have a list of their own.
    input: asGiven,
  }),
  editTool('zemro_set_shot_characters', EDITS.set_shot_characters, {
    description: `Set which characters are present in a shot (drives reference injection). ${FREE}`,
    schema: {
      ...shotSelector,
      characters: z.union([z.string(), z.array(z.string())]).optional().describe('Exactly who is in the shot, by name or id. Empty: nobody.'),
    },
    input: withList('characters'),
    // Each updated shot is cut down to its code, while the other fields of the answer pass through
    // unchanged.
    tell: ({ updated, ...more }) => ({ updated: updated.map(({ code }) => code), ...more }),
  }),
  editTool('zemro_set_shot_duration', EDITS.set_shot_duration, {
    description: `Set a shot’s duration in seconds. ${FREE}`,
    schema: { ...shotSelector, seconds: z.number().optional().describe(`${SECONDS_TOLD}.`) },
    // The duration edit gets the learned styles from the user's data folder, or an empty list when
    // there are none to read.
    known: ({ userData }) => ({ cutStyles: readLearnedStyles(userData) ?? [] }),
  }),

  tool('zemro_set_shot_references', {
    description: `Attach reference image(s) (e.g. a sketch) to a shot. They must lie in the project’s folder. One shot a call; \`edits\` is not read. ${FREE}`,
    schema: {
      ...shotSelector,
      references: z
        .union([z.string(), z.array(z.string())])
        .optional()
        .describe('Project-relative paths, the most important first, or the code of another shot for its still. Empty clears them.'),
    },
    async run(args, { film }) {
      const { folder } = film;
      const input = withList('references')(args);
      // Each entry is trimmed and resolved against the film's folder before the check. When
      // `references` was not given there is no list to map, and the value goes on as it is.
      const references = Array.isArray(input.references) ? input.references.map((path) => pathInFilm(folder, asText(path).trim())) : input.references;
      const checked = await checkReferences(await loadProject(folder), { ...input, references }, isPictureIn(folder));
      if (checked.error !== undefined) {
        // An error without `rejected` is some other failure and is passed on as worded. With
        // `rejected`, no reference was usable, so the message names the paths that were tried.
        // Either way the film is not changed.
        if (!('rejected' in checked)) return checked;
        const none = listOrEmpty(references).join(', ');
        return { error: `None of these is a picture in the project’s folder: ${none}. Name a file there, or a shot that has a still.` };
      }
      const answer = await changeFilm(film, EDITS.set_shot_references, checked.input);
      if (answer.error !== undefined) return answer;
      // When only some references fail, the good ones are still saved and the refused ones are
      // listed. With none refused the length is 0, the spread adds nothing and the key is absent.
      return { ...answer, ...(checked.rejected.length && { rejected: checked.rejected }) };
    },
  }),
];
