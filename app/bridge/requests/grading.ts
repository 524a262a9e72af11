import type { Answer } from '../../core/answers.ts';
import type { Corrections, GradedImage, ImportedLut, LutLibrary, Match } from '../../generation/grading/types.ts';
import { request } from './channel.ts';

/** Colour. */
export const GRADING_REQUESTS = {
  listLUTs: request<() => LutLibrary>('luts:list'),
  importLUT: request<() => ImportedLut>('luts:import'),
  previewLUT: request<(wish: { shotId: string; lut: string; lutAmount?: number }) => Answer<{ dataUrl: string }>>('grade:previewLUT'),
  gradeAuto: request<(wish: { shotId: string }) => Answer<{ grade: Corrections }>>('grade:auto'),
  gradeMatchReference: request<(wish: { shotId: string; refFile: string }) => Answer<{ grade: { match: Match } }>>('grade:matchReference'),
  exportGradedImage: request<(wish: { shotId: string }) => GradedImage>('shot:exportGradedImage'),
};
