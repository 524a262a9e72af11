// Brings what the studio needs and the machine lacks. Runs before any package is there,
// so it uses Node alone.
import { Buffer } from 'node:buffer';
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, lstatSync, readFileSync, readSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { isatty } from 'node:tty';

/** Holds the digest of the lock file that the packages were installed from, and which of them are there. */
const INSTALLED = 'node_modules/.zemro-installed';

const LEAST_NODE = [20, 19];

function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > LEAST_NODE[0] || (major === LEAST_NODE[0] && minor >= LEAST_NODE[1])) return;
  console.error(`ZEMRO needs Node.js ${LEAST_NODE.join('.')} or newer, and this is ${process.versions.node}. Get it from https://nodejs.org.`);
  process.exit(1);
}

/** @param {string[]} names */
const onPath = (names) =>
  names.some((name) =>
    (process.env.PATH ?? '').split(delimiter).some((folder) => {
      try {
        accessSync(join(folder, process.platform === 'win32' ? `${name}.exe` : name), constants.X_OK);
        return true;
      } catch {
        return false;
      }
    }),
  );

const browserIsThere = () =>
  onPath(['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'microsoft-edge-stable', 'chrome', 'msedge']) ||
  [
    '/snap/bin/chromium',
    '/Applications/Google Chrome.app',
    '/Applications/Chromium.app',
    '/Applications/Microsoft Edge.app',
    'C:/Program Files/Google/Chrome/Application/chrome.exe',
    'C:/Program Files (x86)/Google/Chrome/Application/chrome.exe',
    'C:/Program Files (x86)/Microsoft/Edge/Application/msedge.exe',
  ].some((path) => existsSync(path));

/** @param {'start' | 'test'} purpose Starting the studio needs half of what testing it does. */
export function bringPackages(purpose) {
  checkNode();
  // Packages linked in from another work tree are looked after there.
  if (lstatSync('node_modules', { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const digest = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
  const [installed, set] = existsSync(INSTALLED) ? readFileSync(INSTALLED, 'utf8').split(' ') : [];
  if (installed === digest && (purpose === 'start' || set === 'all')) return;
  console.log('Installing packages …');
  const only = purpose === 'start' && set !== 'all' ? ['--omit=dev'] : [];
  const { status } = spawnSync('npm', ['install', '--no-save', '--prefer-offline', '--no-audit', '--no-fund', '--loglevel', 'error', ...only], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status === 0) return writeFileSync(INSTALLED, `${digest} ${only.length ? 'start' : 'all'}`);
  if (purpose !== 'start' || !installed) process.exit(status || 1);
  console.log('The packages could not be updated. ZEMRO starts with those that are there.');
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

/** Waits for whoever else is installing something. */
function updateLists(sudo) {
  for (let tries = 0; ; tries += 1) {
    const [program, ...args] = [...sudo, 'apt-get', 'update', '-qq'];
    const { status, stderr } = spawnSync(program, args, { stdio: ['inherit', 'ignore', 'pipe'], encoding: 'utf8' });
    if (status === 0) return;
    if (tries === 60 || !/could not get lock|unable to lock/i.test(stderr)) {
      console.error(stderr.trim());
      process.exit(status || 1);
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

/** @param {'start' | 'test'} purpose Without FFmpeg or dialogs the studio starts and says what it can't do; tests fail. */
export function bringPrograms(purpose) {
  const notes = systemNotes();
  const isUbuntu = /^ID="?ubuntu/m.test(notes);
  const hasBrowser = browserIsThere();
  const goOn = () => (purpose === 'start' && hasBrowser ? undefined : process.exit(1));
  // Ubuntu has Chromium as a snap only, which no package brings.
  if (isUbuntu && !hasBrowser) {
    console.log('ZEMRO needs a browser for its window: Google Chrome (google.com/chrome), or Chromium with\n  sudo snap install chromium');
  }
  const missing = [
    ...(hasBrowser || isUbuntu ? [] : ['chromium', 'chromium-sandbox']),
    ...(onPath(['ffmpeg']) ? [] : ['ffmpeg']),
    ...(process.platform !== 'linux' || onPath(['zenity', 'kdialog']) ? [] : ['zenity']),
  ];
  if (!missing.length) return hasBrowser ? undefined : process.exit(1);
  if (!/^ID(_LIKE)?=.*(debian|ubuntu)/m.test(notes)) {
    console.log(`ZEMRO needs these programs, please install them: ${missing.join(', ')}.`);
    return goOn();
  }
  const install = ['apt-get', 'install', '-y', '--no-install-recommends', ...missing, ...FONTS];
  const isRoot = process.getuid?.() === 0;
  if (!isRoot) {
    console.log(`ZEMRO needs a few programs:\n  sudo apt-get update && sudo ${install.join(' ')}`);
    // Touching process.stdin would make the terminal one that doesn't wait for an answer.
    if (!isatty(0) || !onPath(['sudo']) || !saysYes('Install them now? [Y/n] ')) return goOn();
  }
  const sudo = isRoot ? [] : ['sudo'];
  console.log(`Installing ${missing.join(', ')} …`);
  updateLists(sudo);
  const [program, ...args] = [...sudo, ...install, '-o', 'DPkg::Lock::Timeout=600'];
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const { status } = spawnSync(program, args, { stdio: ['inherit', 'ignore', 'inherit'], env });
  if (status !== 0) process.exit(status || 1);
}
