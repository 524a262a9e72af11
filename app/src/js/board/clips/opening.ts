import { messageOf } from '../../../../core/answers.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { api } from '../../common/api.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { toast } from '../../common/toast.ts';
import { saveAll } from '../persistence/index.ts';

/** How long the lines of shots need, as the film is cut. They are read from the film on disk. */
export async function linesOf(shotIds: readonly string[]): Promise<Record<string, number>> {
  await saveAll();
  return api.lineSeconds(shotIds);
}

const READING_MS = 8000;

/** The models that the user has a key for. Without any, the user is led to where keys are entered. */
export async function clipModels(): Promise<VideoModelEntry[]> {
  if (!(await hasKeyFor('clips'))) return [];
  try {
    const [{ providers }, models] = await Promise.all([api.getSettings(), api.listVideoModels()]);
    return models.filter(({ provider }) => providers[provider]);
  } catch (error) {
    toast(`⚠ Video models could not be loaded. Open Generate again to retry. ${messageOf(error)}`, READING_MS);
    return [];
  }
}
