import { chooseStill, hadBy } from '../../../generation/shotGen/history.ts';
import { render } from './drawing/index.ts';
import { pushHistory } from './history.ts';
import { save } from './persistence/index.ts';
import type { BoardShot } from './state.ts';
import { bumpCacheVer } from './thumbnails.ts';
import { tellGone } from './goneWithStill.ts';

type Still = { path: string; kind: string; model: string };

/** Gives a shot a picture made on this page. What it replaces, a clip included, stays in the shot's history. */
export async function takeStill(action: string, shot: BoardShot, still: Still, shownModel = still.model): Promise<void> {
  pushHistory(action);
  const had = hadBy(shot);
  chooseStill(shot, still);
  tellGone(had, shot);
  shot.model = shownModel;
  bumpCacheVer(shot.id);
  render();
  await save(true);
}
