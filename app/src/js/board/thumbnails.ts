import { signal } from '../../../core/signal.ts';
import { isDict } from '../../../core/values.ts';
import { boardShots } from '../../../project/boardOrder.ts';
import { api } from '../common/api.ts';
import { inSlices } from '../common/slices.ts';
import { prepareAhead } from './drawing/ahead.ts';
import { isInSight } from './drawing/place.ts';
import { showStill } from './drawing/touchUps.ts';
import { liesInFile } from './media.ts';
import { board, type BoardShot } from './state.ts';

const REST_MS = 250;
/** Any picture may have a newer file behind it, but looking through a long film takes a while. */
const LOOK_THROUGH_EVERY_MS = 10_000;

let pending: ReturnType<typeof setTimeout> | undefined;
let lookingThrough: ReturnType<typeof setTimeout> | undefined;
let lookedThroughAt = -Infinity;
let lastPass = 0;

/** Cards have got theirs by then. */
export const thumbnailsCame = signal();

const allShots = (): BoardShot[] => (board.project ? boardShots(board.project) : []);

/** Names the picture a shot has now: its path, and which of the files that lay there. */
const pictureOf = ({ src, _cv }: BoardShot): string => `${_cv} ${src}`;

async function ensureSlice(shots: readonly BoardShot[]): Promise<void> {
  const asked = new Map(shots.map((shot) => [shot.id, pictureOf(shot)]));
  const made: unknown = await api.ensureThumbs(shots.map(({ id, src }) => ({ id, src }))).catch(() => null);
  // The shots may have been replaced meanwhile, by an undo for example.
  for (const shot of allShots()) {
    // One with another picture by now gets its thumbnail with the next pass.
    if (asked.get(shot.id) !== pictureOf(shot)) continue;
    const thumb = isDict(made) && Object.hasOwn(made, shot.id) && made[shot.id];
    shot._thumb = typeof thumb === 'string' ? thumb : '';
    showStill(shot);
  }
  thumbnailsCame.tell();
}

/** What is looked at comes first, then what has no thumbnail yet; the others may have a newer one. */
function inTurn(shots: BoardShot[]): BoardShot[] {
  const urgency = (shot: BoardShot): number => (shot._thumb ? 2 : isInSight(shot.id) ? 0 : 1);
  const ranked = shots.map((shot) => ({ shot, rank: urgency(shot) }));
  return ranked.sort((a, b) => a.rank - b.rank).map(({ shot }) => shot);
}

async function ensureThumbnails(): Promise<void> {
  const pass = ++lastPass;
  const isLatest = (): boolean => pass === lastPass;
  const untilAll = lookedThroughAt + LOOK_THROUGH_EVERY_MS - performance.now();
  const wanted = allShots().filter((shot) => liesInFile(shot) && (untilAll <= 0 || shot._thumb === undefined));
  await inSlices(inTurn(wanted), ensureSlice, isLatest);
  if (!isLatest()) return;
  clearTimeout(lookingThrough);
  if (untilAll > 0) lookingThrough = setTimeout(() => void ensureThumbnails(), untilAll);
  else lookedThroughAt = performance.now();
  await prepareAhead();
}

/** Has the cards show small pictures, shortly after the last call; at once where a film has none yet. */
export function scheduleThumbnails(): void {
  clearTimeout(pending);
  pending = setTimeout(() => void ensureThumbnails(), lastPass ? REST_MS : 0);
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
