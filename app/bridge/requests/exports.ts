import type { Answer } from '../../core/answers.ts';
import type { CollectedProject, CollectOptions, PdfImageOptions } from '../../project/types.ts';
import type { AnimaticFrame, AnimaticRequest, CopiedMedia, EditingXmlFile, PrintOptions } from '../../render/types.ts';
import { request } from './channel.ts';

/** What leaves the studio. */
export const EXPORTS_REQUESTS = {
  collectProject: request<(options?: CollectOptions) => CollectedProject>('project:collectToFolder'),
  exportPDF: request<(document: string | Uint8Array | Blob, options?: PrintOptions) => Answer<{ path: string }>>('project:exportPDF'),
  pdfPrepareImages: request<(paths: string[], options?: PdfImageOptions) => Record<string, string>>('pdf:prepareImages'),
  exportJSON: request<(options?: { stamp?: string }) => Answer<{ path: string }>>('project:exportJSON'),
  exportXML: request<(options?: { fps?: number; aspect?: string }) => Answer<EditingXmlFile>>('project:exportXML'),
  animaticBegin: request<(wanted: AnimaticRequest) => Answer>('animatic:begin'),
  animaticFrame: request<(frame: AnimaticFrame) => Answer>('animatic:frame'),
  animaticFinish: request<() => Answer<{ path: string; audioSkipped: number }>>('animatic:finish'),
  animaticCancel: request<() => Answer>('animatic:cancel'),
  exportShotImage: request<(shot: { src: string; shotCode: string }) => Answer<{ path: string }>>('shot:exportImage'),
  exportShotVideo: request<(shot: { video: string; shotCode: string }) => Answer<{ path: string }>>('shot:exportVideo'),
  exportShotsVideos: request<(items: { video: string; shotCode: string }[]) => Answer<CopiedMedia>>('shots:exportVideos'),
  exportShotsImages: request<(items: { image: string; shotCode: string }[]) => Answer<CopiedMedia>>('shots:exportImages'),
};
