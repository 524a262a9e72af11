import { refuse } from '../../core/answers.ts';
import { valueAt } from '../../core/values.ts';
import { sendOrder } from '../../net/orders.ts';
import { UNSTOPPED } from '../../net/web.ts';
import { judgeJob, keyTest } from '../keyTest.ts';
import { MODELS } from './imageModels.ts';
import { authHeaders, falErrText } from './queue.ts';

/** There is no free way to try a key: this makes, and bills, one small picture. */
export const testKey = keyTest(async (web, apiKey) => {
  const answer = await sendOrder(
    web,
    { method: 'POST', url: `${web.services.fal}/${MODELS.get('flux-schnell')!.id}`, headers: authHeaders(apiKey) },
    { prompt: 'test', image_size: { width: 512, height: 512 }, num_images: 1 },
    UNSTOPPED,
  );
  // The key is right, and its account empty.
  if (answer.statusCode === 403) return refuse(falErrText(answer.body));
  return judgeJob('fal', answer, valueAt(answer.body, 'request_id'));
});
