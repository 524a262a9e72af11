import type { Tool } from '../tool.ts';
import { TOOL_TABLE } from '../toolTable.ts';
import { projectTools } from './projects.ts';
import { readingTools } from './reading.ts';
import { textTools } from './texts.ts';

const ORDER = Object.keys(TOOL_TABLE);

/** Every tool there is, one file for each subject. Agents are offered no other, in the order of the table. */
export const TOOLS: readonly Tool[] = Object.freeze(
  [...projectTools, ...readingTools, ...textTools].toSorted((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name)),
);
