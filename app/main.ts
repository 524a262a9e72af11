/*
 * Starts the studio: finds its folders, settles whether a window can be seen, and hands all this
 * to `startStudio`, with two functions that open the window and the platform when they are called.
 */
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { BUILD_SETTINGS } from './buildSettings.ts';
import { SERVICES } from './core/services.ts';
import { findBrowser } from './platform/chromium/findBrowser.ts';
import { openChromiumWindow } from './platform/chromium/openWindow.ts';
import { profileFolder } from './platform/chromium/profile.ts';
import { findFolders } from './platform/folders.ts';
import { startStudio } from './start.ts';

/** This file runs from the folder `dist` of the program. */
const program = dirname(dirname(fileURLToPath(import.meta.url)));
const folders = await findFolders(program);

/**
 * Only Linux is asked for its variables, and an empty one counts as none; every other system
 * counts as having a display.
 */
const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
if (!hasDisplay) console.warn('There is no display: ZEMRO runs without a visible window.');

await startStudio({
  folders,
  build: BUILD_SETTINGS,
  services: SERVICES,
  args: process.argv.slice(2),
  hasDisplay,
  // The browser is looked for at each call, and its path also decides on the profile.
  openWindow: async (userData) => {
    const executable = findBrowser(process.platform, process.env);
    return openChromiumWindow({
      executable,
      profile: profileFolder(executable, userData, folders.home),
      program,
      headless: !hasDisplay,
      asRoot: process.getuid?.() === 0,
    });
  },
  openPlatform: async () => (await import('./platform/desktop.ts')).openDesktop(folders),
});
