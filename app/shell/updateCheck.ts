/*
 * Asks the update feed for the newest release and turns whatever comes back into an `UpdateCheck`,
 * failures included. `checkForUpdate` is the common path: it fetches the feed through a limited
 * number of redirects, then picks and cleans the few fields it needs. `announceUpdate` runs it
 * once after a delay and sends only a newer release to the page, while `updateHandlers` runs it
 * when the page asks. No result is kept between calls, so each check is a new request.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { asText, textOrEmpty, valueAt } from '../core/values.ts';
import { isNewer } from '../core/versions.ts';
import { netErrText, openRequest } from '../net/request.ts';
import type { Studio } from '../studio.ts';
import type { UpdateCheck } from './types.ts';

const SILENCE_MS = 8000;
const REDIRECTS = 3;
/**
 * Compared with the length of the decoded text, so it counts characters and not bytes.
 */
const FEED_LENGTH = 256 * 1024;
/** Leaves the start of the studio to itself. */
const FIRST_CHECK_AFTER_MS = 9000;

/** The feed may be tampered with: nothing but a web address gets from it to a page or to the system. */
const safeHttpUrl = (value: unknown): string => {
  // Anything else becomes an empty string, which callers treat as no address.
  const address = textOrEmpty(value).trim();
  return /^https?:\/\//i.test(address) ? address : '';
};

export function redirectTarget(from: string, location: string): string {
  if (!URL.canParse(location, from)) throw new Error('bad redirect target');
  const target = new URL(location, from);
  // Only the step down from https is refused; http to http and http to https both pass.
  if (new URL(from).protocol === 'https:' && target.protocol === 'http:') {
    throw new Error('refusing https→http redirect downgrade');
  }
  return target.href;
}

async function fetchFeed(url: string, redirects = REDIRECTS): Promise<unknown> {
  const headers = { 'User-Agent': 'ZEMRO-UpdateCheck' };
  const response = await openRequest({ url, headers, timeoutMs: SILENCE_MS, timeoutText: 'timeout' });
  const { statusCode = 0, headers: { location } } = response;
  if (statusCode !== 200) {
    // The body of such an answer is never read, so the response is given up before the next
    // request or the error.
    response.destroy();
    const isRedirect = statusCode >= 300 && statusCode < 400;
    // `redirects` counts those still allowed: starting at 3, the fourth redirect in a row ends
    // here.
    if (!isRedirect || !location || redirects === 0) throw new Error(`HTTP ${statusCode}`);
    return fetchFeed(redirectTarget(url, location), redirects - 1);
  }
  let text = '';
  // With the encoding set, a character whose bytes are split between two parts is still decoded
  // whole.
  for await (const part of response.setEncoding('utf8')) {
    text += part;
    // Checked while reading, so an endless feed can't fill the memory; throwing out of the loop
    // also destroys the stream.
    if (text.length > FEED_LENGTH) throw new Error('feed too large');
  }
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('invalid JSON in feed');
  }
}

type Desk = Pick<Studio, 'build' | 'version'>;

export async function checkForUpdate({ build: { updateFeed }, version: currentVersion }: Desk): Promise<UpdateCheck> {
  if (!updateFeed) return { disabled: true };
  try {
    const feed = await fetchFeed(updateFeed);
    const version = asText(valueAt(feed, 'version')).trim();
    if (!version) return { error: 'feed has no "version"' };
    return {
      // A version with "-" or "+" is a trial of a release, not one to offer.
      available: !/[-+]/.test(version) && isNewer(version, currentVersion),
      version,
      currentVersion,
      downloadUrl: safeHttpUrl(valueAt(feed, 'downloadUrl')),
      notesUrl: safeHttpUrl(valueAt(feed, 'notesUrl')),
      mandatory: Boolean(valueAt(feed, 'mandatory')),
    };
  } catch (error) {
    return { error: netErrText(error) };
  }
}

/** Called once the window is there: tells its page of a new release, and of nothing else. */
export async function announceUpdate(
  studio: Studio,
  wait = (ms: number): Promise<unknown> => pause(ms, undefined, { ref: false }),
): Promise<void> {
  if (!studio.build.updateFeed) return;
  await wait(FIRST_CHECK_AFTER_MS);
  const found = await checkForUpdate(studio);
  // Results that are disabled or failed have no `available`, so a failed check stays silent here.
  if (!('available' in found) || !found.available) return;
  const { version, downloadUrl, notesUrl, mandatory } = found;
  studio.send('update:status', { kind: 'available', version, downloadUrl, notesUrl, mandatory });
}

export const updateHandlers = (studio: Studio): Handlers<'updateCheck' | 'updateOpenDownload'> => ({
  updateCheck: () => checkForUpdate(studio),

  updateOpenDownload: (url) =>
    answering(async () => {
      let address = safeHttpUrl(url);
      if (!address) {
        const found = await checkForUpdate(studio);
        // The feed's address is taken whether or not its version is newer. If the check was
        // disabled or failed, `address` stays empty and the request is refused.
        if ('downloadUrl' in found) address = found.downloadUrl;
      }
      if (!address) return refuse('no valid http(s) download URL');
      await studio.platform.openExternal(address);
      return { ok: true };
    }),
});
