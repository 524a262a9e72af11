import { isDict } from '../../../core/values.ts';
import { boardShots } from '../../../project/boardOrder.ts';
import { api } from '../common/api.ts';
import { prepareAhead } from './drawing/ahead.ts';
import { showStill } from './drawing/touchUps.ts';
import { board, type BoardShot } from './state.ts';

const REST_MS = 250;

let pending: ReturnType<typeof setTimeout> | undefined;

const allShots = (): BoardShot[] => (board.project ? boardShots(board.project) : []);

/** Names the picture a shot has now: its path, and which of the files that lay there. */
const pictureOf = ({ src, _cv }: BoardShot): string => `${_cv} ${src}`;

async function ensureThumbnails(): Promise<void> {
  const shots = allShots().filter(({ src }) => src && !/^(data|https?):/i.test(src));
  if (shots.length === 0) return;
  const asked = new Map(shots.map((shot) => [shot.id, pictureOf(shot)]));
  const made: unknown = await api.ensureThumbs(shots.map(({ id, src }) => ({ id, src }))).catch(() => null);
  if (!isDict(made)) return;
  for (const shot of allShots()) {
    const thumb = Object.hasOwn(made, shot.id) && made[shot.id];
    // Meanwhile the shot may have another picture, whose thumbnail comes with the next pass.
    if (typeof thumb !== 'string' || asked.get(shot.id) !== pictureOf(shot)) continue;
    shot._thumb = thumb;
    showStill(shot);
  }
}

/** Has the cards show small pictures in place of full stills, shortly after the last call. */
export function scheduleThumbnails(): void {
  clearTimeout(pending);
  pending = setTimeout(() => void ensureThumbnails().then(prepareAhead), REST_MS);
}

/** Has the media of one shot, or of all, loaded anew, because there are new files behind their paths. */
export function bumpCacheVer(shotId?: string): void {
  for (const shot of allShots()) {
    if (shotId !== undefined && shot.id !== shotId) continue;
    shot._cv = Date.now();
    delete shot._thumb;
  }
  scheduleThumbnails();
}
