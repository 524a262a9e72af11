import { refuse, type Refusal } from '../../core/answers.ts';
import { castOf } from '../../film/cast/castTags.ts';
import type { Project, Shot } from '../../project/records.ts';
import { planEdit, waehleEditModell, type EditModelChoice } from '../../providers/imageEdit.ts';
import { agentModelKey, anchorFor } from '../../providers/modelAnchor.ts';
import { modelOf } from '../../providers/modelChoice.ts';
import type { ImageModelEntry } from '../../providers/types.ts';
import { pruefeVersion } from './history.ts';

/** What an edit of a finished still will be, told before anything is paid for. */

type Models = readonly ImageModelEntry[];

type Wish = {
  shot: Shot;
  /** What is to be changed. */
  instruction: string;
  /** An earlier still of the shot that is changed in place of the one it shows. */
  baseVersion: string;
  model: string;
  /** Why the user wants another family of models than the film's. */
  modelReason: string;
  withCharacterRefs: boolean;
};

export type EditPlan = {
  ok: true;
  model: ImageModelEntry;
  modelSource: 'named' | 'anchor' | 'anchor-cannot-edit' | 'cheapest';
  /** The words exactly as they are sent. */
  prompt: string;
  /** Paths as the film stores them. */
  base: string;
  references: string[];
};

/** The film's own model if it can change a picture, else the cheapest that can; whoever names one gets that or none. */
function chooseEditModel(film: Project, models: Models, wanted: string, modelReason: string): EditModelChoice {
  const anchor = anchorFor(film);
  const choice = waehleEditModell(models, agentModelKey(models, film, wanted, modelReason, true), anchor);
  if (wanted) return choice;
  if ('error' in choice) return waehleEditModell(models, '', anchor);
  return anchor.key ? { key: choice.key, warum: 'anchor' } : choice;
}

export function planShotEdit(film: Project, models: Models, wish: Wish): EditPlan | Refusal {
  const { shot, instruction, baseVersion } = wish;
  const version = baseVersion ? pruefeVersion(shot, baseVersion) : undefined;
  if (version?.ok === false) return version;
  const plan = planEdit({ shot, instruction, baseImage: version?.path });
  if (!plan.ok) return plan;
  const choice = chooseEditModel(film, models, wish.model, wish.modelReason);
  if ('error' in choice) return refuse(choice.error);
  return {
    ok: true,
    model: modelOf(models, choice.key)!,
    modelSource: choice.warum,
    prompt: plan.anweisung,
    base: plan.basis,
    references: wish.withCharacterRefs ? [...new Set(castOf(film, shot).flatMap((person) => person.references))] : [],
  };
}
