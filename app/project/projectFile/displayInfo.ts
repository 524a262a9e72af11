import { readFile } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { isDict } from '../../core/values.ts';
import { ifThere } from '../../files/ifThere.ts';
import { words } from '../normalForm/rules.ts';
import { textOf } from './content.ts';
import { countShots } from './counts.ts';
import { projectPath } from './memory.ts';

export type DisplayInfo = { name: string; subtitle: string; color: string; shotCount?: number };

/** What a project's card shows, read without repairing or recovering anything. */
export async function getDisplayInfo(folder: string): Promise<DisplayInfo> {
  const folderName = basename(resolve(folder));
  try {
    const content = await ifThere(readFile(projectPath(folder)));
    if (!content) return { name: folderName, subtitle: '', color: '#666666' };
    const project: unknown = JSON.parse(textOf(content));
    if (!isDict(project)) throw new Error('not a project');
    return {
      name: words(project.name) || words(project.project) || folderName,
      subtitle: words(project.subtitle),
      color: words(project.color) || '#00F0FF',
      shotCount: countShots(project),
    };
  } catch {
    return { name: `${folderName} (ERROR)`, subtitle: '', color: '#FF4444' };
  }
}
