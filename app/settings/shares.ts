import { win32 } from 'node:path';
import type { Machine, Studio } from '../studio.ts';
import { readSetting } from './settings.ts';

/**
 * Windows signs in with the user's name on every server that is merely asked for a file. A film that came from
 * somebody else must not bring that about, so only shares are asked that the user has turned to.
 */

type Desk = Pick<Machine, 'database' | 'platform'>;

/** The share that a Windows path lies on, in one spelling; null for a path on this machine's own drives. */
const shareOf = (path: string): string | null =>
  /^[\\/]{2}/.test(path) ? win32.parse(win32.normalize(path)).root.toLowerCase() : null;

const rememberedShares = (desk: Desk): string[] => readSetting(desk, 'mediaShares').split('\n');

export function isOnStrangeShare(desk: Desk, path: string): boolean {
  const share = desk.platform.system === 'win32' ? shareOf(path) : null;
  if (!share) return false;
  const films = desk.database.listProjectLinks().map(({ folder_path }) => folder_path);
  // An office may keep everybody's documents on a server.
  const folders = [...films, ...Object.values(desk.platform.folders), readSetting(desk, 'defaultProjectDir'), readSetting(desk, 'lib3DDir')];
  return !folders.map(shareOf).concat(rememberedShares(desk)).includes(share);
}

/** Media that were chosen stay where they are, and are asked for again after every start. */
export function rememberShares(desk: Pick<Studio, 'database' | 'platform'>, chosen: readonly string[]): void {
  const shares = new Set(chosen.map(shareOf).filter((share) => share !== null && isOnStrangeShare(desk, share)));
  if (shares.size) desk.database.setSetting('mediaShares', [...rememberedShares(desk), ...shares].join('\n').trim());
}
