/*
 * Runs downloadFile against a real HTTP server on the loopback address that plays scripted
 * answers, one per request. The tests check which failures are tried again and after which pauses,
 * what a final failure says, and that the earlier file survives it. They also cover private
 * addresses, results inside a data URL, and cancelling. setUp gives every test its own server and
 * folder, and a `web` that counts the server as a known service, without which plain HTTP to this
 * machine would be refused.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, LookupFunction } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { SERVICES } from '../core/services.ts';
import { downloadFile } from './download.ts';
import { openWeb, type Web } from './web.ts';

/**
 * 5000 bytes, 4 and 4996, a number that the truncation message below repeats. That is well above
 * the 100 bytes under which a download is taken for an error.
 */
const CLIP = Buffer.concat([Buffer.of(0, 0, 0, 24), Buffer.alloc(4996, 'clip')]);

/** A service that answers its requests one after the other, and a folder with an earlier clip. */
async function setUp(t: TestContext, answers: ((response: ServerResponse, request: IncomingMessage) => void)[]) {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-download-'));
  const path = join(folder, 'clip.mp4');
  // Lies at the target path beforehand, so that a test can show whether a failed download touched
  // it.
  await writeFile(path, 'earlier');
  let asked = 0;
  // Answers go by the order of requests, whatever their path. A request beyond the end of the list
  // calls undefined and throws.
  const server = createServer((request, response) => answers[asked++]!(response, request));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  t.after(async () => {
    // Some answers never end, and close() alone would leave their connections open.
    server.closeAllConnections();
    server.close();
    await rm(folder, { recursive: true });
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const waits: number[] = [];
  // Only addresses below a known service may use plain HTTP or lead to a private host, so the test
  // server takes the place of one. Pauses are noted rather than slept: seven failures would
  // otherwise take 254 seconds.
  const web: Web = {
    ...openWeb({ ...SERVICES, atlas: address }),
    wait: async (ms) => void waits.push(ms),
  };
  return { web, address, path, folder, waits, asked: () => asked };
}

const whole = (response: ServerResponse): void => void response.end(CLIP);
const status = (code: number, headers = {}) => (response: ServerResponse): void => void response.writeHead(code, headers).end('x'.repeat(200));
/**
 * Comes with status 200 and more than 800 bytes, so neither the status nor the size gives it away,
 * only the look at its content.
 */
const webPage = (response: ServerResponse): void => void response.end(`\n<!DOCTYPE html><html>${'Please sign in. '.repeat(50)}</html>`);
/**
 * Promises 5000 bytes and breaks off after 1000. The connection is destroyed in the write’s
 * callback, so that the first part goes out before.
 */
const cutOff = (response: ServerResponse): void => {
  response.writeHead(200, { 'Content-Length': CLIP.length });
  response.write(CLIP.subarray(0, 1000), () => response.destroy());
};
/**
 * All bytes are sent, but without a declared length or a proper end. There is no number to compare
 * with, so this is told as a stream error and not as a truncation.
 */
const cutWithoutLength = (response: ServerResponse): void => void response.write(CLIP, () => response.destroy());
const hangUp = (response: ServerResponse): void => void response.destroy();

test('a paid result is fetched again after whatever may pass', async (t) => {
  // Each list of faults is followed by one whole answer. Seven hang-ups are the longest: the
  // eighth try is the last one allowed.
  for (const faults of [[cutOff, hangUp], [cutWithoutLength, status(503)], [status(429), webPage], [status(404), status(404)], [hangUp, hangUp, hangUp, hangUp, hangUp, hangUp, hangUp]]) {
    const { web, address, path, folder, waits } = await setUp(t, [...faults, whole]);
    await downloadFile(web, `${address}/clip.mp4`, path);
    assert.deepEqual(await readFile(path), CLIP);
    assert.deepEqual(await readdir(folder), ['clip.mp4']);
    // The pauses double from 2 seconds, one for each fault: two faults give 2000 and 4000.
    assert.deepEqual(waits, [2, 4, 8, 16, 32, 64, 128].slice(0, faults.length).map((seconds) => seconds * 1000));
  }
});

test('what stays wrong is told, and the earlier file stays', async (t) => {
  const away = status(302, { Location: '/on' });
  const always = (answer: (response: ServerResponse) => void) => Array.from({ length: 8 }, () => answer);
  // The length of each list is also the number of requests expected. A 404 is tried 6 times, a 403
  // only once, and the six redirects are the first address and the five hops allowed after it.
  const cases: [answers: Parameters<typeof setUp>[1], message: RegExp, timeoutMs?: number][] = [
    [always(cutOff), /^Download truncated: received 1000 of 5000 bytes — URL: http/],
    [always(cutWithoutLength), /^Download stream error: .* — URL: http/],
    [always(hangUp), /^Request error: .* — URL: http.*clip\.mp4 — host: 127\.0\.0\.1$/],
    [always(webPage), /^Download was a text in place of the file \(“<!DOCTYPE html><html>Please sign in\. .*”\) — URL: http/],
    [Array.from({ length: 6 }, () => status(404)), /^Download failed: HTTP 404 — URL: http/],
    [[status(403)], /^Download failed: HTTP 403 — URL: http/],
    [[(response) => void response.end('sorry')], /^Download was only 5 bytes — likely an error/],
    [[away, away, away, away, away, away], /^Too many redirects \(>5\): http.*\/on — URL: http.*\/clip\.mp4$/],
    [[status(302, { Location: 'http://files.example/x' })], /^Refusing non-HTTPS download: http: — URL: http.*\/clip\.mp4$/],
    [[status(302, { Location: 'https://169.254.169.254/x' })], /^Refusing download from an internal\/private host: 169.* — URL: http.*\/clip\.mp4$/],
    [always(() => undefined), /^Download timeout \(0s\) — URL: http/, 30],
  ];
  for (const [answers, message, timeoutMs] of cases) {
    const { web, address, path, folder, waits, asked } = await setUp(t, answers);
    await assert.rejects(downloadFile(web, `${address}/clip.mp4`, path, { timeoutMs }), { message });
    // A request that is given up at once may never have come.
    assert.equal(timeoutMs ? waits.length + 1 : asked(), answers.length);
    // A leftover partial file would show up here.
    assert.deepEqual(await readdir(folder), ['clip.mp4']);
    assert.equal(await readFile(path, 'utf8'), 'earlier');
  }
});

test('a result that cannot be written is told with the address it can still be had at', async (t) => {
  // The download itself succeeds. The write fails because the target lies below clip.mp4, which is
  // a file and not a folder.
  const { web, address, path } = await setUp(t, [whole]);
  const url = `${address}/clip.mp4`;
  await assert.rejects(downloadFile(web, url, join(path, 'within a file.mp4')), ({ message }: Error) => message.includes(`URL: ${url} — `));
});

test('no address leads into the own network, whatever its name', async (t) => {
  const { web, path } = await setUp(t, []);
  // One private address among several is enough for a refusal, and so is an IPv4 address wrapped
  // in an IPv6 one.
  const names: Record<string, string[]> = { 'inner.example': ['10.1.2.3'], 'both.example': ['203.0.113.7', '::1'], 'mapped.example': ['::ffff:192.168.0.5'] };
  // Serves both forms in which Node asks: the whole list, or a single address with its family. The
  // single form gives the last one, which for both.example is the private ::1.
  const lookup: LookupFunction = (host, { all }, done) => {
    const addresses = names[host]!.map((address) => ({ address, family: address.includes(':') ? 6 : 4 }));
    if (all) done(null, addresses);
    else done(null, addresses.at(-1)!.address, addresses.at(-1)!.family);
  };
  for (const host of [...Object.keys(names), 'localhost', '172.20.0.1', '[fd00::1]', '0x7f.1']) {
    const own = host in names ? { ...web, lookup } : web;
    await assert.rejects(downloadFile(own, `https://${host}/x`, path), { message: /^Refusing download from an internal\/private host: / }, host);
  }
});

test('a result within its address is written as it is', async (t) => {
  const { web, path } = await setUp(t, []);
  await downloadFile(web, `data:image/png;base64,${CLIP.toString('base64')}`, path);
  assert.deepEqual(await readFile(path), CLIP);
  // Without ;base64 the payload is percent-decoded. Its 8 bytes also show that the minimum size
  // does not hold for inline results.
  await downloadFile(web, 'data:image/gif,GIF89a%01%00', path);
  assert.equal(await readFile(path, 'utf8'), 'GIF89a\x01\0');
  await assert.rejects(downloadFile(web, 'data:image/png,too%20dark', path), { message: 'Failed to save inline image: a text in place of the file (“too dark”)' });
  await assert.rejects(downloadFile(web, 'data:image/png', path), { message: 'Failed to save inline image: malformed data URL' });
  await assert.rejects(downloadFile(web, 'data:,', path), { message: 'Failed to save inline image: empty data URL payload' });
});

test('a cancelled download ends at once and writes nothing', async (t) => {
  const stop = new AbortController();
  // The clip is sent but the answer never ends, so the cancel strikes in the middle of a download.
  const { web, address, path } = await setUp(t, [(response) => void response.write(CLIP, () => stop.abort())]);
  await assert.rejects(downloadFile(web, address, path, { signal: stop.signal }), { message: 'cancelled' });
  // An inline result needs no network, so here it is the check just before writing that notices
  // the signal.
  await assert.rejects(downloadFile(web, 'data:,%00', path, { signal: stop.signal }), { message: 'cancelled' });
  assert.equal(await readFile(path, 'utf8'), 'earlier');
});
