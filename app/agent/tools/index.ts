import { castTools } from './cast.ts';
import { filmTools } from './film.ts';
import { shotTools } from './shots.ts';
import { styleTools } from './styles.ts';
import { textTools } from './texts.ts';
import type { FreeTools, PaidTools } from './tool.ts';

/**
 * What the assistant can do besides looking, by the name it asks for it: one file for each subject. The model is offered
 * no tool that is missing here.
 */
export const FREE_TOOLS: FreeTools = Object.freeze({ ...textTools, ...shotTools, ...castTools, ...filmTools, ...styleTools });
export const PAID_TOOLS: PaidTools = Object.freeze({});
