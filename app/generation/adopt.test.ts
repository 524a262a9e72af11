import assert from 'node:assert/strict';
import { once } from 'node:events';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { clip, picture } from '../../test/support/media.ts';
import type { Answer } from '../core/answers.ts';
import { sha256File } from '../files/sha256File.ts';
import { adoptStill, adoptVideo, type AdoptClipWish, type AdoptWish } from './adopt.ts';
import { showStill } from './shotGen/history.ts';
import { patchShot } from './shotGen/persist.ts';

const SHOT = { id: 'one', code: 'S01', src: 'old.png', srcLast: 'end.png', video: 'old.mp4', videoModel: 'Kling', model: 'Seedream', status: 'missing' };

const errorOf = (answer: Answer): string => (answer.ok ? '' : answer.error);

async function atDesk(t: TestContext) {
  const { folder, shotNow, studio } = await filmAtWork(t, [SHOT, { id: 'two', code: 'S02', duration: 5 }]);
  const place = { machine: studio, folder };
  const taken = (): Promise<string[]> => readdir(join(folder, 'imports/adopted')).catch(() => []);
  return {
    folder, shotNow, taken,
    still: (wish: AdoptWish) => adoptStill(place, { shot: 'S01', ...wish }),
    video: (wish: AdoptClipWish) => adoptVideo(place, { shot: 'S01', ...wish }),
  };
}

/** Answers each path with what it holds, and counts how often it was asked. */
async function served(t: TestContext, answers: Record<string, { status?: number; body?: Buffer; location?: string; length?: number; meanwhile?(): Promise<unknown> }>) {
  const asked: string[] = [];
  const server = createServer(async ({ url = '' }, response) => {
    asked.push(url);
    const { status = 200, body, location, length, meanwhile } = answers[url.split('?')[0]!] ?? { status: 404 };
    await meanwhile?.();
    response.writeHead(status, { ...(location && { location }), ...(length && { 'content-length': length }) }).end(body);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  t.after(() => server.close());
  return { asked, origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
}

test('a picture becomes the still of its shot, and what it replaces stays in reach', async (t) => {
  const { folder, still, shotNow, taken } = await atDesk(t);
  const file = join(folder, 'my paint-over.jpg');
  await writeFile(file, await sharp(await picture(1)).resize(40, 20).withMetadata({ orientation: 6 }).png().toBuffer());
  const adopted = await still({ path: 'my paint-over.jpg', source: ' A brush ' });
  assert.ok(adopted.ok, JSON.stringify(adopted));
  assert.match(adopted.src, /^imports\/adopted\/S01_my_paint-over_[a-z0-9]+\.png$/);
  assert.deepEqual([adopted.width, adopted.height], [20, 40]);
  assert.deepEqual([adopted.previous, adopted.clearedVideo, adopted.clearedLastFrame, adopted.sha256], ['old.png', true, true, await sha256File(file)]);
  const shot = await shotNow();
  assert.deepEqual([shot.src, shot.srcLast, shot.video, shot.status, shot.model], [adopted.src, '', '', 'wip', 'Seedream']);
  assert.deepEqual(shot.videoVersions.map(({ path, model }) => [path, model]), [['old.mp4', 'Kling']]);
  assert.deepEqual(shot.versions.filter(({ path }) => path !== 'end.png').map(({ path, kind, model }) => [path, kind, model]), [
    ['old.png', 'gen', 'Seedream'], [adopted.src, 'adopt', 'A brush'],
  ]);

  await writeFile(join(folder, 'a.gif'), await sharp(await picture(1)).gif().toBuffer());
  await writeFile(join(folder, 'tiny.png'), await sharp(await picture(1)).resize(15, 16).png().toBuffer());
  await writeFile(join(folder, 'empty.png'), '');
  await writeFile(join(folder, 'page.png'), '<svg/>');
  const refused: [AdoptWish, RegExp][] = [
    [{ path: 'a.gif' }, /format "gif"/], [{ path: 'tiny.png' }, /^Image size 15×16/], [{ path: 'empty.png' }, /^The file is empty/],
    [{ path: 'page.png' }, /^That file is not a readable image: page\.png/], [{ path: 'gone.png' }, /^No such file: gone/], [{ path: '.' }, /^Not a file/],
    [{}, /^Pass `path` \(or `url`\)/], [{ path: 'a', url: 'b' }, /not both/], [{ shot: 'S09', path: 'a.gif' }, /^No shot with code\/id "S09"/],
    [{ url: 'file:///etc/hostname' }, /^Only http\(s\)/],
  ];
  for (const [wish, message] of refused) assert.match(errorOf(await still(wish)), message);
  assert.equal((await taken()).length, 1);
});

test('a link may lead to the maker’s own machine, and nowhere else from there', async (t) => {
  const { still, taken } = await atDesk(t);
  const { asked, origin } = await served(t, {
    '/out/a%20b': { body: await picture(1) },
    '/away': { status: 302, location: '/out/a%20b' },
    '/login': { status: 403 },
    '/busy': { status: 503 },
    '/text': { body: Buffer.from('Please sign in') },
    '/huge': { length: 61 * 2 ** 20 },
  });
  const adopted = await still({ url: `${origin}/out/a%20b?key=1` });
  assert.ok(adopted.ok, JSON.stringify(adopted));
  assert.match(adopted.src, /S01_a_b_/);
  const refused: [string, RegExp, number][] = [
    ['/away', /internal\/private host/, 1], ['/login', /HTTP 403 — the link needs a login/, 1], ['/busy', /^Could not download the image from 127.*HTTP 503$/, 3],
    ['/text', /^The link did not deliver a readable image .*\/text$/, 1], ['/huge', /^The download is larger than 60 MB: 127/, 1],
  ];
  for (const [path, message, times] of refused) {
    assert.match(errorOf(await still({ url: origin + path })), message);
    assert.equal(asked.filter((one) => one === path).length, times, path);
  }
  await still({ shot: 'S09', url: `${origin}/never` });
  assert.ok(!asked.includes('/never'));
  assert.equal((await taken()).length, 1);
});

test('a clip is told by its content, and shows a shot that has no still of its own', async (t) => {
  const { folder, video, shotNow, taken } = await atDesk(t);
  const { origin } = await served(t, {
    '/signed': { body: await clip() },
    '/slow': { body: await clip(), meanwhile: () => patchShot(folder, 'two', (shot) => showStill(shot, 'src', { path: 'paid.png', kind: 'gen' })) },
  });
  const replaced = await video({ url: `${origin}/signed`, source: 'Elsewhere' });
  assert.ok(replaced.ok, JSON.stringify(replaced));
  assert.deepEqual([replaced.previousVideo, replaced.imageSet, replaced.clipSeconds, replaced.codec], ['old.mp4', false, 2, 'h264']);
  const shot = await shotNow();
  assert.deepEqual([shot.src, shot.srcLast, shot.video, shot.videoModel, shot.videoVersions.length], ['old.png', 'end.png', replaced.video, 'Elsewhere', 2]);

  await writeFile(join(folder, 'a.mp4'), await readFile(join(folder, replaced.video)));
  const first = await video({ shot: 'two', path: 'a.mp4' });
  assert.ok(first.ok && first.imageSet && first.image);
  assert.match(first.note, /The shot is 5 s, the clip 2 s — the cut holds the last frame.*Pass matchDuration:true/);
  assert.equal((await shotNow('two')).src, first.image);
  assert.match(first.image, /^imports\/adopted\//);
  const second = await video({ shot: 'two', path: 'a.mp4', matchDuration: true });
  assert.ok(second.ok && second.image && second.image !== first.image);
  assert.deepEqual([(await shotNow('two')).src, (await shotNow('two')).duration], [second.image, 2]);
  assert.ok((await video({ shot: 'two', url: `${origin}/slow` })).ok);
  assert.equal((await shotNow('two')).src, 'paid.png', 'a still that came while the clip was fetched stays');

  // What is spoken there takes longer than the clip, whatever length the shot is given.
  await patchShot(folder, 'two', (shot) => void (shot.vo = 'Nobody has lit the lamp up there since the storm'));
  const spoken = await video({ shot: 'two', path: 'a.mp4' });
  assert.ok(spoken.ok);
  assert.match(spoken.note, /The shot is 2 s and takes \d\.?\d* s in the film, the clip 2 s — the cut holds the last frame for the rest\.(?!.*matchDuration)/);

  const before = (await taken()).length;
  await writeFile(join(folder, 'list.mp4'), `#EXTM3U\n#EXTINF:2\n${join(folder, 'a.mp4')}\n`);
  await writeFile(join(folder, 'a.avi'), await clip());
  assert.match(errorOf(await video({ path: 'list.mp4' })), /^That file is not a readable video clip: list\.mp4/);
  assert.match(errorOf(await video({ path: 'a.avi' })), /^Unsupported clip type "\.avi"/);
  assert.equal((await taken()).length, before);
});
