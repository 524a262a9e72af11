import type { BatchProgress, GenProgress } from '../../../generation/types.ts';
import { api } from '../common/api.ts';
import { reloadShots } from './film.ts';
import { S } from './state.ts';
import { workDone, workStep, workText } from './work.ts';

/** What the main process tells of its work while it goes on, and of others who work on the film. */

type Words = { step(status: string): string; piece(current: number, total: number, code: string): string };

const STILL: Words = {
  step: (status) => `Bild: ${status}`,
  piece: (current, total, code) => `Bild ${current} von ${total} · ${code}`,
};

const CLIP: Words = {
  step: (status) => `Clip: ${status}`,
  piece: (current, total, code) => `Clip ${current} von ${total} · ${code}`,
};

const tellStep = ({ step }: Words) => ({ message, status }: GenProgress): void => workText(message || (status ? step(status) : ''));

const tellPiece = ({ piece }: Words) => (progress: BatchProgress): void => {
  if ('results' in progress || !progress.current || !progress.total) return;
  const { current, total, shotCode } = progress;
  workStep(current, total);
  if (shotCode) workText(piece(current, total, shotCode));
};

let isNews = false;

function onExternalChange(): void {
  isNews = S.busy;
  if (!S.busy) void reloadShots();
}

export function installProgress(): void {
  api.onImageProgress(tellStep(STILL));
  api.onVideoProgress(tellStep(CLIP));
  api.onBatchProgress(tellPiece(STILL));
  api.onVideoBatchProgress(tellPiece(CLIP));
  api.onFinalCutProgress(({ step, total }) => {
    if (!step) return;
    workText(`Schnitt: ${step}`);
    workStep(step, total);
  });
  api.onProjectExternalChange(onExternalChange);
  workDone.follow(() => {
    if (isNews) onExternalChange();
  });
}
