/*
 * Sends flip, commit and restore requests against a small film project on disk and checks what the
 * shot holds afterwards. `setUp` makes the project, puts two pictures into it and returns the
 * handlers together with `shotNow`, which reads a shot back for the assertions. Several tests
 * chain requests, so a later assertion depends on what earlier ones did to the shot's still, end
 * frame, clip and both histories. `restoreStill` is called directly with the folder, while the
 * other actions go through `versionHandlers`.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { filmAtWork } from '../../test/support/filmAtWork.ts';
import { picture } from '../../test/support/media.ts';
import type { Shot } from '../project/records.ts';
import type { VariantMode } from './types.ts';
import { restoreStill, versionHandlers } from './versionHandlers.ts';

const STILL = 'refs/still.jpg';
const OTHER = 'refs/other.jpg';

async function setUp(t: TestContext, ...shots: object[]) {
  // The shot is spread last, so its own fields win over the defaults. The table of cases relies on
  // this to put shots `s0` to `s4` side by side in one film.
  const desk = await filmAtWork(t, shots.map((shot) => ({ id: 'one', code: 'S01', model: 'Painter', ...shot })));
  await mkdir(join(desk.folder, 'refs'));
  for (const path of [STILL, OTHER]) await writeFile(join(desk.folder, path), await picture(1));
  return { ...desk, requests: versionHandlers(desk.studio) };
}
/**
 * Flip names hold a time stamp, which is cut off here: `refs/still_flip_x1.jpg` of kind `flip`
 * becomes `refs/still_flip.jpg:flip`, so the comparison does not depend on when the test runs.
 */
const history = ({ versions }: Shot): string => versions.map(({ path, kind }) => `${path.replace(/_flip_\w+/, '_flip')}:${kind}`).join(' ');

test('a mirrored still has its left on the right, a name that never grows, and no clip', async (t) => {
  const { folder, shotNow, requests } = await setUp(t, { src: STILL, video: 'clips/a.mp4', blocking: 'Ann on the left' });
  const [red, blue] = ['#f00', '#00f'].map((background) => ({ create: { width: 20, height: 40, channels: 3, background } }) as const);
  const half = await sharp(blue).png().toBuffer();
  // The picture is 40 by 40, red on the left half and blue from column 20 on, so a mirrored copy
  // can be told by its first pixel.
  await sharp(red).extend({ right: 20, background: '#00f' }).composite([{ input: half, left: 20, top: 0 }]).withMetadata({ orientation: 1 }).jpeg().toFile(join(folder, STILL));
  const once = await requests.flipImage({ shotId: 'one' });
  assert.ok(once.ok && once.note?.includes('staging'), JSON.stringify(once));
  const { data } = await sharp(join(folder, once.relativePath)).raw().toBuffer({ resolveWithObject: true });
  // Raw data starts with the red, green and blue of the top left pixel. The thresholds leave room
  // for what JPEG changes in pure colours.
  assert.ok(data[2]! > 200 && data[0]! < 50, 'blue is on the left now');
  // This mirrors the copy that the first call made. The new stamp has to replace the old one in
  // the name, where simply appending would give `_flip_…_flip_…`.
  const twice = await requests.flipImage({ shotId: 'one', axis: 'vertical' });
  assert.ok(twice.ok);
  assert.match(twice.relativePath, /^refs\/still_flip_[a-z0-9]+\.jpg$/);
  assert.equal(twice.replaced, once.relativePath);
  const shot = await shotNow();
  // The first flip let the clip go into the history. The second finds none showing, so the count
  // stays at 1.
  assert.deepEqual([shot.src, shot.video, shot.videoVersions.length], [twice.relativePath, '', 1]);
  assert.equal(history(shot), 'refs/still.jpg:gen refs/still_flip.jpg:flip refs/still_flip.jpg:flip');
  assert.deepEqual(await requests.flipImage({ shotId: 'one', source: 'srcLast' }), { ok: false, error: 'this shot has no end frame — there is nothing to mirror' });
});

test('a picture becomes the still, the first frame or the last, and what it replaces stays in the history', async (t) => {
  const start = { src: STILL, srcLast: 'refs/end.jpg', video: 'clips/a.mp4' };
  // With no mode or `replace`, the new still drops the end frame and the clip. `clearedLast` is
  // false in case 1 because the end frame was the old still itself. With `first`, the old still
  // moves to an empty end frame, but an existing end frame stays. With `last`, still and clip are
  // left as they were.
  const cases: [mode: VariantMode | undefined, before: typeof start, after: (string | boolean)[], reachable: string][] = [
    [undefined, start, [OTHER, '', '', true], 'still end other'],
    ['replace', { ...start, srcLast: STILL }, [OTHER, '', '', false], 'still other'],
    ['first', { ...start, srcLast: '' }, [OTHER, STILL, '', false], 'still other'],
    ['first', start, [OTHER, 'refs/end.jpg', '', false], 'still other'],
    ['last', start, [STILL, OTHER, 'clips/a.mp4', false], 'still end other'],
  ];
  const { shotNow, requests } = await setUp(t, ...cases.map(([, before], index) => ({ ...before, id: `s${index}` })));
  for (const [index, [mode, , after, reachable]] of cases.entries()) {
    const committed = await requests.commitVariant({ shotId: `s${index}`, relPath: OTHER, mode });
    assert.ok(committed.ok, JSON.stringify(committed));
    const { src, srcLast, video, versions } = await shotNow(`s${index}`);
    assert.deepEqual([src, srcLast, video, committed.clearedLast], after, `case ${index}`);
    assert.equal(versions.map(({ path }) => path.replace(/^refs\/|\.jpg$/g, '')).join(' '), reachable, `case ${index}`);
  }
  // The path leads out of the film folder and is not in the history of `s0` either. One of the two
  // would be enough to get past this refusal.
  assert.deepEqual(await requests.commitVariant({ shotId: 's0', relPath: '../others/a.jpg' }), { ok: false, error: 'Image is outside the project' });
});

test('what the history knows of a picture stays true where it is mirrored or ends a clip as well', async (t) => {
  // The entry names another maker than the shot does, so the assertions can tell which of the two
  // a mirrored copy inherits.
  const versions = [{ path: STILL, ts: 5, kind: 'adopt', model: 'Photo by Ann' }];
  const { shotNow, requests } = await setUp(t, { src: STILL, model: 'Seedream', versions });
  assert.ok((await requests.commitVariant({ shotId: 'one', relPath: STILL, mode: 'last' })).ok);
  // A picture that the history already holds gets no second entry, and its time, kind and model
  // are untouched by becoming the end frame.
  assert.deepEqual([(await shotNow()).srcLast, (await shotNow()).versions], [STILL, versions]);
  assert.ok((await requests.flipImage({ shotId: 'one', source: 'src' })).ok);
  const { model, versions: [, mirrored] } = await shotNow();
  assert.deepEqual([model, mirrored!.kind, mirrored!.model], ['Seedream', 'flip', 'Photo by Ann']);
});

test('only a clip that the shot has held comes back', async (t) => {
  const { folder, shotNow, requests } = await setUp(t, { video: 'clips/b.mp4', videoVersions: [{ path: 'clips/a.mp4', model: 'Mover' }, { path: 'clips/gone.mp4' }] });
  await mkdir(join(folder, 'clips'));
  // `c` is on disk but not in the history, `gone` is in the history but not on disk, so each of
  // the two refusals is met alone.
  for (const name of ['a', 'b', 'c']) await writeFile(join(folder, `clips/${name}.mp4`), name);
  const restore = (relPath: string) => requests.restoreVideoVersion({ shotId: 'one', relPath });
  assert.deepEqual(await restore('clips/c.mp4'), { ok: false, error: 'That clip is not in this shot’s video history' });
  assert.match(JSON.stringify(await restore('clips/gone.mp4')), /no longer on disk/);
  assert.deepEqual(await restore('clips/a.mp4'), { ok: true, video: 'clips/a.mp4' });
  const { video, videoModel, videoVersions } = await shotNow();
  assert.deepEqual([video, videoModel], ['clips/a.mp4', 'Mover']);
  // The clip that was showing joins the history, and the restored one moves to the end instead of
  // being listed twice.
  assert.deepEqual(videoVersions.map(({ path }) => path), ['clips/gone.mp4', 'clips/b.mp4', 'clips/a.mp4']);
});

test('only a still that the shot has held comes back, and whatever it replaces stays in reach', async (t) => {
  const elsewhere = join(await mkdtemp(join(tmpdir(), 'photos-')), 'own.jpg');
  t.after(() => rm(dirname(elsewhere), { recursive: true }));
  await writeFile(elsewhere, await picture(3));
  const { folder, shotNow, requests } = await setUp(t, {
    src: elsewhere, srcLast: OTHER, video: 'clips/a.mp4', versions: [{ path: 'refs/old.jpg', kind: 'flip', model: 'Painter', ts: 1 }],
  });
  await writeFile(join(folder, 'refs/old.jpg'), await picture(2));
  const restore = (relPath: string) => restoreStill({ shotId: 'one', relPath }, folder);
  assert.match(JSON.stringify(await restore(STILL)), /not in this shot's history/);
  const restored = await restore('refs/old.jpg');
  assert.ok(restored.ok, JSON.stringify(restored));
  assert.match(restored.note, /clip clips\/a\.mp4 \(now in “Video versions…”\) and the last frame refs\/other\.jpg \(now in “Image versions…”\)/);
  const shot = await shotNow();
  assert.deepEqual([shot.src, shot.srcLast, shot.video, shot.videoVersions[0]?.path], ['refs/old.jpg', '', '', 'clips/a.mp4']);
  // The end frame goes in first, then the replaced still, then the restored picture, whose earlier
  // `flip` entry has moved to the end as `restore`.
  assert.equal(history(shot), `${OTHER}:previous ${elsewhere}:previous refs/old.jpg:restore`);

  // The picture lies outside the film, yet it may be committed, because the restore above has put
  // it into the shot's history.
  assert.ok((await requests.commitVariant({ shotId: 'one', relPath: elsewhere })).ok);
  assert.equal((await shotNow()).src, elsewhere);
  // Its clip is paid for.
  assert.match(JSON.stringify(await restore('refs/old.jpg')), /no clip now, but earlier ones are kept in “Video versions…”/);
});
