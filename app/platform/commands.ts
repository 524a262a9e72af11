import { execFile } from 'node:child_process';
import { win32 } from 'node:path';

/** A program of the system's, with its arguments as they are: no shell ever reads them. */
export type Command = {
  program: string;
  args: readonly string[];
  /** Set in addition to the studio's own environment. */
  env?: Readonly<Record<string, string>>;
};

export type Outcome = { code: number | null; output: string; errors: string };

/** Runs a program to its end, which comes at the latest with the studio's or with `signal`. Fails when it cannot be started. */
export function run({ program, args, env }: Command, signal?: AbortSignal): Promise<Outcome> {
  return new Promise((resolve, reject) => {
    const options = { env: { ...process.env, ...env }, windowsHide: true, maxBuffer: 2 ** 26, signal };
    const child = execFile(program, args, options, (error, output, errors) => {
      process.off('exit', end);
      if (child.pid === undefined) reject(new Error(`${program} cannot be started`, { cause: error }));
      else resolve({ code: child.exitCode, output, errors });
    });
    const end = (): void => void child.kill();
    process.once('exit', end);
  });
}

/** By its whole path, since Windows would look in the current folder first. */
export const windowsProgram = (env: NodeJS.ProcessEnv, name: string): string =>
  win32.join(env.SystemRoot ?? 'C:\\Windows', 'System32', name);

/** Runs a script of the program's own, which finds what it works with, as JSON, in `ZEMRO_GIVEN`. */
export const powerShell = (env: NodeJS.ProcessEnv, script: string, given: unknown): Command => ({
  program: windowsProgram(env, 'WindowsPowerShell\\v1.0\\powershell.exe'),
  args: ['-NoProfile', '-STA', '-Command', POWERSHELL_START + script],
  env: { ZEMRO_GIVEN: JSON.stringify(given) },
});

const POWERSHELL_START = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
$given = ConvertFrom-Json $env:ZEMRO_GIVEN
`;
