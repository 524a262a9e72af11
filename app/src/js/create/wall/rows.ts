import { filmOrder, type FilmOrderEntry } from '../../../../project/film-order.ts';
import type { Act } from '../../../../project/records.ts';
import type { Geometry } from './geometry.ts';

/** What the wall shows where: cards in the order of the film, in rows below the heading of their act. */

/** A card: a shot with the inserts that hang on it. */
export type Block = {
  main: FilmOrderEntry;
  inserts: readonly FilmOrderEntry[];
  /** Its place in the whole film, inserts counted. */
  no: number;
  /** An insert that hangs on no shot. */
  isOrphan: boolean;
};

type Placed = { h: number; y: number };
export type Heading = Placed & { title: string };
export type CardRow = Placed & { items: readonly Block[] };
export type Row = Heading | CardRow;

const ACT_HEIGHT = 52;
/** Rows in sight, and so many more above and below. */
const MARGIN_ROWS = 2;

export const isCardRow = (row: Row): row is CardRow => 'items' in row;

export function sbBlocks(acts: readonly Act[]): Block[] {
  const blocks: (Block & { inserts: FilmOrderEntry[] })[] = [];
  let current: (typeof blocks)[number] | undefined;
  for (const [index, entry] of filmOrder(acts).entries()) {
    if (entry.insert && entry.anchorId && entry.anchorId === current?.main.shot.id) current.inserts.push(entry);
    else {
      const block = { main: entry, inserts: [], no: index + 1, isOrphan: entry.insert && !entry.anchorId };
      blocks.push(block);
      if (!entry.insert) current = block;
    }
  }
  return blocks;
}

type TitleOf = (act: Act, index: number) => string;

export function sbLayout(blocks: readonly Block[], { cols, rowh, rowhIns }: Geometry, titleOf: TitleOf): { rows: Row[]; total: number } {
  const rows: Row[] = [];
  let total = 0;
  const add = <T extends object>(row: T, h: number): void => {
    rows.push({ ...row, h, y: total } as unknown as Row);
    total += h;
  };
  let waiting: Block[] = [];
  const flush = (): void => {
    for (let start = 0; start < waiting.length; start += cols) {
      const items = waiting.slice(start, start + cols);
      add({ items }, items.some(({ inserts }) => inserts.length) ? rowhIns : rowh);
    }
    waiting = [];
  };
  let heading: string | undefined;
  for (const block of blocks) {
    const { act, ai } = block.main;
    const title = titleOf(act, ai);
    if (title !== heading) {
      flush();
      add({ title }, ACT_HEIGHT);
      heading = title;
    }
    waiting.push(block);
  }
  flush();
  return { rows, total };
}

/** The stretch of rows worth building while so much of the wall is in sight. */
export function nearRows(rows: readonly Row[], top: number, height: number, { rowh }: Geometry): [from: number, to: number] {
  const margin = MARGIN_ROWS * rowh;
  const from = rows.findIndex(({ y, h }) => y + h >= top - margin);
  const to = rows.findIndex(({ y }) => y > top + height + margin);
  return [from < 0 ? rows.length : from, to < 0 ? rows.length : to];
}
