import { publishUnbuilt } from '../common/unbuilt.ts';

/** What the board's controls already name. */
publishUnbuilt(
  'openSingleVideoGen', 'generateSelectedShots', 'generateVideoForSelected',
  'openEditImageGen', 'openCoverageAngles', 'useEditImageResult', 'flipShotImage', 'openVersions', 'openVideoVersions',
  'openVideoComp', 'openClipSplit', 'openGradingPanel', 'openDrawingMode', 'openSceneEditor',
  'openGradingNested', 'openCharactersLibrary', 'openMoodBoard', 'openAgent',
  'openBatchImageGen', 'showImageBatchResults',
  'openTimeline', 'animaticToggle', 'exportToPDF', 'exportToXML', 'openAnimaticExport', 'exportJSON',
);
