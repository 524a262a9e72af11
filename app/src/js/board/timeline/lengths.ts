import { limited } from '../../../../core/limited.ts';
import { letGo } from '../../common/playing.ts';
import { toSrc } from '../media.ts';

/** How long recordings are. Each has a name of its own, so that it is measured once. */

const AT_ONCE = 4;
const PATIENCE_MS = 8000;

const inTurn = limited(AT_ONCE);
const lengths = new Map<string, number>();

export const lengthOf = (path: string): number | undefined => lengths.get(path);

const read = (path: string): Promise<number> =>
  new Promise((resolve) => {
    const player = new Audio();
    const settle = (): void => {
      clearTimeout(patience);
      const { duration } = player;
      letGo(player);
      resolve(Number.isFinite(duration) ? duration : 0);
    };
    const patience = setTimeout(settle, PATIENCE_MS);
    player.preload = 'metadata';
    player.addEventListener('loadedmetadata', settle, { once: true });
    player.addEventListener('error', settle, { once: true });
    player.src = toSrc(path);
  });

/** Answers whether anything is known now that was not before. */
export async function measure(paths: readonly string[]): Promise<boolean> {
  const unknown = [...new Set(paths)].filter((path) => path && !lengths.has(path));
  await Promise.all(unknown.map((path) => inTurn(async () => void lengths.set(path, lengths.get(path) ?? (await read(path))))));
  return unknown.length > 0;
}
