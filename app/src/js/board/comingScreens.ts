import { publishUnbuilt } from '../common/unbuilt.ts';

/** What the board's controls already name. */
publishUnbuilt(
  'openVideoComp', 'openGradingPanel', 'openDrawingMode', 'openSceneEditor',
  'openGradingNested', 'openMoodBoard', 'openAgent',
  'animaticToggle', 'exportToPDF', 'openAnimaticExport',
);
