import { detectFilms, type DetectedFilm } from './films.ts';
import { parseScript } from './scriptParser.ts';

export type ScriptSource = {
  text: string;
  /** More than one when the document holds several films. */
  films: DetectedFilm[];
  /** The text is that of one of them. */
  isOneOfThem: boolean;
};

/** The text of a script file, or of one of its films, counted from 0. */
export async function readSource(path: string, film?: unknown): Promise<ScriptSource> {
  const whole = await parseScript(path);
  const { films } = detectFilms(whole);
  const chosen = typeof film === 'number' ? films[film] : undefined;
  return { text: chosen?.text ?? whole, films, isOneOfThem: chosen !== undefined };
}

export const SHORTEST_SCRIPT = 20;
