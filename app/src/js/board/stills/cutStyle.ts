import { lookByCut } from '../../../../film/looks/filmLook.ts';
import { listStyleLooks } from '../../../../film/looks/promptStyles.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { toast } from '../../common/toast.ts';
import { openProject } from '../state.ts';

const READING_MS = 9000;

/** Gives the film another rhythm, and says when its next pictures would look unlike those it has: without a look of its own a film looks like its rhythm's genre. */
export function chooseCutStyle(key: string): void {
  const film = openProject();
  const next = lookByCut(film, key);
  film.cutGenre = key;
  if (next === undefined || !boardShots(film).some(({ src }) => src)) return;
  const look = listStyleLooks().find((one) => one.key === next);
  const told = `ℹ New pictures and clips will have ${look ? `the ${look.label} look` : 'no genre’s look'} from now on, since this film has no “Visual look” of its own.`;
  toast(`${told} Choose one where you generate pictures.`, READING_MS);
}
