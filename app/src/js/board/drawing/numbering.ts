import { asText, textOrEmpty } from '../../../../core/values.ts';
import type { BoardAct, BoardProject, BoardShot } from '../state.ts';

/** Inserts stand beside the count of the main line. */
const INSERT_NUMBERS = new Map([['glitch', 'GL'], ['helmetcam', 'HC'], ['flash', 'FL']]);
const TRACK_LETTERS = 'ABCDEFGH';

export function renumberLayer(shots: BoardShot[]): void {
  let count = 0;
  for (const shot of shots) {
    shot.num = shot.type === 'main' ? String(++count).padStart(2, '0') : (INSERT_NUMBERS.get(shot.type) ?? '??');
  }
}

export function renumber({ acts }: Pick<BoardProject, 'acts'>): void {
  for (const { layers } of acts) for (const { shots } of layers) renumberLayer(shots);
}

/** What a shot is called on its card. Its code also names its files, so the running number only stands in for it. */
export const badgeTextFor = (shot: BoardShot): string => asText(shot.code) || asText(shot.num);

/** Titles that count the acts follow their new order. */
export function renumberActTitles(acts: BoardAct[]): void {
  acts.forEach((act, index) => {
    if (typeof act.title === 'string') act.title = act.title.replace(/^\s*ACT\s+\d+/i, `ACT ${index + 1}`);
  });
}

/** Gives layers their letters by position, except where somebody chose a letter or a title. */
export function reletterLayers(act: BoardAct): void {
  act.layers.forEach((layer, index) => {
    const given = textOrEmpty(layer.lt).trim();
    if (!given || /^([A-H]|\d{1,2})$/.test(given)) layer.lt = TRACK_LETTERS[index] ?? String(index + 1);
    if (typeof layer.title !== 'string' || /^\s*LAYER\s+[a-z\d]{1,2}\s*$/i.test(layer.title)) {
      layer.title = `LAYER ${layer.lt}`;
    }
  });
}

/** What inserts can name as the main-line shot they play after, by id or else by code, with what cards call it. */
export function anchorLabels(acts: readonly BoardAct[]): ReadonlyMap<string, string> {
  const labels = new Map<string, string>();
  for (const { layers: [mainLine] } of acts) {
    for (const name of ['id', 'code'] as const) {
      for (const shot of mainLine?.shots ?? []) {
        if (shot[name] && !labels.has(shot[name])) labels.set(shot[name], shot.code || 'SHOT');
      }
    }
  }
  return labels;
}
