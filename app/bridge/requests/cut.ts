import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import type { CutTemplateChoice } from '../../film/cutTemplates.ts';
import type { StyleLook } from '../../film/promptStyles.ts';
import { request, type Ask } from './channel.ts';

/** The cut and the film. */
export const CUT_REQUESTS = {
  assembleFinalCut: request<Ask>('project:assembleFinalCut'),
  assembleFromTimeline: request<Ask>('project:assembleFromTimeline'),
  cancelFinalCut: request<Ask>('project:cancelFinalCut'),
  listCutTemplates: request<() => Answer<{ templates: CutTemplateChoice[] }>>('cut:listTemplates'),
  listStyleLooks: request<() => Answer<{ looks: StyleLook[] }>>('styles:listLooks'),
  cutPlan: request<Ask>('cut:plan'),
  pickReferenceVideo: request<Ask>('file:pickReferenceVideo'),
  analyzeReferenceCut: request<(video: string) => Answer<Dict>>('cutlearn:analyzeReference'),
  listCutStyles: request<Ask>('cutlearn:listStyles'),
  deleteCutStyle: request<(id: string) => Answer<Dict>>('cutlearn:deleteStyle'),
};
