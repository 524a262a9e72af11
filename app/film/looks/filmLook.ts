import type { Project } from '../../project/records.ts';
import { lookText } from './promptStyles.ts';

type Film = Pick<Project, 'ai' | 'cutGenre'>;

const NO_LOOK = 'none';

/**
 * The look that a picture is made in: "none" asks for none, "auto" or nothing for the film's own, anything else names
 * one. Where nobody has said how the film looks, it looks like the genre whose rhythm it is cut in.
 */
export function effectiveLook({ ai, cutGenre }: Film, wanted = ''): string {
  const { lookStyle, stylePrefix } = ai.image ?? {};
  const ofTheFilm = lookStyle || (!stylePrefix?.trim() && lookText(cutGenre) && cutGenre) || '';
  const look = wanted && wanted !== 'auto' ? wanted : ofTheFilm;
  return look === NO_LOOK ? '' : look;
}

/** The look that a film's next pictures will have when it is cut in another rhythm; undefined where that changes nothing. */
export function lookByCut(film: Film, cutGenre: string): string | undefined {
  const look = effectiveLook({ ...film, cutGenre });
  return look === effectiveLook(film) ? undefined : look;
}

/** Whether somebody has decided how the film looks. */
export const isLookChosen = ({ ai: { image = {} } }: Pick<Film, 'ai'>): boolean =>
  [image.lookStyle, image.stylePrefix].some((words) => words?.trim());

/** What a script implies of a look would contradict one that somebody has chosen. */
export const hasLook = (film: Pick<Film, 'ai'>): boolean => isLookChosen(film) || Boolean(film.ai.image?.cineDefault?.trim());

/** A few words of a script imply none. */
export const impliesLook = (script: string): boolean => script.trim().length >= 200;

/** Whether a picture can be ordered in it. */
export const isLook = (wanted: string): boolean => ['', 'auto', NO_LOOK].includes(wanted) || lookText(wanted) !== '';

/** How every prompt of a film speaks of its style. The author's own words weigh more than a look from the list. */
export const effectiveStylePrefix = (film: Film, wanted?: string): string =>
  [film.ai.image?.stylePrefix, lookText(effectiveLook(film, wanted))].map((part) => part?.trim()).filter(Boolean).join('. ');

export type FilmLook = { style: string; cineDefault: string; genre: string };

/** All that a film says of its look, for whoever asks or changes it. */
export function lookOf(film: Film): FilmLook {
  const { stylePrefix = '', cineDefault = '' } = film.ai.image ?? {};
  return { style: stylePrefix, cineDefault, genre: effectiveLook(film) };
}
