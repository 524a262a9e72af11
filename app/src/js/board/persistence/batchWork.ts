import { boardShots } from '../../../../project/boardOrder.ts';
import { partsOf, withParts, type Brought, type Parts } from '../../common/film/asked.ts';
import { rememberDone } from '../history.ts';
import type { BoardProject } from '../state.ts';
import { boardNow } from './boardNow.ts';
import { othersWorkArrived, othersWorkComing } from './disk.ts';

/**
 * What a batch puts on its shots comes to the board bit by bit, between the steps of the user, who goes on meanwhile. At
 * the end all of it is one step, which a step back takes back without anything else.
 */
type Arrived = { shotId: string; before: Parts; now: Parts };

let noted: (Brought & { arrived: Arrived[] }) | undefined;
let before: BoardProject;

othersWorkComing.follow((film) => (before = film));
othersWorkArrived.follow(() => {
  if (!noted) return;
  const { shotIds, fields, arrived } = noted;
  const old = new Map(boardShots(before).map((shot) => [shot.id, shot]));
  for (const shot of boardShots(boardNow())) {
    const shown = old.get(shot.id);
    if (!shown || shown === shot || !shotIds.has(shot.id)) continue;
    arrived.push({ shotId: shot.id, before: partsOf(shown, fields), now: partsOf(shot, fields) });
  }
});

/** Takes note from here on; the batch's answer, as text, ends that and makes the step. */
export function noteBatch(action: string, brought: Brought): (answer: string) => void {
  const { arrived } = (noted = { ...brought, arrived: [] });
  return (answer) => {
    noted = undefined;
    const own = arrived.filter(({ now, before }) => brought.isOwn(now, before, answer));
    const film = boardNow();
    const was = withParts(film, new Map(own.toReversed().map(({ shotId, before }) => [shotId, before])));
    rememberDone(action, was, withParts(film, new Map(own.map(({ shotId, now }) => [shotId, now]))));
  };
}
