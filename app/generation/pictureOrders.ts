import { rm, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { sessionMark } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { randomBase36, timeStamp } from '../core/ids.ts';
import { nonEmptyTexts, textOrEmpty } from '../core/values.ts';
import { stillSizeOf } from '../film/shape.ts';
import { imageOf } from '../intake/media/dataUrl.ts';
import { placeOfShot } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import { istEditModell, MIN_ANWEISUNG } from '../providers/imageEdit.ts';
import { modelDefForKey } from '../providers/index.ts';
import { readSetting } from '../settings/settings.ts';
import type { Studio } from '../studio.ts';
import { generateAndSave } from './imageGen.ts';
import { editPicture, NO_SHOT } from './shotGen/edit.ts';
import { charge } from './shotGen/history.ts';
import { saveGenPatch } from './shotGen/persist.ts';
import { stillDesk } from './stillHandlers.ts';
import type { EditedImage, GenProgress, MadeAsset } from './types.ts';

/** Where the base of a rebuild lies, which a page may also hand over as it is. */
async function withBase<T>(studio: Studio, folder: string, given: string, work: (path: string) => Promise<T>): Promise<T> {
  if (!/^data:/i.test(given)) return work(resolve(folder, given));
  const picture = imageOf(given);
  if (!picture) throw new Error('Bad base image data URL');
  const extension = /png/i.test(picture.type) ? 'png' : 'jpg';
  const path = join(studio.platform.folders.temp, `zemro_editbase_${timeStamp()}${randomBase36(4)}.${extension}`);
  try {
    await writeFile(path, picture.bytes, { mode: 0o600 });
    return await work(path);
  } finally {
    await rm(path, { force: true });
  }
}

/** Pictures made by words alone, or from another picture, rather than from what a film knows of a shot. */
export function pictureOrders(studio: Studio): Handlers<'editImage' | 'generateAsset'> {
  const { jobs, session, web } = studio;

  return {
    editImage: (wish) =>
      answering<EditedImage>(async () => {
        const desk = stillDesk(studio, wish.modelKey);
        if (!desk.ok) return desk;
        const { apiKey, folder } = desk;
        const { modelKey, size } = wish;
        const instruction = textOrEmpty(wish.instruction).trim();
        if (instruction.length < MIN_ANWEISUNG) return refuse('Edit instruction too short');
        const model = modelDefForKey(modelKey);
        if (!model) return refuse(`Unknown model: ${modelKey}`);
        if (!istEditModell(model)) {
          return refuse(
            'Pick an EDIT model (e.g. GPT-Image-2 Edit / Seedream Edit) — a text-to-image model ignores the base image.',
          );
        }
        const shot = wish.shotId ? placeOfShot(await loadProject(folder), wish.shotId)?.shot : undefined;

        return withBase(studio, folder, textOrEmpty(wish.baseImage), async (base): Promise<EditedImage> => {
          const order = {
            apiKey, modelKey, cost: model.cost, size, instruction, base, shot, replaceShot: wish.replaceShot,
            references: nonEmptyTexts(wish.extraRefs).map((one) => resolve(folder, one)),
          };
          const onProgress = (step: GenProgress): void => studio.send('image:progress', { ...step, shotId: shot?.id ?? NO_SHOT });
          return editPicture(web, { folder, jobs }, order, { onProgress });
        });
      }),

    generateAsset: (wish) =>
      answering<MadeAsset>(async () => {
        const desk = stillDesk(studio, wish.modelKey);
        if (!desk.ok) return desk;
        const { apiKey, folder } = desk;
        const { modelKey, size } = wish;
        const prompt = textOrEmpty(wish.prompt).trim();
        if (prompt.length < 3) return refuse('Write a prompt first.');
        const hasLeft = sessionMark(session);
        return jobs.runBeside(async (job): Promise<MadeAsset> => {
          const order = {
            apiKey, modelKey, prompt,
            size: size || stillSizeOf(await loadProject(folder), readSetting(studio, 'defaultImageSize')),
            projectFolder: folder, shotId: 'asset',
            shotCode: textOrEmpty(wish.kind) || 'bg', fileSuffix: `_${timeStamp()}`,
          };
          const { relativePath, absolutePath, modelLabel } = await generateAndSave(web, order, { ...job, onProgress: () => undefined });
          job.tell({ notices: [relativePath] });
          const left = hasLeft();
          if (left) return { ...left, relativePath };
          const cost = modelDefForKey(modelKey)?.cost ?? 0;
          const saved = await saveGenPatch(folder, (project) => charge(project, modelLabel, cost));
          return saved.ok
            ? { ok: true, relativePath, absolutePath, modelLabel }
            : { ...refuse(`Result created but project could not be saved: ${saved.error}`), relativePath };
        }, { what: 'still', stop: 'now' });
      }),
  };
}
