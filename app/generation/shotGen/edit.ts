import { relative, resolve } from 'node:path';
import { refuse } from '../../core/answers.ts';
import { isFile } from '../../files/exists.ts';
import { pictureSize } from '../../files/picture.ts';
import type { Web } from '../../net/web.ts';
import { placeOfShot } from '../../project/boardOrder.ts';
import type { Film } from '../../project/films.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { wrapInstruction } from '../../providers/imageEdit.ts';
import { generateAndSave } from '../imageGen.ts';
import { stoppedBy } from '../runs/client.ts';
import type { Bought, EditedImage, GenProgress } from '../types.ts';
import { charge, shownBy } from './history.ts';
import { attachResult, saveGenPatch, type Attached } from './persist.ts';
import { notAttached, stillJob } from './still.ts';

/** Goes by the name of a shot where a picture is for none. */
export const NO_SHOT = 'lab';

export type EditOrder = {
  apiKey: string;
  /** One that takes pictures: any other would ignore the base. */
  modelKey: string;
  /** What a picture of that model costs. */
  cost: number;
  /** That of the picture unless told. */
  size?: string;
  instruction: string;
  /** Where the picture lies that is changed; the still that the shot has by then unless told. */
  base?: string;
  /** Those it is shown beside. */
  references?: readonly string[];
  shot?: Pick<Shot, 'id' | 'code'>;
  /** Puts the new picture into the shot; otherwise it only joins the shot's versions. */
  replaceShot?: boolean;
};

type EditClient = {
  /** Lets nothing be ordered any more; what a service has in hand comes to its end. */
  signal?: AbortSignal;
  onProgress(step: GenProgress): void;
};

/** For a picture that is on no shot. */
async function pay(folder: string, modelLabel: string, cost: number): Promise<Attached> {
  const saved = await saveGenPatch(folder, (project) => charge(project, modelLabel, cost));
  return saved.ok ? { ...saved, arrival: {} } : saved;
}

/** Changes one thing in a finished picture. */
export async function editPicture(
  web: Web,
  { folder, jobs }: Film,
  { apiKey, modelKey, cost, size, instruction, base: given, references = [], shot, replaceShot }: EditOrder,
  { signal, onProgress }: EditClient,
): Promise<EditedImage> {
  const shotId = shot?.id ?? NO_SHOT;
  return jobs.run(stillJob(shotId), 'Generation is already running for this shot.', async (job): Promise<EditedImage> => {
    const before = shot && placeOfShot(await loadProject(folder), shotId)?.shot;
    if (shot && !before) return refuse('The shot was deleted.');
    if (!given && !before?.src) return refuse('There is no image to edit yet.');
    const base = given ?? resolve(folder, before!.src);
    if (!(await isFile(base))) return refuse(`Base image not found on disk: ${relative(folder, base)}`);
    const images = new Set([base]);
    for (const path of references) if (await isFile(path)) images.add(path);
    const order = {
      apiKey,
      modelKey,
      size: size || (await pictureSize(base)),
      prompt: wrapInstruction(instruction),
      projectFolder: folder,
      shotId,
      shotCode: shot?.code || 'edit',
      referenceImagePaths: [...images],
      fileSuffix: `_edit_${Date.now()}`,
    };
    const { relativePath, absolutePath, modelLabel } = await generateAndSave(web, order, { ...stoppedBy(job, signal), onProgress });
    const bought: Bought | undefined = before && {
      slot: 'src', kind: 'edit', isVersion: !replaceShot, path: relativePath, model: modelLabel, cost, before: shownBy(before),
    };
    const saved = await (bought ? attachResult(folder, shotId, bought) : pay(folder, modelLabel, cost));
    if (!saved.ok) return { ...refuse(notAttached('picture', relativePath, saved.error)), relativePath, ...(bought && { bought }) };
    return { ok: true, relativePath, absolutePath, modelLabel, shotId: shot?.id ?? null, ...saved.arrival };
  }, { what: 'still', shotId: shot?.id, stop: 'now' });
}
