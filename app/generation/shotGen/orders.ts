import { picturesToSend, sendingOf, type Missing } from '../../film/prompts/sending.ts';
import { momentsOf } from '../../film/prompts/shotReferences.ts';
import type { Project, Shot } from '../../project/records.ts';
import { ignoresRefs, modelForStill, modelOf, refModels } from '../../providers/modelChoice.ts';
import { isEditOnly, modelTakesRefs } from '../../providers/models.ts';
import type { ImageModelEntry } from '../../providers/types.ts';
import type { StillBatch } from '../types.ts';

/** What is going to be ordered for stills, told before anything is paid. Pages and the main process ask the same. */

export type Order = {
  shot: Shot;
  /** Another than the chosen one where that can't do with the shot's references, or without any. */
  model: ImageModelEntry;
  /** How many pictures the model gets to see. */
  references: number;
  /** How many there would be for a model that looks at any. */
  lost: number;
  /** People whose photos go along, don't fit, and stay out since nobody has tagged them. */
  people: string[];
  noRoom: string[];
  untagged: string[];
  /** The model has nothing to work on, and will refuse. */
  isHopeless: boolean;
};

type Offered = {
  /** Those that can be paid for. */
  models: readonly ImageModelEntry[];
  missing?: Missing;
};

/** The film as it is while a batch runs: later angles of a moment get to see its first, which is made before them. */
function withStills(film: Project, shots: readonly Shot[]): Project {
  const made = new Set(shots);
  const pictured = (shot: Shot): Shot => (made.has(shot) ? { ...shot, src: `still of ${shot.id}` } : shot);
  return {
    ...film,
    acts: film.acts.map((act) => ({
      ...act,
      layers: act.layers.map((layer) => ({ ...layer, shots: layer.shots.map(pictured) })),
    })),
  };
}

type Usual = { models: readonly ImageModelEntry[]; usual: string };

/** What makes a film's pictures, from others or from words, when nobody chooses: its own model, else the user's usual one. */
export function filmsModel({ ai }: Pick<Project, 'ai'>, { models, usual }: Usual, withPictures: boolean): ImageModelEntry | undefined {
  const { key = '', refKey } = ai.image?.modelAnchor ?? {};
  return modelForStill({ models, wanted: [key, usual], refKey, withPictures, mayLeaveFamily: true });
}

/** Who makes a batch: the model that somebody has picked, or those of its film. */
export type Makers = Pick<StillBatch, 'modelKey' | 'refModel' | 'mayLeaveFamily'>;

/**
 * Who makes a batch for which nobody has picked a model. The film's own makes whatever it can, and the others alone are left
 * to one that sees their pictures. A page asks once, so that it orders what it has shown, whatever becomes of the film.
 */
export const filmsMakers = (film: Pick<Project, 'ai'>, offer: Usual): Makers => ({
  modelKey: filmsModel(film, offer, false)?.key ?? '',
  refModel: film.ai.image?.modelAnchor?.refKey ?? '',
  mayLeaveFamily: true,
});

/** What these shots are made with when nobody chooses. */
export function usualModel(
  film: Project,
  shots: readonly Shot[],
  { missing, isLastFrame, ...offer }: Offered & Usual & { isLastFrame?: boolean },
): ImageModelEntry | undefined {
  const later = withStills(film, shots);
  const moments = momentsOf(later);
  const withPictures = shots.some((shot) => picturesToSend(later, shot, missing, moments, isLastFrame) > 0);
  return filmsModel(film, offer, withPictures);
}

type Choice = Offered & {
  model: ImageModelEntry;
  size?: string;
  /** Sends words alone. */
  noRefs?: boolean;
  /** The key of the model that makes pictures from references; the film's own unless somebody chose another family. */
  refModel?: string;
  mayLeaveFamily?: boolean;
};

export function ordersFor(film: Project, shots: readonly Shot[], choice: Choice): Order[] {
  const { key: textKey, refKey } = film.ai.image?.modelAnchor ?? {};
  const { models, model: chosen, size, noRefs, missing, refModel = refKey, mayLeaveFamily } = choice;
  const later = withStills(film, shots);
  const moments = momentsOf(later);
  // Where no model sees pictures, tags would change nothing.
  const isSeen = refModels(models).length > 0;
  return shots.map((shot) => {
    const sendingTo = (model: ImageModelEntry) => sendingOf(later, shot, noRefs ? undefined : model, missing, moments);
    const toChosen = sendingTo(chosen);
    const wish = { models, wanted: [chosen.key], refKey: refModel, textKey, withPictures: toChosen.sent.length > 0, size, mayLeaveFamily };
    const model = modelForStill(wish) ?? chosen;
    const { sent, noRoom, toSend, covered, untagged } = model === chosen ? toChosen : sendingTo(model);
    const references = modelTakesRefs(model) ? sent.length : 0;
    return {
      shot,
      model,
      references,
      lost: references ? 0 : toSend,
      people: references ? covered : [],
      untagged: isSeen ? untagged : [],
      noRoom: references ? noRoom.flatMap(({ name }) => name ?? []) : [],
      isHopeless: isEditOnly(model) && references === 0,
    };
  });
}

type Batch = {
  /** What each shot is made with. */
  orders: Order[];
  /** How many pictures go unseen. */
  lost: number;
  /** Has exactly this made. */
  batch: Omit<StillBatch, 'shots'>;
};

/**
 * A batch as a page shows and orders it. Whoever picks a model that sees no pictures gets that one: another would cost
 * something else.
 */
export function batchOrder(film: Project, shots: readonly Shot[], makers: Makers, { models, missing, size }: Offered & { size?: string }): Batch {
  const model = modelOf(models, makers.modelKey);
  const noRefs = !makers.mayLeaveFamily && ignoresRefs(models, makers.modelKey);
  const orders = model ? ordersFor(film, shots, { ...makers, models, missing, model, size, noRefs }) : [];
  return { orders, lost: orders.reduce((sum, order) => sum + order.lost, 0), batch: { ...makers, size, noRefs } };
}

/** What a model gets to see of a shot besides its words. */
export const shownFor = ({ people, references }: Order): 'people' | 'others' | 'nothing' =>
  people.length ? 'people' : references ? 'others' : 'nothing';

/** The shots of a batch by who makes them, and from what; without those that nobody can make. */
export function sharesOf(orders: readonly Order[]): Order[][] {
  const shares = new Map<string, Order[]>();
  for (const order of orders.filter(({ isHopeless }) => !isHopeless)) {
    const kind = `${order.model.key} ${shownFor(order)}`;
    shares.set(kind, [...(shares.get(kind) ?? []), order]);
  }
  return [...shares.values()];
}

/** The shots of a batch by the people who are missing there for one reason. */
export function byPerson(orders: readonly Order[], namesOf: (order: Order) => readonly string[]): [name: string, orders: Order[]][] {
  const people = new Map<string, Order[]>();
  for (const order of orders) for (const name of namesOf(order)) people.set(name, [...(people.get(name) ?? []), order]);
  return [...people];
}
