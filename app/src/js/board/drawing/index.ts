export { workOn, type Making } from './atWork.ts';
export { reletterLayers, renumberLayer } from './numbering.ts';
export { holdStill } from './place.ts';
export { invalidateTotals, updateFooter } from './totals.ts';
export { patchBadges, showStill } from './touchUps.ts';
export { ASPECT_RATIOS, frameRatio, setAspect, setView, showAspect, showView, type AspectKey } from './views.ts';
export {
  afterRender, cardOf, holdDrawing, letDrawingGoOn, patchCard, render, renderOpened, renumberActs, renumberAll, resumeDrawing, reveal, showSelection, showShotImage, showShotVideo,
} from './render.ts';
