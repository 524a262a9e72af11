import { html } from '../../../../core/escape.ts';
import { thousandths } from '../../../../core/rounding.ts';
import { signal } from '../../../../core/signal.ts';
import { byId } from '../../common/elements.ts';
import { desk, editNow, playheadMoved } from './desk.ts';
import { laneSeconds, tickLabel, tickStep } from './model/time.ts';
import './overlay.ts';
import { filmLength } from './model/clips.ts';

/** What part of the film is in sight, and how large. */

/** The width of the names beside the tracks, as in the style sheet. */
const GUTTER = 132;
const CLOSEST = 240;
const STEP = 1.5;

let zoom = 40;
/** What the lanes have room for, in seconds. */
let room = 0;

const scroller = (): HTMLElement => byId('tl-scroll');
/** The pointer tells places on the screen; the page itself may be zoomed. */
const pageZoom = (): number => document.documentElement.currentCSSZoom;

export const pixelsPerSecond = (): number => zoom;

export const shareOf = (seconds: number, whole = room): string => `${(100 * seconds) / whole}%`;

const widen = (): void => {
  byId('tl-film').style.width = `${GUTTER + room * zoom}px`;
};

/** Gives the lanes room for a film, and answers how much they have. */
export function makeRoom(seconds: number): number {
  const wanted = laneSeconds(seconds);
  if (wanted !== room) {
    room = wanted;
    widen();
    drawRuler(true);
  }
  return room;
}

/** The time under a place on the screen, also when that lies beside the tracks. */
export function timeAt(clientX: number): number {
  const { left } = scroller().getBoundingClientRect();
  return ((clientX - left) / pageZoom() + scroller().scrollLeft - GUTTER) / zoom;
}

/** How much time a distance on the screen stands for. */
export const spanOf = (pixels: number): number => pixels / pageZoom() / zoom;

const inSight = (): number => scroller().clientWidth - GUTTER;

/** Other seconds of the film are in sight, or larger ones. */
export const sightChanged = signal();

/** The seconds in sight, and as many again on both sides, so that a little scrolling asks for nothing. */
export function secondsAround(): [from: number, to: number] {
  const [from, length] = [scroller().scrollLeft / zoom, inSight() / zoom];
  return [from - length, from + 2 * length];
}

let shown = '';

/** Only what is in sight has ticks, and never more than can be read. */
export function drawRuler(isNew = false): void {
  const { scrollLeft } = scroller();
  const step = tickStep(zoom);
  const first = Math.floor(scrollLeft / zoom / step) * step;
  const count = Math.ceil(inSight() / zoom / step) + 2;
  const key = `${first} ${step} ${count}`;
  if (key === shown && !isNew) return;
  shown = key;
  const ticks = Array.from({ length: count }, (_, i) => thousandths(first + i * step));
  byId('tl-ticks').innerHTML = html`${ticks.map((time) => html`<span style="left:${shareOf(time)}">${tickLabel(time)}</span>`)}`.toString();
}

export function drawMarks(): void {
  const { io } = editNow();
  const marked = byId('tl-marked');
  marked.hidden = !io;
  marked.style.left = shareOf(io?.in ?? 0);
  marked.style.width = shareOf(Math.max(0, (io?.out ?? filmLength(editNow())) - (io?.in ?? 0)));
}

/** It would lie over the names of the tracks. */
const isBehindNames = (): boolean => desk.playhead * zoom < scroller().scrollLeft;

export function drawPlayhead(): void {
  const line = byId('tl-playhead');
  line.style.left = shareOf(desk.playhead);
  line.hidden = isBehindNames();
}

/** Where the view goes once the lanes have their new length. */
let goal: number | undefined;

/** Zooms about a time that stays where it is. */
function setZoom(wanted: number, about = desk.playhead): void {
  const before = zoom;
  zoom = Math.min(CLOSEST, Math.max(inSight() / room, wanted));
  if (zoom === before) return;
  const offset = about * before - (goal ?? scroller().scrollLeft);
  // Where it can't be seen, it comes into the middle.
  const kept = offset >= 0 && offset <= inSight() ? offset : inSight() / 2;
  goal = about * zoom - kept;
  widen();
}

// Told between the layout and the drawing of a frame: asked for earlier, the page would be laid out twice.
new ResizeObserver(() => {
  if (goal !== undefined) scroller().scrollLeft = goal;
  goal = undefined;
  if (!desk.isOpen) return;
  drawRuler();
  sightChanged.tell();
}).observe(byId('tl-film'));

export const zoomBy = (steps: number, about?: number): void => setZoom(zoom * STEP ** steps, about);

export function fitFilm(): void {
  scroller().scrollLeft = 0;
  setZoom(inSight() / Math.max(1, filmLength(editNow()) * 1.02), 0);
}

/** Has the view follow a playhead that leaves it: page by page while the film plays, bit by bit while it is dragged. */
export function keepInSight(time: number, isDragged = false): void {
  const element = scroller();
  const x = time * zoom - element.scrollLeft;
  const edge = isDragged ? 24 : 0;
  if (x >= edge && x <= inSight() - edge) return;
  if (isDragged) element.scrollLeft += x < edge ? x - edge : x - inSight() + edge;
  else element.scrollLeft = time * zoom - (x < 0 ? inSight() / 4 : 40);
}

playheadMoved.follow(() => desk.isOpen && drawPlayhead());
