import { answering, messageOf } from '../../core/answers.ts';
import { hasExtension, STILL_EXTS } from '../../core/mediaExtensions.ts';
import { startOf, textOrEmpty } from '../../core/values.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { nextColour } from '../../film/cast/colours.ts';
import { takeIn } from '../../film/cast/joining.ts';
import { isCoverSheet } from '../../film/prompts/shotReferences.ts';
import { pointless } from '../../net/orders.ts';
import type { Film } from '../../project/films.ts';
import { changeProject, loadProject } from '../../project/projectFile/index.ts';
import type { Location } from '../../project/records.ts';
import type { Machine } from '../../studio.ts';
import type { Purse } from '../runs/client.ts';
import type { Losses } from '../runs/inTurn.ts';
import { makeSheet, type Keeper } from './index.ts';
import { forgetSheets, isOfSheet } from './kept.ts';
import type { SheetAnswer, SheetInFilm, SheetProgress, SheetWish } from './types.ts';

const LONGEST_NAME = 60;

type Client = {
  /** Whoever wrote the look names them otherwise. */
  name?: string;
  /** Whom it is made for, or what the film is to know somebody new by. */
  id?: string;
  signal?: AbortSignal;
  purse?: Purse;
  lost?: Losses;
  onProgress(step: SheetProgress): void;
};

/** The first picture of somebody that was there before any sheet: that is what they look like. */
async function ownPhoto(folder: string, { references }: Location): Promise<string | undefined> {
  for (const path of references) {
    if (!isOfSheet(path) && !isCoverSheet(path) && hasExtension(path, STILL_EXTS) && (await mediaFile(folder, path, 'picture'))) return path;
  }
  return undefined;
}

/** Two sheets of one person would show two faces. The files of the earlier one stay. */
const replaceEarlier = (folder: string, id: string, references: readonly string[]): Promise<void> =>
  changeProject(folder, ({ characters }) => {
    const person = characters.find((one) => one.id === id);
    if (person) person.references = person.references.filter((path) => references.includes(path) || !isOfSheet(path));
  });

/**
 * Makes a sheet for somebody of the cast, or for a place, who have it from their first view on. It goes to whom it is
 * made for, else to whoever waits for pictures under this name, else to somebody new.
 */
export const makeSheetInFilm = (
  machine: Machine,
  film: Film,
  wish: SheetWish,
  { name: wanted, id = crypto.randomUUID().slice(0, 16), signal, purse, lost, onProgress }: Client,
): Promise<({ ok: true } & SheetInFilm) | Extract<SheetAnswer, { ok: false }>> =>
  answering(async () => {
    const isPlace = wish.kind === 'location';
    const known = isPlace ? undefined : (await loadProject(film.folder)).characters.find((one) => one.id === id);
    const seedImage = wish.seedImage || (known && (await ownPhoto(film.folder, known)));
    const nameFrom = (look: string): string => startOf(wanted || look || (isPlace ? 'Location' : 'Character'), LONGEST_NAME);
    /** Whose it is, as soon as that is certain. */
    let owner: Location | undefined = known;
    let unsaved: string | undefined;
    let gone: Error | undefined;
    const keeper: Keeper = async ({ name: look, description, references }) => {
      const record = { id: owner?.id ?? id, name: nameFrom(look), description: description || textOrEmpty(wish.concept), references };
      try {
        owner = await changeProject(film.folder, ({ characters, locations }) => {
          const isThere = (isPlace ? locations : characters).some((one) => one.id === record.id);
          if (owner && !isThere) throw (gone = pointless('It was deleted meanwhile.'));
          return isPlace ? takeIn(locations, record) : takeIn(characters, { ...record, color: nextColour(characters.length), lora: null });
        });
        unsaved = undefined;
      } catch (error) {
        unsaved = messageOf(error);
        throw error;
      }
    };
    const sheet = await makeSheet(machine, film, { ...wish, seedImage }, onProgress, { signal, keeper, purse, lost });
    if (!sheet.ok) return sheet;
    const { references, results } = sheet;
    if (unsaved === undefined) {
      await forgetSheets(film.folder, references);
      const isWhole = results.every((result) => 'path' in result);
      if (owner && isWhole) await replaceEarlier(film.folder, owner.id, references);
    }
    // The next one may well be made.
    return { ...sheet, name: owner?.name ?? nameFrom(sheet.name), ...(gone && { endedBy: undefined }), ...(unsaved !== undefined && { unsaved }) };
  });
