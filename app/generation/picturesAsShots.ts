import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf, refuse, type Refusal } from '../core/answers.ts';
import { withoutExtension } from '../core/fileNames.ts';
import { hexId } from '../core/ids.ts';
import { foreignPicture } from '../core/mediaExtensions.ts';
import { isFolder } from '../files/exists.ts';
import { mediaFile } from '../files/mediaFile.ts';
import { ensureFolder, newFile } from '../files/wholeFile.ts';
import { planFromEntries, shotFromItem, type FolderImportItem, type FolderImportPlan, type ImportedShot } from '../intake/folderImport.ts';
import { changeProject } from '../project/projectFile/index.ts';
import { applyAddShots, keepingInserts, type Added, type AddRequest } from '../project/shotSlots/index.ts';
import type { Machine } from '../studio.ts';
import { readable } from './cast/photos.ts';

export type PicturesWish = Pick<AddRequest, 'act' | 'layer' | 'after'> & {
  path: string;
  limit?: number;
  /** Called off, the film gets none of the pictures: whoever asks again would have them twice. */
  signal?: AbortSignal;
};

type Failure = { file: string; error: string };
/** The shots that pictures have become, and where they stand. */
export type PicturesTaken = Added & {
  /** How many inserts play behind another shot now. */
  reAnchored?: number;
  failures: Failure[];
} & Pick<FolderImportPlan, 'skipped' | 'truncated'>;

type Place = { machine: Pick<Machine, 'ffmpeg'>; folder: string };

const IMPORTS = 'imports';

const nameOf = (file: string): string => withoutExtension(file).replace(/[^A-Za-z0-9_-]+/g, '_').slice(0, 60) || 'img';

async function takeIn({ machine, folder }: Place, from: string, item: FolderImportItem): Promise<ImportedShot> {
  const picture = await mediaFile(from, item.file, 'picture');
  if (!picture) throw new Error('This picture can’t be read.');
  const { extension, fill } = await readable(machine, picture);
  const name = await newFile(await ensureFolder(join(folder, IMPORTS)), nameOf(item.file), extension, fill);
  return shotFromItem(item, `${IMPORTS}/${name}`);
}

/** Whoever simply asks again gets those that are there a second time, and never the others. */
export const picturesLeftOut = (count: number): string =>
  `${count} more picture(s) of this folder were NOT taken in. The same call would bring the first ones again: have the others put into a folder of their own, and import that.`;

/**
 * Makes a shot of each picture in a folder, in the order people count. The pictures are copied into the film, which must
 * not break when their folder moves.
 */
export async function picturesAsShots(film: Place, { path, limit, signal, ...place }: PicturesWish): Promise<({ ok: true } & PicturesTaken) | (Refusal & { failures?: Failure[] })> {
  if (!(await isFolder(path))) return refuse(`No such folder: ${path}`);
  const entries = await readdir(path, { withFileTypes: true });
  const plan = planFromEntries(entries.filter((entry) => entry.isFile()), { limit });
  if ('error' in plan) return refuse(plan.error);
  const shots: ImportedShot[] = [];
  const failures = plan.skipped.flatMap((file): Failure[] => (foreignPicture(file) ? [{ file, error: foreignPicture(file) }] : []));
  for (const item of plan.items) {
    if (signal?.aborted) break;
    try {
      shots.push(await takeIn(film, path, item));
    } catch (error) {
      failures.push({ file: item.file, error: messageOf(error).slice(0, 120) });
    }
  }
  if (signal?.aborted) return refuse('Called off: no shots were added.');
  if (!shots.length) return { ...refuse(`Not a single image could be copied. ${failures[0]?.error ?? ''}`.trim()), failures };
  return changeProject(film.folder, (project) => {
    const { answer, repaired, adopted } = keepingInserts(project, () => applyAddShots(project, { ...place, shots }, hexId));
    if (!answer.ok) return refuse(answer.error);
    const reAnchored = repaired + adopted;
    return { ...answer, ...(reAnchored && { reAnchored }), skipped: plan.skipped.filter((file) => !foreignPicture(file)), truncated: plan.truncated, failures };
  });
}
