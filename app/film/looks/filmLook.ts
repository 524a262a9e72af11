import type { Project } from '../../project/records.ts';
import { lookText } from './promptStyles.ts';

type Film = Pick<Project, 'ai' | 'cutGenre'>;

/** The look that a picture is made in: "none" asks for none, "auto" or nothing for the film's own, anything else names one. */
export function effectiveLook({ ai, cutGenre }: Film, wanted = ''): string {
  if (wanted === 'none') return '';
  if (wanted && wanted !== 'auto') return wanted;
  return ai.image?.lookStyle || (lookText(cutGenre) && cutGenre);
}

/** How every prompt of a film speaks of its style. The author's own words weigh more than a look from the list. */
export const effectiveStylePrefix = (film: Film, wanted?: string): string =>
  [film.ai.image?.stylePrefix, lookText(effectiveLook(film, wanted))].map((part) => part?.trim()).filter(Boolean).join('. ');
