import { textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { sendOrder } from '../../net/orders.ts';
import type { JsonAnswer } from '../../net/request.ts';
import { UNSTOPPED, type Ending, type Web } from '../../net/web.ts';
import { isBelow } from '../../net/privateHosts.ts';
import type { Services } from '../../core/services.ts';

/** The service answers under its old and its new name, each with a header of its own for the key. */
export const authHeaders = (apiKey: string) => ({ 'x-freepik-api-key': apiKey, 'x-magnific-api-key': apiKey });

const OWN_HOST = /(^|\.)(freepik|magnific)\.com$/;
const isOwn = (services: Services, url: URL): boolean =>
  isBelow(services.freepik, url) || (url.protocol === 'https:' && OWN_HOST.test(url.hostname));

const MOVED = [301, 307, 308];

/** Creates a task, at another host of the service when it says so, and answers where the order was taken. */
export async function createTask(
  web: Web,
  apiKey: string,
  endpoint: string,
  body: Dict,
  run: Ending = UNSTOPPED,
): Promise<{ answer: JsonAnswer; url: string }> {
  const { services } = web;
  let url = services.freepik + endpoint;
  for (let moves = 0; ; moves++) {
    const answer = await sendOrder(web, { method: 'POST', url, headers: authHeaders(apiKey) }, body, run);
    const { location } = answer.headers;
    if (!MOVED.includes(answer.statusCode) || !location || !URL.canParse(location, url) || moves === 3) return { answer, url };
    const next = new URL(location, url);
    // The key goes nowhere else.
    if (!isOwn(services, next)) return { answer, url };
    url = next.href;
  }
}

export const taskIdIn = ({ body }: JsonAnswer): string => textOrEmpty(valueAt(body, 'data', 'task_id'));
