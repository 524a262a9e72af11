import type { Answer } from '../../core/answers.ts';
import type { CutTemplateChoice } from '../../film/cutting/cutTemplates.ts';
import type { StyleLook } from '../../film/looks/promptStyles.ts';
import type {
  CutPlan, CutPlanRequest, FinalCutAnswer, FinalCutRequest, LearnedCutStyle, TimelineExportAnswer, TimelineExportRequest,
} from '../../render/types.ts';
import { request } from './channel.ts';

/** The cut and the film. */
export const CUT_REQUESTS = {
  assembleFinalCut: request<(film: FinalCutRequest) => FinalCutAnswer>('project:assembleFinalCut'),
  assembleFromTimeline: request<(film: TimelineExportRequest) => TimelineExportAnswer>('project:assembleFromTimeline'),
  cancelFinalCut: request<() => Answer>('project:cancelFinalCut'),
  listCutTemplates: request<() => Answer<{ templates: CutTemplateChoice[] }>>('cut:listTemplates'),
  listStyleLooks: request<() => Answer<{ looks: StyleLook[] }>>('styles:listLooks'),
  cutPlan: request<(cut: CutPlanRequest) => Answer<CutPlan>>('cut:plan'),
  pickReferenceVideo: request<() => string | null>('file:pickReferenceVideo'),
  analyzeReferenceCut: request<(video: string) => Answer<{ style: LearnedCutStyle }>>('cutlearn:analyzeReference'),
  listCutStyles: request<() => LearnedCutStyle[]>('cutlearn:listStyles'),
  deleteCutStyle: request<(id: string) => Answer>('cutlearn:deleteStyle'),
};
