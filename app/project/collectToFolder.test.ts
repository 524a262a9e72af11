import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { keepAside, printOf } from '../files/keptAside.ts';
import { collectToFolder } from './collectToFolder.ts';
import type { CollectOptions, CollectStats } from './types.ts';
import type { Project, Shot } from './records.ts';

const FILES = [
  'ai/still.png', 'ai/old.png', 'ai/clip.mp4', 'imports/plate_detail.png', 'audio/vo.mp3', 'audio/music.mp3', 'luts/match_s01.cube',
  'imports/behind.png', 'unused.txt', '.zemro-backups/one.json',
];

/** Begins as a file of its name does. */
const contentOf = (name: string): string => (/\.mp\d$/.test(name) ? `${name}\0` : `GIF8 ${name}`);

/** A project of three shots, beside a folder with files that it uses from where they lie. */
async function makeProject(t: TestContext): Promise<{ root: string; source: string; target: string }> {
  const root = await mkdtemp(join(tmpdir(), 'collect-'));
  t.after(() => rm(root, { recursive: true, force: true }));
  const [source, target] = [join(root, 'Film'), join(root, 'usb')];
  const outside = (name: string): string => join(root, 'desk', name);
  const shots = [
    {
      id: 'one', code: '73_01', src: 'ai\\still.png', video: 'ai/clip.mp4', voAudio: 'audio/vo.mp3', audio: outside('gone.wav'),
      versions: [{ path: 'ai/still.png' }, { path: 'ai/old.png' }, { path: 'ai/older.png' }, { path: outside('photo.png') }, { path: outside('key.pem') }],
      compBg: 'imports/behind.png', _thumb: 'thumbs/none.jpg',
      references: [outside('plate_detail.png'), 'https://example.test/x.png'], refNotes: { [outside('plate_detail.png')]: 'the coat', 'x.png': 'gone' },
      grade: { match: { lut: 'match_s01.cube' } },
    },
    { id: 'two', code: '73_01', src: outside('plate_detail.png'), versions: [{ path: outside('plate_detail.png') }], srcLast: '../Film.txt', references: ['imports/plate_detail.png'], grade: { match: { lut: 'match_s02.cube' } } },
    { id: 'three', code: '73_01', src: 'ai', video: outside('clip.mp4') },
  ];
  const project = { acts: [{ layers: [{ shots }] }], timeline: { audioTracks: [{ src: 'audio/music.mp3' }, { src: 'audio/gone.mp3' }] } };
  const contents: Record<string, string> = {
    [join(source, 'zolt-project.json')]: `\uFEFF${JSON.stringify(project)}`,
  };
  for (const name of FILES) contents[join(source, name)] = contentOf(name);
  for (const name of ['plate_detail.png', 'clip.mp4', 'photo.png', 'key.pem']) contents[outside(name)] = contentOf(name);
  for (const [path, text] of Object.entries(contents)) {
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, text);
  }
  await mkdir(target);
  return { root, source, target };
}

async function collected(source: string, target: string, options: CollectOptions): Promise<{ dest: string; stats: CollectStats }> {
  const result = await collectToFolder(source, target, options);
  assert.ok(result.ok, result.ok ? '' : result.error);
  return result;
}

const filesIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder, { recursive: true, withFileTypes: true }))
    .filter((entry) => !entry.isDirectory())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1).replaceAll('\\', '/'))
    .sort();

const shotsIn = async (folder: string): Promise<Shot[]> =>
  (JSON.parse(await readFile(join(folder, 'zolt-project.json'), 'utf8')) as Project).acts[0]!.layers[0]!.shots;

const CLIPS = ['Storyboard Videos/001_73_01.mp4', 'Storyboard Videos/003_73_01.mp4'];

test('a lean copy holds what the board, the timeline and the grades use, and nothing else', async (t) => {
  const { root, source, target } = await makeProject(t);
  const { dest, stats } = await collected(source, target, { leanImages: true });
  assert.equal(dest, join(target, 'Film'));
  assert.deepEqual(await filesIn(dest), [
    ...CLIPS, 'ai/clip.mp4', 'ai/still.png', 'audio/music.mp3', 'audio/vo.mp3', 'imports/behind.png', 'imports/clip.mp4', 'imports/plate_2_detail.png',
    'imports/plate_detail.png', 'luts/match_s01.cube', 'zolt-project.json',
  ]);
  const { missing, ...counts } = stats;
  assert.deepEqual(counts, {
    filesCopied: 9, absoluteFixed: 2, imagesCopied: 4, videosCopied: 2, audioCopied: 2, storyVideos: 2, lean: true, skippedOld: 4,
  });
  assert.deepEqual(missing.map(({ shot, field, path, reason }) => [shot, field, path, reason]), [
    ['73_01', 'audio', join(root, 'desk', 'gone.wav'), 'external file not found on disk'],
    ['73_01', 'src', 'ai', 'file missing in the project folder'],
    ['timeline', 'src', 'audio/gone.mp3', 'file missing in the project folder'],
    ['73_01', 'match.lut', 'luts/match_s02.cube', 'file missing in the project folder'],
  ]);

  const [one, two] = await shotsIn(dest);
  assert.equal(one!.src, 'ai/still.png');
  assert.deepEqual(one!.references, ['imports/plate_2_detail.png', 'https://example.test/x.png']);
  assert.deepEqual(one!.refNotes, { 'imports/plate_2_detail.png': 'the coat' });
  assert.deepEqual(one!.versions, [{ path: 'ai/still.png' }]);
  assert.deepEqual(two!.versions, [{ path: two!.src }]);
  assert.deepEqual([two!.src, two!.srcLast, two!.references], ['imports/plate_2_detail.png', '../Film.txt', ['imports/plate_detail.png']]);
  assert.equal(await readFile(join(dest, 'imports/plate_detail.png'), 'utf8'), contentOf('imports/plate_detail.png'), 'two pictures, one name');
});

test('the colour tables that were picked come along, since another computer may have others of their names', async (t) => {
  const { root, source, target } = await makeProject(t);
  const [apart, composed] = ['Ku\u0308hl.cube', 'K\u00fchl.cube'];
  const table = join(root, 'desk', apart);
  await writeFile(table, 'LUT');
  await writeFile(join(source, 'zolt-project.json'), JSON.stringify({ acts: [], grade: { lut: apart } }));
  for (const leanImages of [true, false]) {
    const copy = await collectToFolder(source, target, { leanImages }, async (film, name) => (film === source && name === apart ? table : null));
    assert.ok(copy.ok && (await filesIn(copy.dest)).includes(`luts/${composed}`));
    const { grade } = JSON.parse(await readFile(join(copy.dest, 'zolt-project.json'), 'utf8')) as Project;
    assert.equal(grade?.lut, composed);
  }
});

test('a full copy is the whole folder, with the outside files brought in, and without a script that was read there for another film', async (t) => {
  const { root, source, target } = await makeProject(t);
  await keepAside({ folder: source, kind: 'script-import', source: printOf('Another story'), print: '' }, [{ name: 'Another story' }]);
  await symlink(source, join(source, 'ai', 'loop'), 'junction');
  const { dest, stats } = await collected(source, target, {});
  assert.deepEqual(await filesIn(dest), [
    ...CLIPS, ...FILES.filter((name) => !name.startsWith('.')), 'imports/clip.mp4', 'imports/photo.png', 'imports/plate_2_detail.png', 'zolt-project.json',
  ].sort());
  assert.deepEqual([stats.filesCopied, stats.absoluteFixed, stats.storyVideos, stats.warning], [13, 3, 2, undefined]);
  assert.deepEqual(stats.missing.map(({ path }) => path).slice(1), ['../Film.txt', 'ai', 'audio/gone.mp3', 'luts/match_s02.cube', join(root, 'desk', 'key.pem')]);
  assert.deepEqual((await shotsIn(dest))[0]!.versions.slice(3), [{ path: 'imports/photo.png' }, { path: join(root, 'desk', 'key.pem') }]);
  assert.equal((await shotsIn(dest))[0]!.src, 'ai\\still.png');

  const again = await collected(source, target, { includeBackups: true });
  assert.equal(again.dest, join(target, 'Film_2'));
  assert.ok((await filesIn(again.dest)).includes('.zemro-backups/one.json'));
});

test('a film that was collected before hands on no clips that it has replaced since', async (t) => {
  const { source, target } = await makeProject(t);
  const folder = 'Storyboard Videos';
  const project = JSON.parse((await readFile(join(source, 'zolt-project.json'), 'utf8')).slice(1)) as Project;
  project.acts[0]!.layers[0]!.shots[1]!.video = `${folder}/001_73_01.mp4`;
  await writeFile(join(source, 'zolt-project.json'), JSON.stringify(project));
  await mkdir(join(source, folder));
  for (const name of ['001_73_01.mp4', '007_old.mp4', 'notes.txt', 'take_1.mp4']) await writeFile(join(source, folder, name), contentOf(name));
  const { dest } = await collected(source, target, {});
  assert.deepEqual(await readdir(join(dest, folder)), ['001_73_01.mp4', '001_73_01_2.mp4', '002_73_01.mp4', '003_73_01.mp4', 'notes.txt', 'take_1.mp4']);
  assert.equal(await readFile(join(dest, folder, '001_73_01.mp4'), 'utf8'), contentOf('001_73_01.mp4'));
});

test('files and what the film calls them are spelled alike in the copy, as every system finds them', async (t) => {
  const { root, source, target } = await makeProject(t);
  const [apart, composed] = ['Gru\u0308n.png', 'Gr\u00fcn.png'];
  const outside = join(root, 'desk', `Ku${'\u0308'}che${process.platform === 'win32' ? '_' : '?'}.png`);
  await mkdir(join(source, 'Stills'));
  for (const path of [join(source, 'Stills', apart), outside]) await writeFile(path, contentOf(path));
  const shots = [{ id: 'one', src: `Stills/${apart}`, videoPoster: `Stills/${apart}`, versions: [{ path: `Stills/${apart}` }], references: [outside], refNotes: { [outside]: 'the stove' } }];
  await writeFile(join(source, 'zolt-project.json'), JSON.stringify({ acts: [{ layers: [{ shots }] }] }));
  const brought = 'imports/K\u00fcche_.png';
  for (const leanImages of [true, false]) {
    const { dest, stats } = await collected(source, target, { leanImages });
    assert.deepEqual(stats.missing, []);
    const files = await filesIn(dest);
    assert.ok(files.includes(`Stills/${composed}`) && files.includes(brought), files.join());
    const [one] = await shotsIn(dest);
    assert.deepEqual(
      [one!.src, one!.videoPoster, one!.versions, one!.references, one!.refNotes],
      [`Stills/${composed}`, `Stills/${composed}`, [{ path: `Stills/${composed}` }], [brought], { [brought]: 'the stove' }],
    );
  }
});

test('the copy never lies inside the project, also not through a link', async (t) => {
  const { root, source } = await makeProject(t);
  await symlink(join(source, 'ai'), join(root, 'link'), 'junction');
  for (const inside of [source, join(source, 'ai'), join(root, 'link')]) {
    assert.deepEqual(await collectToFolder(source, inside, { leanImages: true }), {
      ok: false, error: 'Please choose a destination OUTSIDE the current project folder.',
    });
  }
  await mkdir(join(root, 'Film copies'));
  await collected(source, join(root, 'Film copies'), {});
  assert.equal((await collected(source, root, {})).dest, join(root, 'Film_2'));
});

test('a project file that cannot be read fails a lean copy and leaves a full one whole', async (t) => {
  const { source, target } = await makeProject(t);
  await writeFile(join(source, 'zolt-project.json'), '{ "acts": [');
  const lean = await collectToFolder(source, target, { leanImages: true });
  assert.match(lean.ok ? '' : lean.error, /^Copy failed: /);
  assert.deepEqual(await readdir(target), []);

  const { dest, stats } = await collected(source, target, {});
  assert.match(stats.warning ?? '', /^Copied, but consolidating external images failed: /);
  assert.equal(await readFile(join(dest, 'zolt-project.json'), 'utf8'), '{ "acts": [');
});
