import { recast } from '../../../../film/shots/shotChoices.ts';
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

type Value = string | boolean | number | string[];
type Values = Readonly<Record<string, Value>>;

let follow = (): void => undefined;

alsoRender(() => follow());

/** Whether its user has typed or chosen something that is in no film yet. */
export const isEdited = <T extends object>({ opened, ...now }: { opened: T }): boolean => Object.keys(changesSince(now, opened)).length > 0;

/** What a field is to show. Of a list, such as the cast, both may have changed entries of their own. */
function joined(shown: Value, opened: Value, now: Value): Value {
  if (Array.isArray(shown) && Array.isArray(opened) && Array.isArray(now)) return recast(now, opened, shown);
  return same(shown, opened) ? now : shown;
}

function newsFor<T extends Values>(shown: T, opened: T, now: T): Partial<T> {
  const news = Object.entries(now).map(([key, value]) => [key, joined(shown[key]!, opened[key]!, value)] as const);
  return Object.fromEntries(news.filter(([key, value]) => !same(value, shown[key]))) as Partial<T>;
}

function show({ element }: Sheet, key: string, value: Value): void {
  if (key === 'cameraType') return lightChip('sh-cam', String(value));
  const control = element.querySelector<HTMLTextAreaElement | HTMLButtonElement>(`#sh-${key}`);
  if (!(control instanceof HTMLTextAreaElement)) return control?.setAttribute('aria-checked', String(value));
  control.value = String(value);
  // Some fields are there only once the film says something in them.
  if (value) control.closest('div[hidden]')?.removeAttribute('hidden');
}

type OfShot<T> = Sheet<T & { opened: T; readonly shotId: string }>;

/** `draw` shows what is no field, such as the picture. */
export function followFilm<T extends Values>(sheet: OfShot<T>, valuesOf: (shot: DeskShot) => T, draw?: (shot: DeskShot) => void): void {
  const { data } = sheet;
  follow = () => {
    const shot = S.shots[shotIdx(data.shotId)];
    if (!shot || !sheet.isOpen()) return;
    const now = valuesOf(shot);
    const news = newsFor<T>(data, data.opened, now);
    Object.assign(data, news);
    data.opened = { ...data.opened, ...now };
    for (const [key, value] of Object.entries(news)) show(sheet, key, value as Value);
    draw?.(shot);
  };
}
