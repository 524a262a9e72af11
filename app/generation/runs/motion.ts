import { resolve } from 'node:path';
import { craftShotMotion } from '../../ai/promptSmiths.ts';
import { messageOf } from '../../core/answers.ts';
import { isWithin } from '../../files/isWithin.ts';
import { smallJpeg } from '../../files/smallJpeg.ts';
import { castInPicture } from '../../film/cast/presence.ts';
import { effectiveLook } from '../../film/looks/filmLook.ts';
import { motionOf } from '../../film/prompts/shotPrompt.ts';
import type { Project, Shot } from '../../project/records.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import { readSetting } from '../../settings/settings.ts';
import type { Machine } from '../../studio.ts';

type Asked = { folder: string; proj: Project; shot: Shot };

/**
 * What moves in a shot, read from its still where nobody has written it. Nothing when that can't be told: the clip then
 * goes by the shot's own words.
 */
export async function groundMotion(machine: Machine, { folder, proj, shot }: Asked, signal?: AbortSignal): Promise<string | undefined> {
  const apiKey = loadApiKey(machine);
  if (!apiKey || !shot.src.trim() || shot.motionPrompt?.trim()) return undefined;
  try {
    const path = resolve(folder, shot.src);
    if (!isWithin(folder, path)) return undefined;
    const jpeg = await smallJpeg(path, 1280, 85);
    const { motion } = await craftShotMotion(machine.web, {
      apiKey,
      model: readSetting(machine, 'storyboardReadModel'),
      imageDataUrl: `data:image/jpeg;base64,${jpeg.toString('base64')}`,
      castNames: castInPicture(proj, shot).map(({ name }) => name),
      look: effectiveLook(proj, proj.ai.video?.lookStyle),
      direction: motionOf(shot),
      signal,
    });
    return motion.trim() || undefined;
  } catch (error) {
    console.warn('[generation] no motion was read from the still:', messageOf(error));
    return undefined;
  }
}
