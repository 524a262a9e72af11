import type { Grade } from '../../project/records.ts';
import { clampNumber } from '../../core/values.ts';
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
 * noise in `moving` is new for each frame. `tag` keeps the labels of two grades in one graph apart.
 */
export function gradeFilters(grade: Partial<Grade> | null | undefined, tag = ''): { still: string[]; moving: string[] } {
  if (!grade) return { still: [], moving: [] };
  const part = (name: keyof Grade): number => numberOrZero(grade[name]) / 100;
  const when = (value: number, filter: string): string[] => (value ? [filter] : []);
  const [exposure, contrast, saturation, tint, blur, vignette] = [
    part('exposure'), part('contrast'), part('saturation'), part('tint'), part('blur'), part('vignette'),
  ];
  const temperature = Math.round(6500 - part('temperature') * 3000);
  const tinted = fixed(-tint * 0.25, 3);
  return {
    still: [
      ...lutFilter(grade, tag),
      ...when(exposure || contrast || saturation, IN_FILM_COLOURS),
      ...when(exposure || contrast, `eq=brightness=${fixed(exposure * 0.4, 3)}:contrast=${fixed(1 + contrast * 0.5, 3)}`),
      // The saturation of eq leaves a green cast on what is grey.
      ...when(saturation, `hue=s=${fixed(1 + saturation, 3)}`),
      ...when(part('temperature'), `colortemperature=temperature=${temperature}`),
      ...when(tint, `colorbalance=gs=${tinted}:gm=${tinted}:gh=${tinted}`),
      ...when(blur, `gblur=sigma=${fixed(blur * 4, 2)}`),
      // From nothing on, and as dark in the corners as pages show it.
      ...when(vignette, `vignette=angle=${fixed(0.75 * vignette ** 0.75, 3)}`),
      ...(grade.vhs ? ['curves=preset=vintage'] : []),
    ],
    moving: [
      ...(grade.vhs ? ['noise=alls=12:allf=t'] : []),
      ...when(part('grain'), `noise=alls=${Math.round(part('grain') * 22)}:allf=t`),
      ...when(part('dirt'), `noise=alls=${Math.round(part('dirt') * 14)}:allf=t+u`),
    ],
  };
}

/** A grade for a single picture, which gets the noise as a frame of a film does. */
export function gradeVideoFilter(grade: Partial<Grade> | null | undefined): string {
  const { still, moving } = gradeFilters(grade);
  return [...still, ...(moving.length ? [IN_FILM_COLOURS, 'format=yuv444p', ...moving] : [])].join(',');
}
