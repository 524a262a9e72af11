/*
 * Joins the tools of all subjects into one frozen list in the order of `TOOL_TABLE`. The type of
 * `TOOLS` is worked out from the names in the table and the list built here, so a new tool needs
 * both an entry there and a place in one of the lists spread here.
 */
import type { AllOf } from '../../core/values.ts';
import { TOOL_TABLE, type ToolName } from '../toolTable.ts';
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

/**
 * Object keys like these keep the order they were written in, so moving an entry in the table
 * moves the tool. A name the table lacks would get -1 and sort to the front.
 */
const ORDER = Object.keys(TOOL_TABLE);

/** One file for each subject. */
const built = [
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
].toSorted((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name));

/** Every tool there is. Agents are offered no other, in the order of the table. */
export const TOOLS: AllOf<ToolName, typeof built> = Object.freeze(built);
