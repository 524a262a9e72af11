import type { IncomingMessage } from 'node:http';
import { CANCELLED, DISK_FULL, messageOf } from '../core/answers.ts';
import { isMedia } from '../core/mediaHead.ts';
import { oneLine } from '../core/values.ts';
import { newFileWithRetry, writeFileWithRetry } from '../files/writeFileWithRetry.ts';
import { isBelowService, isPrivateHost, publicOnly, refusePrivateAddress } from './privateHosts.ts';
import { gather, netErrText, openRequest } from './request.ts';
import { PATIENT_TRIES, pauseAfter, type Web } from './web.ts';

type Options = {
  signal?: AbortSignal;
  /** How long the connection may stay silent. */
  timeoutMs?: number;
};

const REDIRECTS = 5;
/** Smaller ones are pages that tell of an error. */
const SMALLEST = 100;
const LARGEST = 2 ** 31;

const WRITE_ADVICE =
  'failed after retries. This is usually antivirus or a cloud/network drive briefly locking the file. Try whitelisting ZEMRO in ' +
  'your antivirus, pausing cloud-sync on the project folder, or using a local drive (e.g. C:\\).';

/** A failure that another try may not meet again. */
const passing = (message: string, cause?: unknown, tries = PATIENT_TRIES): Error => Object.assign(new Error(message, { cause }), { tries });
/** How often is enough after such a failure. */
const triesAfter = (error: unknown): number => (error as { tries?: number }).tries ?? 1;

/** A minute: some services tell of a result before its file is everywhere. */
const MISSING_TRIES = 6;

/** Models may answer a picture within the address itself. */
function inlineBytes(url: string): Buffer {
  const comma = url.indexOf(',');
  if (comma < 0) throw new Error('malformed data URL');
  const payload = url.slice(comma + 1);
  const bytes = /;base64/i.test(url.slice(0, comma)) ? Buffer.from(payload, 'base64') : Buffer.from(decodeURIComponent(payload));
  if (!bytes.length) throw new Error('empty data URL payload');
  if (!isMedia(bytes)) throw new Error(textInstead(bytes));
  return bytes;
}

function targetOf(address: string, from?: URL): URL {
  try {
    return new URL(address, from);
  } catch (error) {
    throw new Error(`Invalid URL: ${address} (${messageOf(error)})`, { cause: error });
  }
}

/** Networks that want a sign-in first, and services in trouble, say so with the status of a success. */
const textInstead = (bytes: Buffer): string => `a text in place of the file (“${oneLine(bytes.toString('utf8', 0, 200)).slice(0, 80)}”)`;

async function contentOf(response: IncomingMessage, url: string, timeoutText: string): Promise<Buffer> {
  const parts: Buffer[] = [];
  try {
    const bytes = await gather(response, LARGEST, parts);
    if (bytes.length < SMALLEST) throw new Error(`Download was only ${bytes.length} bytes — likely an error. URL: ${url}`);
    if (!isMedia(bytes)) throw passing(`Download was ${textInstead(bytes)} — URL: ${url}`);
    return bytes;
  } catch (error) {
    if (response.complete || error instanceof RangeError) throw error;
    const text = netErrText(error);
    if (text === timeoutText) throw passing(text, error);
    const declared = Number(response.headers['content-length']);
    const received = parts.reduce((sum, part) => sum + part.length, 0);
    throw declared > received
      ? passing(`Download truncated: received ${received} of ${declared} bytes — URL: ${url}`, error)
      : passing(`Download stream error: ${text} — URL: ${url}`, error);
  }
}

/** Opens an address and goes where it leads, until something answers. */
export async function follow(address: URL, open: (target: URL, redirects: number) => Promise<IncomingMessage>): Promise<{ response: IncomingMessage; url: string }> {
  let target = address;
  for (let redirects = 0; redirects <= REDIRECTS; redirects++) {
    const response = await open(target, redirects);
    const { statusCode = 0, headers: { location } } = response;
    if (statusCode < 300 || statusCode > 399 || !location) return { response, url: target.href };
    response.destroy();
    target = targetOf(location, target);
  }
  throw new Error(`Too many redirects (>${REDIRECTS}): ${target.href}`);
}

type Try = Required<Pick<Options, 'timeoutMs'>> & Options & { family?: 4 };

async function fetchOnce(web: Web, address: string, { timeoutMs, ...connection }: Try): Promise<Buffer> {
  const timeoutFor = (url: string): string => `Download timeout (${Math.round(timeoutMs / 1000)}s) — URL: ${url}`;
  const { response, url } = await follow(targetOf(address), (target) => {
    const isService = isBelowService(web.services, target);
    if (!isService) {
      if (target.protocol !== 'https:') throw new Error(`Refusing non-HTTPS download: ${target.protocol}`);
      refusePrivateAddress(target);
    }
    const lookup = isService ? web.lookup : publicOnly(web.lookup);
    const timeoutText = timeoutFor(target.href);
    return openRequest({ url: target.href, timeoutMs, timeoutText, lookup, ...connection }).catch((error: unknown) => {
      if (isPrivateHost(error)) throw error;
      const text = netErrText(error);
      throw passing(text === timeoutText ? text : `Request error: ${text} — URL: ${target.href} — host: ${target.hostname}`, error);
    });
  });
  const { statusCode = 0 } = response;
  if (statusCode === 200) return contentOf(response, url, timeoutFor(url));
  response.destroy();
  const message = `Download failed: HTTP ${statusCode} — URL: ${url}`;
  if (statusCode === 404) throw passing(message, undefined, MISSING_TRIES);
  throw statusCode === 429 || statusCode >= 500 ? passing(message) : new Error(message);
}

async function fetchBytes(web: Web, url: string, { signal, timeoutMs = 60_000 }: Options): Promise<Buffer> {
  for (let failures = 0; !signal?.aborted; ) {
    try {
      // Some machines have a newer kind of address that leads nowhere.
      return await fetchOnce(web, url, { signal, timeoutMs, family: failures ? 4 : undefined });
    } catch (error) {
      if (signal?.aborted) break;
      failures += 1;
      if (failures >= triesAfter(error)) throw error;
      await web.wait(pauseAfter(failures), signal);
    }
  }
  throw new Error(CANCELLED);
}

/** The result is paid for, and can still be had at its address. */
function withAddress(error: unknown, url: string): unknown {
  const message = messageOf(error);
  return message === CANCELLED || message.includes('URL: ') ? error : new Error(`${message} — URL: ${url}`, { cause: error });
}

type Wait = (ms: number) => Promise<void>;

async function fetched<T>(web: Web, url: string, options: Options, write: (bytes: Buffer, wait: Wait) => Promise<T>): Promise<T> {
  const isInline = /^data:/i.test(url);
  let bytes: Buffer;
  try {
    bytes = isInline ? inlineBytes(url) : await fetchBytes(web, url, options);
  } catch (error) {
    throw isInline ? new Error(`Failed to save inline image: ${messageOf(error)}`, { cause: error }) : withAddress(error, url);
  }
  // A cancelled job writes nothing: its film may have been left.
  if (options.signal?.aborted) throw new Error(CANCELLED);
  try {
    return await write(bytes, (ms) => web.wait(ms));
  } catch (error) {
    const reason = messageOf(error);
    const told = [reason, !isInline && `URL: ${url}`, reason !== DISK_FULL && WRITE_ADVICE].filter(Boolean);
    throw new Error(`File write error: ${told.join(' — ')}`, { cause: error });
  }
}

/** Fetches a result into a file, which appears whole or not at all. A result is paid for, so it is asked for again. */
export const downloadFile = (web: Web, url: string, path: string, options: Options = {}): Promise<void> =>
  fetched(web, url, options, (bytes, wait) => writeFileWithRetry(path, bytes, wait));

/** The same into a new file, whose name it answers: the first that is free. */
export const downloadNewFile = (
  web: Web,
  url: string,
  place: { folder: string; base: string; extension: string },
  options: Options = {},
): Promise<string> => fetched(web, url, options, (bytes, wait) => newFileWithRetry(place, bytes, wait));
