import { hexId } from '../../app/core/ids.ts';
import type { Given } from '../../app/edits/types.ts';
import type { Dict } from '../../app/core/values.ts';
import { normalizeProject } from '../../app/project/normalForm/index.ts';
import type { LoadedProject } from '../../app/project/records.ts';

/** A loaded film with one layer of shots in each act, for what can be asked of films. */
export const filmOfActs = (acts: Dict[][], more: Dict = {}): LoadedProject => {
  const named = acts.map((shots, index) => ({ id: `act${index || ''}`, layers: [{ id: `layer${index || ''}`, shots }] }));
  return Object.assign(normalizeProject({ ...more, acts: named }), { _rev: '' });
};

export const filmOf = (shots: Dict[], more: Dict = {}): LoadedProject => filmOfActs([shots], more);

/** What a door knows. */
export const given = (more: Partial<Given> = {}): Given => ({
  selectedShotIds: [], presets: [], models: [], videoModels: [], voices: [], cutStyles: [], luts: [], projectImages: [],
  stamp: () => 'now',
  newId: hexId,
  ...more,
});
