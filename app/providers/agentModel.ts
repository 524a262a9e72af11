import type { Loose, Project } from '../project/records.ts';
import { allModels, modelDefForKey } from './index.ts';
import { anchorFor, capabilityEntry, familyOf, overrideDecision } from './modelAnchor.ts';
import { modelForStill, payableModel } from './modelChoice.ts';
import { resolveModelKey } from './modelNames.ts';
import type { ImageModelEntry } from './types.ts';

/** The image model that the assistant or an outside agent has settled on, before it is known what there is to show it. */

export type AgentWish = {
  /** As loosely as people name models. */
  named?: string;
  /** Why the user wants another family of models than the film's. */
  modelReason?: string;
  /** The user's own for films without one. */
  usual: string;
};

export type AgentModel = {
  model: ImageModelEntry;
  /** Makes pictures from others, as `modelForStill` takes it. */
  refKey: string;
  /** It is the one that was named. */
  isNamed: boolean;
  /** 'agent' passes over the film's own model, 'named' is chosen for a film without one; 'unpaid' and 'gone' tell why the film's own can't be had. */
  source: 'agent' | 'named' | 'anchor' | 'default' | 'unpaid' | 'gone';
  /** For the agent to pass on. */
  note: string;
};

const withoutKey = (name: string): string => `There is no key for the image model "${name}".`;
const gone = (name: string): string => `The image model "${name}" no longer exists.`;

/** Nothing where the name means no model at all and the film has none of its own, or where no model can be paid for. */
export function modelForAgent(
  models: readonly ImageModelEntry[],
  film: Loose<Project> | null | undefined,
  { named = '', modelReason, usual }: AgentWish,
): AgentModel | undefined {
  const stored = anchorFor(film);
  const own = payableModel(models, stored.key);
  const refKey = payableModel(models, stored.refKey)?.key ?? '';
  const requested = resolveModelKey(named, models, allModels());
  const isUnpaid = !requested && resolveModelKey(named, allModels()) !== '';
  if (named.trim() && !requested && !isUnpaid && !own) return undefined;

  const decision = overrideDecision({
    catalog: models.map(capabilityEntry),
    anchor: own && { key: own.key, refKey, family: familyOf(own) },
    requested: requested || (isUnpaid ? '' : named),
    modelReason,
  });
  const model = payableModel(models, decision.key) ?? modelForStill({ models, wanted: [usual], withPictures: false });
  if (!model) return undefined;
  const isNamed = requested === model.key;
  const isOther = isNamed && ![own?.key, refKey].includes(model.key);
  const isChosen = isNamed && !decision.anchored;
  const withoutOwn = stored.key ? (modelDefForKey(stored.key) ? 'unpaid' : 'gone') : 'default';
  const source = isChosen ? (stored.key ? 'agent' : 'named') : own ? 'anchor' : withoutOwn;
  const missing = [
    ...(stored.key && !own ? [withoutOwn === 'unpaid' ? withoutKey(stored.key) : gone(stored.key)] : []),
    ...(isUnpaid ? [withoutKey(named.trim())] : []),
  ];
  const notes = missing.length ? [...missing, 'Another one is used instead.'] : [];
  return { model, refKey: isOther ? '' : refKey, isNamed, source, note: [...notes, decision.note].filter(Boolean).join(' ') };
}

export type Painters = { front: ImageModelEntry; others: ImageModelEntry; note: string };

/** Who makes the first view of a sheet from words, and who makes the others from that; a name that means no model is told. */
export function paintersForAgent(
  models: readonly ImageModelEntry[],
  film: Loose<Project> | null | undefined,
  { namedForOthers = '', ...wish }: AgentWish & { namedForOthers?: string },
): Painters | { unknown: string } {
  const first = modelForAgent(models, film, wish);
  if (!first) return { unknown: wish.named ?? '' };
  const second = namedForOthers ? modelForAgent(models, film, { ...wish, named: namedForOthers }) : first;
  if (!second) return { unknown: namedForOthers };
  return {
    front: modelForStill({ models, wanted: [first.model.key], withPictures: false, mayLeaveFamily: !first.isNamed })!,
    others: modelForStill({ models, wanted: [second.model.key], refKey: second.refKey, withPictures: true, mayLeaveFamily: true })!,
    note: [...new Set([first.note, second.note])].filter(Boolean).join(' '),
  };
}
