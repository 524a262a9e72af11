import { request, type Ask } from './channel.ts';

/** Colour. */
export const GRADING_REQUESTS = {
  listLUTs: request<Ask>('luts:list'),
  importLUT: request<Ask>('luts:import'),
  previewLUT: request<Ask>('grade:previewLUT'),
  gradeAuto: request<Ask>('grade:auto'),
  gradeMatchReference: request<Ask>('grade:matchReference'),
  exportGradedImage: request<Ask>('shot:exportGradedImage'),
};
