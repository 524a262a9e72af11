/*
 * Offers the settings that hold for a whole film: look, cut template, context, grade, brief, image
 * model and director preset. Each entry ties one edit from `EDITS` to a description, a schema and,
 * where the bare result would not be enough, a `tell` that rewrites it for the agent. The changing
 * itself is left to the edits. Keys of looks and cut templates are written into the texts from the
 * lists themselves, so a new one appears there without a change here.
 */
import { z } from 'zod';
import { EDITS } from '../../edits/index.ts';
import { listCutTemplates } from '../../film/cutting/cutTemplates.ts';
import { kindFor } from '../../film/kinds/filmKinds.ts';
import { amountTold, forAmounts } from '../../project/gradeAmounts.ts';
import { capabilityEntry } from '../../providers/modelAnchor.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { asGiven, editTool } from '../editTool.ts';
import { LOOK_KEYS } from '../looks.ts';

/** What holds for the whole film. */

const FREE = 'FREE — writes to the open project, spends nothing.';

/**
 * Runs while the module loads, so a description shows the templates that are known at that moment.
 */
const keysOf = (list: readonly { key: string }[]): string => list.map(({ key }) => key).join(', ');
/**
 * Shared by all number fields. `describe` returns a new schema and leaves this one as it is, so
 * each field can have its own text.
 */
const value = z.number().optional();

/**
 * The descriptions are what an agent goes by when it decides whether to read first or to pass all
 * values again. When an edit begins to replace or keep something else, its text here has to change
 * with it.
 */
export const filmTools = [
  editTool('zemro_set_look', EDITS.set_look, {
    description: `Set the whole film’s cinematography look (project-level). It replaces the look that the film had; \`replaced\` tells what went, \`ownLook\` which shots keep a film look of their own. ${FREE}`,
    schema: {
      genre: z.string().describe(`The key of a look: ${LOOK_KEYS}.`),
      clearShotLooks: z.boolean().optional().describe('Also clears the film looks that single shots have of their own.'),
    },
    input: asGiven,
    // The edit reports an unknown key as `genreIgnored` and not as an error. For "nobody" the
    // agent reads that there is no such look, followed by all known keys, and can choose one in
    // its next call. Any other result passes unchanged.
    tell: (done) => (done.genreIgnored ? { ...done, note: `Nothing was changed: there is no look "${done.genreIgnored}". Known: ${LOOK_KEYS}.` } : done),
  }),
  editTool('zemro_set_cut_template', EDITS.set_cut_template, {
    description: `Set the film’s cut/editing template (project-level). ${FREE}`,
    schema: { cutTemplate: z.string().optional().describe(`One of: ${keysOf(listCutTemplates())}.`) },
    input: asGiven,
  }),
  editTool('zemro_set_project_context', EDITS.set_project_context, {
    description: `Set the project’s standing context/notes (project-level). It replaces the whole bible, so read it first with zemro_get_project_context. ${FREE}`,
    schema: { context: z.string().describe('The full new text, one person, place or thing a line, and only what is seen: it goes out with the stills. Empty clears it.') },
    input: asGiven,
  }),
  editTool('zemro_set_film_grade', EDITS.set_film_grade, {
    description:
      'Colour-grade the finished film or single shots, non-destructively: the grade is baked in at cut and export, and no picture is made anew. ' +
      'Takes a preset ("dravo-warm", "dravo-product"), values of your own, or "off". The new grade REPLACES these values: to change one, read the ' +
      'grade with zemro_get_project_context and pass all of them. A LUT and what the user has set by hand stay until "off". FREE.',
    schema: {
      preset: z.string().optional().describe('"dravo-warm", "dravo-product" or "off".'),
      ...forAmounts((name) => value.describe(amountTold(name))),
      shots: z.array(z.string()).optional().describe('Only these codes/ids (default: the whole film).'),
    },
    input: asGiven,
    // Picks the fields one by one, so whatever else the edit returns stays out of the answer until
    // it is added here. A list that is empty is still truthy and is told; just a missing one is
    // left out. `clearing` chooses between the two notes and is not passed on.
    tell: ({ scope, applied, notFound, clearing, grade, replaced, noLongerOwn }) => ({
      scope,
      ...(applied && { applied }),
      ...(notFound && { notFound }),
      grade,
      ...(replaced && { replaced }),
      ...(noLongerOwn && { noLongerOwn }),
      note: clearing
        ? 'Grade removed. Re-export to see it.'
        : 'Grade applied (non-destructive) — re-export the film to see it. Colour/tone only; camera & composition are baked into the shots.',
    }),
  }),
  editTool('zemro_set_project_brief', EDITS.set_project_brief, {
    description: 'Record the intake of a film: its kind, look, language and target length. Closes the setup questions. FREE.',
    schema: {
      kind: z.string().optional().describe('The kind of film, in words.'),
      look: z.string().optional(),
      cut: z.string().optional(),
      lang: z.string().optional().describe('The language of the spoken lines; prompts are always English.'),
      targetSec: value.describe('How long the film should be, in seconds.'),
      notes: z.string().optional(),
      skipped: z.boolean().optional().describe('The user does not want to be asked.'),
    },
    input: asGiven,
    // The notes are for the ears of the studio's own user, in German.
    tell({ notes, ...done }) {
      // The kind is looked up only if the edit left notes. Without notes, or for a kind that has
      // nothing substituted, the empty object yields no keys and both fields stay away.
      // "Musikvideo" yields look and cut.
      const standIns = Object.keys((notes?.length && kindFor(done.brief.kind)?.substituted) || {});
      return { ...done, ...(standIns.length && { standIns, standInsNote: 'There is none made for this kind of film; these are the nearest. Tell the user.' }) };
    },
  }),
  editTool('zemro_set_image_model', EDITS.set_image_model, {
    description: 'Pin the film to one image model and its sibling for references, so that all its pictures come from one hand. zemro_list_models has the keys. FREE.',
    schema: { model: z.string().describe('An exact key from zemro_list_models.'), reason: z.string().optional().describe('Without effect.') },
    input: asGiven,
    // Which models can be paid depends on the machine, so this list is made when it is asked for
    // and not at load, as the keys of the looks are.
    known: (machine) => ({ models: payableImageModels(machine).map(capabilityEntry) }),
  }),
  editTool('zemro_set_director_preset', EDITS.set_director_preset, {
    description: 'Choose the built-in director style (zemro_list_presets) that the next script breakdown follows. Shots that exist stay as they are. FREE.',
    schema: { preset: z.string().describe('An id from zemro_list_presets.') },
    input: asGiven,
  }),
];
