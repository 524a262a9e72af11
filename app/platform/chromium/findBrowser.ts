/*
 * Lists the full paths at which a browser may lie on the given system and lets `firstExecutable`
 * choose among them in that order. System and environment are parameters, so the list depends on
 * nothing else.
 */
import { posix, win32 } from 'node:path';
import { firstExecutable } from '../firstExecutable.ts';

/** On some systems Chromium is a snap, which reaches less of the machine than the others. */
const LINUX = ['google-chrome-stable', 'google-chrome', 'microsoft-edge-stable', 'microsoft-edge', 'chromium', 'chromium-browser'];
const MAC = ['Google Chrome', 'Chromium', 'Microsoft Edge'];
const WINDOWS = ['Google\\Chrome\\Application\\chrome.exe', 'Chromium\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'];

/** Where a Chromium, Chrome or Edge may lie, likeliest first. */
export function browserPlaces(system: NodeJS.Platform, env: NodeJS.ProcessEnv): string[] {
  if (system === 'win32') {
    // Variables that aren't set drop out here, since `win32.join` throws on undefined.
    const roots = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter((root) => root !== undefined);
    return WINDOWS.flatMap((place) => roots.map((root) => win32.join(root, place)));
  }
  if (system === 'darwin') {
    const roots = ['/Applications', posix.join(env.HOME ?? '/', 'Applications')];
    return MAC.flatMap((name) => roots.map((root) => `${root}/${name}.app/Contents/MacOS/${name}`));
  }
  // An empty entry in PATH would make a bare name, looked for in the current folder.
  const folders = [...(env.PATH ?? '').split(':').filter((folder) => folder !== ''), '/snap/bin'];
  // Names outrank folders: every folder is tried for google-chrome-stable before google-chrome has
  // its turn.
  return LINUX.flatMap((name) => folders.map((folder) => posix.join(folder, name)));
}

export function findBrowser(system: NodeJS.Platform, env: NodeJS.ProcessEnv): string {
  const found = firstExecutable(browserPlaces(system, env));
  if (!found) throw new Error('ZEMRO needs Chromium, Google Chrome or Microsoft Edge for its window. Please install one of them.');
  return found;
}
