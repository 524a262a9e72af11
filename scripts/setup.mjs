// Brings what the studio needs and the machine lacks. Runs before any package is there,
// so it uses Node alone.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Holds the digest of the lock file that the packages were installed from. */
const INSTALLED = 'node_modules/.zemro-installed';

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

export function bringPackages() {
  // Packages linked in from another work tree are looked after there.
  if (lstatSync('node_modules', { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
  if (existsSync(INSTALLED) && readFileSync(INSTALLED, 'utf8') === wanted) return;
  console.log('Installing packages …');
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel', 'error'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) process.exit(status || 1);
  writeFileSync(INSTALLED, wanted);
}

function systemNotes() {
  try {
    return readFileSync('/etc/os-release', 'utf8');
  } catch {
    return '';
  }
}

export function bringPrograms() {
  const notes = systemNotes();
  const isUbuntu = /^ID="?ubuntu/m.test(notes);
  const hasBrowser = browserIsThere();
  // Ubuntu has Chromium as a snap only, which no package brings.
  if (isUbuntu && !hasBrowser) {
    console.log('ZEMRO needs a browser for its window: Google Chrome (google.com/chrome), or Chromium with\n  sudo snap install chromium');
  }
  const missing = [
    ...(hasBrowser || isUbuntu ? [] : ['chromium']),
    ...(onPath(['ffmpeg']) ? [] : ['ffmpeg']),
    ...(process.platform !== 'linux' || onPath(['zenity', 'kdialog']) ? [] : ['zenity']),
  ];
  if (!missing.length) return;
  if (!/^ID(_LIKE)?=.*(debian|ubuntu)/m.test(notes)) {
    console.log(`ZEMRO needs these programs, please install them: ${missing.join(', ')}.`);
    return;
  }
  // Subtitles in Chinese, Japanese or Korean would be drawn as boxes.
  const install = ['apt-get', 'install', '-y', ...missing, 'fonts-wqy-microhei'];
  if (process.getuid?.() !== 0) {
    console.log(`ZEMRO needs a few programs. Install them with:\n  sudo ${install.join(' ')}`);
    return;
  }
  console.log(`Installing ${missing.join(', ')} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  for (const command of [['apt-get', 'update', '-qq'], install]) {
    const { status } = spawnSync(command[0], command.slice(1), { stdio: ['ignore', 'ignore', 'inherit'], env });
    if (status !== 0) process.exit(status || 1);
  }
}
