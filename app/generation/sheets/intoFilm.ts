import { answering, messageOf } from '../../core/answers.ts';
import { startOf, textOrEmpty } from '../../core/values.ts';
import { nextColour } from '../../film/cast/colours.ts';
import { pointless } from '../../net/orders.ts';
import type { Film } from '../../project/films.ts';
import { changeProject } from '../../project/projectFile/index.ts';
import type { Machine } from '../../studio.ts';
import type { Purse } from '../runs/client.ts';
import { makeSheet, type Keeper } from './index.ts';
import { forgetSheets } from './kept.ts';
import type { Sheet, SheetAnswer, SheetProgress, SheetWish } from './types.ts';

const LONGEST_NAME = 60;

export type SheetInFilm = Sheet & {
  /** Why the pictures, which are paid for, are nobody's. */
  unsaved?: string;
};

type Client = {
  /** Whoever wrote the look names them otherwise. */
  name?: string;
  /** What the film knows them by. */
  id?: string;
  signal?: AbortSignal;
  purse?: Purse;
  onProgress(step: SheetProgress): void;
};

/** Makes a sheet for somebody new of the cast, or for a new place, who stand in the film from their first view on. */
export const makeSheetInFilm = (
  machine: Machine,
  film: Film,
  wish: SheetWish,
  { name: wanted, id = crypto.randomUUID().slice(0, 16), signal, purse, onProgress }: Client,
): Promise<({ ok: true } & SheetInFilm) | Extract<SheetAnswer, { ok: false }>> =>
  answering(async () => {
    const isPlace = wish.kind === 'location';
    const nameFrom = (look: string): string => startOf(wanted || look || (isPlace ? 'Location' : 'Character'), LONGEST_NAME);
    let isThere = false;
    let unsaved: string | undefined;
    let gone: Error | undefined;
    const keeper: Keeper = async ({ name, description, references }) => {
      const record = { id, name: nameFrom(name), description: description || textOrEmpty(wish.concept), references };
      try {
        await changeProject(film.folder, ({ characters, locations }) => {
          const stored = (isPlace ? locations : characters).find((one) => one.id === id);
          if (stored) stored.references = references;
          else if (isThere) throw (gone = pointless('It was deleted meanwhile.'));
          else if (isPlace) locations.push(record);
          else characters.push({ ...record, color: nextColour(characters.length), lora: null });
        });
        isThere = true;
        unsaved = undefined;
      } catch (error) {
        unsaved = messageOf(error);
        throw error;
      }
    };
    const sheet = await makeSheet(machine, film, wish, onProgress, { signal, keeper, purse });
    if (!sheet.ok) return sheet;
    if (unsaved === undefined) await forgetSheets(film.folder, sheet.references);
    // The next one may well be made.
    return { ...sheet, name: nameFrom(sheet.name), ...(gone && { endedBy: undefined }), ...(unsaved !== undefined && { unsaved }) };
  });
