import { readNumber } from '../../core/values.ts';
import type { Grade } from '../../project/records.ts';

/**
 * What a grade does to a picture, in the terms of the filters that make the film. The pages draw large pictures by the
 * same numbers, so that a grade looks there as it will in the film.
 */
export type GradeSteps = {
  /** Added to the brightness, which goes from 0 to 1. */
  brightness: number;
  contrast: number;
  saturation: number;
  /** Of the light, in kelvin; none when it stays as it is. */
  kelvin?: number;
  /** Added to what is green. */
  green: number;
  /** How far a point spreads, in points of the film. */
  blur: number;
  /** How far light from the corners comes in askew. */
  vignette: number;
};

/** The width of the films that points of a grade are meant for. */
export const FILM_WIDTH = 1920;

export function gradeSteps(grade: Partial<Grade>): GradeSteps {
  const part = (name: keyof Grade): number => (readNumber(grade[name]) || 0) / 100;
  const temperature = part('temperature');
  return {
    brightness: part('exposure') * 0.4,
    contrast: 1 + part('contrast') * 0.5,
    saturation: 1 + part('saturation'),
    ...(temperature && { kelvin: Math.round(6500 - temperature * 3000) }),
    green: part('tint') * -0.25,
    blur: part('blur') * 4,
    // From nothing on, and as dark in the corners as cards show it.
    vignette: 0.75 * part('vignette') ** 0.75,
  };
}
