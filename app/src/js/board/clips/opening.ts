import { messageOf } from '../../../../core/answers.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { api } from '../../common/api.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { toast } from '../../common/toast.ts';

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
