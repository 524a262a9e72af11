import { CANCELLED } from '../core/answers.ts';
import { valueAt } from '../core/values.ts';
import { follow } from './download.ts';
import { isPrivateHost, publicOnly, refusePrivateAddress } from './privateHosts.ts';
import { gather, netErrText, openRequest } from './request.ts';
import type { Web } from './web.ts';

/** Fetches what somebody gives a link to: from anywhere, since their own machine may have made it. */

type Wish = {
  /** What is fetched, as messages name it. */
  what: 'image' | 'video';
  /** In bytes. */
  largest: number;
  /** From the first word to the last byte. */
  timeoutMs: number;
  signal?: AbortSignal;
};

const TRIES = 3;
const PAUSE_MS = 1500;
const LOGIN =
  ' — the link needs a login or has expired. Pass a public or signed download link, or download the file and pass `path`.';

type Failure = { reason: string; status?: number; isFinal?: boolean };

function readLink(link: string): URL {
  const trimmed = link.trim();
  if (!URL.canParse(trimmed)) throw new Error(`Not a valid URL: ${link}`);
  const url = new URL(trimmed);
  if (!/^https?:$/.test(url.protocol)) throw new Error(`Only http(s) links can be downloaded: ${link}`);
  return url;
}

async function fetchOnce(web: Web, link: URL, { largest, timeoutMs, signal }: Wish): Promise<Buffer | Failure> {
  const tooLarge = `The download is larger than ${Math.round(largest / 2 ** 20)} MB: ${link.host}`;
  const timer = AbortSignal.timeout(timeoutMs);
  const ending = signal ? AbortSignal.any([timer, signal]) : timer;
  try {
    const { response } = await follow(link, (target, redirects) => {
      // Where a link leads is in the hands of whoever answers it.
      if (redirects) refusePrivateAddress(target);
      const lookup = redirects ? publicOnly(web.lookup) : web.lookup;
      const { href: url } = readLink(target.href);
      // The timer ends it sooner, however often something arrives.
      return openRequest({ url, headers: { 'User-Agent': 'ZEMRO' }, timeoutMs: 2 * timeoutMs, signal: ending, lookup });
    });
    const { statusCode: status = 0, headers } = response;
    if (status < 200 || status > 299) {
      response.destroy();
      return { reason: `HTTP ${status}`, status, isFinal: status !== 408 && status !== 429 && status < 500 };
    }
    if (Number(headers['content-length']) > largest) {
      response.destroy();
      throw new RangeError(tooLarge);
    }
    const bytes = await gather(response, largest);
    return bytes.length ? bytes : { reason: 'the server sent an empty file' };
  } catch (error) {
    if (signal?.aborted) throw new Error(CANCELLED, { cause: error });
    if (error instanceof RangeError) throw new Error(tooLarge, { cause: error });
    if (timer.aborted) return { reason: `timed out after ${Math.round(timeoutMs / 1000)} s` };
    const code = valueAt(error, 'code');
    // Without a code it is a refusal of our own.
    const isFinal = typeof code !== 'string' || isPrivateHost(error);
    return { reason: isFinal ? netErrText(error) : code, isFinal };
  }
}

export async function fetchLink(web: Web, link: string, wish: Wish): Promise<Buffer> {
  const url = readLink(link);
  for (let tries = 1; ; tries++) {
    const fetched = await fetchOnce(web, url, wish);
    if (Buffer.isBuffer(fetched)) return fetched;
    const { reason, status, isFinal } = fetched;
    if (isFinal || tries === TRIES) {
      const advice = status === 401 || status === 403 ? LOGIN : '';
      throw new Error(`Could not download the ${wish.what} from ${url.host}: ${reason}${advice}`);
    }
    await web.wait(PAUSE_MS * tries, wish.signal);
  }
}
