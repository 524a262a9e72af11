/*
 * Generates stills for the shots in a scope. It settles on a model, lets `planStills` sort the
 * shots into orders and those left out, and gathers remarks on the latter for the agent. Without
 * `confirm` it keeps the planned shots and returns a dry run; with it, the batch goes through
 * `runAsPlanned`. The remarks go along with the dry run, with the answer that there is nothing to
 * do and with the finished run.
 */
import { z } from 'zod';
import { NOTHING_TO_DRAW } from '../../film/shots/paidWork.ts';
import { planStills, runStills } from '../../generation/runs/stills.ts';
import { byPerson } from '../../generation/shotGen/orders.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { codesIn } from '../../project/shotNames.ts';
import { modelForAgent } from '../../providers/agentModel.ts';
import { imagePrice } from '../../providers/prices.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { defaultImageModel } from '../../settings/settings.ts';
import { lookStyleSchema, lookWanted } from '../looks.ts';
import { confirmSchema, keepPlan, NOTHING_TO_DO, runAsPlanned, toldOf } from '../paidRun.ts';
import { needsImage, resolveScope, scopeSchema } from '../scope.ts';
import { dryRunPlan, noImageModel } from '../spending.ts';
import { tool } from '../tool.ts';

const PICTURES_STAY_OUT = 'No model of this order sees pictures, so the references of these shots and the photos of their cast stay out.';
/**
 * Has no full stop because the sentence is finished where it is used, with a different ending
 * before and after `confirm`.
 */
const TAG_WHO_IS_SEEN =
  'The words of these shots name people who are not tagged there, so no photo of them goes along. Tag whoever is seen (zemro_set_shot_characters, free)';

export const stillTools = [
  tool('zemro_generate_image', {
    description:
      'PAID. Generate stills for shots through the app’s own pipeline: same references, prompts and saving as on the board. DEFAULT IS A DRY RUN — without ' +
      'confirm:true it returns the plan and spends nothing. Shots run one after another in document order, so that a beat’s primary image exists ' +
      'before its angle siblings lock to it. Stops when the session spend cap would be crossed. scope:"all" re-bills every shot. Call zemro_estimate ' +
      'first.',
    schema: {
      modelKey: z.string().describe('A key from zemro_list_models. The film’s anchored model family wins unless you give modelReason.'),
      modelReason: z.string().optional().describe('The user’s reason for using another model family than the film’s.'),
      scope: scopeSchema,
      size: z.string().optional().describe('Such as "1920*1080"; omitted = the film’s own shape.'),
      lookStyle: lookStyleSchema,
      confirm: confirmSchema,
    },
    async run({ modelKey: named, modelReason, scope, size, lookStyle, confirm }, call) {
      const look = lookWanted(lookStyle);
      const { film, machine, purse } = call;
      const project = await loadProject(film.folder);
      const models = payableImageModels(machine);
      // No choice means that the name matched no model that can be used, and the run ends before
      // any planning.
      const choice = modelForAgent(models, project, { named, modelReason, usual: defaultImageModel(machine) });
      if (!choice) return noImageModel(machine, named);
      const { model, refKey: refModel, isNamed, note: modelNote } = choice;
      const wanted = resolveScope(project, scope, needsImage);
      // `mayLeaveFamily` is the opposite of `isNamed`: only when the model was not expressly named
      // may the plan turn to one outside the family.
      const plan = await planStills(film.folder, project, wanted, { models, model, refModel, mayLeaveFamily: !isNamed, size, lookStyle: look });
      // Taken from the orders, not from `wanted`, so shots that the plan left out are neither
      // listed nor counted as work.
      const shots = plan.orders.map(({ shot }) => shot);
      // Turns the orders round: instead of names by shot, each entry pairs a person's name with
      // the orders in which that person is untagged.
      const untagged = byPerson(plan.orders, (order) => order.untagged);
      // Each remark is added only when it applies, so a plain run has an empty object here. Some
      // wordings depend on `confirm`: before it the agent can still put things right, afterwards
      // it can only tell the user or ask about making the stills again.
      const extras = {
        ...(Object.keys(plan.makers).length > 1 && { shotsByModel: plan.makers }),
        ...(modelNote && { modelNote }),
        ...(plan.empty.length && { skippedEmpty: codesIn(project, plan.empty), skippedNote: `${NOTHING_TO_DRAW}: write these shots first.` }),
        ...(plan.hopeless.length && {
          withoutReference: codesIn(project, plan.hopeless),
          withoutReferenceNote: `${model.label} only changes pictures, and these shots have none to show it: name a model that works from words.`,
        }),
        ...(plan.unseen.length && {
          referencesNotSent: codesIn(project, plan.unseen),
          referencesNote: `${PICTURES_STAY_OUT} Tell the user${confirm ? '' : ' before you confirm'}.`,
        }),
        ...(untagged.length && {
          untagged: untagged.map(([name, own]) => ({ name, shots: codesIn(project, own.map(({ shot }) => shot)) })),
          untaggedNote: `${TAG_WHO_IS_SEEN}${confirm ? ', and ask the user whether these stills are to be made again' : ' before you confirm'}.`,
        }),
      };
      // Orders may use different models, so `unit` is the dearest of them: with 0.04 for the
      // plan's model and 0.12 for one order, it is 0.12. The plan's own model keeps `Math.max`
      // from returning -Infinity when there are no orders. `total` comes from the plan and is not
      // unit times count.
      const price = { unit: Math.max(imagePrice(plan.model), ...plan.orders.map((order) => imagePrice(order.model))), total: plan.price };
      if (!confirm) {
        // Keeps the planned shots under this call, so that a confirmed run can be held against
        // what the dry run showed.
        keepPlan(call, plan.batch.shots);
        return dryRunPlan(purse, project, 'image', shots, price, { model: plan.model.key, modelLabel: plan.model.label, ...extras });
      }
      // The extras go along because they explain why nothing is left, for instance that the shots
      // have no words to draw from.
      if (!shots.length) return { ...extras, ...NOTHING_TO_DO };

      // The shots to run are those handed back as `seen`, which replace the ones in the batch; its
      // other settings stay. If the run is not `ok`, its result is returned unchanged, without the
      // extras.
      const ran = await runAsPlanned(call, plan.batch.shots, (seen, client) => runStills(machine, film, { ...plan.batch, shots: seen }, client));
      return ran.ok ? toldOf(call, { kind: 'image', shots, results: ran.results, extras }) : ran;
    },
  }),
];
