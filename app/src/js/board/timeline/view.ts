import { html } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import { desk, editNow, playheadMoved } from './desk.ts';
import { timecode, tickStep } from './model/time.ts';
import { filmLength } from './model/clips.ts';

/** What part of the film is in sight, and how large. */

/** The width of the names beside the tracks, as in the style sheet. */
export const GUTTER = 132;
const CLOSEST = 240;
const STEP = 1.5;

let zoom = 40;

const scroller = (): HTMLElement => byId('tl-scroll');
/** The pointer tells places on the screen; the page itself may be zoomed. */
const pageZoom = (): number => document.documentElement.currentCSSZoom;

export const pixelsPerSecond = (): number => zoom;

/** The time under a place on the screen, also when that lies beside the tracks. */
export function timeAt(clientX: number): number {
  const { left } = scroller().getBoundingClientRect();
  return ((clientX - left) / pageZoom() + scroller().scrollLeft - GUTTER) / zoom;
}

/** How much time a distance on the screen stands for. */
export const spanOf = (pixels: number): number => pixels / pageZoom() / zoom;

const room = (): number => scroller().clientWidth - GUTTER;

let shown = '';

/** Only what is in sight has ticks, and never more than can be read. */
export function drawRuler(): void {
  const { scrollLeft } = scroller();
  const step = tickStep(zoom);
  const first = Math.floor(scrollLeft / zoom / step) * step;
  const count = Math.ceil(room() / zoom / step) + 2;
  const key = `${first} ${step} ${count}`;
  if (key === shown) return;
  shown = key;
  const ticks = Array.from({ length: count }, (_, i) => Math.round((first + i * step) * 1000) / 1000);
  byId('tl-ticks').innerHTML = html`${ticks.map((time) => html`<span style="--at:${time}">${timecode(time, step < 1)}</span>`)}`.toString();
}

export function drawMarks(): void {
  const { io } = editNow();
  const marked = byId('tl-marked');
  marked.hidden = !io;
  marked.style.setProperty('--at', String(io?.in ?? 0));
  marked.style.setProperty('--for', String(Math.max(0, (io?.out ?? filmLength(editNow())) - (io?.in ?? 0))));
}

/** It would lie over the names of the tracks. */
const isBehindNames = (): boolean => desk.playhead * zoom < scroller().scrollLeft;

export function drawPlayhead(): void {
  const line = byId('tl-playhead');
  line.style.setProperty('--at', String(desk.playhead));
  line.hidden = isBehindNames();
}

/** Zooms about a time that stays where it is. */
export function setZoom(wanted: number, about = desk.playhead): void {
  const farthest = Math.min(CLOSEST, Math.max(0.05, (room() / (filmLength(editNow()) + 10)) * 0.5));
  const before = zoom;
  zoom = Math.min(CLOSEST, Math.max(farthest, wanted));
  const element = scroller();
  const offset = about * before - element.scrollLeft;
  // Where it can't be seen, it comes into the middle.
  const kept = offset >= 0 && offset <= room() ? offset : room() / 2;
  element.style.setProperty('--zoom', String(zoom));
  element.scrollLeft = about * zoom - kept;
  drawRuler();
}

export const zoomBy = (steps: number, about?: number): void => setZoom(zoom * STEP ** steps, about);

export function fitFilm(): void {
  setZoom(room() / Math.max(1, filmLength(editNow()) * 1.02), 0);
  scroller().scrollLeft = 0;
}

/** Has the view follow a playhead that leaves it: page by page while the film plays, bit by bit while it is dragged. */
export function keepInSight(time: number, isDragged = false): void {
  const element = scroller();
  const x = time * zoom - element.scrollLeft;
  const edge = isDragged ? 24 : 0;
  if (x >= edge && x <= room() - edge) return;
  if (isDragged) element.scrollLeft += x < edge ? x - edge : x - room() + edge;
  else element.scrollLeft = time * zoom - (x < 0 ? room() / 4 : 40);
}

playheadMoved.follow(() => desk.isOpen && drawPlayhead());
