import { html, type Markup } from '../../../../../core/escape.ts';
import type { Step } from '../../history.ts';
import { drag } from '../../../common/dragging.ts';

/** A small drawing of points over the time of a clip, which are dragged into shape. */

export type Point = { x: number; y: number };

export type Curve = {
  /** Both between 0 and 1; y grows upwards. */
  points: readonly Point[];
  chosen?: number;
  label: string;
};

const WIDTH = 200;
const HEIGHT = 64;

const place = ({ x, y }: Point): string => `${(x * WIDTH).toFixed(1)},${((1 - y) * HEIGHT).toFixed(1)}`;

export function curveMarkup(name: string, { points, chosen, label }: Curve): Markup {
  const [first, last] = [points[0], points.at(-1)];
  const line = first && last ? [{ x: 0, y: first.y }, ...points, { x: 1, y: last.y }] : [{ x: 0, y: 1 }, { x: 1, y: 1 }];
  return html`<svg class="tl-curve" viewBox="-5 -5 ${WIDTH + 10} ${HEIGHT + 10}" data-curve="${name}" role="img" aria-label="${label}"
      data-pointerdown="tlCurvePress" data-a0="@e" data-contextmenu="zemroNoop" data-contextmenu-prevent data-dblclick="tlCurveRemove" data-dblclick-a0="@e">
    <rect width="${WIDTH}" height="${HEIGHT}" rx="4" /><polyline points="${line.map(place).join(' ')}" />
    ${points.map((point, index) => {
      const [x = '', y = ''] = place(point).split(',');
      return html`<circle cx="${x}" cy="${y}" r="4" data-point="${index}" class="${index === chosen && 'chosen'}" />`;
    })}</svg>`;
}

/** Where the pointer is within the drawing. */
export function pointAt(svg: Element, { clientX, clientY }: MouseEvent): Point {
  const { left, top, width, height } = svg.querySelector('rect')!.getBoundingClientRect();
  const within = (value: number): number => Math.min(1, Math.max(0, value));
  return { x: within((clientX - left) / width), y: within(1 - (clientY - top) / height) };
}

/** Follows a point, all of it one step to undo. */
export function dragPoint(press: PointerEvent, name: string, move: (to: Point, begun?: Step) => Step | undefined): void {
  let step: Step | undefined;
  drag(press, {
    // The drawing is a new one after every change.
    move(event) {
      const svg = document.querySelector(`[data-curve="${name}"]`);
      if (svg) step = move(pointAt(svg, event), step);
    },
    end: () => undefined,
  }, 2);
}
