/*
 * Brings up the window in three steps: page server and profile side by side, then the browser,
 * which needs the server's port, then the module that steers it. Only a failure to keep the
 * browser silent is merely logged; the others reject before a browser starts.
 */
import { join } from 'node:path';
import type { OpenedWindow } from '../window.ts';
import { launchWindow, type WindowOptions } from './launch.ts';
import { startPageServer } from './pageServer.ts';
import { keepBrowserSilent, removeStaleMarks } from './profile.ts';

/** Starts the browser at once and loads what steers it while it comes up. */
export async function openChromiumWindow(options: WindowOptions): Promise<OpenedWindow> {
  const [server] = await Promise.all([
    startPageServer([join(options.program, 'app', 'src'), join(options.program, 'dist')]),
    removeStaleMarks(options.profile),
    keepBrowserSilent(options.profile).catch((error: unknown) => console.error('[window] The browser may offer to keep passwords:', error)),
  ]);
  const line = launchWindow(options, server.port);
  const { steerWindow } = await import('./steerWindow.ts');
  return steerWindow(line, server, { isVisible: !options.headless, executable: options.executable });
}
