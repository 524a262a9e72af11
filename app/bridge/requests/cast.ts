import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import type { Coverage, CoverageWish } from '../../generation/types.ts';
import { request, type Ask } from './channel.ts';

/** People, their sheets, and coverage angles. */
export const CAST_REQUESTS = {
  listCharacters: request<Ask>('characters:list'),
  saveCharacter: request<(character: Dict) => Answer<Dict>>('characters:save'),
  deleteCharacter: request<(id: string) => Answer<Dict>>('characters:delete'),
  saveContextBible: request<(text: string) => Answer>('context:saveBible'),
  pickCharacterRef: request<(id: string) => Answer<Dict>>('characters:pickReference'),
  pickCharSourceProject: request<Ask>('characters:pickSourceProject'),
  importCharsFromProject: request<Ask>('characters:importFromProject'),
  removeCharacterRef: request<(id: string, path: string) => Answer<Dict>>('characters:removeReference'),
  exportCharacterSheet: request<Ask>('characters:exportSheet'),
  generateCharacterSheet: request<Ask>('ai:generateCharacterSheet'),
  cancelCharacterSheet: request<Ask>('ai:cancelCharacterSheet'),
  generateCoverageAngles: request<(wish: CoverageWish) => Coverage>('ai:generateCoverageAngles'),
};
