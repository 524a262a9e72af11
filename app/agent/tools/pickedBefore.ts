import type { Studio } from '../../studio.ts';

/** Sources from outside the film that were picked last: a call that names none takes the same again, without a dialog. */
type Picked = { script: string; people: string; places: string };

const picked = new WeakMap<object, Picked>();

/** Each sign-in picks anew: the next user must not be handed the films of the one before. */
export function pickedBefore(studio: Pick<Studio, 'session'>): Picked {
  const who = studio.session.current ?? studio;
  const known = picked.get(who) ?? { script: '', people: '', places: '' };
  picked.set(who, known);
  return known;
}
