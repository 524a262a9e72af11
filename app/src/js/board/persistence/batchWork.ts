import { boardShots } from '../../../../project/boardOrder.ts';
import { partsOf, withParts, type Brought, type Parts } from '../asked.ts';
import { rememberDone } from '../history.ts';
import type { BoardProject } from '../state.ts';
import { boardNow } from './boardNow.ts';
import { othersWorkArrived, othersWorkComing } from './disk.ts';

/**
 * What a batch puts on its shots comes to the board bit by bit, between the steps of the user, who goes on meanwhile. At
 * the end all of it is one step, which a step back takes back without anything else.
 */
type Noted = Brought & { was: Map<string, Parts>; is: Map<string, Parts> };

let noted: Noted | undefined;
let before: BoardProject;

othersWorkComing.follow((film) => (before = film));
othersWorkArrived.follow(() => {
  if (!noted) return;
  const { shotIds, fields, was, is } = noted;
  const old = new Map(boardShots(before).map((shot) => [shot.id, shot]));
  for (const shot of boardShots(boardNow())) {
    const shown = old.get(shot.id);
    if (!shown || shown === shot || !shotIds.has(shot.id)) continue;
    const now = partsOf(shot, fields);
    if (JSON.stringify(now) === JSON.stringify(partsOf(shown, fields))) continue;
    if (!was.has(shot.id)) was.set(shot.id, partsOf(shown, fields));
    is.set(shot.id, now);
  }
});

/** Takes note from here on; the answer ends that, and makes the step. */
export function noteBatch(action: string, brought: Brought): () => void {
  const { was, is } = (noted = { ...brought, was: new Map(), is: new Map() });
  return () => {
    noted = undefined;
    const film = boardNow();
    rememberDone(action, withParts(film, was), withParts(film, is));
  };
}
