import type { Given } from '../../app/edits/types.ts';
import type { Dict } from '../../app/core/values.ts';
import { normalizeProject } from '../../app/project/normalForm/index.ts';
import type { LoadedProject } from '../../app/project/records.ts';

/** A loaded film of one layer, for what can be asked of films. */
export const filmOf = (shots: Dict[], more: Dict = {}): LoadedProject =>
  Object.assign(normalizeProject({ ...more, acts: [{ id: 'act', layers: [{ id: 'layer', shots }] }] }), { _rev: '' });

/** What a door knows. */
export const given = (more: Partial<Given> = {}): Given => {
  let made = 0;
  return {
    selectedShotIds: [], presets: [], models: [], videoModels: [], voices: [], journal: [], projectImages: [],
    stamp: () => 'now',
    newId: () => `new${++made}`.padEnd(16, '0'),
    ...more,
  };
};
