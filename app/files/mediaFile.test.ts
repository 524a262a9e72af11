import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { isReallyWithin } from './isWithin.ts';
import { mediaFile, type MediaKind } from './mediaFile.ts';

const PNG = '\x89PNG\r\n\x1a\n';
const MP4 = '\0\0\0\x18ftypisom';
const KEY = '-----BEGIN OPENSSH PRIVATE KEY-----';

let root = '';
let film = '';
before(async () => {
  root = await mkdtemp(join(tmpdir(), 'zemro-media-'));
  film = join(root, 'film');
  await mkdir(join(root, 'disk'));
  await mkdir(film);
  const files = {
    'film/still.png': PNG,
    'film/phone.jpg': '\0\0\0\x18ftypheic',
    'film/scan.tif': 'II*\0',
    'film/take.mp4': MP4,
    'film/list.mp4': '#EXTM3U\n/home/me/other.mp4',
    'film/voice.mp3': 'ID3\x04\0',
    'film/look.cube': 'LUT_3D_SIZE 2',
    'film/key.png': KEY,
    'film/notes.txt': PNG,
    'id_key': KEY,
    'portrait': PNG,
    'disk/far.png': PNG,
  };
  for (const [name, text] of Object.entries(files)) await writeFile(join(root, name), text, 'latin1');
  await symlink(join(root, 'id_key'), join(film, 'linked-key.png'));
  await symlink(join(root, 'portrait'), join(film, 'linked-portrait.png'));
  await symlink(join(root, 'disk'), join(film, 'moved'));
  await symlink('/dev/zero', join(film, 'endless.mp3'));
  if (process.platform !== 'win32') execFileSync('mkfifo', [join(film, 'pipe.mp4')]);
});
after(() => rm(root, { recursive: true }));

test('a file that a film names is used only as what it really is', async () => {
  const cases: [name: string, kinds: MediaKind[], isUsable: boolean][] = [
    ['still.png', ['picture'], true],
    ['phone.jpg', ['picture'], true],
    ['scan.tif', ['picture'], true],
    ['take.mp4', ['clip'], true],
    ['take.mp4', ['picture', 'sound'], true],
    ['voice.mp3', ['sound'], true],
    ['look.cube', ['table'], true],
    ['../disk/far.png', ['picture'], true],
    ['moved/far.png', ['picture'], true],
    [join(root, 'disk', 'far.png'), ['picture'], true],
    ['still.png', ['clip', 'sound', 'table'], false],
    ['take.mp4', ['picture'], false],
    ['list.mp4', ['clip'], false],
    ['key.png', ['picture'], false],
    ['notes.txt', ['picture'], false],
    ['linked-key.png', ['picture'], false],
    ['linked-portrait.png', ['picture'], false],
    ['endless.mp3', ['sound'], false],
    ['pipe.mp4', ['clip'], false],
    ['moved', ['picture'], false],
    ['', ['picture'], false],
  ];
  for (const [name, kinds, isUsable] of cases) {
    assert.equal((await mediaFile(film, name, ...kinds)) !== undefined, isUsable, `${name} as ${kinds.join(' or ')}`);
  }
});

test('a file lies in a film only where no link leads out of it', async () => {
  assert.equal(await isReallyWithin(film, join(film, 'still.png')), true);
  assert.equal(await isReallyWithin(film, join(film, 'moved', 'far.png')), false);
});
