import { join } from 'node:path';
import { failure, isMarked, wouldFailAny } from '../../llm/failures.ts';
import { readStoryboardPage } from './storyboardPages.ts';
import type { ModelWeb, TokenUsage } from '../../llm/types.ts';
import { messageOf } from '../../core/answers.ts';
import { asText, type Dict } from '../../core/values.ts';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { newFile } from '../../files/wholeFile.ts';
import { copyForModel, cutOut, greyOf, type PagePicture } from './pagePicture.ts';
import { cellsFor, drawnColumn, inkBounds, panelCells, withoutHeader, withoutSceneRows, type PanelCells, type PixelRect, type Raster } from './panelGrid.ts';
import type { ShotListRow, WordPlace } from './shotList.ts';
import { buildShot, cropRect, isSameShot, mergeBoxes, type DrawnShot } from './shots.ts';
import type { ImportOrder, PageRead } from './types.ts';

/** The folder of a film that holds its drawings. */
export const PANELS = 'storyboard';

const UNDIVIDED =
  'Diese Storyboard-Seite wurde nicht in Felder zerlegt — das Bild zeigt die GANZE Seite. Beschreibung bitte prüfen und schärfen.';

const CUT_OFF = 'There was more on it than fits one answer.';

type Sheet = {
  page: number;
  total: number;
  /** Fails when the page can't be drawn. */
  picture: Promise<PagePicture>;
  /** The shots that the document's own tables list on this page. */
  listed: readonly ShotListRow[];
  /** Where the document's own words stand. */
  words: readonly WordPlace[];
  /**
   * The shots that they list on other pages alone. This one is a cover, a text about the film, or shows the drawings of
   * those shots.
   */
  elsewhere: readonly ShotListRow[];
  /** The reader has not answered for some pages now, and isn't waited for any more. */
  isReaderGone: boolean;
};

export type PageOutcome = {
  /** There once their drawings are saved, which the next page need not wait for. */
  shots: Promise<DrawnShot[]>;
  /** Shots where the page holds no drawing. */
  emptyCells: number;
  isWhole: boolean;
  /** Something on it became a shot, or the picture of one. */
  isUsed: boolean;
  usage: TokenUsage;
  /** Why the page could not be read; empty when it was. */
  error: string;
  /** It says nothing of this page. */
  isForNow: boolean;
  /** The reader was waited for in vain. */
  wasSilent: boolean;
};

function measure(picture: PagePicture, storyboardCol?: number): { raster: Raster; found: PanelCells } {
  const raster = greyOf(picture);
  return { raster, found: panelCells(raster, { storyboardCol }) };
}

/** Saves a drawing under a name that nobody has, and answers its path in the film; empty when that fails. */
async function savePanel(film: string, name: string, picture: PagePicture, rect?: PixelRect): Promise<string> {
  try {
    const png = await cutOut(picture, rect);
    return `${PANELS}/${await newFile(join(film, PANELS), name, '.png', (path) => writeFlushed(path, png))}`;
  } catch (error) {
    console.warn(`[storyboard] the drawing ${name} was not saved:`, error);
    return '';
  }
}

/**
 * The shots of one page, each with its drawing. Whatever fails here leaves a gap on this page alone: the others are
 * paid for.
 */
export async function shotsOfPage(web: ModelWeb, order: ImportOrder, sheet: Sheet): Promise<PageOutcome> {
  const { projectFolder, apiKey, model, storyboardCol, kept, mayAsk = () => true, onProgress: tell = () => undefined } = order;
  const { page, total, listed, words, elsewhere, isReaderGone } = sheet;
  const isAside = elsewhere.length > 0;
  let error = '';
  let [isForNow, wasSilent] = [false, false];
  const unread = (reason: unknown): undefined => {
    error = messageOf(reason);
    isForNow = wouldFailAny(reason);
    wasSilent = isMarked(reason, 'idleTimeout');
    tell({ phase: 'page-error', page, total, error });
  };

  tell({ phase: 'read', page, total });
  const picture = await sheet.picture.catch(unread);
  const read = async (imageDataUrl: string): Promise<PageRead> => {
    const before = kept?.of(page);
    if (before) return before;
    const why = kept?.givenUp?.(page);
    if (why !== undefined) throw new Error(why);
    if (!mayAsk()) throw failure('You signed out before its turn.', { cancelled: true });
    if (isReaderGone) throw failure('It had stopped answering.', { idleTimeout: true });
    const { rows, usage, isCutOff } = await readStoryboardPage(web, { apiKey, model, imageDataUrl, knownRows: listed });
    // It is paid for and of no use. Whoever tries again needs another one.
    if (isCutOff) unread(CUT_OFF);
    else await kept?.keep(page, { rows, usage });
    return { rows, usage };
  };
  // The lines are measured while the model looks.
  const reading = picture && copyForModel(picture).then(read).catch(unread);
  const grid = picture && measure(picture, storyboardCol);
  const answer = await reading;
  const found = answer?.rows ?? [];
  const isListed = ({ shotId }: Dict): boolean => elsewhere.some((row) => isSameShot(row.shotId, shotId));
  const rows: Dict[] = listed.length ? mergeBoxes(listed, found) : isAside ? found.filter(isListed) : found;

  const table = grid && withoutSceneRows(withoutHeader(grid.found, rows.length), rows.length || 1);
  if (table) {
    const { cells, reason } = table;
    tell({ phase: 'grid', page, cells: cells.length, reason });
    if (cells.length && cells.length !== rows.length) tell({ phase: 'grid-mismatch', page, cells: cells.length, rows: rows.length });
  }
  const boxes = rows.map(({ box }) => picture && cropRect(box, picture.width, picture.height));
  const hasWords = ({ left, top, width, height }: PixelRect): boolean =>
    words.some(({ x, y }) => {
      const [across, down] = [x * picture!.width - left, y * picture!.height - top];
      return across > 0 && across < width && down > 0 && down < height;
    });
  const drawn = words.length && table && storyboardCol === undefined
    ? drawnColumn(table, (cell) => inkBounds(grid.raster, cell) !== undefined, hasWords)
    : undefined;
  // A list without drawings has cells as well, full of words.
  const isWordsOnly =
    !drawn && listed.length > 0 &&
    (listed.every((row) => row.isWordsOnly) || (found.length >= listed.length && !found.some(({ box }) => box)));
  const cells = table && !isWordsOnly ? cellsFor(boxes, drawn ?? table, listed[0]?.perRow) : [];
  // What was measured counts before what was estimated, also when it is that nothing was drawn.
  const places = boxes.map((box, index) => (grid && cells[index] ? inkBounds(grid.raster, cells[index]) : box));

  const saved = new Map<string, Promise<string>>();
  const panelOf = (row: Dict, index: number): Promise<string> | undefined => {
    const place = places[index];
    if (!picture || !place) return undefined;
    const key = Object.values(place).join();
    const name = asText(row.shotId).trim().replace(/[^\w-]/g, '_').slice(0, 40) || `p${page}_${index + 1}`;
    if (!saved.has(key)) saved.set(key, savePanel(projectFolder, name, picture, place));
    return saved.get(key);
  };
  // A page with a single drawing may look like none to the reader. It would be missing without a word.
  const isWhole = !rows.length && !isAside;
  const wholePage = async (): Promise<DrawnShot> =>
    buildShot({ description: UNDIVIDED }, picture && (await savePanel(projectFolder, `p${page}_ganze_seite`, picture)));
  const shots = isWhole ? [wholePage()] : rows.map(async (row, index) => buildShot(row, await panelOf(row, index)));
  if (isWhole) tell({ phase: 'whole-page', page });
  tell({ phase: 'page-done', page, total, shots: shots.length });
  const emptyCells = places.filter((place, index) => cells[index] && !place).length;
  return { shots: Promise.all(shots), emptyCells, isWhole, isUsed: shots.length > 0, usage: answer?.usage ?? {}, error, isForNow, wasSilent };
}
