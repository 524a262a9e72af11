import type { Project, Shot } from '../../../../project/records.ts';
import { isEditOnly, modelTakesRefs } from '../../../../providers/models.ts';
import { modelInstead } from '../../../../providers/modelSwitch.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { sendingOf } from '../stills/single/sending.ts';

/** What a batch is going to order, told before anything is paid. */

export type Order = {
  shot: Shot;
  /** A sibling of the chosen one where that can't do with the shot's references, or without any. */
  model: ImageModelEntry;
  /** How many pictures the model gets to see. */
  references: number;
  /** People whose photos don't fit. */
  noRoom: string[];
  /** The model has nothing to work on, and will refuse. */
  isHopeless: boolean;
};

/** The film as it is while a batch runs: later angles of a moment get to see its first, which is made before them. */
function withStills(film: Project, shots: readonly Shot[]): Project {
  const made = new Set(shots);
  const pictured = (shot: Shot): Shot => (made.has(shot) && !shot.src ? { ...shot, src: `still of ${shot.id}` } : shot);
  return {
    ...film,
    acts: film.acts.map((act) => ({
      ...act,
      layers: act.layers.map((layer) => ({ ...layer, shots: layer.shots.map(pictured) })),
    })),
  };
}

export function ordersFor(
  film: Project,
  shots: readonly Shot[],
  models: readonly ImageModelEntry[],
  chosen: ImageModelEntry,
  noRefs: boolean,
  missing?: ReadonlySet<string>,
): Order[] {
  const later = withStills(film, shots);
  const anchored = film.ai.image?.modelAnchor?.refKey;
  return shots.map((shot) => {
    const sendingTo = (model: ImageModelEntry) => sendingOf(later, shot, noRefs ? undefined : model, missing);
    const model = modelInstead(models, chosen, sendingTo(chosen).sent.length > 0, anchored) ?? chosen;
    const { sent, noRoom } = sendingTo(model);
    const references = modelTakesRefs(model) ? sent.length : 0;
    return {
      shot,
      model,
      references,
      noRoom: references ? noRoom.flatMap(({ name }) => name ?? []) : [],
      isHopeless: isEditOnly(model) && references === 0,
    };
  });
}
