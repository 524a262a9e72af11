/*
 * Serves tools that list usable models, price a run before it is made and report spending. Both
 * listing tools take their video models from `clipModels`, so they agree on what can be ordered.
 * An image or video estimate loads the project, narrows it to the shots in scope, lets `priced`
 * work out which of them would be ordered and at what price, and hands the result to `dryRunPlan`.
 * A voice-over estimate leaves earlier with characters and credits. The budget tool sets two
 * separate accounts side by side: the budget stored in the project and the running figures of the
 * purse.
 */
import { z } from 'zod';
import { hundredths } from '../../core/rounding.ts';
import { isEmpty } from '../../film/shots/paidWork.ts';
import { shownBy } from '../../generation/shotGen/history.ts';
import { sumOf } from '../../generation/runs/client.ts';
import { planClips } from '../../generation/runs/clips.ts';
import { planStills } from '../../generation/runs/stills.ts';
import { creditPerChar, estimateCost } from '../../generation/voices/lines.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Project, Shot } from '../../project/records.ts';
import { allModels, allVideoModels, videoAdapterIds } from '../../providers/index.ts';
import { modelOf } from '../../providers/modelChoice.ts';
import { clipPrice, imagePrice } from '../../providers/prices.ts';
import type { VideoModelEntry } from '../../providers/types.ts';
import { configuredProviderIds, configuredServices, loadProviderKey } from '../../settings/keyVault.ts';
import type { Machine } from '../../studio.ts';
import { keepPlan } from '../paidRun.ts';
import { needsImage, needsVideo, needsVoice, resolveScope, scopeSchema } from '../scope.ts';
import { budgetTold, dryRunPlan, unitCostFor, usualClipPrice, type PaidKind } from '../spending.ts';
import { tool, type FilmCall } from '../tool.ts';

/** What can be generated with, what a run would cost, and what was spent. Nothing here spends. */

/** The services of clips that can be ordered from; the first one sells them to whoever has its key for pictures. */
const clipModels = (machine: Machine): VideoModelEntry[] =>
  allVideoModels(videoAdapterIds().filter((id) => id === 'atlas' || loadProviderKey(machine, id)));

/**
 * One entry for each shot that would be ordered, with its price in US dollars. It can be shorter
 * than the list of shots asked for, so count these entries and not the request.
 */
type Priced = { shot: Shot; price: number }[];

/** What each of these shots will cost with a model: clips by their lengths, stills by who can see their references. */
async function priced({ film: { folder }, machine }: FilmCall, proj: Project, wanted: readonly Shot[], op: PaidKind, modelKey: string): Promise<Priced> {
  if (op === 'video') {
    const { def: model } = unitCostFor(op, modelKey);
    // A model that is not `t2v` needs the shot's still, so shots without `src` drop out before
    // planning. With three shots of which one has no still, an `i2v` model plans two and a `t2v`
    // model plans all three.
    const possible = wanted.filter(({ src }) => src || model.mode === 't2v');
    const { orders } = await planClips(machine, { folder, proj }, possible, model, { modelKey });
    // The price follows the seconds the plan settled on for each shot, so two clips of the same
    // model can cost different amounts.
    return orders.map(({ shot, seconds }) => ({ shot, price: clipPrice(model, seconds) }));
  }
  // Called without provider ids, unlike in the listing tool, so the lookup is not narrowed to the
  // configured providers.
  const models = allModels();
  const model = modelOf(models, modelKey);
  // Films may hold one that is listed no more.
  if (!model) return wanted.filter((shot) => !isEmpty(shot)).map((shot) => ({ shot, price: unitCostFor(op, modelKey).cost }));
  const { orders } = await planStills(folder, proj, wanted, { models, model });
  // The price comes from the model on the order, not from the one asked for, since the planner is
  // given the whole catalogue and each order names its own model. Using `model` here would
  // misprice an order that names another.
  return orders.map((order) => ({ shot: order.shot, price: imagePrice(order.model) }));
}

export const modelTools = [
  tool('zemro_list_models', {
    description:
      'The image and video models usable with the API keys of this install: the key to pass to the generators, label, cost per shot in US dollars, ' +
      'whether references are taken, and for video the mode (t2v from text, i2v from the shot’s still, ref2v still plus character photos). Free.',
    schema: {},
    run(_args, { machine }) {
      // Pictures are narrowed by the configured provider ids, while clips go through the key test
      // in `clipModels`. The two lists can therefore cover different services.
      const image = allModels(configuredProviderIds(machine)).map((model) => ({
        key: model.key,
        label: model.label,
        cost: imagePrice(model),
        maxRefs: model.maxRefs,
        requiresReference: model.requiresReference,
        family: model.family,
      }));
      const video = clipModels(machine).map((model) => ({
        key: model.key,
        label: model.label,
        cost: usualClipPrice(model),
        mode: model.mode,
        durations: model.durations ?? [],
        maxRefs: model.maxRefs,
        lastFrame: model.firstLast,
      }));
      // `imageModels` and `videoModels` are counts; the entries themselves are in `image` and
      // `video`.
      return { configuredProviders: configuredServices(machine), imageModels: image.length, videoModels: video.length, image, video };
    },
  }),

  tool('zemro_list_video_models', {
    description:
      'The models you can pass to zemro_generate_video: key, label, family, cost of a clip in US dollars, whether a first frame is needed, resolutions and ' +
      'durations. Models of kie appear only with a kie key. Free.',
    schema: {},
    run(_args, { machine }) {
      const models = clipModels(machine).map((model) => ({
        key: model.key,
        label: model.label,
        family: model.family,
        mode: model.mode,
        cost: usualClipPrice(model),
        needsFirstFrame: model.needsFirstFrame,
        resolutions: model.resolutions,
        durations: model.durations,
      }));
      return { count: models.length, models };
    },
  }),

  tool('zemro_estimate', {
    description:
      'What a run would cost and cover: shot count, unit cost, total and how it sits against the session spend cap. Spends nothing and needs no ' +
      'confirmation. Call it before any generator.',
    schema: {
      op: z.enum(['image', 'video', 'voiceover']),
      modelKey: z.string().optional().describe('For image and video: a key from zemro_list_models.'),
      scope: scopeSchema,
      voiceModel: z.string().optional().describe('For voiceover: "eleven_flash_v2_5" bills at half rate.'),
    },
    async run({ op, modelKey, scope, voiceModel }, call) {
      const { film, purse } = call;
      const project = await loadProject(film.folder);
      // Voice-over is reported in characters and credits, so it returns before the dollar prices
      // and the purse come in. `modelKey` is ignored here; only `voiceModel` changes the rate.
      if (op === 'voiceover') {
        // Lines holding nothing but spaces are dropped after the scope is resolved, so `shots`
        // counts only those with words to speak.
        const shots = resolveScope(project, scope, needsVoice).filter(({ vo }) => vo.trim());
        const { lines, chars, credits } = estimateCost(shots, { creditPerChar: creditPerChar(voiceModel) });
        return {
          op,
          shots: shots.length,
          lines,
          characters: chars,
          estCredits: credits,
          model: voiceModel || 'default',
          note: 'ElevenLabs bills CHARACTERS, not per shot — this is credits, not currency. Nothing was generated.',
        };
      }
      // The schema has to leave `modelKey` optional because voice-over does without it, so image
      // and video check it here. An empty string counts as missing too.
      if (!modelKey) return { error: `modelKey is required for ${op} — call zemro_list_models.` };
      // Only the definition is taken, for its label. The flat unit cost is left aside because
      // `priced` works out a price for each shot.
      const { def } = unitCostFor(op, modelKey);
      const wanted = resolveScope(project, scope, op === 'image' ? needsImage : needsVideo);
      // The plan is kept from all the shots in scope, before `priced` leaves out those that cannot
      // be ordered.
      keepPlan(call, wanted.map(shownBy));
      const each = await priced(call, project, wanted, op, modelKey);
      const prices = each.map(({ price }) => price);
      // `unit` is the dearest single shot, so `unit` times the count can exceed `total`. Prices of
      // 0.20, 0.35 and 0.20 give a unit of 0.35 and a total of 0.75, not 1.05. The leading 0
      // matters when nothing can be ordered: `Math.max` of no values is -Infinity.
      const price = { unit: Math.max(0, ...prices), total: sumOf(prices) };
      const plan = dryRunPlan(purse, project, op, each.map(({ shot }) => shot), price, { model: modelKey, modelLabel: def.label });
      return { ...plan, note: `Estimate only — nothing was generated. Without confirm, zemro_generate_${op} tells the exact plan, with the film’s own model and what is left out.` };
    },
  }),

  tool('zemro_budget', {
    description:
      'What the stills, clips and sheets of the open project have cost so far, in total and per model, without voices, and what this server has ' +
      'spent against its cap. Free.',
    schema: {},
    async run(_args, { film, purse }) {
      const budget = budgetTold((await loadProject(film.folder)).budget);
      // Amounts are rounded only in the answer; the stored budget and the purse keep their own
      // figures. `remaining` is a number when the purse has a cap and the word "unlimited"
      // otherwise, so a reader must accept both.
      return {
        project: { ...budget, total: hundredths(budget.total) },
        session: {
          spent: hundredths(purse.spent),
          cap: purse.limit,
          remaining: purse.cap ? hundredths(purse.left()) : 'unlimited',
        },
        note:
          'Project figures are what ZEMRO recorded when it made stills, clips and the views of sheets. `total` and `byModel` go by its catalogue, and some services charge far ' +
          'more: `estPaid` is the nearest to what was paid, though clips longer than usual and changed clips may have cost more still. Treat it as an ' +
          'estimate, not a provider invoice. Voices are not in it. The session figures count what THIS server spent.',
      };
    },
  }),
];
