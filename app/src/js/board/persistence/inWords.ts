import { uid } from '../../../../core/ids.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { withoutShots } from '../../../../project/projectFile/withoutShots.ts';
import type { BoardProject, BoardShot } from '../state.ts';

const SLICE_MS = 6;
const PLACE = `shots ${uid()}`;

/** Lets the page show changes and scroll on first. */
export const giveWay = (): Promise<void> => scheduler.postTask(() => undefined, { priority: 'background' });

/**
 * A state of the board as the main process is sent it. A long film takes a while to put into words, and the page goes on
 * meanwhile.
 */
export async function inWords(state: BoardProject, board: BoardProject): Promise<Blob> {
  // States know no running numbers, which every redraw writes anew; the file has them.
  const numbers = new Map(boardShots(board).map(({ id, num }) => [id, num]));
  const { outline, shotLists } = withoutShots({ ...state, _folder: board._folder }, PLACE);
  const encoder = new TextEncoder();
  const words: BlobPart[] = [];
  let text = '';
  let until = performance.now() + SLICE_MS;
  for (const [index, part] of JSON.stringify(outline).split(`"${PLACE}"`).entries()) {
    for (const [position, shot] of ((shotLists[index - 1] ?? []) as BoardShot[]).entries()) {
      text += (position ? ',' : '[') + JSON.stringify({ ...shot, num: numbers.get(shot.id) });
      if (performance.now() < until) continue;
      words.push(encoder.encode(text));
      text = '';
      await giveWay();
      until = performance.now() + SLICE_MS;
    }
    text += index ? `]${part}` : part;
  }
  return new Blob([...words, text]);
}
