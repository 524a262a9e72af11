import { z } from 'zod';
import { planClips, runClips } from '../../generation/runs/clips.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { clientOf, confirmSchema, NOTHING_TO_DO, toldOf } from '../paidRun.ts';
import { needsVideo, resolveScope, scopeSchema } from '../scope.ts';
import { apiKeyFor, dryRunPlan, nameOf, unitCostFor } from '../spending.ts';
import { tool } from '../tool.ts';
import { lookStyleSchema } from './stills.ts';

export const clipTools = [
  tool('zemro_generate_video', {
    description:
      'Generate clips for shots through the app’s own video pipeline. DEFAULT IS A DRY RUN — without confirm:true it returns the plan and spends ' +
      'nothing. Models of mode i2v and ref2v animate the shot’s still: shots without one are reported as skipped, not billed. Stops when the session ' +
      'spend cap would be crossed.',
    schema: {
      modelKey: z.string().describe('A key from zemro_list_video_models.'),
      scope: scopeSchema,
      duration: z.number().positive().optional().describe('Seconds; omitted = the model’s default.'),
      resolution: z.string().optional(),
      ratio: z.string().optional().describe('Such as "16:9".'),
      generateAudio: z.boolean().optional().describe('Only some models make sound.'),
      lookStyle: lookStyleSchema,
      confirm: confirmSchema,
    },
    async run({ modelKey, scope, confirm, lookStyle = 'auto', ...settings }, call) {
      const { film, machine, purse } = call;
      const { def, cost } = unitCostFor('video', modelKey, settings.duration);
      const wanted = resolveScope(await loadProject(film.folder), scope, needsVideo);
      const isPossible = def.mode === 't2v' ? () => true : ({ src }: { src: string }) => src !== '';
      const shots = wanted.filter(isPossible);
      const without = wanted.filter((shot) => !isPossible(shot)).map(nameOf);
      const extras = {
        model: modelKey,
        modelLabel: def.label,
        mode: def.mode,
        ...(without.length && {
          skippedNoStill: without,
          skippedNote: `${def.mode} animates the shot’s still — these have no image yet. Run zemro_generate_image on them first.`,
        }),
      };
      if (!confirm) return dryRunPlan(purse, 'video', shots, cost, extras);
      if (!shots.length) return { ...extras, ...NOTHING_TO_DO };

      apiKeyFor(machine, 'video', modelKey);
      const { batch } = planClips(shots, def, { ...settings, modelKey, lookStyle });
      const ran = await runClips(machine, film, batch, clientOf(call));
      return ran.ok ? toldOf(call, { kind: 'video', shots, results: ran.results, extras }) : ran;
    },
  }),
];
