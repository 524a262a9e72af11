import { html } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import { letGo } from '../../common/playing.ts';
import { actTitle } from '../naming.ts';
import { showItems } from '../shownItems.ts';
import { S } from '../state.ts';
import { sbCard } from './card.ts';
import { SB_SIZES } from './geometry.ts';
import { sbKeys } from './keys.ts';
import { isCardRow, nearRows, sbBlocks, sbLayout, type Block, type Row } from './rows.ts';
import { geometryNow, sbS, W, type Wall } from './state.ts';

/** Draws the wall. Only rows near the view exist; those that stay in it are left alone, and so their clips play on. */

/** So much of the cards is in sight. The stage has one size, and measuring would lay the wall out once more. */
const VIEW_HEIGHT = 800;
/** A narrower card needs its bar for the name. */
const ROLE_FROM = 400;
/** A narrower card has no room to say what hangs on it. */
const INSERTS_FROM = 230;

const built = new Map<number, HTMLElement>();

export const scrolled = (): HTMLElement => byId('sb-scroll');

export const cardOf = (id: string): HTMLElement | null => byId('sb-inner').querySelector(`[data-sid="${CSS.escape(id)}"]`);

export function sbCount(): void {
  const [rows, shown, selected] = [W.open!.rows.length, built.size, W.open!.sel.size];
  byId('sb-count').textContent = selected
    ? `${rows} ZEILEN · ${shown} GEBAUT · ${selected} GEWÄHLT`
    : `${rows} ZEILEN · ${shown} GEBAUT`;
}

function showMark(card: HTMLElement, { sel }: Wall): void {
  const isSelected = sel.has(card.dataset.sid!);
  card.classList.toggle('selected', isSelected);
  card.querySelector('.box')!.setAttribute('aria-checked', String(isSelected));
}

/** Shows what is selected, on these cards or on all. */
export function showMarks(ids?: readonly string[]): void {
  const cards = ids ? ids.map(cardOf) : byId('sb-inner').querySelectorAll<HTMLElement>('.card');
  for (const card of cards) if (card) showMark(card, W.open!);
  sbCount();
  sbKeys();
}

function fillRow(element: HTMLElement, row: Row): void {
  element.style.top = `${row.y}px`;
  if (isCardRow(row)) {
    showItems(element, row.items.map(sbCard));
    for (const card of element.children) showMark(card as HTMLElement, W.open!);
  } else showItems(element, [html`<h3 translate="no">${row.title}</h3>`]);
}

function takeRow(index: number): void {
  const element = built.get(index)!;
  element.querySelectorAll('video').forEach(letGo);
  element.remove();
  built.delete(index);
}

/** Builds the rows near the view; with `anew`, also what those there already show. */
export function sbPaint(anew = false, top = scrolled().scrollTop): void {
  if (!W.open) return;
  const { rows, geometry } = W.open;
  const [from, to] = nearRows(rows, top, VIEW_HEIGHT, geometry);
  for (const index of [...built.keys()]) if (index < from || index >= to) takeRow(index);
  for (let index = from; index < to; index++) {
    let element = built.get(index);
    if (element && !anew) continue;
    if (!element) {
      element = document.createElement('div');
      element.className = 'row';
      // Tab goes from card to card as they stand in the document.
      const above = built.get(index - 1);
      if (above) above.after(element);
      else byId('sb-inner').prepend(element);
      built.set(index, element);
    }
    fillRow(element, rows[index]!);
  }
  sbCount();
}

export function forgetRows(): void {
  for (const index of [...built.keys()]) takeRow(index);
}

let known: { film: typeof S.project; blocks: readonly Block[] } | undefined;

/** The cards of the film, which is read anew after each change and stays the same until then. */
function blocksNow(): readonly Block[] {
  if (known?.film !== S.project) known = undefined;
  known ??= { film: S.project, blocks: sbBlocks(S.project?.acts ?? []) };
  return known.blocks;
}

/** What the film has on the wall as it is now. */
export function planNow(): Pick<Wall, 'rows' | 'total' | 'geometry' | 'order'> {
  const geometry = geometryNow();
  const blocks = blocksNow();
  return { ...sbLayout(blocks, geometry, actTitle), geometry, order: blocks.map(({ main }) => main.shot.id) };
}

/** Draws all that is in sight. */
export function drawWall({ total, geometry }: Wall, top: number): void {
  const inner = byId('sb-inner');
  inner.style.height = `${total}px`;
  inner.style.setProperty('--sbcols', String(geometry.cols));
  inner.style.setProperty('--sbimg', `${geometry.img}px`);
  inner.style.setProperty('--sbgap', `${geometry.gap}px`);
  inner.style.setProperty('--sbbar', `${sbS().chrome}px`);
  inner.classList.toggle('tiny', !sbS().bar);
  inner.classList.toggle('narrow', geometry.w < ROLE_FROM);
  inner.classList.toggle('slim', geometry.w < INSERTS_FROM);
  sbPaint(true, top);
  sbKeys();
}

/** For a change of the film, or of how it is looked at. */
export function sbRebuild(): void {
  const wall = W.open;
  if (!wall) return;
  const top = scrolled().scrollTop;
  Object.assign(wall, planNow());
  const there = new Set(wall.order);
  for (const id of wall.sel) if (!there.has(id)) wall.sel.delete(id);
  drawWall(wall, top);
}

/** Tells how the wall is looked at, without taking the slider from under the pointer. */
export function sbHeadSync(): void {
  byId('sb-aspect').textContent = W.aspect.label;
  byId('sb-sizename').textContent = sbS().name;
  byId<HTMLInputElement>('sb-slider').value = String(SB_SIZES.length - 1 - W.size);
}
