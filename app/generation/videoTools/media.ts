import { resolve } from 'node:path';
import { openFolder } from '../../session.ts';
import { textOrEmpty } from '../../core/values.ts';
import { isFile } from '../../files/exists.ts';
import type { Studio } from '../../studio.ts';

/** A clip or still as a film or the user names it; nothing when it isn't there. */
export async function findMedia(studio: Studio, given: unknown): Promise<string | undefined> {
  const path = textOrEmpty(given) && resolve(openFolder(studio.session) ?? '', textOrEmpty(given));
  return path && (await isFile(path)) ? path : undefined;
}
