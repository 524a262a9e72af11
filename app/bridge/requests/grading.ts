import type { Answer } from '../../core/answers.ts';
import type { Corrections, GradedImage, ImportedLut, LutLibrary, Match } from '../../generation/grading/types.ts';
import type { Grade } from '../../project/records.ts';
import { request } from './channel.ts';

/** Colour. */
export const GRADING_REQUESTS = {
  listLUTs: request<() => LutLibrary>('luts:list'),
  importLUT: request<() => ImportedLut>('luts:import'),
  /** A still as a frame of the film shows it, no larger than asked. */
  gradedStill: request<(wish: { src: string; grade: Grade; width: number; height: number }) => Answer<{ dataUrl: string; notices: string[] }>>(
    'grade:still',
  ),
  previewLUT: request<(wish: { shotId: string; lut: string; lutAmount?: number }) => Answer<{ dataUrl: string }>>('grade:previewLUT'),
  gradeAuto: request<(wish: { shotId: string }) => Answer<{ grade: Corrections }>>('grade:auto'),
  gradeMatchReference: request<(wish: { shotId: string; refFile: string }) => Answer<{ grade: { match: Match } }>>('grade:matchReference'),
  exportGradedImage: request<(wish: { shotId: string }) => GradedImage>('shot:exportGradedImage'),
};
