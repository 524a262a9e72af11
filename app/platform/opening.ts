import { spawn } from 'node:child_process';
import { resolve as absolute } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { powerShell, run, type Command } from './commands.ts';
import type { Platform } from './platform.ts';

/** `target` is an absolute path or address, so that no program takes it for an option. */
export function openCommand(system: NodeJS.Platform, env: NodeJS.ProcessEnv, target: string): Command {
  if (system === 'win32') return powerShell(env, WINDOWS_OPEN, target);
  return { program: system === 'darwin' ? '/usr/bin/open' : 'xdg-open', args: [target] };
}

const WINDOWS_OPEN = `
try { [void][Diagnostics.Process]::Start($given) }
catch { [Console]::Error.Write($_.Exception.GetBaseException().Message); exit 1 }
`;

const ADDRESSES = /^(https?|mailto):/;

export function systemOpener(
  system: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): Pick<Platform, 'openPath' | 'openExternal'> {
  const open = async (target: string): Promise<string> => {
    const command = openCommand(system, env, target);
    try {
      if (command.program === 'xdg-open') return await launch(command);
      const { code, errors } = await run(command);
      return code === 0 ? '' : errors.trim() || `${command.program} failed`;
    } catch (error) {
      return messageOf(error);
    }
  };
  return {
    openPath: (path) => open(absolute(path)),
    openExternal: async (url) => {
      const { href } = new URL(url);
      if (!ADDRESSES.test(href)) throw new Error('Only web and mail addresses can be opened');
      const trouble = await open(href);
      if (trouble) throw new Error(trouble);
    },
  };
}

const XDG_OPEN_TROUBLES: Readonly<Record<number, string>> = Object.freeze({
  2: 'It does not exist',
  3: 'No program that could open it is installed',
  4: 'The program for it could not open it',
});

/** The browser may run inside `xdg-open`, which then ends when the browser does: no news is good news. */
const GOOD_NEWS_MS = 3000;

function launch({ program, args }: Command): Promise<string> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true });
    const patience = setTimeout(resolve, GOOD_NEWS_MS, '');
    const end = (trouble: string): void => {
      clearTimeout(patience);
      resolve(trouble);
    };
    child.once('error', () => end(`${program} is not installed`));
    child.once('exit', (code) => end(code === 0 ? '' : (XDG_OPEN_TROUBLES[code ?? 1] ?? `${program} failed`)));
    child.unref();
  });
}
