import { alsoRender } from '../render.ts';
import { same } from '../../common/film/merge.ts';
import { changesSince } from '../writing/patches.ts';
import { lightChip } from './controls.ts';
import type { Sheet } from './frame.ts';

/**
 * An open sheet shows what others write into the film, except where its user has changed it: what is paid for has to be
 * what could be read there.
 */

type Values = Readonly<Record<string, string | boolean>>;

let follow = (): void => undefined;

alsoRender(() => follow());

/** Whether its user has typed or chosen something that is in no film yet. */
export const isEdited = <T extends object>({ opened, ...now }: { opened: T }): boolean => Object.keys(changesSince(now, opened)).length > 0;

/** What was changed by others alone. */
function newsFor<T extends Values>(shown: T, opened: T, now: T): Partial<T> {
  return Object.fromEntries(
    Object.entries(now).filter(([key, value]) => !same(value, opened[key]) && same(shown[key], opened[key])),
  ) as Partial<T>;
}

function show({ element }: Sheet, key: string, value: string | boolean): void {
  if (key === 'cameraType') return lightChip('sh-cam', String(value));
  const control = element.querySelector<HTMLTextAreaElement | HTMLButtonElement>(`#sh-${key}`);
  if (control instanceof HTMLTextAreaElement) control.value = String(value);
  else control?.setAttribute('aria-checked', String(value));
}

/** `read` answers the sheet's values as the film has them now, or nothing once their shot is gone. */
export function followFilm<T extends Values>(sheet: Sheet<T & { opened: T }>, read: () => T | undefined): void {
  follow = () => {
    const now = sheet.isOpen() ? read() : undefined;
    if (!now) return;
    const { data } = sheet;
    const news = newsFor<T>(data, data.opened, now);
    Object.assign(data, news);
    data.opened = { ...data.opened, ...now };
    for (const [key, value] of Object.entries(news)) show(sheet, key, value as string | boolean);
  };
}
