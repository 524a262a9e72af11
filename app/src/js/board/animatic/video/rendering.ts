/*
 * Draws the shots one after another and hands each picture to the main process with its length in
 * seconds and its audio. Every call is awaited before the next shot is drawn, so the frames arrive
 * in the order of `shots`, and `animaticFinish` follows only when all were taken. A cancelled
 * export or a refused frame returns early, without that last call.
 */
import { CANCELLED, type Answer } from '../../../../../core/answers.ts';
import { heldSeconds } from '../../../../../core/lengths.ts';
import type { AnimaticRequest } from '../../../../../render/types.ts';
import { api } from '../../../common/api.ts';
import type { BoardShot } from '../../state.ts';
import { stillDrawer } from './drawing.ts';

/** Sends the stills one by one, and has them encoded. */

const STILLS_DONE = 88;
const ENCODING = { mp4: 'Encoding H.264 (MP4)…', webm: 'Encoding WebM…', mov: 'Encoding ProRes (MOV)…' };

export type Progress = {
  label: string;
  /** Nobody knows how long the encoding takes. */
  pct: number | null;
};

type Watch = { signal: AbortSignal; onProgress(progress: Progress): void };

export async function sendAnimatic(
  shots: readonly BoardShot[],
  { w: width, h: height, format }: AnimaticRequest,
  { signal, onProgress }: Watch,
): Promise<Answer<{ path: string; audioSkipped: number }>> {
  const draw = stillDrawer({ width, height }, shots.length);
  for (const [index, shot] of shots.entries()) {
    const jpeg = await draw(shot, index + 1);
    // Whoever has cancelled the export has also told the main process.
    if (signal.aborted) return { ok: false, error: CANCELLED };
    // An empty `audio` goes as undefined, just like none.
    const taken = await api.animaticFrame({ jpeg, dur: heldSeconds(shot.duration), audio: shot.audio || undefined });
    if (!taken.ok) return taken;
    // Of four shots the first reports 1 / 4 × 88 = 22 and the last 88, which leaves the rest of
    // the bar to the encoding.
    onProgress({ label: `Rendering shot ${index + 1} / ${shots.length}`, pct: Math.round(((index + 1) / shots.length) * STILLS_DONE) });
  }
  onProgress({ label: ENCODING[format], pct: null });
  return api.animaticFinish();
}
