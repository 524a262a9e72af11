/*
 * Brings sound files onto the timeline, either picked in a dialog and laid at the playhead, or
 * dropped and laid where the pointer is. Both ways import the file first and then go through lay,
 * which finds its length, adds it to the edit and answers where the next one may begin. A locked
 * lane stops both before a file is imported.
 */
import { refuse } from '../../../../core/answers.ts';
import { uid } from '../../../../core/ids.ts';
import { forwardSlashes } from '../../../../core/fileNames.ts';
import type { SavedSound } from '../../../../intake/types.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { carriesFiles, droppedFiles, isSound } from '../importing/sources.ts';
import { change, desk, isLocked } from './desk.ts';
import { lengthOf, measure } from './lengths.ts';
import { laySounds } from './model/voices.ts';
import { timeAt } from './view.ts';

/** Music and atmosphere, copied into the film's folder. */

const NAMED = 'timeline';

/**
 * After a failure the time comes back unchanged, so the next sound takes the place of the one that
 * failed.
 */
async function lay(sound: SavedSound, at: number): Promise<number> {
  if (!sound.ok) {
    toast(`AUDIO ERROR: ${sound.error}`);
    return at;
  }
  const { relativePath: src } = sound;
  // Has to be awaited before lengthOf is asked about the file.
  await measure([src]);
  const duration = sound.seconds || lengthOf(src);
  if (!duration) {
    toast(`AUDIO ERROR: ${sound.name} can't be played`);
    return at;
  }
  if (!lengthOf(src)) toast(`⚠ This preview can't play ${sound.name}; the film will have it.`, 6000);
  change('Add sound', (edit) => laySounds(edit, at, [{ src, duration }], uid));
  return at + duration;
}

const isClosed = (): boolean => {
  if (isLocked('a0')) toast('The AUDIO lane is locked');
  return isLocked('a0');
};

publish({
  async tlLoadSound() {
    const sound = isClosed() ? null : await api.pickAudio(NAMED);
    if (sound) await lay(sound, desk.playhead);
  },
  tlDragOver(event: DragEvent) {
    if (!carriesFiles(event)) return;
    // Without this the browser would not allow the drop.
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'copy';
  },
  async tlDrop(event: DragEvent) {
    if (!carriesFiles(event)) return;
    // Comes before the lock is checked, or the browser might open the file dropped on a locked
    // lane.
    event.preventDefault();
    if (isClosed()) return;
    let at = Math.max(0, timeAt(event.clientX));
    const sounds = droppedFiles(event).filter(({ file, isFolder }) => !isFolder && isSound(file));
    if (!sounds.length) return toast('Drop sound files here: music, atmosphere or voices');
    const paths = await Promise.all(sounds.map(({ file }) => api.getFilePath(file)));
    // One after the other, since each start depends on the length before it: sounds of 3 s and 5 s
    // dropped at 10 s begin at 10 s and 13 s.
    for (const path of paths) {
      const sound = path ? await api.importAudio(NAMED, forwardSlashes(path)) : refuse('could not resolve the file path');
      if (sound) at = await lay(sound, at);
    }
  },
});
