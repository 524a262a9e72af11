import { z } from 'zod';
import { hundredths } from '../../core/rounding.ts';
import { nonEmptyTexts, startOf } from '../../core/values.ts';
import { namingNone } from '../../film/shots/paidWork.ts';
import { isTurned, settleClip, sizesBehind } from '../../generation/clipWish.ts';
import { lengthsTold, planClips, runClips } from '../../generation/runs/clips.ts';
import { LIPSYNC_KEY, LIPSYNC_MODEL, lipsyncResolution, runLipsync, speakingShots, speakingTold } from '../../generation/runs/lipsync.ts';
import { arrivalNotes, namedForTools, troublesOf } from '../../generation/runs/troubles.ts';
import { shownBy } from '../../generation/shotGen/history.ts';
import { videoAdapterIdsForUser } from '../../generation/videoChoice.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { codesIn, refuseNamesakes } from '../../project/shotNames.ts';
import { allVideoModels } from '../../providers/index.ts';
import { clipPrice } from '../../providers/prices.ts';
import { lookStyleSchema, lookWanted } from '../looks.ts';
import { confirmSchema, endOf, keepPlan, NOTHING_TO_DO, runAsPlanned, toldOf } from '../paidRun.ts';
import { needsVideo, resolveScope, scopeSchema } from '../scope.ts';
import { apiKeyFor, dryRunPlan, standOf, unitCostFor } from '../spending.ts';
import { tool } from '../tool.ts';

export const clipTools = [
  tool('zemro_generate_video', {
    description:
      'PAID. Generate clips for shots through the app’s own video pipeline. DEFAULT IS A DRY RUN — without confirm:true it returns the plan and spends ' +
      'nothing. Models of mode i2v and ref2v animate the shot’s still: shots without one are reported as skipped, not billed. Stops when the session ' +
      'spend cap would be crossed.',
    schema: {
      modelKey: z.string().describe('A key from zemro_list_video_models.'),
      scope: scopeSchema,
      duration: z.number().min(0).optional().describe('Seconds, one of the model’s durations; omitted = as long as each shot and its line need.'),
      resolution: z.string().optional(),
      ratio: z.string().optional().describe('Such as "16:9"; omitted = the shape of each still.'),
      generateAudio: z.boolean().optional().describe('Only some models make sound.'),
      lookStyle: lookStyleSchema,
      confirm: confirmSchema,
    },
    async run({ modelKey, scope, confirm, lookStyle, generateAudio, ...wished }, call) {
      const look = lookWanted(lookStyle);
      const { film, machine, purse } = call;
      const { def } = unitCostFor('video', modelKey);
      const project = await loadProject(film.folder);
      const wanted = resolveScope(project, scope, needsVideo);
      const isPossible = def.mode === 't2v' ? () => true : ({ src }: { src: string }) => src !== '';
      const shots = wanted.filter(isPossible);
      const without = codesIn(project, wanted.filter((shot) => !isPossible(shot)));
      const source = { folder: film.folder, proj: project };
      const sizes = await sizesBehind(machine, source, shots, def.mode, wished.ratio);
      const settled = settleClip(def, wished, sizes, allVideoModels(videoAdapterIdsForUser(machine)));
      if (settled.error !== undefined) return { error: settled.error };
      const { settings } = settled;
      const plan = await planClips(machine, source, shots, def, { ...settings, generateAudio, modelKey, lookStyle: look });
      const extras = {
        model: modelKey,
        modelLabel: def.label,
        mode: def.mode,
        seconds: lengthsTold(plan),
        resolution: settings.resolution,
        ratio: settings.ratio,
        ...(isTurned(settings.ratio, sizes) && {
          ratioNote: 'Some of these stills are upright where this ratio is wide, or the other way round. Leave it out unless the user has asked for it.',
        }),
        ...(without.length && {
          skippedNoStill: without,
          skippedNote: `${def.mode} animates the shot’s still — these have no image yet. Run zemro_generate_image on them first.`,
        }),
      };
      const unit = Math.max(0, ...plan.orders.map(({ seconds }) => clipPrice(def, seconds)));
      if (!confirm) {
        keepPlan(call, plan.batch.shots);
        return dryRunPlan(purse, project, 'video', shots, { unit, total: plan.price }, extras);
      }
      if (!shots.length) return { ...extras, ...NOTHING_TO_DO };

      apiKeyFor(machine, 'video', modelKey);
      const ran = await runAsPlanned(call, plan.batch.shots, (seen, client) => runClips(machine, film, { ...plan.batch, shots: seen }, client));
      return ran.ok ? toldOf(call, { kind: 'video', shots, results: ran.results, extras }) : ran;
    },
  }),

  tool('zemro_lipsync_shots', {
    description:
      'PAID. Animate a talking head on Atlas Cloud’s InfiniteTalk: the shot’s still drives the face, its own voice-over audio drives the mouth; a shot is ready only ' +
      'with both. On a dialogue shot one face would speak every line, so without `shots` only those are taken in which one person is seen to ' +
      'speak and whose clip doesn’t do so yet. DEFAULT IS A DRY RUN — without confirm:true it lists the ready shots and the cost. The previous clip is kept as a version.',
    schema: {
      shots: z.array(z.string()).optional().describe('Shot codes or ids; omitted = every ready shot with one speaker that doesn’t speak its recording yet.'),
      resolution: z.enum(['480p', '720p']).optional().describe('Default 720p.'),
      prompt: z.string().optional().describe('Extra direction for the talking head.'),
      confirm: confirmSchema,
    },
    asOne: ({ resolution, ...rest }) => ({ ...rest, resolution: lipsyncResolution(resolution) }),
    async run({ shots: listed, resolution: wanted, prompt, confirm }, call) {
      const { film, machine, purse } = call;
      const names = nonEmptyTexts(listed);
      const resolution = lipsyncResolution(wanted);
      const project = await loadProject(film.folder);
      const unclear = refuseNamesakes(project, names);
      if (unclear) return { error: unclear };
      const { ready: shots, speaking } = await speakingShots(film.folder, project, names);
      const spoken = speakingTold(project, speaking);
      if (!shots.length) {
        return {
          ready: 0,
          note: names.length
            ? 'none of those shots have BOTH a still and a voice-over of their present words yet — generate the voice-over and image first.'
            : spoken || 'no shots are ready — a shot needs the spoken line of one person who is seen in it, its generated voice-over audio, AND a still image.',
        };
      }
      const without = namingNone(project, names, shots);
      const notReady = without.length > 0 && { notReady: without };
      const { cost: unitCost } = LIPSYNC_MODEL;
      const estCost = hundredths(shots.length * unitCost);
      if (!confirm) {
        keepPlan(call, shots.map(shownBy));
        return {
          dryRun: true,
          op: 'lipsync',
          shots: shots.length,
          codes: codesIn(project, shots),
          ...notReady,
          ...(spoken && { leftOut: spoken }),
          resolution,
          unitCost,
          estCost,
          ...standOf(purse),
          note: `DRY RUN — pass confirm:true to spend ~${estCost} lip-syncing ${shots.length} shot(s). The previous clip is kept as a version.`,
        };
      }
      apiKeyFor(machine, 'video', LIPSYNC_KEY);
      const before = purse.spent;
      const wish = { resolution, prompt: startOf(prompt ?? '', 500) || undefined };
      const ran = await runAsPlanned(call, shots.map(shownBy), (seen, client) => runLipsync(machine, film, { ...wish, shots: seen }, client));
      if (!ran.ok) return ran;
      const results = await namedForTools(film.folder, ran.results);
      const { success, beyondLimit } = results;
      const { failures, skipped } = await troublesOf(film.folder, results);
      const notes = arrivalNotes(success);
      return {
        generated: success.length,
        failed: failures.length,
        ...notReady,
        cost: hundredths(purse.spent - before),
        resolution,
        ...endOf(call, { kind: 'video', shots, results }),
        ...(beyondLimit && { stoppedAtSpendCap: beyondLimit }),
        ...(failures.length && { failures }),
        ...(skipped && { skipped, skippedMeanwhile: 'Somebody gave these shots a clip of their own meanwhile. Ask the user before you replace it.' }),
        ...(notes.length && { notes }),
        spentThisSession: hundredths(purse.spent),
      };
    },
  }),
];
