/*
 * Runs the media handlers on real files in a test studio: picking pictures, searching a folder,
 * making thumbnails, filling the mood board and saving pictures made on a page. `atDesk` opens a
 * film and makes a folder beside it, so that a test can tell files of the project from those
 * outside. Dialogs are answered from a queue or by a replaced function, and the results are read
 * back from the disk. The last test goes without a film.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, rename, stat, symlink, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp, { type Sharp } from 'sharp';
import { openFilm } from '../../../test/support/openFilm.ts';
import { testStudio, type TestStudio } from '../../../test/support/studio.ts';
import type { PickedMedia } from '../types.ts';
import { mediaHandlers } from './mediaHandlers.ts';

type Desk = { studio: TestStudio; film: string; outside: string; media: ReturnType<typeof mediaHandlers> };

async function atDesk(t: TestContext): Promise<Desk> {
  const studio = await testStudio(t);
  const film = await openFilm(studio);
  // Beside the film's folder and not in it, so pictures from here can't be given as paths relative
  // to the project.
  const outside = join(dirname(film), 'pictures');
  await mkdir(outside);
  return { studio, film, outside, media: mediaHandlers(studio) };
}

/**
 * A single colour makes a tiny file, for pictures that are to be left as they are.
 */
const plain = (width: number, height: number): Sharp =>
  sharp({ create: { width, height, channels: 3, background: '#336699' } });

/** Noise can't be compressed, so its file is as large as its pixels. */
const noisy = (width: number, height: number): Sharp =>
  sharp({ create: { width, height, channels: 3, background: '#000', noise: { type: 'gaussian', mean: 128, sigma: 60 } } });

/**
 * A folder that doesn't exist counts as empty, so a test can say that nothing was written without
 * knowing whether the folder was made.
 */
const filesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => []);

test('large pictures come in as smaller copies, others stay where they are, and what can’t be used says why', async (t) => {
  const { studio, film, outside, media } = await atDesk(t);
  const outsideFile = (name: string): string => join(outside, name);
  await noisy(2800, 350).png().toFile(outsideFile('Still 1.png'));
  // Orientation 6 is a quarter turn: the 900 × 2800 pixels are seen as 2800 × 900, and the copy
  // has to be 2560 × 823. Its name comes down to "still_1", as that of the PNG does, so the two
  // copies could overwrite each other.
  await noisy(900, 2800).withMetadata({ orientation: 6 }).jpeg({ quality: 100 }).toFile(outsideFile('still_1.JPG'));
  await plain(40, 30).webp().toFile(outsideFile('small.webp'));
  await plain(40, 30).png().toFile(join(film, '..own.png'));
  // A web page saved under a picture's name: the extension alone must not be enough.
  await writeFile(outsideFile('fake.jpg'), '<html>Sign in to download</html>');
  const before = await readFile(outsideFile('Still 1.png'));

  // Half see-through, so it has to stay in place: a JPEG copy would lose that. The next one has an
  // alpha channel too, but is opaque throughout and may become a JPEG.
  await noisy(1000, 1000).ensureAlpha(0.5).png().toFile(outsideFile('title.png'));
  await noisy(1000, 1000).ensureAlpha(1).png().toFile(outsideFile('scan.png'));

  const chosen = ['Still 1.png', 'still_1.JPG', 'small.webp', 'fake.jpg', 'gone.gif', 'clip.avi', 'title.png', 'IMG_1.HEIC', 'scan.png'].map(outsideFile);
  // One entry answers one dialog. The film's own picture comes last, which puts "scan.png" second
  // to last in the answer.
  studio.dialogAnswers.push([...chosen, join(film, '..own.png')]);
  const [png, jpg, ...rest] = (await media.pickImages()) as [PickedMedia, PickedMedia, ...PickedMedia[]];
  assert.notEqual(png.path, jpg.path);
  for (const [{ path, isRelative, name }, chosen, ...size] of [[png, 'Still 1.png', 2560, 320], [jpg, 'still_1.JPG', 2560, 823]] as const) {
    assert.match(path, /^imports\/still_1_\w+\.jpg$/);
    assert.deepEqual([isRelative, name], [true, chosen]);
    const { width, height, format } = await sharp(join(film, path)).metadata();
    assert.deepEqual([width, height, format], [...size, 'jpeg']);
  }
  assert.deepEqual(await readFile(outsideFile('Still 1.png')), before);
  // `problem` is left out when there is none, since a strict comparison tells a missing key from
  // an undefined one.
  const inPlace = (name: string, problem?: string): PickedMedia => ({
    path: outsideFile(name), isRelative: false, name, ...(problem && { problem }),
  });
  // Room for see-through points is none of them.
  assert.match(rest.splice(-2, 1)[0]!.path, /^imports\/scan_\w+\.jpg$/);
  // The answers keep the order of the choice. "clip.avi" was never written and yet has no problem.
  // "..own.png" begins like a path out of the film, but lies in it and must come back as relative.
  assert.deepEqual(rest, [
    inPlace('small.webp'),
    inPlace('fake.jpg', '“fake.jpg” is not a picture ZEMRO can show.'),
    inPlace('gone.gif', `Not found: ${outsideFile('gone.gif')}`),
    inPlace('clip.avi'),
    inPlace('title.png'),
    inPlace('IMG_1.HEIC', '“IMG_1.HEIC” can’t be taken in: save it as JPEG.'),
    { path: '..own.png', isRelative: true, name: '..own.png' },
  ]);

  // With resizing switched off the same large picture stays where it is. The second, empty answer
  // is a dialog closed without a choice, which gives null.
  studio.database.setSetting('imageAutoResize', '0');
  studio.dialogAnswers.push([outsideFile('Still 1.png')], []);
  assert.deepEqual(await media.pickImage(), inPlace('Still 1.png'));
  assert.equal(await media.pickImage(), null);
  // The three copies of the first pick: nothing was added since.
  assert.equal((await filesIn(join(film, 'imports'))).length, 3);
});

test('a picture picked while the film was closed never lands in the next one', async (t) => {
  const { studio, film, outside, media } = await atDesk(t);
  await noisy(1200, 1000).png().toFile(join(outside, 'big.png'));
  // The other film is opened while the dialog is still up, so the choice arrives when the film it
  // was meant for is no longer open.
  studio.platform.dialogs.openFiles = async () => {
    await openFilm(studio, 'next');
    return [join(outside, 'big.png')];
  };
  assert.deepEqual(await media.pickImages(), []);
  assert.equal((await media.pickMoodBoardImages()).ok, false);
  // Neither the old film's folder nor the new one's may hold anything.
  assert.deepEqual([...(await filesIn(film)), ...(await filesIn(join(dirname(film), 'next')))], []);
});

test('a folder is searched for pictures and clips, without what is hidden or linked', async (t) => {
  const { outside, media } = await atDesk(t);
  // Parents come first, because `mkdir` makes one level at a time here.
  for (const name of ['b', 'b/deeper', '.hidden']) await mkdir(join(outside, name));
  // All of them hold a real PNG, even "notes.txt", so it is the name that decides what is found.
  for (const name of ['Z.PNG', 'b/clip.mov', 'b/phone.heic', 'b/deeper/a.gif', 'b.png', 'notes.txt', '.hidden/c.png', '.d.png']) {
    await writeFile(join(outside, name), await plain(2, 2).png().toBuffer());
  }
  // The link leads back to the folder being searched; following it would go round in circles.
  await symlink(outside, join(outside, 'b', 'loop'));
  const found = async (deep: boolean): Promise<string[]> =>
    (await media.scanFolder(outside, deep)).map(({ path }) => path.slice(outside.length + 1));
  assert.deepEqual(await found(false), ['Z.PNG', 'b.png']);
  // In the order of the characters, not as people count: capitals before small letters, and
  // "b.png" before "b/" because the dot comes before the slash. The HEIC file is listed, though
  // picking one reports a problem.
  assert.deepEqual(await found(true), ['Z.PNG', 'b.png', 'b/clip.mov', 'b/deeper/a.gif', 'b/phone.heic']);
  assert.deepEqual(await media.scanFolder(join(outside, 'gone'), true), []);
});

test('thumbnails are made once, kept while they are current, and left out where there is no picture', async (t) => {
  const { film, outside, media } = await atDesk(t);
  const still = join(film, 'still.jpg');
  await plain(1600, 900).jpeg().toFile(still);
  await writeFile(join(film, 'broken.png'), 'no picture');
  // `a` and `c` name the same file in the same way, `b` names it by its full path. The others have
  // no thumbnail to give, and neither they nor the null may spoil the answer for the rest.
  const items = [
    { id: 'a', src: 'still.jpg' }, { id: 'b', src: still }, { id: 'c', src: 'still.jpg' },
    { id: 'broken', src: 'broken.png' }, { id: 'gone', src: 'gone.png' }, { id: 'clip', src: 'clip.mp4' },
    { id: 'inline', src: 'data:image/png;base64,AAAA.png' }, null,
  ] as { id: string; src: string }[];
  // Two redraws of the board, one right after the other.
  const [thumbs, again] = await Promise.all([media.ensureThumbs(items), media.ensureThumbs(items)]);
  assert.deepEqual(again, thumbs);
  assert.deepEqual(Object.keys(thumbs).sort(), ['a', 'b', 'c']);
  assert.match(thumbs.a!, /^\.thumbs\/246b703ceaf1\.jpg\?v=\d+$/);
  assert.equal(thumbs.c, thumbs.a);
  // The name of a thumbnail depends on how the source was written, so one picture under two
  // spellings has two files, and three items make two in all.
  assert.notEqual(thumbs.b, thumbs.a);
  assert.equal((await filesIn(join(film, '.thumbs'))).length, 2);

  const thumb = join(film, '.thumbs/246b703ceaf1.jpg');
  const { width, height } = await sharp(thumb).metadata();
  assert.deepEqual([width, height], [512, 288]);
  // A new inode shows that the file was replaced. Writing into the old file would keep the inode
  // and go unnoticed here.
  const madeAnew = async (): Promise<boolean> => {
    const { ino } = await stat(thumb);
    await media.ensureThumbs(items);
    return (await stat(thumb)).ino !== ino;
  };
  assert.equal(await madeAnew(), false);
  // As from a camera whose clock is an hour ahead.
  const ahead = new Date(Date.now() + 3_600_000);
  // The source is now newer than anything made today. A thumbnail dated by the present clock would
  // look outdated on each redraw; the second check below sees that it is made once.
  await utimes(still, ahead, ahead);
  assert.equal(await madeAnew(), true);
  assert.equal(await madeAnew(), false);
  // Empty, but dated a second after its source: the date alone must not make a thumbnail count as
  // current.
  await writeFile(thumb, '');
  await utimes(thumb, ahead, new Date(ahead.getTime() + 1000));
  assert.equal(await madeAnew(), true);

  // Outdated ones of another film stay as they are.
  await rename(join(film, '.thumbs'), join(outside, '.thumbs'));
  // The thumbnail folder is now a link to one outside the film. 'junction' matters on Windows and
  // is ignored elsewhere.
  await symlink(join(outside, '.thumbs'), join(film, '.thumbs'), 'junction');
  // Dated to 1970, so it is outdated and would be made anew if the folder were the film's own.
  await utimes(thumb, 1, 1);
  assert.equal(await madeAnew(), false);
});

test('the mood board takes every picture of a drop that it can', async (t) => {
  const { film, outside, media } = await atDesk(t);
  const paths = ['Photo é.JPG', 'fake.png', 'notes.txt', 'gone.png', 'second.gif', 'phone.heic'].map((name) => join(outside, name));
  await plain(20, 10).jpeg().toFile(paths[0]!);
  // Text goes into "fake.png", "notes.txt" and "phone.heic"; "gone.png" is never written.
  for (const path of [...paths.slice(1, 3), paths[5]!]) await writeFile(path, 'no picture');
  await plain(20, 10).gif().toFile(paths[4]!);

  const answer = await media.pickMoodBoardImages({ paths: [...paths, 'relative.png', outside] });
  assert.ok(answer.ok);
  const [photo, second] = answer.added;
  assert.match(photo!.src, /^mood-board\/photo___\w+_[0-9a-z]{3}\.JPG$/);
  assert.match(photo!.id, /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{2}$/);
  assert.deepEqual([photo!.name, photo!.tags, photo!.note, second!.name], ['Photo é.JPG', '', '', 'second.gif']);
  // The copy has the same bytes as the original: nothing is encoded again.
  assert.deepEqual(await readFile(join(film, photo!.src)), await readFile(paths[0]!));
  // Files that claim to be pictures and fail are told by name. The text file, the missing one, the
  // relative path and the folder are passed over without a word.
  assert.deepEqual(answer.failed, [
    { name: 'fake.png', error: '“fake.png” is not a picture ZEMRO can show.' },
    { name: 'phone.heic', error: '“phone.heic” can’t be taken in: save it as JPEG.' },
  ]);
  assert.equal((await filesIn(join(film, 'mood-board'))).length, 2);

  const nothing = { ok: false, error: 'No usable image files in that drop' };
  // Just the text file and the missing one: with nothing added and nothing failed, the whole drop
  // is refused.
  assert.deepEqual(await media.pickMoodBoardImages({ paths: paths.slice(2, 4) }), nothing);
});

test('a picture made on a page gets a file of its own inside the project', async (t) => {
  const { film, media } = await atDesk(t);
  // With the clock standing still both saves get the same time in their names, so the second has
  // to step aside with "_2".
  t.mock.timers.enable({ apis: ['Date'], now: 1_700_000_000_000 });
  const url = 'data:image/JPEG;base64,/9j/4AAQ';
  const names = ['scenes/s01_render_ab-1_loyw3v28.jpg', 'scenes/s01_render_ab-1_loyw3v28_2.jpg'];
  for (const relativePath of names) {
    const answer = { ok: true, relativePath, absolutePath: join(film, relativePath) };
    // Dots and slashes in the given parts must not survive as a path: "../scenes" ends up as
    // "scenes" within the film, and "a/b-1" as "ab-1".
    assert.deepEqual(await media.saveImageFromDataUrl(url, 'S01.render', 'a/b-1', '../scenes'), answer);
    assert.deepEqual(await readFile(join(film, relativePath)), Buffer.from('/9j/4AAQ', 'base64'));
  }
  const unnamed = await media.saveImageFromDataUrl(url);
  assert.match(unnamed.ok ? unnamed.relativePath : '', /^video-frames\/frame_[0-9a-z]{5}_loyw3v28\.jpg$/);
  const reference = await media.saveImageFromDataUrl('data:image/avif;base64,AAAA');
  assert.ok(reference.ok && reference.relativePath.endsWith('.avif'));

  // Four characters of base64 hold three bytes, so these make 50,000,004, just above a limit of 50
  // million.
  const large = 'A'.repeat(66_666_672);
  for (const [given, error] of [
    ['data:image/svg+xml;base64,PHN2Zz4=', 'Unsupported image format: svg+xml'],
    ['data:text/html;base64,AAAA', 'Invalid data URL'],
    ['data:image/png;base64,', 'Invalid data URL'],
    ['data:image/png;base64,AA\nAA', 'Invalid data URL'],
    [`data:image/png;base64,${large}`, 'Image too large (>50MB)'],
  ] as const) {
    assert.deepEqual(await media.saveImageFromDataUrl(given), { ok: false, error });
  }
});

test('without an open film nothing is asked or written', async (t) => {
  const studio = await testStudio(t);
  const media = mediaHandlers(studio);
  // The answers stand in the order of the calls. Each keeps the shape it has with a film open, so
  // a page needs no special case: null for one picture, empty lists, an empty record, or a
  // refusal.
  assert.deepEqual(
    await Promise.all([
      media.pickImage(), media.pickImages(), media.pickFolder(), media.ensureThumbs([{ id: 'a', src: 'a.png' }]),
      media.pickMoodBoardImages({ paths: ['/a.png'] }), media.saveImageFromDataUrl('data:image/png;base64,AAAA'),
    ]),
    [null, [], [], {}, { ok: false, error: 'No project' }, { ok: false, error: 'No project' }],
  );
});
