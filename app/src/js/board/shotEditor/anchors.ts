import { shotPlaces } from '../../../../project/boardOrder.ts';
import { resolveAnchorId } from '../../../../project/film-order.ts';
import type { Act } from '../../../../project/records.ts';

type AnchorChoices = { chosen: string; mainShots: { id: string; label: string }[] };

/** The main-line shots an insert can play after; nothing for a shot that is no insert, or has none to follow. */
export function anchorChoices(acts: Act[], shotId: string, insertAfter: string): AnchorChoices | undefined {
  const place = shotPlaces({ acts }).find(({ shot }) => shot.id === shotId);
  const mainShots = place?.act.layers[0]?.shots ?? [];
  if (!place || place.li === 0 || mainShots.length === 0) return undefined;
  return {
    chosen: resolveAnchorId(mainShots, insertAfter) ?? '',
    mainShots: mainShots.map(({ id, code }) => ({ id, label: code || 'SHOT' })),
  };
}
