import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import { extensionOf, freeName, lastPathPart } from '../../core/fileNames.ts';
import { run } from '../commands.ts';
import type { Dialogs, FileKind } from './dialogs.ts';
import { linuxDialogs } from './linux.ts';
import { osascript } from './macos.ts';
import type { DialogProgram, Question } from './program.ts';
import { windowsDialogs } from './windows.ts';

function programsOf(system: NodeJS.Platform, env: NodeJS.ProcessEnv): DialogProgram[] {
  if (system === 'win32') return [windowsDialogs(env)];
  return system === 'darwin' ? [osascript] : linuxDialogs(env);
}

/** Some systems refuse a dialog that should start in a folder that is gone. */
const existing = (folder: string | undefined): string | undefined => (folder && existsSync(folder) ? folder : undefined);

const placed = (suggested: string): string =>
  isAbsolute(suggested) && existsSync(dirname(suggested)) ? suggested : join(homedir(), lastPathPart(suggested));

/** Stills can be written in these too. */
const MORE_STILLS = ['webp', 'tif'];

/**
 * Not every system's dialog adds what a name was typed without: "Film v1.2" has no ending. Nobody was asked about
 * replacing the file of the longer name.
 */
export function withEnding(path: string, kinds: readonly FileKind[] = []): string {
  const offered = kinds.flatMap(({ extensions }) => extensions);
  const [ending] = offered;
  const known = offered.includes('png') ? [...offered, ...MORE_STILLS] : offered;
  return !ending || ending === '*' || known.includes(extensionOf(path).slice(1)) ? path : freeName(existsSync, path, `.${ending}`);
}

export function systemDialogs(system: NodeJS.Platform, env: NodeJS.ProcessEnv): Dialogs {
  const ask = async (question: Question, signal?: AbortSignal): Promise<string[]> => {
    const troubles: unknown[] = [];
    for (const program of programsOf(system, env)) {
      try {
        return program.read(await run(program.command(question), signal), question);
      } catch (error) {
        if (signal?.aborted) return [];
        troubles.push(error);
      }
    }
    const help = system === 'linux' ? ' ZEMRO needs zenity or kdialog for it, and a desktop to show it on.' : '';
    throw new Error(`The system could not show the dialog "${question.title}".${help}`, { cause: troubles });
  };
  let latest = new AbortController();
  /** The window goes on while a dialog is open, which may lie behind it by then: whoever is asked again never finds that one. */
  const choose = (question: Question, signal?: AbortSignal): Promise<string[]> => {
    latest.abort();
    latest = new AbortController();
    return ask(question, signal ? AbortSignal.any([signal, latest.signal]) : latest.signal);
  };
  return {
    openFiles: (question) => choose({ ...question, ask: 'files', startIn: existing(question.startIn) }),
    openFolder: async ({ title, startIn }) => (await choose({ ask: 'folders', title, startIn: existing(startIn) }))[0] ?? null,
    openFolders: ({ title, startIn }) => choose({ ask: 'folders', title, startIn: existing(startIn), several: true }),
    saveFile: async ({ signal, ...question }) => {
      const [path] = await choose({ ...question, ask: 'save', suggested: placed(question.suggested) }, signal);
      return path ? withEnding(path, question.kinds) : null;
    },
    dismiss: () => latest.abort(),
    message: async ({ signal, ...question }) => Math.max(0, question.buttons.indexOf((await ask({ ...question, ask: 'message' }, signal))[0])),
  };
}
