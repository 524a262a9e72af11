import { z } from 'zod';
import { uid } from '../../core/ids.ts';
import { hundredths } from '../../core/rounding.ts';
import { makeSheetInFilm } from '../../generation/sheets/intoFilm.ts';
import type { SheetKind } from '../../generation/sheets/types.ts';
import { viewsOf } from '../../generation/sheets/views.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Project } from '../../project/records.ts';
import { allModels } from '../../providers/index.ts';
import { agentModelKey } from '../../providers/modelAnchor.ts';
import { modelOf } from '../../providers/modelChoice.ts';
import { resolveModelKey } from '../../providers/modelNames.ts';
import { cheapestOf, isTextToImage } from '../../providers/models.ts';
import { modelInstead } from '../../providers/modelSwitch.ts';
import type { ImageModelEntry } from '../../providers/types.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import { confirmSchema } from '../paidRun.ts';
import { apiKeyFor, beyondCap, standOf, unitCostFor } from '../spending.ts';
import { tool, type Tool } from '../tool.ts';

/** The model that a loose name means; without a name the cheapest that needs no picture. */
function modelNamed(models: readonly ImageModelEntry[], name = ''): string {
  if (name.trim()) {
    const key = resolveModelKey(name, models);
    if (!key) throw new Error(`No image model matches "${name.trim()}". Call zemro_list_models, then pass an exact key.`);
    return key;
  }
  const cheapest = cheapestOf(models.filter(isTextToImage));
  if (!cheapest) throw new Error('No text-to-image model is configured.');
  return cheapest.key;
}

type Wish = { model?: string; editModel?: string; modelReason?: string };

/** Who makes the first view, and who makes the others from it: the film's own models, unless the user has said why not. */
function paintersFor(film: Project, { model, editModel, modelReason = '' }: Wish): { front: string; others: string } {
  const models = allModels();
  const own = (key: string, needsRefs: boolean): string => agentModelKey(models, film, key, modelReason, needsRefs);
  const asked = own(model ? modelNamed(models, model) : '', false) || modelNamed(models, model);
  // The first view has no picture to be made from.
  const front = modelInstead(models, modelOf(models, asked)!, false)?.key ?? asked;
  return { front, others: own(editModel ? modelNamed(models, editModel) : asked, true) };
}

const KINDS = Object.freeze({
  character: {
    nothing: 'Describe the character, or give a seedImage.',
    description:
      'Build a multi-view model sheet of one person and save it as a new character of the open project: one canonical description, the front view, then ' +
      'all other views made from that. Every view becomes a reference that later images lock the face to. DEFAULT IS A DRY RUN — without confirm:true it ' +
      'returns the plan and spends nothing.',
  },
  location: {
    nothing: 'Describe the room/location, or give a seedImage.',
    description:
      'Build the same empty room from several camera positions and save it as a new location of the open project: the fix for a set that drifts between ' +
      'shots. Every view becomes a reference. DEFAULT IS A DRY RUN — without confirm:true it returns the plan and spends nothing.',
  },
});

const schema = {
  concept: z.string().optional().describe('Short description of the character or room; may be left out when seedImage is given.'),
  name: z.string().optional().describe('The name to save it under; a language model proposes one when it is left out.'),
  views: z.array(z.string()).optional().describe('The views to render; the usual set when left out. Only the first 10 are used.'),
  modelReason: z.string().optional().describe('The user’s reason for using a model outside the film’s family.'),
  model: z.string().optional().describe('The text-to-image model of the first view (a key or a loose name).'),
  editModel: z.string().optional().describe('The reference/edit model of the other views.'),
  seedImage: z.string().optional().describe('An existing image, project-relative or absolute, used as the first view.'),
  size: z.string().optional(),
  confirm: confirmSchema,
};

const sheetTool = (kind: SheetKind): Tool =>
  tool(`zemro_generate_${kind}_sheet`, {
    description: KINDS[kind].description,
    schema,
    async run({ name = '', views: wanted, size, confirm, ...wish }, { film, machine, purse, stopped }) {
      const [concept, seedImage] = [wish.concept?.trim() ?? '', wish.seedImage?.trim() ?? ''];
      if (!concept && !seedImage) return { error: KINDS[kind].nothing };
      const views = viewsOf(kind, wanted);
      const { front, others } = paintersFor(await loadProject(film.folder), wish);
      const [first, other] = [front, others].map((key) => unitCostFor('image', key).cost) as [number, number];
      const price = (seedImage ? 0 : first) + (views.length - 1) * other;
      const estCost = hundredths(price);
      if (!confirm) {
        return {
          dryRun: true,
          op: `${kind}_sheet`,
          name: name.trim() || concept.slice(0, 40),
          views,
          frontKey: views[0],
          model: front,
          editModel: others,
          estCost,
          ...standOf(purse),
          note:
            `DRY RUN — pass confirm:true to spend ~${estCost} generating a ${kind} sheet: Claude locks the description, then ${views.length} view(s) ` +
            `(front + reference-locked others) become the ${kind}’s references.`,
        };
      }
      if (!purse.covers(price)) return beyondCap(purse, `this sheet (~${estCost})`);
      for (const key of [front, others]) apiKeyFor(machine, 'image', key);
      if (!loadApiKey(machine)) {
        return {
          error:
            'No Anthropic (Claude) key is configured in the ZEMRO app — the sheet needs Claude to lock the identity. Add it in Settings → API Keys.',
        };
      }

      const before = purse.spent;
      const order = { kind, concept, views, seedImage, size, modelKey: front, editModelKey: others };
      const client = { name: name.trim(), id: uid(), signal: stopped, purse, onProgress: () => undefined };
      const sheet = await makeSheetInFilm(machine, film, order, client);
      if (!sheet.ok) return sheet;
      const { results, references, unsaved } = sheet;
      // One that was paid for and got lost is named here alone.
      const failures = results.filter((result) => 'error' in result);
      const failed = failures.length;
      const made = results.length - failed;
      const told = {
        kind,
        name: sheet.name,
        views: made,
        failedViews: failed,
        ...(failed && { failures }),
        references: references.length,
        cost: hundredths(purse.spent - before),
        spentThisSession: hundredths(purse.spent),
      };
      if (unsaved !== undefined) {
        return { ok: false, error: `The images were made, but the ${kind} could not be saved: ${unsaved}`, ...told, files: references };
      }
      const word = kind === 'location' ? 'Location' : 'Character';
      const cover = references.length > made ? ' (plus a composed cover sheet)' : '';
      return { ...told, note: `${word} "${sheet.name}" created with ${made} reference view(s)${failed ? `, ${failed} failed` : ''}${cover}.` };
    },
  });

export const sheetTools = [sheetTool('character'), sheetTool('location')];
