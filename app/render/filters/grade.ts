import { clampNumber } from '../../core/values.ts';
import { FILM_WIDTH, gradeSteps } from '../../film/looks/gradeSteps.ts';
import type { Grade } from '../../project/records.ts';
import { fixed, numberOrZero, TO_FILM } from '../encoding.ts';

/** Only a bare name goes into a filter: the file lies in the folder that FFmpeg works in. */
const BARE_NAME = /^[A-Za-z0-9._-]+$/;

/** Brightness and colour are apart in these, and by other shares in a still than in a clip. */
const IN_FILM_COLOURS = `${TO_FILM},setparams=colorspace=bt709`;

function lutFilter(grade: Partial<Grade>, tag: string): string[] {
  const name = grade.lut || grade.match?.lut || '';
  if (!BARE_NAME.test(name)) return [];
  const amount = clampNumber(grade.lutAmount ?? 100, 0, 100, 0);
  if (amount === 0) return [];
  if (amount === 100) return [`lut3d=${name}`];
  const [plain, toGrade, graded] = ['gA', 'gB', 'gL'].map((label) => `[${label}${tag}]`);
  // The graded copy lies on top, so that the opacity is its own.
  return [
    `split=2${plain}${toGrade};${toGrade}lut3d=${name}${graded};` +
      `${graded}${plain}blend=all_mode=normal:all_opacity=${fixed(amount / 100, 3)}`,
  ];
}

/**
 * A grade as filters. What lies in `still` gives the same for the same picture, so that a still needs it once; the
 * noise in `moving` is new for each frame. Blur and noise go by the picture's width, so that a film looks alike in every
 * size. `tag` keeps the labels of two grades in one graph apart.
 */
export function gradeFilters(grade: Partial<Grade> | null | undefined, width: number, tag = ''): { still: string[]; moving: string[] } {
  if (!grade) return { still: [], moving: [] };
  const part = (name: keyof Grade): number => numberOrZero(grade[name]) / 100;
  const size = width / FILM_WIDTH;
  const noise = (strength: number): string => `noise=alls=${Math.min(100, Math.max(1, Math.round(strength * size)))}:allf=t`;
  const when = (value: unknown, filter: string): string[] => (value ? [filter] : []);
  const { brightness, contrast, saturation, kelvin, green, blur, vignette } = gradeSteps(grade);
  const [isToned, isDyed, tinted] = [brightness !== 0 || contrast !== 1, saturation !== 1, fixed(green, 3)];
  return {
    still: [
      ...lutFilter(grade, tag),
      ...when(isToned || isDyed, IN_FILM_COLOURS),
      ...when(isToned, `eq=brightness=${fixed(brightness, 3)}:contrast=${fixed(contrast, 3)}`),
      // The saturation of eq leaves a green cast on what is grey.
      ...when(isDyed, `hue=s=${fixed(saturation, 3)}`),
      ...when(kelvin, `colortemperature=temperature=${kelvin}`),
      ...when(green, `colorbalance=gs=${tinted}:gm=${tinted}:gh=${tinted}`),
      ...when(blur, `gblur=sigma=${fixed(blur * size, 2)}`),
      ...when(vignette, `vignette=angle=${fixed(vignette, 3)}`),
      ...(grade.vhs ? ['curves=preset=vintage'] : []),
    ],
    moving: [
      ...(grade.vhs ? [noise(12)] : []),
      ...when(part('grain'), noise(part('grain') * 22)),
      ...when(part('dirt'), `${noise(part('dirt') * 14)}+u`),
    ],
  };
}

/** A grade for a single picture, which gets the noise as a frame of a film does. */
export function gradeVideoFilter(grade: Partial<Grade> | null | undefined, width: number): string {
  const { still, moving } = gradeFilters(grade, width);
  return [...still, ...(moving.length ? [IN_FILM_COLOURS, 'format=yuv444p', ...moving] : [])].join(',');
}
