import { messageOf } from '../../../../core/answers.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { api } from '../../common/api.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { toSettings } from '../persistence/index.ts';

const READING_MS = 8000;

/** The models that the user has a key for. Without any, the user is led to where keys are entered. */
export async function clipModels(): Promise<VideoModelEntry[]> {
  try {
    const [{ providers }, models] = await Promise.all([api.getSettings(), api.listVideoModels()]);
    const own = models.filter(({ provider }) => providers[provider]);
    if (own.length) return own;
  } catch (error) {
    toast(`⚠ Video models could not be loaded. Open Generate again to retry. ${messageOf(error)}`, READING_MS);
    return [];
  }
  const goes = await ask({ title: 'Connect a video provider in Settings → API Keys.', message: 'Open Settings now?', yes: 'Open Settings' });
  if (goes) await toSettings();
  return [];
}
