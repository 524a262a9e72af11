import { refuse, type Refusal } from '../../../../core/answers.ts';
import { same } from '../../../../project/merge.ts';
import type { Dialog } from '../../common/dialog.ts';
import { othersWorkArrived } from '../persistence/disk.ts';

/**
 * The fields of dialogs for paid work that the film has filled in. They show what others write there, except where their
 * user has changed them: what is paid for has to be what could be read there.
 */

type Value = string | boolean;
/** The names of the film's words, and the selectors of their fields. */
export type Fields<Words> = Readonly<Record<keyof Words, string>>;
type Filled<Words> = Dialog<{ opened?: Words }>;

const fieldOf = ({ element }: Dialog, selector: string): HTMLInputElement => element.querySelector(selector)!;
const valueOf = ({ type, checked, value }: HTMLInputElement): Value => (type === 'checkbox' ? checked : value.trim());

function fill(field: HTMLInputElement, value: Value): void {
  if (typeof value === 'boolean') field.checked = value;
  else field.value = value;
  // Some are there only once the film says something in them.
  if (value) field.closest('label')?.removeAttribute('hidden');
}

export const readFields = <Words extends object>(dialog: Dialog, fields: Fields<Words>): Words =>
  Object.fromEntries(Object.entries<string>(fields).map(([name, selector]) => [name, valueOf(fieldOf(dialog, selector))])) as Words;

const open = new Map<Dialog, () => void>();

othersWorkArrived.follow(() => {
  for (const [dialog, follow] of open) {
    if (dialog.isOpen()) follow();
    else open.delete(dialog);
  }
});

/** `wordsNow` reads them from the film, unless what they are for is gone; `show` follows with everything that is no field. */
export function followFilm<Words extends object>(dialog: Filled<Words>, fields: Fields<Words>, wordsNow: () => Words | undefined, show: () => void): void {
  dialog.data.opened = readFields(dialog, fields);
  let before = wordsNow();
  open.set(dialog, () => {
    const now = wordsNow();
    if (!now || !before) return;
    const opened = dialog.data.opened!;
    for (const name of Object.keys(fields) as (keyof Words)[]) {
      if (same(now[name], before[name])) continue;
      const field = fieldOf(dialog, fields[name]);
      const isUntouched = same(valueOf(field), opened[name]);
      if (isUntouched) fill(field, now[name] as Value);
      opened[name] = isUntouched ? (valueOf(field) as Words[keyof Words]) : now[name];
    }
    before = now;
    show();
  });
}

const CHANGED = 'Something here has changed in the meantime. Please look again: nothing was ordered.';

/** Refuses an order once its dialog says something else than at the click. */
export const stillSays = <Words extends object>(dialog: Dialog, fields: Fields<Words>, words: Words): { ok: true } | Refusal =>
  same(readFields(dialog, fields), words) ? { ok: true } : refuse(CHANGED);
