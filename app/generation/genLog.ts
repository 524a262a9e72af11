import { appendFile, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { turns } from '../core/turns.ts';
import type { Machine } from '../studio.ts';

const FILE = 'image-gen.log';
const FULL_BYTES = 5_000_000;

const inTurn = turns();

async function write(path: string, line: string): Promise<void> {
  const size = await stat(path).then((file) => file.size, () => 0);
  if (size > FULL_BYTES) await rename(path, `${path}.1`);
  await appendFile(path, line);
}

/** The record of paid work, for whoever wants to know what a service was asked for. It never keeps that work waiting. */
export const genLog =
  ({ userData }: Pick<Machine, 'userData'>, tag: string) =>
  (message: string): void => {
    const path = join(userData, FILE);
    const line = `${new Date().toISOString()} [${tag}] ${message}\n`;
    inTurn(path, () => write(path, line)).catch((error: unknown) => console.warn('[generation] no log:', error));
  };
