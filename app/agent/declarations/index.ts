import type { FreeToolName, PaidToolName } from '../toolTable.ts';
import type { ToolDeclaration } from '../types.ts';
import { FILM_TOOLS } from './film.ts';
import { MAKING_TOOLS } from './making.ts';
import { SPENDING_TOOLS } from './paid.ts';
import { SHOT_TOOLS } from './shots.ts';

/**
 * The assistant's tools as a language model reads them. Their order never changes: all of it is the cached beginning of
 * every request.
 */

export { WEB_SEARCH_TOOL } from './paid.ts';
export { READ_TOOLS } from './read.ts';

/** What holds all tools of the table, and no others. */
type All<Name extends string, Told extends readonly ToolDeclaration[]> = [Name] extends [Told[number]['name']] ? readonly ToolDeclaration<Name>[] : never;

const writing = [...SHOT_TOOLS, ...FILM_TOOLS, ...MAKING_TOOLS];

/** Tools that change the film or look closely, at once and without spending. */
export const WRITE_TOOLS: All<FreeToolName, typeof writing> = Object.freeze(writing);

/** Tools that spend the user's money, or their language model's tokens. Each waits for the user's click. */
export const PAID_TOOLS: All<PaidToolName, typeof SPENDING_TOOLS> = Object.freeze(SPENDING_TOOLS);
