import type { Tool } from '../tool.ts';
import { TOOL_TABLE } from '../toolTable.ts';
import { adoptingTools } from './adopting.ts';
import { castTools } from './cast.ts';
import { clipTools } from './clips.ts';
import { exportTools } from './export.ts';
import { filmTools } from './film.ts';
import { importTools } from './imports.ts';
import { modelTools } from './models.ts';
import { placementTools } from './placement.ts';
import { productionTools } from './production.ts';
import { projectTools } from './projects.ts';
import { readingTools } from './reading.ts';
import { scriptTools } from './scripts.ts';
import { sheetTools } from './sheets.ts';
import { slotTools } from './slots.ts';
import { stillEditTools } from './stillEdits.ts';
import { stillTools } from './stills.ts';
import { textTools } from './texts.ts';
import { versionTools } from './versions.ts';
import { voiceTools } from './voices.ts';

const ORDER = Object.keys(TOOL_TABLE);

/** Every tool there is, one file for each subject. Agents are offered no other, in the order of the table. */
export const TOOLS: readonly Tool[] = Object.freeze(
  [
    ...projectTools,
    ...readingTools,
    ...productionTools,
    ...textTools,
    ...placementTools,
    ...slotTools,
    ...castTools,
    ...filmTools,
    ...versionTools,
    ...importTools,
    ...modelTools,
    ...stillTools,
    ...stillEditTools,
    ...clipTools,
    ...voiceTools,
    ...sheetTools,
    ...scriptTools,
    ...exportTools,
    ...adoptingTools,
  ].toSorted((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name)),
);
