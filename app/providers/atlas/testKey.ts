import { keyTest } from '../keyTest.ts';
import { MODELS } from './imageModels.ts';
import { submit } from './submit.ts';

/** There is no free way to try a key: this makes, and bills, one picture. */
export const testKey = keyTest(async (services, apiKey) => ({
  ok: true,
  requestId: await submit(services, apiKey, { modelId: MODELS.get('seedream-v5-lite')!.id, prompt: 'test', size: '2048*2048' }),
}));
