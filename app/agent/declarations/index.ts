import type { AllOf } from '../../core/values.ts';
import type { ReadToolName } from '../readTools.ts';
import type { FreeToolName, PaidToolName } from '../toolTable.ts';
import { FILM_TOOLS } from './film.ts';
import { MAKING_TOOLS } from './making.ts';
import { SPENDING_TOOLS } from './paid.ts';
import { READING_TOOLS } from './read.ts';
import { SHOT_TOOLS } from './shots.ts';

/**
 * The assistant's tools as a language model reads them. Their order never changes: all of it is the cached beginning of
 * every request.
 */

export { WEB_SEARCH_TOOL } from './paid.ts';

/** Tools that look and change nothing. */
export const READ_TOOLS: AllOf<ReadToolName, typeof READING_TOOLS> = Object.freeze(READING_TOOLS);

const writing = [...SHOT_TOOLS, ...FILM_TOOLS, ...MAKING_TOOLS];

/** Tools that change the film or look closely, at once and without spending. */
export const WRITE_TOOLS: AllOf<FreeToolName, typeof writing> = Object.freeze(writing);

/** Tools that spend the user's money, or their language model's tokens. Each waits for the user's click. */
export const PAID_TOOLS: AllOf<PaidToolName, typeof SPENDING_TOOLS> = Object.freeze(SPENDING_TOOLS);
