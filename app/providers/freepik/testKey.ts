import { valueAt } from '../../core/values.ts';
import { judgeJob, keyTest } from '../keyTest.ts';
import { httpRequest } from '../../net/request.ts';
import { MODELS } from './imageModels.ts';

/** There is no free way to try a key: this makes, and bills, one picture. */
export const testKey = keyTest(async ({ freepik }, apiKey) => {
  const answer = await httpRequest(
    { method: 'POST', url: freepik + MODELS.get('mystic')!.endpoint, headers: { 'x-freepik-api-key': apiKey } },
    { prompt: 'test', aspect_ratio: 'square_1_1' },
  );
  return judgeJob('Freepik', answer, valueAt(answer.body, 'data', 'task_id'));
});
