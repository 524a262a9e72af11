import { answering, messageOf, refuse } from '../../core/answers.ts';
import { startOf, textOrEmpty } from '../../core/values.ts';
import { nextColour } from '../../film/cast/colours.ts';
import { takeIn } from '../../film/cast/joining.ts';
import { sheetIn } from '../../film/cast/sheetPictures.ts';
import { pointless } from '../../net/orders.ts';
import type { Film } from '../../project/films.ts';
import { changeProject } from '../../project/projectFile/index.ts';
import type { Location } from '../../project/records.ts';
import type { Machine } from '../../studio.ts';
import type { Purse } from '../runs/client.ts';
import type { Losses } from '../runs/inTurn.ts';
import { makeSheet, type Keeper } from './index.ts';
import { forgetSheets } from './kept.ts';
import { forgetOpenSheets, hasView, noteOpenSheet, openSheet, planSheet, type SheetCall } from './plan.ts';
import type { SheetAnswer, SheetInFilm, SheetProgress } from './types.ts';

const LONGEST_NAME = 60;

type Client = {
  /** What the film is to know somebody new by. */
  newId?: string;
  signal?: AbortSignal;
  purse?: Purse;
  lost?: Losses;
  /** Of sheets that are ordered together, those that are whole wait for the others, or the same call would buy them again. */
  isOneOfSeveral?: boolean;
  onProgress(step: SheetProgress): void;
};

/**
 * Leaves somebody one picture of each view of their newest sheet, and none of earlier ones once it is whole: two sheets of
 * one person would show two faces. The files stay.
 */
const replaceEarlier = (folder: string, id: string, references: readonly string[], isWhole: boolean): Promise<void> =>
  changeProject(folder, ({ characters, locations }) => {
    const newest = sheetIn(references[0]!);
    const owner: Location | undefined = [...characters, ...locations].find((one) => one.id === id);
    if (owner) owner.references = owner.references.filter((path) => references.includes(path) || !sheetIn(path) || (!isWhole && sheetIn(path) !== newest));
  });

/**
 * Makes a sheet for somebody of the cast, or for a place, who have it from their first view on. It goes to whom it is
 * made for, else to whoever waits for pictures under the name that a model gives them, else to somebody new.
 */
export const makeSheetInFilm = (
  machine: Machine,
  film: Film,
  order: SheetCall,
  { newId = crypto.randomUUID().slice(0, 16), signal, purse, lost, isOneOfSeveral, onProgress }: Client,
): Promise<({ ok: true } & SheetInFilm) | Extract<SheetAnswer, { ok: false }>> =>
  answering(async () => {
    const { folder } = film;
    const plan = await planSheet(folder, order);
    if (!plan.ok) return plan;
    const { views, seedImage, joins, call, wish, count } = plan;
    if (!count && joins) {
      await forgetOpenSheets(folder, [call]);
      return refuse(`The same call has made the sheet of ${plan.owner!.name} already. Once more makes a new one.`);
    }
    const isPlace = order.kind === 'location';
    const nameFrom = (look: string): string => startOf(textOrEmpty(order.name).trim() || look || (isPlace ? 'Location' : 'Character'), LONGEST_NAME);
    /** Whose it is, as soon as that is certain. */
    let { owner } = plan;
    let isNoted = joins !== undefined;
    let unsaved: string | undefined;
    let gone: Error | undefined;
    const keeper: Keeper = async ({ name: look, description, references }) => {
      const record = { id: owner?.id ?? newId, name: nameFrom(look), description: description || textOrEmpty(order.concept), references };
      try {
        const { id, name, description: told } = await changeProject(folder, ({ characters, locations }) => {
          const isThere = (isPlace ? locations : characters).some((one) => one.id === record.id);
          if (owner && !isThere) throw (gone = pointless('It was deleted meanwhile.'));
          return isPlace ? takeIn(locations, record) : takeIn(characters, { ...record, color: nextColour(characters.length), lora: null });
        });
        owner = { id, name };
        unsaved = undefined;
        if (!isNoted) await noteOpenSheet(folder, isPlace ? 'location' : 'character', { call, wish, owner: id, sheet: sheetIn(references[0]!)!, views }, told);
        isNoted = true;
      } catch (error) {
        unsaved = messageOf(error);
        throw error;
      }
    };
    const sheet = await makeSheet(machine, film, { ...order, views, seedImage }, onProgress, { signal, keeper, purse, lost, joins });
    if (!sheet.ok) return sheet;
    const { references, results } = sheet;
    if (unsaved === undefined && owner) {
      await forgetSheets(folder, references);
      const open = await openSheet(folder, sheetIn(references[0]!)!);
      const isWhole = results.every((result) => 'path' in result) && (open?.views ?? []).every((view) => hasView(references, view));
      await replaceEarlier(folder, owner.id, references, isWhole);
      if (isWhole && open && !isOneOfSeveral) await forgetOpenSheets(folder, [open.call]);
    }
    // The next one may well be made.
    return { ...sheet, name: owner?.name ?? nameFrom(sheet.name), ...(gone && { endedBy: undefined }), ...(unsaved !== undefined && { unsaved }) };
  });
