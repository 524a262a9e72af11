/** Sources from outside the film that were picked last: a call that names none takes the same again, without a dialog. */
type Picked = { script: string; people: string; places: string };

const picked = new WeakMap<object, Picked>();

export function pickedBefore(studio: object): Picked {
  const known = picked.get(studio) ?? { script: '', people: '', places: '' };
  picked.set(studio, known);
  return known;
}
