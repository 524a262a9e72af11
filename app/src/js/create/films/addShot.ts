import { USUAL_SECONDS } from '../../../../core/lengths.ts';
import type { Act, Layer } from '../../../../project/records.ts';
import { newShot } from '../../../../project/newShot.ts';
import { callOperation, publish } from '../../common/operations.ts';
import { selShot } from '../selecting.ts';
import { hasProject, S, shotIdx } from '../state.ts';
import { isBusy, whileBusy } from '../work.ts';
import { changeFilm } from '../writing/steps.ts';

const newLayer = (): Layer => ({ id: crypto.randomUUID(), lt: 'A', title: 'LAYER A', name: '', note: '', shots: [] });
const newAct = (): Act => ({ id: crypto.randomUUID(), title: 'STORYBOARD', subtitle: '', collapsed: false, layers: [] });

/** The layer that holds a shot, or the film's first one, which is made where there is none. */
export function layerFor({ acts }: { acts: Act[] }, shotId: string | undefined): Layer {
  const own = acts.flatMap(({ layers }) => layers).find(({ shots }) => shots.some(({ id }) => id === shotId));
  if (own) return own;
  if (!acts.length) acts.push(newAct());
  const { layers } = acts[0]!;
  if (!layers.length) layers.push(newLayer());
  return layers[0]!;
}

/** Adds an empty shot behind those beside the selected one, and opens its sheet. */
async function addCreateShot(): Promise<void> {
  if (!hasProject() || isBusy()) return;
  const selected = S.shots[S.sel]?.id;
  const shot = newShot({ status: 'wip', duration: USUAL_SECONDS });
  const isAdded = await whileBusy('Füge Shot hinzu …', () =>
    changeFilm('Shot hinzugefügt', (film) => void layerFor(film, selected).shots.push(structuredClone(shot))),
  );
  if (!isAdded) return;
  selShot(shotIdx(shot.id));
  callOperation('openShotSheet', true);
}

publish({ addCreateShot });
