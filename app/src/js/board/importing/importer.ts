import { messageOf } from '../../../../core/answers.ts';
import { progressToast, toast } from '../../common/toast.ts';
import type { ChosenMedia } from '../chooseMedia.ts';
import { edit } from '../edit.ts';
import { findLayer } from '../lookups.ts';
import { createShotFromImagePath } from './importedShots.ts';
import type { Source } from './sources.ts';

const TELL_EVERY = 10;
const SUMMARY_MS = 4000;
const FAILURE_MS = 8000;

const reasonOf = (error: unknown, name: string): string => {
  const message = messageOf(error);
  return message.includes(name) ? message : `${name}: ${message}`;
};

/** Reads one file after the other, telling how far it is. One that fails leaves the others alone. */
async function readAll(sources: readonly Source[], failures: string[]) {
  const files: (ChosenMedia & { name: string })[] = [];
  const clips = sources.filter(({ isClip }) => isClip).length;
  const progress = progressToast();
  if (clips) progress.tell(`Extracting ${clips} frame(s) from video(s)...`);
  for (const [index, { name, read }] of sources.entries()) {
    if ((index + 1) % TELL_EVERY === 0) progress.tell(`${index + 1} / ${sources.length} processed...`);
    try {
      files.push({ name, ...(await read()) });
    } catch (error) {
      console.warn('[import]', name, error);
      failures.push(reasonOf(error, name));
    }
  }
  progress.end();
  return files;
}

/** Makes a shot of each file at the end of a layer: one step to undo, once all files are read. */
export async function importMedia(layerId: string, sources: readonly Source[], action: string, done: string): Promise<void> {
  const failures: string[] = [];
  const files = await readAll(sources, failures);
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
