import type { Answer, Refusal } from '../../core/answers.ts';
import type { AddedPhotos, CastScan, CharacterWish, ExportedCast, SavedCharacter, TakenOver, TakeOverWish } from '../../generation/cast/types.ts';
import type { KeptSheet, SheetInFilm, SheetWish, Unfinished } from '../../generation/sheets/types.ts';
import type { Coverage, CoverageWish } from '../../generation/types.ts';
import type { Character } from '../../project/records.ts';
import { request } from './channel.ts';

/** Why it failed is not always told. */
type Done = { ok: boolean; error?: string };

/** People, their sheets, and coverage angles. */
export const CAST_REQUESTS = {
  listCharacters: request<() => Character[]>('characters:list'),
  saveCharacter: request<(character: CharacterWish) => SavedCharacter>('characters:save'),
  deleteCharacter: request<(id: string) => Done>('characters:delete'),
  saveContextBible: request<(text: string) => Answer>('context:saveBible'),
  pickCharacterRef: request<(id: string) => AddedPhotos>('characters:pickReference'),
  pickCharSourceProject: request<() => CastScan | { ok: true; cancelled: true }>('characters:pickSourceProject'),
  importCharsFromProject: request<(wish: TakeOverWish) => TakenOver>('characters:importFromProject'),
  removeCharacterRef: request<(id: string, path: string) => Done>('characters:removeReference'),
  exportCharacterSheet: request<(whose?: { charId?: string }) => ExportedCast>('characters:exportSheet'),
  generateCharacterSheet: request<(wish: SheetWish) => Answer<SheetInFilm> | (Refusal & { unfinished: Unfinished })>('ai:generateCharacterSheet'),
  cancelCharacterSheet: request<() => { ok: true }>('ai:cancelCharacterSheet'),
  listKeptSheets: request<() => KeptSheet[]>('characters:keptSheets'),
  dropKeptSheet: request<(references: string[]) => Answer>('characters:dropKeptSheet'),
  generateCoverageAngles: request<(wish: CoverageWish) => Coverage>('ai:generateCoverageAngles'),
};
