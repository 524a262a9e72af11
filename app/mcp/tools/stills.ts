import { z } from 'zod';
import { runStills } from '../../generation/runs/stills.ts';
import { shownBy } from '../../generation/shotGen/history.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { allModels } from '../../providers/index.ts';
import { agentModelKey } from '../../providers/modelAnchor.ts';
import { modelOf } from '../../providers/modelChoice.ts';
import { modelInstead } from '../../providers/modelSwitch.ts';
import { lookStyleSchema, lookWanted } from '../looks.ts';
import { clientOf, confirmSchema, NOTHING_TO_DO, toldOf } from '../paidRun.ts';
import { needsImage, resolveScope, scopeSchema } from '../scope.ts';
import { apiKeyFor, dryRunPlan, unitCostFor } from '../spending.ts';
import { tool } from '../tool.ts';

export const stillTools = [
  tool('zemro_generate_image', {
    description:
      'Generate stills for shots through the app’s own pipeline: same references, prompts and saving as on the board. DEFAULT IS A DRY RUN — without ' +
      'confirm:true it returns the plan and spends nothing. Shots run one after another in document order, so that a beat’s primary image exists ' +
      'before its angle siblings lock to it. Stops when the session spend cap would be crossed. scope:"all" re-bills every shot. Call zemro_estimate ' +
      'first.',
    schema: {
      modelKey: z.string().describe('A key from zemro_list_models. The film’s anchored model family wins unless you give modelReason.'),
      modelReason: z.string().optional().describe('The user’s reason for using another model family than the film’s.'),
      scope: scopeSchema,
      size: z.string().optional().describe('Such as "1920*1080"; omitted = the model’s default.'),
      lookStyle: lookStyleSchema,
      confirm: confirmSchema,
    },
    async run({ modelKey: wanted, modelReason = '', scope, size, lookStyle, confirm }, call) {
      const look = lookWanted(lookStyle);
      const { film, machine, purse } = call;
      const project = await loadProject(film.folder);
      const models = allModels();
      const keyFor = (needsRefs: boolean): string => agentModelKey(models, project, wanted, modelReason, needsRefs);
      const [modelKey, refModel] = [keyFor(false), keyFor(true)];
      const { def, cost } = unitCostFor('image', modelKey);
      // A model that only changes pictures leaves shots without any to a sibling, which may cost more.
      const fromWords = modelInstead(models, modelOf(models, modelKey)!, false, '', size)?.key ?? modelKey;
      const unitCost = Math.max(cost, ...[refModel, fromWords].map((key) => unitCostFor('image', key).cost));
      const shots = resolveScope(project, scope, needsImage);
      if (!confirm) return dryRunPlan(purse, 'image', shots, unitCost, { model: modelKey, modelLabel: def.label });
      if (!shots.length) return NOTHING_TO_DO;

      apiKeyFor(machine, 'image', modelKey);
      const batch = { modelKey, refModel, size, lookStyle: look, shots: shots.map(shownBy) };
      const ran = await runStills(machine, film, batch, clientOf(call));
      return ran.ok ? toldOf(call, { kind: 'image', shots, results: ran.results }) : ran;
    },
  }),
];
