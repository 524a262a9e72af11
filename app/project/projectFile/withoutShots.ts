import type { Dict } from '../../core/values.ts';

const changeEach = (list: unknown, change: (record: Dict) => Dict): unknown =>
  Array.isArray(list) ? (list as Dict[]).map(change) : list;

/**
 * For putting a long film into words piece by piece: all of it but its shots, each list of which leaves `place`
 * behind, and those lists in their order.
 */
export function withoutShots(project: object, place: string): { outline: Dict; shotLists: unknown[][] } {
  const shotLists: unknown[][] = [];
  const outline = {
    ...project,
    acts: changeEach((project as Dict).acts, (act) => ({
      ...act,
      layers: changeEach(act.layers, (layer) => {
        if (!Array.isArray(layer.shots) || layer.shots.length === 0) return layer;
        shotLists.push(layer.shots);
        return { ...layer, shots: place };
      }),
    })),
  };
  return { outline, shotLists };
}
