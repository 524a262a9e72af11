/*
 * Puts dialogs, openers, secrets, printing and restarting together into one Platform, chosen by
 * the system and environment of the running process.
 */
import { spawn } from 'node:child_process';
import { printPdf } from './chromium/printPdf.ts';
import { systemDialogs } from './dialogs/systemDialogs.ts';
import type { Folders } from './folders.ts';
import { systemOpener } from './opening.ts';
import type { Platform } from './platform.ts';
import { openSecretBox } from './secrets.ts';

/** The desktop this process runs on. */
export async function openDesktop(folders: Folders): Promise<Platform> {
  const { platform: system, env } = process;
  return {
    system,
    folders,
    secrets: await openSecretBox(),
    dialogs: systemDialogs(system, env),
    ...systemOpener(system, env),
    printPdf: (...order) => printPdf(folders, ...order),
    relaunch() {
      // Detached and unreferenced, the new process can outlive this one. argv starts with the
      // executable, which execPath already names, so it is left out.
      spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], { detached: true, stdio: 'inherit' }).unref();
    },
  };
}
