import { judgeJob, keyTest } from '../keyTest.ts';
import { MODELS } from './imageModels.ts';
import { createTask, taskIdIn } from './tasks.ts';

/** There is no free way to try a key: this makes, and bills, one picture. */
export const testKey = keyTest(async (web, apiKey) => {
  const { endpoint } = MODELS.get('mystic')!;
  const { answer } = await createTask(web, apiKey, endpoint, { prompt: 'test', aspect_ratio: 'square_1_1' });
  return judgeJob('Freepik', answer, taskIdIn(answer));
});
