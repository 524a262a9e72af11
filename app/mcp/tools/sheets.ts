/*
 * Offers two paid tools, one for characters and one for locations, both built by the same factory.
 * A run plans the sheet against the film folder, picks one model for the first view and one for
 * the others, asks whether anything speaks against the order, and prices it. Without `confirm` it
 * stops there and returns the plan with its cost. With `confirm` the price must fit the purse
 * before the sheet is made in the film, and the answer is then put together from the results and
 * from what the purse spent meanwhile.
 */
import { z } from 'zod';
import { CANCELLED } from '../../core/answers.ts';
import { uid } from '../../core/ids.ts';
import { hundredths } from '../../core/rounding.ts';
import { untaggedCast } from '../../film/cast/castTags.ts';
import { objectionToSheet } from '../../generation/sheets/index.ts';
import { makeSheetInFilm } from '../../generation/sheets/intoFilm.ts';
import { planForAgent, planTold, sheetPrice } from '../../generation/sheets/plan.ts';
import type { SheetKind } from '../../generation/sheets/types.ts';
import { viewsOf } from '../../generation/sheets/views.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { paintersForAgent } from '../../providers/agentModel.ts';
import { imagePrice } from '../../providers/prices.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { defaultImageModel } from '../../settings/settings.ts';
import { confirmSchema, stopperOf } from '../paidRun.ts';
import { beyondCap, noImageModel, standOf } from '../spending.ts';
import { tool } from '../tool.ts';

const EARLIER =
  'A whole new sheet takes the place of an earlier one, whose files stay on disk; a photo of their own becomes its first view. The same call again after a ' +
  'sheet broke off, or one whose `views` leave out the first view, orders only what their newest sheet lacks.';

const TAG_THEM =
  'These shots name this character without a tag, so no photo goes along there. Tag whoever is seen (zemro_set_shot_characters, free) before their stills are made.';

/**
 * Texts that differ by kind. The keys must match the `SheetKind` values handed to the factory,
 * since it looks up both the description and the refusal by `kind`.
 */
const KINDS = Object.freeze({
  character: {
    nothing: 'Describe the character, or give a seedImage.',
    description:
      'PAID. Build a multi-view model sheet of one person and give it to the character called `name`, else to a new one: one canonical description, the front view, then ' +
      'all other views made from that. Every view becomes a reference that later images lock the face to. ' + EARLIER + ' DEFAULT IS A DRY RUN — without confirm:true it ' +
      'returns the plan and spends nothing.',
  },
  location: {
    nothing: 'Describe the room/location, or give a seedImage.',
    description:
      'PAID. Build the same empty room from several camera positions and give it to the location called `name`, else to a new one: the fix for a set that drifts between ' +
      'shots. Every view becomes a reference. ' + EARLIER + ' DEFAULT IS A DRY RUN — without confirm:true it returns the plan and spends nothing.',
  },
});

/**
 * Everything here is optional to the schema, so the rule that a concept or a seed image must be
 * given is kept in `run`. `views` is left out because its help text lists other names for each
 * kind; the factory adds it.
 */
const schema = {
  concept: z.string().optional().describe('Short description of the character or room; may be left out when seedImage is given.'),
  name: z.string().optional().describe('Whose it is: the name or id of somebody who is there, else the name to save it under. A language model proposes one when it is left out.'),
  modelReason: z.string().optional().describe('The user’s reason for using a model outside the film’s family.'),
  model: z.string().optional().describe('The text-to-image model of the first view (a key or a loose name).'),
  editModel: z.string().optional().describe('The reference/edit model of the other views.'),
  seedImage: z.string().optional().describe('An existing image, project-relative or absolute, used as the first view.'),
  size: z.string().optional(),
  confirm: confirmSchema,
};

/** Shots find the view that suits their camera by its name. */
const viewsSchema = (kind: SheetKind) =>
  z.array(z.string()).optional().describe(`The views to render, named as here: ${viewsOf(kind, []).join(', ')}. All of these when left out. Only the first 10 are used.`);

/**
 * `kind` is fixed when the tool is built and sets the tool's name, its texts, the view names on
 * offer and the `kind` of each order.
 */
const sheetTool = (kind: SheetKind) =>
  tool(`zemro_generate_${kind}_sheet`, {
    description: KINDS[kind].description,
    schema: { ...schema, views: viewsSchema(kind) },
    // `wish` gathers what is left: concept, seed image, both model names and the reason. `name`
    // falls back to an empty string so that it can be trimmed further down.
    async run({ name = '', views: wanted, size, confirm, ...wish }, call) {
      const { film, machine, purse, stopped } = call;
      // Trimming comes before the check, so a concept of blanks alone counts as missing and is
      // refused unless a seed image is given.
      const [concept, seedImage] = [wish.concept?.trim() ?? '', wish.seedImage?.trim() ?? ''];
      if (!concept && !seedImage) return { error: KINDS[kind].nothing };
      const asked = { kind, name: name.trim(), concept, views: wanted, seedImage, size };
      // The plan settles what later steps rest on: the views to make, whose sheet it is, whether
      // the new views join an existing sheet, and how many are to be ordered. A refusal goes back
      // to the caller unchanged, before any model is chosen.
      const plan = await planForAgent(film.folder, asked);
      if (!plan.ok) return plan;
      const { views, owner, joins, count } = plan;
      const project = await loadProject(film.folder);
      const painters = paintersForAgent(payableImageModels(machine), project, {
        named: wish.model, namedForOthers: wish.editModel, modelReason: wish.modelReason, usual: defaultImageModel(machine),
      });
      // The result has either `unknown` or the pair of models, so this test must come before
      // `front` and `others` are read.
      if ('unknown' in painters) return noImageModel(machine, painters.unknown);
      const { front, others, note: modelNote } = painters;
      const order = { ...asked, modelKey: front.key, editModelKey: others.key };
      // The check sees the views and seed image that the plan settled on, while `order` itself
      // keeps them as the caller gave them; that is the form `makeSheetInFilm` receives later.
      const objection = await objectionToSheet(machine, film.folder, { ...order, views, seedImage: plan.seedImage });
      if (objection !== undefined) return { error: objection };
      const price = sheetPrice(plan, count, imagePrice(front), imagePrice(others));
      // Rounded for texts and answers only. The purse is asked about the unrounded `price`.
      const estCost = hundredths(price);
      if (!confirm) {
        const joining = joins && `, from the first view of the sheet that ${owner!.name} has, and join it.`;
        // Nothing has been ordered at this point. The name shown is the owner's, else the one
        // given, else the first 40 characters of the concept; `id` and `whose` appear only when
        // the sheet has an owner.
        return {
          dryRun: true,
          op: `${kind}_sheet`,
          name: owner?.name ?? (name.trim() || concept.slice(0, 40)),
          ...(owner && { id: owner.id, whose: planTold(plan) }),
          views,
          toOrder: count,
          frontKey: views[0],
          model: front.key,
          editModel: others.key,
          ...(modelNote && { modelNote }),
          estCost,
          ...standOf(purse),
          note:
            `DRY RUN — pass confirm:true to spend ~${estCost} generating a ${kind} sheet: Claude locks the description, then ${count} view(s) are ordered` +
            (joining ?? `. The first view and those made from it become the ${kind}’s references.`),
        };
      }
      if (!purse.covers(price)) return beyondCap(purse, `this sheet (~${estCost})`);

      // Must be read before the sheet is made: the cost told later is the purse's total afterwards
      // minus this. With 1.20 before and 1.55 after, it is 0.35.
      const before = purse.spent;
      const client = { newId: uid(), signal: stopped, purse, onProgress: () => undefined };
      const sheet = await makeSheetInFilm(machine, film, order, client);
      if (!sheet.ok) return sheet;
      const { results, references, unsaved } = sheet;
      // One that was paid for and got lost is named here alone.
      const failures = results.filter((result) => 'error' in result);
      const failed = failures.length;
      // Views that ended with the `CANCELLED` error. They are among the failures too: of five
      // results with two errors, one of them cancelled, `made` is 3, `failed` is 2 and this list
      // holds one name.
      const notBegun = results.flatMap((result) => ('error' in result && result.error === CANCELLED ? result.view : []));
      const made = results.length - failed;
      // Shared by both endings below, so the counts and the cost are told even when saving failed.
      // `failures` and `stopped` are there only when they have something to say; spreading a 0
      // adds no key.
      const told = {
        kind,
        name: sheet.name,
        views: made,
        failedViews: failed,
        ...(failed && { failures }),
        references: references.length,
        ...(notBegun.length && { stopped: `${stopperOf(call)} before the last view. Left to order: ${notBegun.join(', ')}. The same call again orders these alone.` }),
        cost: hundredths(purse.spent - before),
        spentThisSession: hundredths(purse.spent),
      };
      // The pictures exist and their cost stands, so this failure carries the full count and the
      // list of files instead of a bare error.
      if (unsaved !== undefined) {
        return { ok: false, error: `The images were made, but the ${kind} could not be saved: ${unsaved}`, ...told, files: references };
      }
      const word = kind === 'location' ? 'Location' : 'Character';
      const cover = references.length > 1 ? ' (plus a composed cover sheet)' : '';
      // `joins` has to be tested before `owner`. A sheet that gains views belongs to somebody as
      // well, and would otherwise be announced as a new one.
      const done = joins ? 'has further views on their sheet:' : owner ? 'has a new sheet:' : 'created with';
      // The film is read again because making the sheet has changed it. Should that fail, the
      // project loaded at the start serves instead, so that a paid run still gets its answer.
      // Locations have no cast tags to look for.
      const unseen = kind === 'character' ? untaggedCast(await loadProject(film.folder).catch(() => project)) : [];
      // Only the character of this sheet is of interest here; others without tags go unmentioned.
      const untagged = unseen.find(({ name }) => name === sheet.name);
      return {
        ...told,
        ...(untagged && { untagged: untagged.shots, untaggedNote: TAG_THEM }),
        note: `${word} "${sheet.name}" ${done} ${made} reference view(s)${failed ? `, ${failed} failed` : ''}${cover}.`,
      };
    },
  });

export const sheetTools = [sheetTool('character'), sheetTool('location')];
