// Brings what the studio needs and the machine lacks. Runs before any package is there,
// so it uses Node alone.
import { Buffer } from 'node:buffer';
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, lstatSync, readdirSync, readFileSync, readSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { isatty } from 'node:tty';

/** Holds the digest of the lock file that the packages were installed from, and which of them are there. */
const INSTALLED = 'node_modules/.zemro-installed';
/** npm writes this file last. Without it a package may be there by half, and npm would take that for a whole one. */
const SEAL = 'node_modules/.package-lock.json';

const user = process.getuid?.();

/** Whether a program lies on the search path of Linux. */
const onPath = (name) => (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));

/** What to type where the user may not do it. */
const asRoot = (...commands) => (onPath('sudo') ? commands.map((command) => `sudo ${command}`).join(' && ') : `as root: ${commands.join(' && ')}`);

/** @param {'start' | 'test'} purpose Starting the studio needs less than testing it does. */
export async function prepare(purpose) {
  checkOwner();
  bringPackages(purpose);
  if (canBuild()) await import('./build.mjs');
  await bringPrograms(purpose);
}

/** Started once as root, the studio leaves files that its user's next start can't replace. */
function checkOwner() {
  if (!user || statSync('.').uid !== user) return;
  const isOthers = (path) => (lstatSync(path, { throwIfNoEntry: false })?.uid ?? user) !== user;
  const inWay = ['dist', 'node_modules'].filter(
    (folder) => existsSync(folder) && (isOthers(folder) || readdirSync(folder, { recursive: folder === 'dist' }).some((name) => isOthers(join(folder, name)))),
  );
  if (!inWay.length) return;
  console.error(`ZEMRO was started here by another user, and what that has left can't be renewed. Remove it, then start again:
  ${asRoot(`rm -r ${inWay.join(' ')}`)}`);
  process.exit(1);
}

/** Whether each package of the lock file is there that every system needs. */
function arePackagesThere(lock, set) {
  const { packages } = JSON.parse(lock);
  const isNeeded = ({ dev, optional, devOptional }) => !optional && !devOptional && (set === 'all' || !dev);
  return Object.keys(packages).every((path) => !isNeeded(packages[path]) || existsSync(join(path, 'package.json')));
}

function bringPackages(purpose) {
  // Packages linked in from another work tree are looked after there.
  if (lstatSync('node_modules', { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const lock = readFileSync('package-lock.json', 'utf8');
  const digest = createHash('sha256').update(lock).digest('hex');
  const [installed, set] = existsSync(INSTALLED) ? readFileSync(INSTALLED, 'utf8').split(' ') : [];
  if (installed === digest && (purpose === 'start' || set === 'all') && arePackagesThere(lock, set)) return;
  console.log('Installing packages …');
  const only = purpose === 'start' && set !== 'all' ? ['--omit=dev'] : [];
  const seal = existsSync(SEAL) ? readFileSync(SEAL) : undefined;
  try {
    rmSync(seal ? SEAL : 'node_modules', { recursive: true, force: true });
  } catch {
    // The folder is read-only, or a program runs from it. npm says so, and those packages may do.
  }
  const allThere = () => (existsSync('node_modules') ? readdirSync('node_modules', { recursive: true }).sort().join('\n') : '');
  const before = allThere();
  const canDoWithout = purpose === 'start' && seal && installed && installed !== digest;
  // Without a network, each further try would hold up the start.
  const tries = canDoWithout ? ['--fetch-retries=0'] : [];
  // On Windows npm is a script, which only a shell starts. Node warns of lists of words handed to one.
  const command = ['npm install --no-save --prefer-offline --no-audit --no-fund --loglevel error', ...only, ...tries].join(' ');
  // After Ctrl+C npm clears up for a while: were this process gone by then, the next start would get in its way.
  const stay = () => {};
  process.on('SIGINT', stay);
  const { status, signal } = spawnSync(command, { stdio: 'inherit', shell: true });
  process.off('SIGINT', stay);
  if (status === 0) return writeFileSync(INSTALLED, `${digest} ${only.length ? 'start' : 'all'}`);
  // npm puts back what was there, unless it is ended while it does.
  if (seal && !existsSync(SEAL) && allThere() === before) writeFileSync(SEAL, seal);
  if (!canDoWithout || signal) process.exit(status || 1);
  console.log('The packages could not be updated. ZEMRO starts with those that are there.');
}

/** Where the program's folder is read-only, it was built by whoever put it there. */
function canBuild() {
  try {
    accessSync(existsSync('dist') ? 'dist' : '.', constants.W_OK);
    return true;
  } catch {
    return !existsSync('dist/main.js');
  }
}

const canWriteFilms = (ffmpeg) => spawnSync(ffmpeg, ['-hide_banner', '-h', 'encoder=libx264'], { encoding: 'utf8' }).stdout?.includes('Encoder libx264');

/** Looked for as the studio does, so that nothing is missed here that it would find. */
async function missingPrograms(hasApt) {
  const [{ findBrowser }, { findFfmpeg }] = await Promise.all([import('../dist/findBrowser.js'), import('../dist/findFfmpeg.js')]);
  const found = (find) => {
    try {
      return find(process.platform, process.env);
    } catch {
      return null;
    }
  };
  const ffmpeg = found(findFfmpeg);
  // Only some systems come with a copy that can't write films, and asking takes a moment of each start.
  const mayLackFilms = process.platform === 'linux' && !hasApt;
  return {
    browser: !found(findBrowser),
    ffmpeg: !ffmpeg || (mayLackFilms && !canWriteFilms(ffmpeg)),
    dialogs: process.platform === 'linux' && !onPath('zenity') && !onPath('kdialog'),
  };
}

function systemNotes() {
  try {
    return readFileSync('/etc/os-release', 'utf8');
  } catch {
    return '';
  }
}

/** What the window and burned-in subtitles write with. They come along with programs and are never asked for alone. */
const FONTS = ['fonts-liberation', 'fonts-dejavu-core', 'fonts-wqy-microhei'];

const INSTALL = ['install', '-y', '--no-install-recommends'];

/** Asks nothing on the way, also through sudo, which hands on no variables by itself. */
const apt = (...args) => [...(user ? ['sudo'] : []), 'env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', ...args];

/** Waits for whoever else is installing something. */
function updateLists() {
  for (let tries = 0; ; tries += 1) {
    const [program, ...args] = apt('update', '-qq');
    const { status, stderr } = spawnSync(program, args, { stdio: ['inherit', 'ignore', 'pipe'], encoding: 'utf8' });
    if (status === 0) return true;
    if (tries === 60 || !/could not get lock|unable to lock/i.test(stderr)) {
      console.error(stderr.trim());
      return false;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5000);
  }
}

function saysYes(question) {
  process.stdout.write(question);
  const answer = Buffer.alloc(64);
  const length = readSync(0, answer);
  // Nothing at all, not even Enter, is the end of the input.
  return length > 0 && /^\s*(y|j|$)/i.test(answer.toString('utf8', 0, length));
}

function install(packages) {
  const wanted = [...packages, ...FONTS];
  if (user) {
    console.log(`ZEMRO needs a few programs:\n  ${asRoot('apt-get update', ['apt-get', ...INSTALL, ...wanted].join(' '))}`);
    // Touching process.stdin would make the terminal one that doesn't wait for an answer.
    if (!isatty(0) || !onPath('sudo') || !saysYes('Install them now? [Y/n] ')) return false;
  }
  console.log(`Installing ${packages.join(', ')} …`);
  if (!updateLists()) return false;
  const [program, ...args] = apt(...INSTALL, ...wanted, '-o', 'DPkg::Lock::Timeout=600');
  return spawnSync(program, args, { stdio: 'inherit' }).status === 0;
}

/** How FFmpeg comes to systems whose programs nobody installs from here. A terminal on Windows knows only what was there before it. */
const BRING_FFMPEG = { win32: 'FFmpeg: winget install Gyan.FFmpeg, then open a new terminal', darwin: 'FFmpeg: brew install ffmpeg' };
/** Fedora's own copy can't write films. */
const FFMPEG_ON_FEDORA = 'FFmpeg: the package ffmpeg of RPM Fusion, since ffmpeg-free can’t write films';

async function bringPrograms(purpose) {
  const notes = systemNotes();
  const hasApt = /^ID(_LIKE)?=.*(debian|ubuntu)/m.test(notes);
  const { browser, ffmpeg, dialogs } = await missingPrograms(hasApt);
  const ffmpegThere = /^ID(_LIKE)?=.*fedora/m.test(notes) ? FFMPEG_ON_FEDORA : 'FFmpeg with libx264, which films are written with';
  // Ubuntu has Chromium as a snap only, which no package brings.
  const hasChromium = hasApt && !/^ID="?ubuntu/m.test(notes);
  const packages = [
    ...(browser && hasChromium ? ['chromium', 'chromium-sandbox'] : []),
    ...(ffmpeg && hasApt ? ['ffmpeg'] : []),
    ...(dialogs && hasApt ? ['zenity'] : []),
  ];
  const byHand = [
    ...(browser && !hasChromium ? [`a browser such as Google Chrome${hasApt ? `, or Chromium: ${asRoot('snap install chromium')}` : ''}`] : []),
    ...(ffmpeg && !hasApt ? [BRING_FFMPEG[process.platform] ?? ffmpegThere] : []),
    ...(dialogs && !hasApt ? ['zenity or kdialog'] : []),
  ];
  if (byHand.length) console.log(['ZEMRO needs these programs, please install them:', ...byHand].join('\n  '));
  const areBrought = !packages.length || install(packages);
  if (areBrought && !byHand.length) return;
  // Without FFmpeg or dialogs the studio starts and says what it can't do.
  if (purpose === 'test' || browser) process.exit(1);
}
