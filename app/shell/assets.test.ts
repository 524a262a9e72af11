/*
 * Checks three steps of serving a file: turning an address into a path, turning a header into a
 * byte range, and building the whole answer. The first two tests run tables through pure
 * functions. The last one writes real files to a temporary folder and asks for them by address, so
 * decoding, type lookup, size and range have to agree there.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import { assetPath, readRange, serveAsset } from './assets.ts';

test('an address names the same file on every system', () => {
  const cases: [string, NodeJS.Platform, string][] = [
    ['/C:/film/a%20b.png', 'win32', 'C:\\film\\a b.png'],
    ['///server/share/a.png', 'win32', '\\\\server\\share\\a.png'],
    ['//home/ann/a%23%3F.png', 'linux', '/home/ann/a#?.png'],
    ['//home/ann/../bob/a.png', 'darwin', '/home/bob/a.png'],
  ];
  // The system is passed in and selects the path rules, so the Windows rows give the same result
  // on a POSIX host and the other way round.
  for (const [address, system, path] of cases) assert.equal(assetPath(address, system), path);
});

test('ranges are read as media elements send them', () => {
  const cases: [string | undefined, number, unknown][] = [
    ['bytes=0-99', 500, { start: 0, end: 99 }],
    ['bytes=400-', 500, { start: 400, end: 499 }],
    ['bytes=-100', 500, { start: 400, end: 499 }],
    ['bytes=-999', 500, { start: 0, end: 499 }],
    ['bytes=0-999', 500, { start: 0, end: 499 }],
    ['bytes=600-', 500, 'none'],
    ['bytes=10-5', 500, 'none'],
    ['bytes=-0', 500, 'none'],
    ['bytes=0-', 0, 'none'],
    ['bytes=-', 500, null],
    [undefined, 500, null],
  ];
  // A suffix counts back from the end: `bytes=-999` of 500 starts at 500 - min(999, 500) = 0.
  // `bytes=-0` starts at 500, which is past the last byte 499, hence 'none'. `bytes=-` has no
  // number at all, hence null, which leads to a full answer.
  for (const [header, size, expected] of cases) assert.deepEqual(readRange(header, size), expected, header);
});

test('media is served in part, everything else is refused', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zemro-assets-'));
  // The extension is in capitals on purpose: the type lookup has to find it all the same, or the
  // request below would get 403.
  writeFileSync(join(folder, 'clip.MP4'), 'abcdefghij');
  writeFileSync(join(folder, 'secrets.json'), '{}');
  // The library is looked up below the working directory, so the test has to run where
  // `node_modules/three` lies.
  const ask = (path: string, range?: string) => serveAsset({ path, range }, { program: process.cwd(), system: process.platform });

  const part = await ask(`/asset/${folder}/clip.MP4?v=2`, 'bytes=2-4');
  assert.equal(part.status, 206);
  assert.equal(part.headers['Content-Range'], 'bytes 2-4/10');
  assert.equal((await buffer(part.body as NodeJS.ReadableStream)).toString(), 'cde');

  // Each fails on a different check: no media type for the extension, no file of that size to
  // find, and a NUL character that `%00` decodes to although the name ends in `.png`.
  const refused = ['secrets.json', 'missing.mp4', 'clip.MP4%00.png'].map((name) => `/asset/${folder}/${name}`);
  // The last address begins inside the library but normalizes to `node_modules/ws/index.js`, so
  // the prefix is compared after normalizing.
  for (const path of [...refused, '/app/package.json', '/app/node_modules/three/package.json', '/app/node_modules/three/../ws/index.js']) {
    assert.equal((await ask(path)).status, 403, path);
  }
  assert.equal((await ask('/app/node_modules/three/build/three.module.js')).status, 200);
  // The escape is incomplete, so `decodeURIComponent` throws; the caller still gets an answer
  // instead of a rejection.
  assert.match((await ask('/asset/%E0%A4%A')).body as string, /^Asset error: /);
});
