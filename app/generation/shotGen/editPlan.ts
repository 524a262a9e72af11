import { refuse, type Refusal } from '../../core/answers.ts';
import { refCapFor } from '../../film/prompts/refSlots.ts';
import { castPhotos } from '../../film/prompts/shotReferences.ts';
import type { Project, Shot } from '../../project/records.ts';
import { modelForAgent } from '../../providers/agentModel.ts';
import { istEditModell, planEdit } from '../../providers/imageEdit.ts';
import { modelForStill } from '../../providers/modelChoice.ts';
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
  named: string;
  /** Why the user wants another family of models than the film's. */
  modelReason: string;
  /** The user's own for films without one. */
  usual: string;
  withCharacterRefs: boolean;
};

type EditSource = 'named' | 'anchor' | 'anchor-cannot-edit' | 'unpaid' | 'gone' | 'default' | 'cheapest';

export type EditPlan = {
  ok: true;
  model: ImageModelEntry;
  modelSource: EditSource;
  modelNote: string;
  /** The words exactly as they are sent. */
  prompt: string;
  /** Paths as the film stores them. */
  base: string;
  references: string[];
};

type Choice = { ok: true; model: ImageModelEntry; source: EditSource; note: string };

/** The film's own model if it can change a picture, else the cheapest that can; whoever names one gets its like or none. */
function chooseEditModel(film: Project, models: Models, wish: Wish): Choice | Refusal {
  if (!models.some(istEditModell)) return refuse('no edit-capable image model is available — it needs a provider key (Settings → API Keys)');
  const agent = modelForAgent(models, film, wish);
  if (!agent) return refuse(`No image model matches "${wish.named}". Call list_models, then pass an exact key.`);
  const { model: asked, refKey, isNamed, source, note } = agent;
  const model = modelForStill({ models, wanted: [asked.key], refKey, withPictures: true, mayLeaveFamily: !isNamed })!;
  if (!istEditModell(model)) {
    return refuse(
      `model "${model.key}" cannot edit an existing picture — it is a text-to-image model and would ignore the base ` +
        'image and invent a new one. Pick an edit model.',
    );
  }
  const isOwn = model.family === asked.family || model.key === refKey;
  const byItself = (): EditSource => {
    if (source === 'unpaid' || source === 'gone') return source;
    if (source === 'anchor') return isOwn ? 'anchor' : 'anchor-cannot-edit';
    return isOwn ? 'default' : 'cheapest';
  };
  return { ok: true, model, source: isNamed ? 'named' : byItself(), note };
}

export function planShotEdit(film: Project, models: Models, wish: Wish): EditPlan | Refusal {
  const { shot, instruction, baseVersion } = wish;
  const version = baseVersion ? pruefeVersion(shot, baseVersion) : undefined;
  if (version?.ok === false) return version;
  const plan = planEdit({ shot, instruction, baseImage: version?.path });
  if (!plan.ok) return plan;
  const choice = chooseEditModel(film, models, wish);
  if (!choice.ok) return choice;
  return {
    ok: true,
    model: choice.model,
    modelSource: choice.source,
    modelNote: choice.note,
    prompt: plan.anweisung,
    base: plan.basis,
    // The base takes one of the places.
    references: wish.withCharacterRefs ? castPhotos(film, shot, refCapFor(choice.model) - 1).map(({ path }) => path) : [],
  };
}
