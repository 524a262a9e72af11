import { same } from '../../../../project/merge.ts';
import { changesSince } from '../../common/changesSince.ts';
import { alsoRender } from '../render.ts';
import { S, shotIdx, type DeskShot } from '../state.ts';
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
  if (!(control instanceof HTMLTextAreaElement)) return control?.setAttribute('aria-checked', String(value));
  control.value = String(value);
  // Some fields are there only once the film says something in them.
  if (value) control.closest('div[hidden]')?.removeAttribute('hidden');
}

export function followFilm<T extends Values>(sheet: Sheet<T & { opened: T; readonly shotId: string }>, valuesOf: (shot: DeskShot) => T): void {
  const { data } = sheet;
  follow = () => {
    const shot = S.shots[shotIdx(data.shotId)];
    if (!shot || !sheet.isOpen()) return;
    const now = valuesOf(shot);
    const news = newsFor<T>(data, data.opened, now);
    Object.assign(data, news);
    data.opened = { ...data.opened, ...now };
    for (const [key, value] of Object.entries(news)) show(sheet, key, value as string | boolean);
  };
}
