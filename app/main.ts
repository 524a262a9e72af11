import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { BUILD_SETTINGS } from './buildSettings.ts';
import { SERVICES } from './core/services.ts';
import { findBrowser } from './platform/chromium/findBrowser.ts';
import { openChromiumWindow } from './platform/chromium/openWindow.ts';
import { findFolders } from './platform/folders.ts';
import { startStudio } from './start.ts';

/** This file runs from the folder `dist` of the program. */
const program = dirname(dirname(fileURLToPath(import.meta.url)));
const folders = await findFolders(program);

/** Without a display there is nowhere to show a window; the pages still work. */
function hasDisplay(): boolean {
  if (process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return true;
  console.log('There is no display: ZEMRO runs without a visible window.');
  return false;
}

await startStudio({
  folders,
  build: BUILD_SETTINGS,
  services: SERVICES,
  args: process.argv.slice(2),
  openWindow: async (userData) =>
    openChromiumWindow({
      executable: findBrowser(process.platform, process.env),
      profile: join(userData, 'window'),
      program,
      headless: !hasDisplay(),
      asRoot: process.getuid?.() === 0,
    }),
  openPlatform: async () => (await import('./platform/desktop.ts')).openDesktop(folders),
});
