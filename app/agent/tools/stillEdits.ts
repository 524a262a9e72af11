import { resolve } from 'node:path';
import { CANCELLED, messageOf, refuse } from '../../core/answers.ts';
import { startOf } from '../../core/values.ts';
import { instructionIn, wordsIn } from '../../edits/reading.ts';
import { boughtForGone } from '../../generation/runs/homeless.ts';
import { editPicture } from '../../generation/shotGen/edit.ts';
import { planShotEdit } from '../../generation/shotGen/editPlan.ts';
import { UNMATCHED } from '../../generation/shotGen/history.ts';
import type { GenProgress } from '../../generation/types.ts';
import { shotMeant, shotNames } from '../../project/shotNames.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { defaultImageModel } from '../../settings/settings.ts';
import { countRefusal, isGivenUp, REFUSAL_STOP } from '../refusals.ts';
import { assetsChanged } from './changing.ts';
import { AFTER_SILENCE, answer, inFilm, onFilm } from './paying.ts';

const AFTER_REFUSAL =
  'This is a CONTENT REFUSAL — the model refuses the SUBJECT, not the wording. Reword plainer with the instruction and try AT MOST ONCE more; if ' +
  'refused again, STOP and ask the user how to change or accept the scene. Do NOT switch models to get around a refusal.';
const AFTER_FAILURE =
  `Tell the user WHAT failed and WHY. An out-of-credit / balance error → the account has no funds; say so and STOP. ${AFTER_SILENCE}`;

export const editShotImage = inFilm(async (input, proj, turn, studio) => {
  const { folder } = turn.ctx;
  const { refusals } = turn.conversation;
  const name = wordsIn(input, 'shot') || wordsIn(input, 'code');
  if (!name) return answer({ error: 'Name the shot to edit, e.g. code: "S11" (get exact codes from list_shots).' });
  const { shot, error: unclear } = shotMeant(proj, name);
  if (!shot) return answer({ error: unclear });
  const instruction = instructionIn(input);
  const baseVersion = wordsIn(input, 'baseVersion');
  const plan = planShotEdit(proj, payableImageModels(studio), {
    shot,
    instruction,
    baseVersion,
    named: wordsIn(input, 'model'),
    modelReason: wordsIn(input, 'modelReason'),
    usual: defaultImageModel(studio),
    withCharacterRefs: input.withCharacterRefs === true,
  });
  if (!plan.ok) return answer({ error: plan.error });
  const { model: { key: modelKey, cost, provider }, modelSource, modelNote } = plan;
  const apiKey = loadProviderKey(studio, provider);

  const { id } = shot;
  const { code } = shotNames(proj)(shot);
  const adopted = input.adopt !== false;
  const run = () =>
    onFilm(turn, studio, async (film) => {
      if (isGivenUp(refusals, id)) {
        return {
          edited: 0,
          failed: 1,
          refusalBlocked: [code],
          error: `BLOCKED after ${REFUSAL_STOP} content refusals this session`,
          hint:
            `This shot was refused ${REFUSAL_STOP}× for content this session. Re-editing or switching models will NOT help — ask the user how to ` +
            'change the scene, or to accept it as is.',
        };
      }
      const onProgress = (step: GenProgress): void => {
        studio.send('image:progress', { ...step, shotId: id });
        turn.emit({ done: 0, total: 1, ...step, type: 'progress' });
      };
      const order = {
        apiKey, modelKey, cost, instruction, shot, base: baseVersion ? resolve(folder, plan.base) : undefined, replaceShot: adopted,
        size: wordsIn(input, 'size') || undefined,
        references: plan.references.map((path) => resolve(folder, path)),
      };
      const made = await editPicture(studio.web, film, order, { signal: turn.signal, onProgress }).catch((error: unknown) => refuse(messageOf(error)));
      if (!made.ok) {
        if (made.error === CANCELLED) return { edited: 0, skipped: true, note: 'stopped by user' };
        const { error, relativePath: file, bought } = { relativePath: undefined, bought: undefined, ...made };
        if (bought) boughtForGone.tell({ folder, shotId: id, bought });
        if (file) return { edited: 0, failed: 1, error: `edited and PAID FOR but could not be written to the project: ${error}`, file };
        const hint = countRefusal(refusals, id, error) ? AFTER_REFUSAL : AFTER_FAILURE;
        return { edited: 0, failed: 1, error: startOf(error, 300), hint };
      }
      turn.emit(assetsChanged('images', [id]));
      const { isVersion, letGo, isUnmatched } = made;
      const isShown = adopted && !isVersion;
      const look = isShown ? `review_shot_images for ${code}` : `read_reference_image with \`path\` "${made.relativePath}"`;
      return {
        edited: 1,
        shot: code,
        file: made.relativePath,
        model: made.modelLabel,
        adopted: isShown,
        previousKept: true,
        cost,
        ...(modelNote && { modelNote }),
        note: [
          isShown && 'Edited and set as the shot image. The previous picture is kept as a version — use_shot_version puts it back.',
          adopted && isVersion && 'Edited, but the shot was given another picture meanwhile, which stays. The edit is one of its versions — use_shot_version shows it.',
          !adopted && 'Edited and kept as a version WITHOUT changing the shot image. Adopt it with use_shot_version.',
          letGo && `Its ${letGo.join(' and ')} belonged to the old picture, so the shot has let go of it: it is kept as a version, and a new one is to be made.`,
          isUnmatched && UNMATCHED,
        ].filter(Boolean).join(' '),
        nextStep: `Call ${look} and LOOK at it: an edit model can change more than it was asked to.`,
      };
    });
  const card = { scope: 'shots', count: 1, estCost: cost, model: modelKey, modelSource, modelNote };
  return { confirm: { kind: 'images', shotIds: [id], card, run } };
});
