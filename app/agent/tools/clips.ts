import { asText, startOf } from '../../core/values.ts';
import { namesIn, wordsIn } from '../../edits/reading.ts';
import { shotHasImage, shouldSkipExisting, videoTargets } from '../../film/shots/paidWork.ts';
import { canMake, isTurned, settleClip, sizesBehind } from '../../generation/clipWish.ts';
import { genLog } from '../../generation/genLog.ts';
import { lengthsTold, planClips, runClips } from '../../generation/runs/clips.ts';
import { LIPSYNC_KEY, LIPSYNC_MODEL, lipsyncResolution, runLipsync, speakingShots, speakingTold } from '../../generation/runs/lipsync.ts';
import { arrivalNotes } from '../../generation/runs/troubles.ts';
import { shownBy } from '../../generation/shotGen/history.ts';
import { videoAdapterIdsForUser, videoKeyForConfigured } from '../../generation/videoChoice.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { shotNames } from '../../project/shotNames.ts';
import { allVideoModels, splitModelKey, videoModelDefForKey, videoProviderForModelKey } from '../../providers/index.ts';
import { pickVideoModel } from '../../providers/modelNames.ts';
import type { VideoModelEntry } from '../../providers/types.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import { readSetting } from '../../settings/settings.ts';
import type { Studio } from '../../studio.ts';
import {
  AFTER_SILENCE, answer, failuresTold, firstOf, inFilm, madeTold, makeForShots, nothing, notBegunTold, notOrderedTold, onFilm, outcome, STOPPED, wantedShots,
  type Made,
} from './paying.ts';

/** The model that the user's words mean, else the usual one, at a service there is a key for. */
function chooseModel(studio: Studio, wanted: string, isAble: (model: VideoModelEntry) => boolean): string {
  const usual = readSetting(studio, 'defaultVideoModel');
  const named = splitModelKey(usual).providerId;
  const offered = videoAdapterIdsForUser(studio);
  const preferred = [named, 'atlas'].find((id) => offered.includes(id)) ?? offered[0];
  if (!wanted) return videoKeyForConfigured(studio, usual, preferred);
  // One that nobody has a key for is refused by its name.
  return pickVideoModel(allVideoModels(offered), wanted, preferred, isAble) || pickVideoModel(allVideoModels(), wanted);
}

const AFTER_FAILURES =
  'Tell the user WHAT failed and WHY, quoting the `error` of each failure. An out-of-credit, balance, payment or quota error (402, "insufficient"): the ' +
  'video account has no funds — tell the user to top it up and stop. A content or moderation refusal: soften the motion with set_shot_motion and ' +
  `animate only that shot again, once. ${AFTER_SILENCE} A missing still: the shot needs an image first. ` +
  'Never report a plain "failed".';

const unmoved = (codes: readonly string[]): string =>
  `${codes.length} clip(s) had NO motion direction (${firstOf(codes)}) and were animated generically from the still. A specific action or camera move that ` +
  'the user asked for did NOT reach the video model: set it with set_shot_motion and animate only that shot again. Do not report these clips as ' +
  'fulfilling a specific motion request.';

/** The outcome in the record of paid work. */
function noteEnd(log: (line: string) => void, run: string, { success, failures, skipped, isStopped }: Made): void {
  for (const { shot, error } of failures) log(`${shot} | FAILED: ${error}`);
  const more = [skipped && ` skip=${skipped}`, isStopped && ' (stopped by user)'].filter(Boolean).join('');
  log(`=== ${run} DONE === ok=${success.length} fail=${failures.length}${more}`);
}

export const generateVideos = inFilm(async (input, proj, turn, studio) => {
  const { folder } = turn.ctx;
  const { scope, codes } = wantedShots(input);
  const targets = new Set(videoTargets(proj, scope, codes));
  const shots = boardShots(proj).filter(({ id }) => targets.has(id));
  const wished = { duration: Number.parseFloat(asText(input.duration)) || 0, resolution: wordsIn(input, 'resolution'), ratio: wordsIn(input, 'ratio') };
  const sizes = await sizesBehind(studio, { folder, proj }, shots, 'i2v', wished.ratio);
  const wanted = wordsIn(input, 'model');
  const modelKey = chooseModel(studio, wanted, (one) => canMake(one, wished, sizes));
  const model = videoModelDefForKey(modelKey);
  const provider = videoProviderForModelKey(modelKey);
  if (!model || !provider) {
    if (!wanted) return answer({ error: `Unknown video model: ${modelKey}` });
    return answer({
      error:
        `No video model matches "${wanted}". Call list_video_models to see the real video models (Seedance 2.0 / Seedance 2.0 Fast / Kling / Veo / ` +
        'Hailuo), cheapest first — the list carries no price and you must not quote one — then pass a name or key — or just say "best", "fastest" or ' +
        '"cheapest".',
    });
  }
  if (!loadProviderKey(studio, provider.id)) {
    return answer({ error: `${model.label} needs a key for ${provider.label}, and there is none. Ask the user to add it in Settings → API Keys.` });
  }

  if (!targets.size) {
    const note = codes.length
      ? `no shots with an image matched those codes (${codes.join(', ')}) — a shot needs a still before it can become a clip; check the codes with list_shots.`
      : `nothing to do — no shots with an image match scope "${scope}" (a shot needs a still before it can become a clip).`;
    return nothing({ note });
  }
  const settled = settleClip(model, wished, sizes, allVideoModels(videoAdapterIdsForUser(studio)));
  if (settled.error !== undefined) return answer({ error: settled.error });
  const { settings } = settled;
  const plan = await planClips(studio, { folder, proj }, shots, model, { ...settings, modelKey, readsStills: true });
  const { resolution, ratio } = settings;
  const isUnmoved = ({ motionPrompt = '' }: { motionPrompt?: string }): boolean => !motionPrompt.trim();
  const nameOf = shotNames(proj);
  const unmovedShots = shots.filter(isUnmoved).map((shot) => nameOf(shot).code);

  const shotIds = [...targets];
  const { shots: seen } = plan.batch;
  const run = () =>
    onFilm(turn, studio, async (film) => {
      const log = genLog(studio, 'AGENT-VIDEO');
      log(`=== AGENT VIDEO RUN === shots=${shotIds.length} model=${modelKey} res=${resolution} ratio=${ratio ?? 'as the still'}`);
      const made = await makeForShots(film, {
        turn,
        shots: seen,
        hasIt: (shot) => shouldSkipExisting(scope, 'video', shot),
        show: (progress) => studio.send('video:batchProgress', progress),
        objection: (shot) => (shotHasImage(shot) ? undefined : 'no still to animate — generate the shot image first'),
        run: (wanted, client) => runClips(studio, film, { ...plan.batch, shots: wanted }, client),
      });
      if ('error' in made) return { generated: 0, failed: 0, error: made.error };

      const { success, failures, skipped, cost, isStopped } = made;
      noteEnd(log, 'AGENT VIDEO RUN', made);
      const clips = new Set(success.map(({ shotId }) => shotId));
      const now = await loadProject(folder).then(boardShots, () => []);
      const noMotion = now.filter((shot) => clips.has(shot.id) && isUnmoved(shot)).map((shot) => nameOf(shot).code);
      const notes = [
        isStopped && STOPPED,
        notOrderedTold(proj, codes, shots, 'no shot is called so, or it has no still to animate'),
        notBegunTold(made),
        ...arrivalNotes(success),
        skipped && `${skipped} shot(s) already had a clip and were skipped (not re-billed).`,
        noMotion.length && unmoved(noMotion),
      ].filter(Boolean);
      return outcome(success.length, failures, {
        ...madeTold(made),
        ...failuresTold(failures),
        cost,
        model: modelKey,
        seconds: lengthsTold(plan),
        resolution,
        ...(ratio && { ratio }),
        ...(notes.length && { note: notes.join(' ') }),
        ...(skipped && { skipped }),
        ...(noMotion.length && { noMotion }),
        ...(success.length && {
          nextStep:
            'Call review_shot_media on the shots you just animated — a run that returned OK is not proof that a usable clip exists (it can be silent, half ' +
            'the planned length, or not on disk at all).',
        }),
        ...(failures.length && { hint: AFTER_FAILURES }),
      });
    });
  const card = {
    scope, count: shotIds.length, estCost: plan.cost, model: modelKey, seconds: lengthsTold(plan), resolution, ratio, isTurned: isTurned(ratio, sizes),
    noMotion: unmovedShots.length, noMotionShots: unmovedShots.slice(0, 12),
  };
  return { confirm: { kind: 'videos', shotIds, card, run } };
});

const AFTER_LIPSYNC_FAILURES =
  'Tell the user WHAT failed and WHY, quoting the `error` of each failure. An out-of-credit, balance or quota error: the Atlas account has no funds — say so ' +
  'and stop. A missing still or recording: generate the image or the voice-over first. ' +
  `${AFTER_SILENCE} Never report a bare failure.`;

export const lipsyncShots = inFilm(async (input, proj, turn, studio) => {
  const { folder } = turn.ctx;
  if (!loadProviderKey(studio, 'atlas')) {
    return answer({ error: 'No Atlas API key set — lip-sync runs on Atlas (Settings → API Keys).' });
  }
  const codes = namesIn(input, 'shots');
  const { ready, speaking } = await speakingShots(folder, proj, codes);
  const spoken = speakingTold(proj, speaking);
  const seen = ready.map(shownBy);
  const shotIds = seen.map(({ id }) => id);
  if (!shotIds.length) {
    const note = codes.length
      ? 'none of those shots have BOTH a still and a voice-over of their present words yet — lip-sync needs both. Generate the voice-over and the image first.'
      : spoken || 'no shots are ready to lip-sync — a shot needs the spoken line of ONE person who is seen in it, its generated voice-over audio, AND a still image (generate voice-overs first).';
    return nothing({ note });
  }
  const resolution = lipsyncResolution(input.resolution);
  const prompt = startOf(asText(input.prompt), 500) || undefined;

  const run = () =>
    onFilm(turn, studio, async (film) => {
      const log = genLog(studio, 'AGENT-LIPSYNC');
      log(`=== AGENT LIPSYNC RUN === shots=${shotIds.length} res=${resolution}`);
      const made = await makeForShots(film, {
        turn,
        shots: seen,
        show: (progress) => studio.send('video:batchProgress', progress),
        run: (wanted, client) => runLipsync(studio, film, { shots: wanted, resolution, prompt }, client),
      });
      if ('error' in made) return { generated: 0, failed: 0, error: made.error };
      const { success, failures, cost, isStopped } = made;
      noteEnd(log, 'AGENT LIPSYNC', made);
      const done = `${success.length} shot(s) now lip-synced — the previous clip is kept as a video version (restore it any time).`;
      const notOrdered = notOrderedTold(proj, codes, ready, 'no shot is called so, or it lacks a still or a recording of its present words');
      const note = [isStopped && STOPPED, notOrdered, notBegunTold(made), ...arrivalNotes(success), !failures.length && done, spoken].filter(Boolean).join(' ');
      return outcome(success.length, failures, {
        ...madeTold(made),
        ...failuresTold(failures),
        cost,
        resolution,
        ...(note && { note }),
        ...(failures.length && { hint: AFTER_LIPSYNC_FAILURES }),
      });
    });
  const card = { scope: codes.length ? 'shots' : 'all', count: shotIds.length, estCost: shotIds.length * LIPSYNC_MODEL.cost, model: LIPSYNC_KEY, resolution };
  return { confirm: { kind: 'videos', shotIds, card, run } };
});
