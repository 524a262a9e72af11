import { join } from 'node:path';
import type { StudioWindow, WindowHost } from '../window.ts';
import { launchBrowser, type WindowOptions } from './launch.ts';
import { startPageServer } from './pageServer.ts';

/** Starts the browser at once and loads what steers it while it comes up. */
export async function openChromiumWindow(options: WindowOptions): Promise<(host: WindowHost) => StudioWindow> {
  const server = await startPageServer([join(options.program, 'app', 'src'), join(options.program, 'dist')]);
  const line = launchBrowser(options, server.port);
  const { steerWindow } = await import('./steerWindow.ts');
  return steerWindow(line, server, !options.headless);
}
