import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../core/answers.ts';
import { isDict, textOrEmpty } from '../core/values.ts';
import { atomicWriteSync } from '../files/atomicWrite.ts';
import type { Studio } from '../studio.ts';

/** The name and password of whoever asked to stay signed in, encrypted by the system. */
export const SAVED_SIGN_IN_FILE = 'credentials.bin';

type Desk = Pick<Studio, 'platform' | 'userData'>;

const fileOf = ({ userData }: Desk): string => join(userData, SAVED_SIGN_IN_FILE);

/** One that cannot be read, or was made on another machine, counts as none. */
export function readSavedSignIn(desk: Desk): { username: string; password: string } | null {
  const { secrets } = desk.platform;
  if (!secrets.available) return null;
  try {
    const saved: unknown = JSON.parse(secrets.decrypt(readFileSync(fileOf(desk))));
    if (!isDict(saved) || !textOrEmpty(saved.username)) return null;
    return { username: textOrEmpty(saved.username), password: textOrEmpty(saved.password) };
  } catch {
    return null;
  }
}

/** Nobody is kept from signing in because the next start will ask again. */
export function saveSignIn(desk: Desk, username: string, password: string): void {
  const { secrets } = desk.platform;
  if (!secrets.available) return;
  try {
    atomicWriteSync(fileOf(desk), secrets.encrypt(JSON.stringify({ username, password })));
  } catch (error) {
    console.warn(`The sign-in could not be remembered: ${messageOf(error)}`);
  }
}

export const forgetSignIn = (desk: Desk): void => rmSync(fileOf(desk), { force: true });
