/*
 * Offers two tools that change a shot's existing still: a paid edit by instruction and a free
 * mirroring. Both find the shot by code or id in a freshly loaded project and report what became
 * of the old picture and of a clip made from it. The edit plans first, returns that plan when
 * `confirm` is missing, and otherwise checks the cap and buys the picture through the purse. Both
 * call `tellOwnDoing` once the shot itself has changed.
 */
import { resolve } from 'node:path';
import { z } from 'zod';
import { hundredths } from '../../core/rounding.ts';
import { instructionIn } from '../../edits/reading.ts';
import { boughtForGone } from '../../generation/runs/homeless.ts';
import { editPicture } from '../../generation/shotGen/edit.ts';
import { planShotEdit } from '../../generation/shotGen/editPlan.ts';
import { UNMATCHED } from '../../generation/shotGen/history.ts';
import { flipShotImage } from '../../generation/versionHandlers.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { shotMeant, shotNames } from '../../project/shotNames.ts';
import { imagePrice } from '../../providers/prices.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { defaultImageModel } from '../../settings/settings.ts';
import { confirmSchema, tellOwnDoing } from '../paidRun.ts';
import { apiKeyFor, beyondCap, standOf } from '../spending.ts';
import { tool } from '../tool.ts';

/**
 * `shot` wins when both are given, and an empty one falls through to `code`: an empty `shot` with
 * the code " S11 " gives "S11". The result is an empty string when neither is there.
 */
const shotNamed = ({ shot, code }: { shot?: string; code?: string }): string => (shot || code || '').trim();

export const stillEditTools = [
  tool('zemro_edit_shot_image', {
    description:
      'PAID. Change one thing in a shot’s existing still by instruction (turn it, change or remove an object, swap the background) on an edit-capable model. ' +
      'DEFAULT IS A DRY RUN — without confirm:true it returns the model, the exact prompt, the base image and the cost. The previous still is always kept ' +
      'in the history.',
    schema: {
      code: z.string().optional().describe('The shot’s code or id.'),
      shot: z.string().optional().describe('Alias of code.'),
      instruction: z.string().optional().describe('What to change, in one sentence.'),
      change: z.string().optional().describe('Alias of instruction.'),
      edit: z.string().optional().describe('Alias of instruction.'),
      prompt: z.string().optional().describe('Alias of instruction.'),
      modelReason: z.string().optional().describe('The user’s reason for using another model family than the film’s.'),
      model: z.string().optional().describe('Force an edit-capable model; omitted = the film’s own or an automatic pick.'),
      baseVersion: z.string().optional().describe('Edit an earlier still of this shot (zemro_list_shot_versions) instead of the current one.'),
      withCharacterRefs: z
        .boolean()
        .optional()
        .describe('Default false: an edit model tends to paste a face that it is shown into the frame.'),
      adopt: z.boolean().optional().describe('Default true: the result becomes the shot’s still. false keeps it as a variant only.'),
      size: z.string().optional(),
      confirm: confirmSchema,
    },
    // Brings a call into one form, with aliases folded together and defaults filled in. A call
    // with `code: "S11"` and one with `shot: "S11", adopt: true` come out the same. `run` reads
    // the aliases for itself as well, so it works with either form.
    asOne: ({ shot, code, instruction, change, edit, prompt, withCharacterRefs = false, adopt = true, ...rest }) => ({
      ...rest, withCharacterRefs, adopt, shot: shotNamed({ shot, code }), instruction: instructionIn({ instruction, change, edit, prompt }),
    }),
    async run(args, { film, machine, purse, stopped }) {
      const { folder } = film;
      const named = shotNamed(args);
      // Asked before the project is read, since without a name there is nothing to look up.
      if (!named) return { error: 'Name the shot to edit, e.g. code:"S11" (get exact codes from zemro_list_shots).' };
      const project = await loadProject(folder);
      const { shot, error: unclear } = shotMeant(project, named);
      if (!shot) return { error: unclear };
      // The answers use the code found in the project, because the caller may have named the shot
      // by its id.
      const { code: name } = shotNames(project)(shot);
      // The defaults of `withCharacterRefs` and `adopt` are also set in `asOne`. Change them in
      // both places, or the folded form of a call will no longer say what the call does.
      const { baseVersion = '', model = '', modelReason = '', withCharacterRefs = false, adopt = true, size } = args;
      const instruction = instructionIn(args);
      // Settles model, prompt, base image and references without buying anything, so the dry run
      // and the paid run start from the same plan. A plan that is not `ok` is returned as it
      // stands.
      const plan = planShotEdit(project, payableImageModels(machine), {
        shot, instruction, baseVersion: baseVersion.trim(), named: model.trim(), modelReason, usual: defaultImageModel(machine), withCharacterRefs,
      });
      if (!plan.ok) return plan;
      const { key: modelKey, label: modelLabel, cost } = plan.model;
      const price = imagePrice(plan.model);
      if (!args.confirm) {
        return {
          dryRun: true,
          shot: name,
          model: modelKey,
          modelLabel,
          modelSource: plan.modelSource,
          ...(plan.modelNote && { modelNote: plan.modelNote }),
          prompt: plan.prompt,
          base: plan.base,
          estCost: price,
          withCharacterRefs,
          adopt,
          ...standOf(purse),
          note:
            `DRY RUN — the prompt above is exactly what would be sent. Pass confirm:true to spend ~${price} on this edit. The previous image is kept in ` +
            'history.',
        };
      }
      // The last stop before money is spent. Past this point the order goes out.
      if (!purse.covers(price)) return beyondCap(purse, `this edit (~${price})`);
      const apiKey = apiKeyFor(machine, 'image', modelKey);
      // Set only when the caller asked for an earlier still. Otherwise it stays undefined,
      // although `plan.base` is there and is shown in the dry run.
      const base = baseVersion.trim() ? resolve(folder, plan.base) : undefined;

      // The plan's paths are resolved against the film folder; one that is already absolute comes
      // through `resolve` unchanged.
      const references = plan.references.map((path) => resolve(folder, path));
      // `replaceShot` carries `adopt`: when it is false the result is to be kept as a variant and
      // the shot holds on to its still.
      const order = { apiKey, modelKey, cost, instruction, base, shot, references, size, replaceShot: adopt };
      // The purchase runs inside `pay`, which is given the price and hands in the progress
      // callback. A failure that still has a `relativePath` is returned as a value, not thrown,
      // because a picture was bought; it is dealt with by the `!made.ok` branch below.
      const made = await purse.pay(price, async (onProgress) => {
        const bought = await editPicture(machine.web, film, order, { signal: stopped, onProgress });
        // Without a picture it has cost something only if a service has taken the order.
        if (!bought.ok && !('relativePath' in bought)) throw new Error(bought.error);
        return bought;
      });
      // Read after the payment, so that it includes this edit in both the failed and the
      // successful answer.
      const spentThisSession = hundredths(purse.spent);
      // A picture was made but could not be saved to the film. The answer names its file so that
      // it can still be found, and `boughtForGone` is told of the purchase together with the
      // folder and shot it was meant for.
      if (!made.ok) {
        if (made.bought) boughtForGone.tell({ folder, shotId: shot.id, bought: made.bought });
        return { ok: false, adopted: false, file: made.relativePath, error: `Image created but not saved: ${made.error}`, spentThisSession };
      }
      const { isVersion, letGo, isUnmatched } = made;
      // Conditions that don't hold leave false or undefined in the list, and the filter removes
      // them. `letGo` names what was dropped: with `clip` alone the sentence begins "The clip of
      // this shot", and two entries are joined by "and the".
      const notes = [
        adopt && isVersion && 'The shot was given another picture meanwhile, which stays. The edit is one of its versions.',
        letGo && `The ${letGo.join(' and the ')} of this shot belonged to the old picture, and was dropped. It is kept as a version.`,
        isUnmatched && UNMATCHED,
      ].filter(Boolean);
      // A result kept only as a version leaves the shot's own still as it was, so there is no
      // change to announce.
      if (!isVersion) tellOwnDoing(film, shot.id);
      // `adopted` tells what happened, not what was asked: with `adopt` true but the picture kept
      // as a version, it is false. `cost` is the price quoted for the edit, not a difference in
      // the purse.
      return {
        edited: 1,
        shot: name,
        model: modelKey,
        file: made.relativePath,
        adopted: adopt && !isVersion,
        cost: hundredths(price),
        spentThisSession,
        ...(letGo?.includes('clip') && { clearedVideo: true }),
        ...(notes.length && { note: notes.join(' ') }),
      };
    },
  }),

  tool('zemro_flip_shot_image', {
    description:
      'Mirror a shot’s still to fix eyeline or continuity without a new render. The unmirrored image is kept as a version; a clip made from it is dropped. ' +
      'FREE.',
    schema: {
      code: z.string().optional().describe('The shot’s code or id.'),
      shot: z.string().optional().describe('Alias of code.'),
      axis: z.string().optional().describe('"horizontal" (default, left to right) or "vertical".'),
      source: z.string().optional().describe('"src" (default, the still) or "srcLast" (the end frame).'),
    },
    // Mirroring is free, so neither the purse nor `confirm` plays a part. A missing name is not
    // caught here but goes to `shotMeant` as an empty string.
    async run({ axis, source, ...args }, { film }) {
      const { folder } = film;
      const named = shotNamed(args);
      const project = await loadProject(folder);
      const { shot, error } = shotMeant(project, named);
      if (!shot) return { error };
      // `axis` and `source` go in just as the caller gave them, possibly undefined. The answer
      // therefore takes axis and field from the result, which says what was really used.
      const flipped = await flipShotImage({ shotId: shot.id, axis, source }, folder);
      if (!flipped.ok) return { error: flipped.error };
      tellOwnDoing(film, shot.id);
      // `shot` comes from the project loaded before the mirroring, so its `video` still shows
      // whether there was a clip; a fresh load would come too late for that. Mirroring the end
      // frame (`srcLast`) never counts as dropping the clip.
      const hadClip = flipped.field === 'src' && shot.video !== '';
      return {
        flipped: 1,
        shot: shotNames(project)(shot).code,
        axis: flipped.axis,
        field: flipped.field,
        file: flipped.relativePath,
        ...(hadClip && { clearedVideo: true }),
        note: [
          `Mirrored ${flipped.axis === 'vertical' ? 'top↔bottom' : 'left↔right'}; the original is kept as a version.`,
          hadClip && 'The clip of this shot belonged to it, and was dropped.',
          flipped.note,
        ].filter(Boolean).join(' '),
      };
    },
  }),
];
