import type { BatchProgress, GenProgress } from '../../../generation/types.ts';
import { api } from '../common/api.ts';
import { reloadShots } from './film.ts';
import { S } from './state.ts';
import { zemroLang } from './texts/index.ts';
import { stateInGerman } from './texts/states.ts';
import { isAtWork, workDone, workStep, workText, type WorkKind } from './work.ts';

/** What the main process tells of its work while it goes on, and of others who work on the film. */

type Words = { one: WorkKind; many: WorkKind; step(status: string): string; piece(current: number, total: number, code: string): string };

const STILL: Words = {
  one: 'image',
  many: 'imgbatch',
  step: (status) => `Bild: ${status}`,
  piece: (current, total, code) => `Bild ${current} von ${total} · ${code}`,
};

const CLIP: Words = {
  one: 'video',
  many: 'vidbatch',
  step: (status) => `Clip: ${status}`,
  piece: (current, total, code) => `Clip ${current} von ${total} · ${code}`,
};

const tellStep = ({ one, step }: Words) => ({ shotId, message, status }: GenProgress & { shotId: string }): void => {
  const text = message || (status && step(zemroLang() === 'de' ? stateInGerman(status) : status));
  if (text && isAtWork(one, shotId)) workText(text);
};

const tellPiece = ({ many, piece }: Words) => (progress: BatchProgress): void => {
  if (!isAtWork(many) || 'results' in progress || !progress.current || !progress.total) return;
  const { current, total, shotCode, phase } = progress;
  // The one before is in the film: whoever sees at once that it is wrong can stop the others.
  if (phase === 'starting' && current > 1) void reloadShots();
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
  api.onFinalCutProgress(({ step = 0, total }) => {
    if (!isAtWork('film')) return;
    workText('Der Film wird ausgegeben …');
    // The parts that are finished; the bar counts the one under way.
    if (total) workStep(Math.min(step + 1, total), total);
  });
  api.onProjectExternalChange(onExternalChange);
  workDone.follow(() => {
    if (isNews) onExternalChange();
  });
}
