import type { ToolDeclaration } from '../types.ts';
import { FILM_TOOLS } from './film.ts';
import { MAKING_TOOLS } from './making.ts';
import { SHOT_TOOLS } from './shots.ts';

/**
 * The assistant's tools as a language model reads them. Their order never changes: all of it is the cached beginning of
 * every request.
 */

export { PAID_TOOLS, WEB_SEARCH_TOOL } from './paid.ts';
export { READ_TOOLS } from './read.ts';

/** Tools that change the film or look closely, at once and without spending. */
export const WRITE_TOOLS: readonly ToolDeclaration[] = Object.freeze([...SHOT_TOOLS, ...FILM_TOOLS, ...MAKING_TOOLS]);
