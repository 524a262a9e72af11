import { html, type Markup } from '../../../../core/escape.ts';
import { FILM_WIDTH, gradeSteps } from '../../../../film/looks/gradeSteps.ts';
import type { Grade, Shot } from '../../../../project/records.ts';
import { showIn } from '../../common/elements.ts';
import { gradeFor, noiseLayers } from './preview.ts';

/**
 * A grade on a picture large enough to judge it by: the browser does the sums of the film's own filters, in their order.
 * Only LUTs are missing, which FFmpeg alone applies.
 */

/** How much red, green and blue make a colour bright, in the colours of films. */
const BRIGHT = [0.2126, 0.7152, 0.0722];
/** A film keeps room below black and above white, and brightness is changed on that scale. */
const ROOM = { black: 16, middle: 127.5, range: 219 };

/** The curves that give a picture the look of old tape, in even steps from dark to light. */
const TAPE = html`
  <feComponentTransfer>
    <feFuncR type="table" tableValues=".11 .17 .23 .29 .35 .41 .47 .53 .58 .63 .68 .73 .77 .82 .86 .91 .95"/>
    <feFuncG type="table" tableValues="0 .06 .12 .18 .24 .29 .36 .42 .48 .55 .61 .67 .74 .8 .87 .94 1"/>
    <feFuncB type="table" tableValues=".22 .24 .27 .29 .32 .35 .38 .41 .45 .49 .53 .57 .62 .66 .71 .76 .8"/>
  </feComponentTransfer>`;

/** What light of this temperature leaves of red, green and blue. */
function lightOf(kelvin: number): number[] {
  const t = kelvin / 100;
  const colours =
    t <= 66
      ? [1, 0.39008 * Math.log(t) - 0.63184, t < 66 ? 0.54321 * Math.log(t - 10) - 1.19625 : 1]
      : [1.29294 * (t - 60) ** -0.1332, 1.12989 * (t - 60) ** -0.07551, 1];
  return colours.map((colour) => Math.min(1, colour));
}

/** Each new colour as shares of red, green and blue, and something more. */
const mix = (share: (to: number, from: number) => number, more: (to: number) => number): Markup => {
  const rows = BRIGHT.map((_, to) => [...BRIGHT.map((_, from) => share(to, from)), 0, more(to)]);
  return html`<feColorMatrix values="${[...rows, [0, 0, 0, 1, 0]].flat().map((value) => value.toFixed(4)).join(' ')}"/>`;
};

const own = (to: number, from: number): number => Number(to === from);

/** The colours of a grade as steps of an SVG filter, each of which cuts off what is too dark or too light. */
function colourSteps(grade: Partial<Grade>): Markup[] {
  const { brightness, contrast, saturation, kelvin, green } = gradeSteps(grade);
  const steps: Markup[] = [];
  if (brightness || contrast !== 1 || saturation !== 1) {
    const lift = ((ROOM.middle - ROOM.black) * (1 - contrast) + 255 * brightness) / ROOM.range;
    steps.push(mix((to, from) => saturation * own(to, from) + (contrast - saturation) * BRIGHT[from]!, () => lift));
  }
  if (kelvin) {
    const light = lightOf(kelvin);
    steps.push(mix((to, from) => light[to]! * own(to, from), () => 0));
  }
  if (green) steps.push(mix(own, (to) => 0.7 * green * own(to, 1)));
  if (grade.vhs) steps.push(TAPE);
  return steps;
}

const RINGS = 8;

/** Darkness that grows from the middle to the corners. */
function vignetteLayer(angle: number): Markup {
  const rings = Array.from({ length: RINGS + 1 }, (_, ring) => `rgb(0 0 0 / ${(1 - Math.cos((angle * ring) / RINGS) ** 4).toFixed(3)})`);
  return html`<i style="background:radial-gradient(circle, ${rings.join()})"></i>`;
}

let drawings = 0;

/** Where a picture's filter and the layers over it are drawn. Filters are found by name in the whole page. */
function prepare(effects: Element): [filter: Element, layers: Element] {
  if (!effects.firstChild) {
    const name = `grade-${++drawings}`;
    effects.innerHTML = html`
      <svg width="0" height="0"><filter id="${name}" x="0" y="0" width="1" height="1" color-interpolation-filters="sRGB"></filter></svg><div class="grade-fx"></div>`.toString();
  }
  return [effects.querySelector('filter')!, effects.lastElementChild!];
}

/** Shows a grade on a picture and in an element that lies over it. */
export function showGrade(picture: HTMLElement, effects: Element, grade: Partial<Grade> | null): void {
  const [filter, layers] = prepare(effects);
  const { blur = 0, vignette = 0 } = grade ? gradeSteps(grade) : {};
  const colours = grade ? colourSteps(grade) : [];
  showIn(filter, html`${colours}`);
  showIn(layers, html`${[vignette > 0 && vignetteLayer(vignette), noiseLayers(grade, 'overlay')]}`);
  const filters = [
    ...(colours.length ? [`url(#${filter.id})`] : []),
    ...(blur ? [`blur(calc(var(--shown-width) * ${(blur / FILM_WIDTH).toFixed(5)}))`] : []),
  ];
  picture.style.filter = filters.join(' ') || 'none';
}

/** The same for a shot, under the look of its film. */
export const applyGradeToEl = (picture: HTMLElement, effects: Element, shot: Shot): void => showGrade(picture, effects, gradeFor(shot));

/** Gives what lies over a picture the shape of that picture, which its place may not have. */
export function fitEffects(picture: HTMLImageElement): void {
  picture.addEventListener('load', () => picture.parentElement!.style.setProperty('--ratio', `${picture.naturalWidth / picture.naturalHeight}`));
}
