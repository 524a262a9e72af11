import { html, type Markup } from '../../../../core/escape.ts';
import { readNumber } from '../../../../core/values.ts';
import { mergeGradeForBake } from '../../../../film/looks/gradeBake.ts';
import type { Grade, Shot } from '../../../../project/records.ts';
import { openProject } from '../state.ts';

/** A grade on the small pictures of cards, which are many: a few quick filters and layers that come near the film. */

type Given = Partial<Grade> | null | undefined;

const part = (grade: Given, name: keyof Grade): number => (readNumber(grade?.[name]) || 0) / 100;

/** The filters for the picture itself. */
export function gradeCSS(grade: Given): string {
  const filter = (name: keyof Grade, text: (value: number) => string): string[] => {
    const value = part(grade, name);
    return value ? [text(value)] : [];
  };
  const filters = [
    ...filter('exposure', (value) => `brightness(${(1 + value * 0.6).toFixed(3)})`),
    ...filter('contrast', (value) => `contrast(${(1 + value * 0.5).toFixed(3)})`),
    ...filter('saturation', (value) => `saturate(${(1 + value).toFixed(3)})`),
    ...filter('blur', (value) => `blur(${(value * 5).toFixed(2)}px)`),
  ];
  return filters.join(' ') || 'none';
}

const layer = (background: string, blend: string, opacity = 1): Markup => html`
  <i style="background:${background};mix-blend-mode:${blend};opacity:${opacity.toFixed(3)}"></i>`;

const noise = (size: number, blend: string, opacity: number): Markup => html`
  <i class="noise" style="background-size:${size}px;mix-blend-mode:${blend};opacity:${opacity.toFixed(3)}"></i>`;

const SCAN_LINES = 'repeating-linear-gradient(rgb(0 0 0 / 0.16) 0 1px, transparent 1px 3px)';
const FRINGE = 'linear-gradient(90deg, rgb(255 0 80 / 0.06), transparent 6% 94%, rgb(0 180 255 / 0.06))';

/** What moves over the picture in a film, standing still. */
export function noiseLayers(grade: Given, dirtBlend = 'multiply'): Markup[] {
  const dirt = part(grade, 'dirt');
  const grain = part(grade, 'grain') * 0.55 || (grade?.vhs ? 0.18 : 0);
  return [...(dirt ? [noise(200, dirtBlend, dirt * 0.35)] : []), ...(grain ? [noise(140, 'overlay', grain)] : [])];
}

/** The layers over the picture, lowest first; an empty text when there are none. */
export function gradeFxHTML(grade: Given): Markup | '' {
  const [warmth, tint, vignette] = [part(grade, 'temperature'), part(grade, 'tint'), part(grade, 'vignette')];
  const layers = [
    warmth && layer(warmth > 0 ? 'rgb(255 170 70)' : 'rgb(70 150 255)', 'overlay', Math.abs(warmth) * 0.22),
    tint && layer(tint > 0 ? 'rgb(230 70 200)' : 'rgb(90 230 120)', 'overlay', Math.abs(tint) * 0.2),
    vignette && layer(`radial-gradient(transparent ${Math.round(62 - 40 * vignette)}%, rgb(0 0 0 / ${(vignette * 0.85).toFixed(3)}) 115%)`, 'normal'),
    grade?.vhs && [layer(SCAN_LINES, 'multiply'), layer(FRINGE, 'screen')],
    ...noiseLayers(grade),
  ].filter(Boolean);
  return layers.length ? html`<div class="grade-fx">${layers}</div>` : '';
}

/** What is seen of a shot's grade and the film's; nothing when neither changes anything. */
export const gradeFor = ({ grade }: Pick<Shot, 'grade'>): Grade | null => mergeGradeForBake(openProject().grade, grade);

type Drawn = { filter: string; effects: string };

const UNGRADED: Drawn = { filter: 'none', effects: '' };
const drawn = new Map<string, Drawn>();

/** A shot's grade as text, for its card. Most cards of a film share one, and all of them ask at every redraw. */
export function drawnGrade(shot: Pick<Shot, 'grade'>): Drawn {
  const film = openProject().grade;
  if (!film && !shot.grade) return UNGRADED;
  const key = JSON.stringify([film, shot.grade]);
  let text = drawn.get(key);
  if (!text) {
    const grade = gradeFor(shot);
    text = { filter: gradeCSS(grade), effects: gradeFxHTML(grade).toString() };
    drawn.set(key, text);
  }
  return text;
}
