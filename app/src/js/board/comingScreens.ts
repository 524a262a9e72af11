import { publishUnbuilt } from '../common/unbuilt.ts';

/** What the board's controls already name. */
publishUnbuilt(
  'openSingleImageGen', 'openSingleVideoGen', 'generateSelectedShots', 'generateVideoForSelected',
  'openEditImageGen', 'openCoverageAngles', 'useEditImageResult', 'flipShotImage', 'openVersions', 'openVideoVersions',
  'openVideoComp', 'openClipSplit', 'openGradingPanel', 'openDrawingMode', 'openSceneEditor',
  'openLightbox', 'playShotVideo', 'toggleShotAudio',
  'describeShot', 'refineShotDesc', 'autoSuggestCameraType', 'openGradingNested',
  'openCharactersLibrary', 'openContextBrain', 'openMoodBoard', 'openAgent',
  'openBatchImageGen', 'showImageBatchResults', 'autoPlaceInserts', 'labelShotsFromImages',
  'openTimeline', 'animaticToggle', 'exportToPDF', 'exportToXML', 'openAnimaticExport', 'exportJSON',
);
