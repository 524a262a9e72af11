import { messageOf } from '../../../../core/answers.ts';
import { someOf } from '../../../../core/count.ts';
import { foreignPicture } from '../../../../core/mediaExtensions.ts';
import { toast } from '../../common/toast.ts';
import { render } from '../drawing/index.ts';
import { pushHistory, type Step } from '../history.ts';
import { findLayer } from '../lookups.ts';
import { save } from '../persistence/index.ts';
import { createShotFromImagePath } from './importedShots.ts';
import { telling, tellProgress } from './progress.ts';
import type { Source } from './sources.ts';

const SUMMARY_MS = 4000;
const FAILURE_MS = 8000;
/** Many files may be read in a moment, and a long board takes one to draw. */
const DRAW_EVERY_MS = 500;

type Failure = { name: string; reason: string };

const reasonOf = (error: unknown, name: string): string => {
  const message = messageOf(error);
  return message.includes(name) ? message : `${name}: ${message}`;
};

/** Reads one file after the other, and each becomes its shot at once. One that fails leaves the others alone. */
async function importAll(layerId: string, sources: readonly Source[], action: string): Promise<Failure[]> {
  const failures: Failure[] = [];
  let step: Step | undefined;
  let drawnAt = performance.now();
  for (const [index, { name, read }] of sources.entries()) {
    tellProgress(index + 1, sources.length);
    try {
      const { src, video, seconds } = await read();
      const layer = findLayer(layerId);
      if (!layer) throw new Error('layer not found');
      step = pushHistory(action, step);
      createShotFromImagePath(layer, { path: src, name, duration: seconds }, video);
      void save();
    } catch (error) {
      console.warn('[import]', name, error);
      failures.push({ name, reason: reasonOf(error, name) });
    }
    if (performance.now() - drawnAt < DRAW_EVERY_MS) continue;
    render();
    drawnAt = performance.now();
  }
  render();
  return failures;
}

/** Names all that was left out, and why for one of them: first what its user can help. */
function toldOf(failures: readonly Failure[]): string {
  const [first, ...others] = failures.toSorted((one, other) => Number(foreignPicture(one.name) === '') - Number(foreignPicture(other.name) === ''));
  if (!first) return '';
  const also = others.length ? ` Also left out: ${someOf(others.map(({ name }) => name))}` : '';
  return ` · ${failures.length} failed — ${first.reason}${also}`;
}

/** Makes a shot of each file at the end of a layer: one step to undo. */
export async function importMedia(layerId: string, sources: readonly Source[], action: string, done: string): Promise<void> {
  const clips = sources.filter(({ isClip }) => isClip).length;
  const message = clips ? `Extracting ${clips} frame(s) from video(s)...` : '';
  const failures = await telling(importAll(layerId, sources, action), message);
  toast(`✓ ${sources.length - failures.length} ${done}${toldOf(failures)}`, failures.length ? FAILURE_MS : SUMMARY_MS);
}
