import { messageOf } from '../../../../core/answers.ts';
import { toast } from '../../common/toast.ts';
import type { ChosenMedia } from '../chooseMedia.ts';
import { edit } from '../edit.ts';
import { findLayer } from '../lookups.ts';
import { createShotFromImagePath } from './importedShots.ts';
import { telling, tellProgress } from './progress.ts';
import type { Source } from './sources.ts';

const SUMMARY_MS = 4000;
const FAILURE_MS = 8000;

const reasonOf = (error: unknown, name: string): string => {
  const message = messageOf(error);
  return message.includes(name) ? message : `${name}: ${message}`;
};

/** Reads one file after the other. One that fails leaves the others alone. */
async function readAll(sources: readonly Source[], failures: string[]) {
  const files: (ChosenMedia & { name: string })[] = [];
  for (const [index, { name, read }] of sources.entries()) {
    tellProgress(index + 1, sources.length);
    try {
      files.push({ name, ...(await read()) });
    } catch (error) {
      console.warn('[import]', name, error);
      failures.push(reasonOf(error, name));
    }
  }
  return files;
}

/** Makes a shot of each file at the end of a layer: one step to undo, once all files are read. */
export async function importMedia(layerId: string, sources: readonly Source[], action: string, done: string): Promise<void> {
  const failures: string[] = [];
  const clips = sources.filter(({ isClip }) => isClip).length;
  const files = await telling(readAll(sources, failures), clips ? `Extracting ${clips} frame(s) from video(s)...` : '');
  const layer = findLayer(layerId);
  if (!layer) failures.push(...files.map(({ name }) => `${name}: layer not found`));
  else if (files.length) {
    edit(action, () => {
      for (const { name, src, video, seconds } of files) {
        createShotFromImagePath(layer, { path: src, name, duration: seconds }, video);
      }
    });
  }
  const failed = failures.length ? ` · ${failures.length} failed — ${failures[0]}` : '';
  toast(`✓ ${layer ? files.length : 0} ${done}${failed}`, failed ? FAILURE_MS : SUMMARY_MS);
}
