import { copyFile, mkdir, readdir, realpath, rename, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../core/answers.ts';

export const APP_NAME = 'ZEMRO';
const LEGACY_NAME = 'PLANQUET';

/** Lies in the new folder while not everything has arrived there. */
export const CARRY_OVER_MARKER = 'carry-over-under-way';

/** Caches and logs that come back by themselves, at any depth. */
const SKIPPED = new Set([
  'Cache',
  'GPUCache',
  'Code Cache',
  'DawnCache',
  'DawnGraphiteCache',
  'DawnWebGPUCache',
  'GrShaderCache',
  'ShaderCache',
  'blob_storage',
  'logs',
  'Crashpad',
  'component_crx_cache',
  'extensions_crx_cache',
]);

const exists = async (path: string): Promise<boolean> => (await stat(path).catch(() => null)) !== null;

async function linkAgain(source: string, target: string): Promise<void> {
  const place = await realpath(source);
  await symlink(place, target, (await stat(place)).isDirectory() ? 'junction' : 'file');
}

/** Copies what the target lacks; a file appears there only when it is whole. Answers what failed. */
async function copyMissing(from: string, to: string): Promise<string[]> {
  await mkdir(to, { recursive: true });
  const failures: string[] = [];
  for (const entry of await readdir(from, { withFileTypes: true })) {
    if (SKIPPED.has(entry.name)) continue;
    const [source, target] = [join(from, entry.name), join(to, entry.name)];
    try {
      // A library that lies on another disk stays there.
      if (entry.isSymbolicLink()) {
        if (!(await exists(target)) && (await exists(source))) await linkAgain(source, target);
      } else if (entry.isDirectory()) failures.push(...(await copyMissing(source, target)));
      else if (entry.isFile() && !(await exists(target))) {
        await copyFile(source, `${target}.part`);
        await rename(`${target}.part`, target);
      }
    } catch (error) {
      failures.push(messageOf(error));
    }
  }
  return failures;
}

/**
 * Brings the user's data over from the product's earlier name, once. A copy that was cut short
 * is finished at the next start. Must run before anything else creates the new folder.
 */
export async function migrateUserDataOnce(appData: string): Promise<void> {
  const old = join(appData, LEGACY_NAME);
  const current = join(appData, APP_NAME);
  const marker = join(current, CARRY_OVER_MARKER);
  try {
    if (!(await exists(old)) || ((await exists(current)) && !(await exists(marker)))) return;
    await mkdir(current, { recursive: true, mode: 0o700 });
    await writeFile(marker, '');
    const failures = await copyMissing(old, current);
    if (failures.length) throw new Error(failures.join('; '));
    await rm(marker);
    console.log(`[rebrand] ${old} → ${current}`);
  } catch (error) {
    console.error('[rebrand]', messageOf(error));
  }
}
