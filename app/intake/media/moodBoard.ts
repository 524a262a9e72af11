/*
 * Copies pictures into the mood-board folder of a project and makes a record for each copy.
 * Dropped paths are first sifted by droppedPictures, while paths from a dialog go straight to
 * addToMoodBoard. That copies them one after another through copyPicture, whose errors become
 * entries in the list of failures.
 */
import { basename, extname, isAbsolute, join } from 'node:path';
import { messageOf, refuse } from '../../core/answers.ts';
import { mediaBaseName, withoutExtension } from '../../core/fileNames.ts';
import { randomBase36, timeStamp } from '../../core/ids.ts';
import { nonEmptyTexts } from '../../core/values.ts';
import { isFile } from '../../files/exists.ts';
import { copyOf, ensureFolder, newFile } from '../../files/wholeFile.ts';
import type { MoodBoardItem } from '../../project/records.ts';
import { contentProblem, PICTURE } from '../../files/contents.ts';
import { foreignPicture, hasExtension, IMAGE_EXTS } from '../../core/mediaExtensions.ts';
import type { FailedFile, NewMoodBoardItems } from '../types.ts';

const MOOD_BOARD = 'mood-board';

/** The pictures among files dropped on the mood board. */
export async function droppedPictures(paths: unknown): Promise<string[]> {
  // Foreign pictures stay in, so that copyPicture can refuse them with a reason instead of their
  // vanishing silently.
  const named = nonEmptyTexts(paths).filter((path) => isAbsolute(path) && (hasExtension(path, IMAGE_EXTS) || foreignPicture(path)));
  const there = await Promise.all(named.map(isFile));
  // Promise.all keeps the order of its input, so each index still belongs to the same path.
  return named.filter((_, index) => there[index]);
}

async function copyPicture(folder: string, source: string): Promise<MoodBoardItem> {
  // The name is judged first; the content is looked at only when the name raises no problem.
  const problem = foreignPicture(basename(source)) || (await contentProblem(source, PICTURE));
  if (problem) throw new Error(problem);
  const base = `${mediaBaseName(withoutExtension(source), 30)}_${timeStamp()}_${randomBase36(3)}`;
  const name = await newFile(folder, base, extname(source) || '.png', copyOf(source));
  return {
    id: crypto.randomUUID().slice(0, 16),
    src: `${MOOD_BOARD}/${name}`,
    name: basename(source),
    addedAt: new Date().toISOString(),
    tags: '',
    note: '',
  };
}

/** Copies pictures into the project; one that fails does not cost the others. */
export async function addToMoodBoard(projectFolder: string, sources: readonly string[]): Promise<NewMoodBoardItems> {
  const folder = await ensureFolder(join(projectFolder, MOOD_BOARD));
  const added: MoodBoardItem[] = [];
  const failed: FailedFile[] = [];
  for (const source of sources) {
    try {
      added.push(await copyPicture(folder, source));
    } catch (error) {
      failed.push({ name: basename(source), error: messageOf(error) });
    }
  }
  // One success is enough for ok. The refusal reads the first failure, so sources must not be
  // empty; pickMoodBoardImages checks that beforehand.
  return added.length ? { ok: true, added, failed } : refuse(failed[0]!.error);
}
