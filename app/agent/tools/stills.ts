import { wordsIn } from '../../edits/reading.ts';
import { checkShots, preflightHint, type PreflightResult } from '../../film/checks/preflight.ts';
import { frameNameOf } from '../../film/shape.ts';
import { imageTargets, isEmpty, NOTHING_TO_DRAW, shouldSkipExisting } from '../../film/shots/paidWork.ts';
import { genLog } from '../../generation/genLog.ts';
import { planStills, runStills } from '../../generation/runs/stills.ts';
import { arrivalNotes } from '../../generation/runs/troubles.ts';
import { shownBy } from '../../generation/shotGen/history.ts';
import { byPerson } from '../../generation/shotGen/orders.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Shot } from '../../project/records.ts';
import { codesIn, shotNames } from '../../project/shotNames.ts';
import { modelForAgent } from '../../providers/agentModel.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { defaultImageModel, readSetting } from '../../settings/settings.ts';
import { countRefusal, isGivenUp, REFUSAL_STOP } from '../refusals.ts';
import type { ToolResult } from '../types.ts';
import {
  AFTER_SILENCE, answer, failuresTold, firstOf, inFilm, madeTold, makeForShots, nothing, notBegunTold, notOrderedTold, onFilm, outcome, STOPPED, wantedShots,
  type Made,
} from './paying.ts';

/** How to go on after failures, by what was said of each. */
const AFTER_FAILURES =
  'React by the reason of each failure. A CONTENT REFUSAL: reword that one shot plainer with set_shot_prompt and render it again at most once; ' +
  'refused again, stop and ask the user — never a third wording and never another model, because the SUBJECT is what is refused. ' +
  `${AFTER_SILENCE} A balance, credit or 402 error: tell the user to top up and stop. A model or key error: tell the user and stop. In all other cases ` +
  'never run the same prompt on the same model again unchanged.';

const BLOCKED =
  `BLOCKED after ${REFUSAL_STOP} content refusals this session — re-rendering or switching models will NOT help, the SUBJECT is what the model ` +
  'refuses. Stop and ask the user how to change the scene, or to accept it as is.';

const EMPTY = `${NOTHING_TO_DRAW}. Set one with set_shot_prompt (code OR id), then generate.`;

const UNTAGGED =
  'These shots only name these people, so none of their photos went along and their faces are invented. Tell the user so. Tag whoever is seen there ' +
  '(set_shot_characters, free), and render those shots again only when the user wants it.';

/** A long film has hundreds, and most are alike. */
const FINDINGS_TOLD = 30;

/** What is sure to come out wrong is told before it is paid for. */
const heldBack = (check: PreflightResult): ToolResult => ({
  preflight: check.findings.slice(0, FINDINGS_TOLD),
  ...(check.findings.length > FINDINGS_TOLD && { moreFindings: check.findings.length - FINDINGS_TOLD }),
  checkedShots: check.geprueft,
  certain: check.hoch,
  note:
    `Nothing was generated and nothing was spent. ${check.hoch} problem(s) were found that are certain BEFORE rendering — fixing them now is ` +
    'free, fixing them afterwards means paying for the same shots twice.',
  hint:
    `${preflightHint(check)} When you have fixed them (or decided a finding does not apply to this shot), call generate_images again with ` +
    'ignorePreflight: true and say in one sentence what you changed.',
});

/** What came of a run, as far as it hangs on its pictures. */
function outcomeOf(made: Made, refused: readonly string[], notOrdered: string): ToolResult {
  const { success, failures, skipped, cost } = made;
  const notes = [
    made.isStopped && STOPPED,
    notOrdered,
    notBegunTold(made),
    ...arrivalNotes(success),
    skipped && `${skipped} shot(s) already had an image and were skipped (not re-billed).`,
    refused.length &&
      `${refused.length} shot(s) were BLOCKED (already refused ${REFUSAL_STOP}× this session): ${firstOf(refused)}. Do not try them again — ask ` +
        'the user how to change or accept the scene.',
  ].filter(Boolean);
  return {
    ...madeTold(made),
    ...failuresTold(failures, 200),
    cost,
    ...(notes.length && { note: notes.join(' ') }),
    ...(skipped && { skipped }),
    ...(failures.length && { hint: AFTER_FAILURES }),
    ...(refused.length && { refusalBlocked: refused }),
    ...(success.length && {
      nextStep: 'Call review_shot_images on the shots you just rendered — a result that came back OK is not proof the picture is RIGHT.',
    }),
  };
}

export const generateImages = inFilm(async (input, proj, turn, studio) => {
  const { folder } = turn.ctx;
  const { refusals } = turn.conversation;
  const { scope, codes } = wantedShots(input);
  const models = payableImageModels(studio);
  if (!models.length) return answer({ error: 'No image key is set. Ask the user to add one in Settings → API Keys.' });
  const [named, modelReason] = [wordsIn(input, 'model'), wordsIn(input, 'modelReason')];
  const choice = modelForAgent(models, proj, { named, modelReason, usual: defaultImageModel(studio) });
  if (!choice) {
    const hint = 'Call list_models to see the real model keys (and which take reference images), then pass an exact key.';
    return answer({ error: `No image model matches "${named}". ${hint}` });
  }

  const targets = new Set(imageTargets(proj, scope, codes));
  if (!targets.size) {
    const note = codes.length
      ? `no shots matched those codes (${codes.join(', ')}) — check the exact codes with list_shots.`
      : `nothing to do — no shots match scope "${scope}".`;
    return nothing({ note });
  }
  const shots = boardShots(proj).filter(({ id }) => targets.has(id));
  const nameOf = shotNames(proj);
  const { model, refKey: refModel, isNamed, source, note: modelNote } = choice;
  const objectionTo = (shot: Shot): string | undefined => {
    if (isEmpty(shot)) return EMPTY;
    return isGivenUp(refusals, shot.id) ? BLOCKED : undefined;
  };
  // The card counts what will be ordered, so these stay out whatever becomes of them while it waits.
  const barred = new Map(shots.map((shot) => [shot.id, objectionTo(shot)]));
  const plan = await planStills(folder, proj, shots.filter(({ id }) => !barred.get(id)), {
    models, model, refModel, mayLeaveFamily: !isNamed, noRefs: input.noRefs === true,
  });

  const onlyEdits = `${model.label} only changes pictures, and this shot has none to show it. Name a model that works from words.`;
  for (const { id } of plan.hopeless) barred.set(id, onlyEdits);

  const check = input.ignorePreflight === true ? undefined : checkShots(proj, shots, (shot) => nameOf(shot as Shot).code);
  if (check?.hoch) return nothing(heldBack(check));

  const ratio = frameNameOf(proj, readSetting(studio, 'defaultImageSize'));
  const unphotographed = input.noRefs === true ? [] : byPerson(plan.orders, (order) => order.untagged);
  const untagged = unphotographed.map(([name]) => name);
  const seen = shots.map(shownBy);
  const run = () =>
    onFilm(turn, studio, async (film) => {
      const log = genLog(studio, 'AGENT');
      log(`=== AGENT IMAGE RUN === shots=${shots.length} model=${plan.model.key} scope=${scope}`);
      const refused: string[] = [];
      const made = await makeForShots(film, {
        turn,
        shots: seen,
        hasIt: (shot) => shouldSkipExisting(scope, 'image', shot),
        show: (progress) => {
          studio.send('batch:progress', progress);
          if ('results' in progress || !progress.error || progress.error === BLOCKED) return;
          countRefusal(refusals, progress.shotId, progress.error);
        },
        objection(shot) {
          const objection = barred.get(shot.id) ?? objectionTo(shot);
          if (objection === BLOCKED) refused.push(nameOf(shot).code);
          return objection;
        },
        run: (wanted, client) => runStills(studio, film, { ...plan.batch, shots: wanted }, client),
      });
      if ('error' in made) return { generated: 0, failed: 0, error: made.error };

      const { success, failures, needless, isStopped } = made;
      for (const { code } of needless) log(`${code} | SKIP (already has an image — created since the confirm)`);
      for (const { code, file, model: by } of success) log(`${code} | OK ${file} (model=${by})`);
      for (const { shot, error } of failures) log(`${shot} | FAILED: ${error}`);
      log(`=== AGENT IMAGE RUN DONE === ok=${success.length} fail=${failures.length}${isStopped ? ' (stopped by user)' : ''}`);
      const drawn = new Set(success.map(({ shotId }) => shotId));
      const faceless = unphotographed.flatMap(([name, orders]) => {
        const shown = orders.flatMap(({ shot }) => (drawn.has(shot.id) ? shot : []));
        return shown.length ? `${name}: ${firstOf(codesIn(proj, shown))}` : [];
      });
      // Shots with references may need a sibling of the model.
      const makers = [...new Set(success.map(({ model: by = plan.model.key }) => by))].join(' + ');
      return outcome(success.length, failures, {
        ...outcomeOf(made, refused, notOrderedTold(proj, codes, shots, 'no shot is called so')),
        ...(faceless.length && { untagged: faceless, untaggedNote: UNTAGGED }),
        model: makers || plan.model.key,
        ratio,
        ...(source === 'agent' && { anchored: false }),
        ...(modelNote && { modelNote }),
      });
    });
  const ordered = plan.orders.map(({ shot }) => shot.id);
  // With nothing to pay for there is nothing to agree to.
  if (!ordered.length) return answer(await run());
  const modelSource = plan.model.family === model.family || source === 'unpaid' || source === 'gone' ? source : 'sees-pictures';
  const card = {
    scope, count: ordered.length, ratio, estCost: plan.cost, model: plan.model.key, makers: plan.makers, modelSource, modelNote,
    unseen: plan.unseen.length, untagged,
  };
  return { confirm: { kind: 'images', shotIds: ordered, card, run } };
});
