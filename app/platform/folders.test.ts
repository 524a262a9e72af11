/*
 * Checks where the standard and temporary folders are placed for each system. System name,
 * environment, home folder and the system's notes on moved folders are all passed in as plain
 * values, so every case runs on any machine and reads no real settings.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { standardFolders, temporaryFolder } from './folders.ts';

test('Linux folders follow user-dirs.dirs', () => {
  // The commented-out line must not match, and the relative video path must give way to the usual
  // folder.
  const moved = [
    '# XDG_DOCUMENTS_DIR="$HOME/Old"',
    'XDG_DOCUMENTS_DIR="$HOME/Dokumente \\"A\\""',
    'XDG_PICTURES_DIR="/mnt/Bilder/"',
    'XDG_VIDEOS_DIR="Videos of mine"',
  ].join('\n');
  // In a replacement string, $& would insert the matched text; this home folder shows that it is
  // put in literally.
  assert.deepEqual(standardFolders('linux', { XDG_CONFIG_HOME: '/etc/ann' }, '/home/$&ann', moved), {
    appData: '/etc/ann',
    home: '/home/$&ann',
    documents: '/home/$&ann/Dokumente "A"',
    pictures: '/mnt/Bilder',
    videos: '/home/$&ann/Videos',
  });
  assert.equal(standardFolders('linux', { XDG_CONFIG_HOME: 'relative' }, '/home/ann').appData, '/home/ann/.config');
});

test('Windows folders follow the registry, also with letters of other languages', () => {
  // UTF-16 takes two bytes a character, closing zero included. Below, the value breaks after 18
  // bytes, so reading it must span both lines.
  const hex = [...Buffer.from('%OneDrive%\\Büro\0', 'utf16le')].map((byte) => byte.toString(16).padStart(2, '0'));
  const moved = [
    'Windows Registry Editor Version 5.00',
    '',
    '[HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders]',
    `"Personal"=hex(2):${hex.slice(0, 18).join(',')},\\`,
    `  ${hex.slice(18).join(',')}`,
    '"My Pictures"="\\\\\\\\nas\\\\Ann\\\\Bilder"',
    '"My Video"="%GONE%\\\\x"',
    '',
  ].join('\r\n');
  const env = { APPDATA: 'C:\\Users\\Ann\\AppData\\Roaming', OneDrive: 'D:\\OneDrive' };
  // %GONE% is not in env and stays as written, which leaves no absolute path, so videos falls back
  // to the usual folder.
  assert.deepEqual(standardFolders('win32', env, 'C:\\Users\\Ann', moved), {
    appData: env.APPDATA,
    home: 'C:\\Users\\Ann',
    documents: 'D:\\OneDrive\\Büro',
    pictures: '\\\\nas\\Ann\\Bilder',
    videos: 'C:\\Users\\Ann\\Videos',
  });
});

test('macOS folders lie in the home folder', () => {
  const folders = standardFolders('darwin', {}, '/Users/ann');
  assert.deepEqual([folders.appData, folders.videos], ['/Users/ann/Library/Application Support', '/Users/ann/Movies']);
});

test('large files lie on a disk, where nobody wants it otherwise', () => {
  // A TMPDIR that is set wins, even when it names the usual folder.
  const cases: [NodeJS.Platform, NodeJS.ProcessEnv, string][] = [
    ['linux', {}, '/var/tmp'], ['linux', { TMPDIR: '/tmp' }, '/tmp'], ['darwin', {}, '/tmp'],
  ];
  for (const [system, env, folder] of cases) assert.equal(temporaryFolder(system, env, '/tmp'), folder);
});
