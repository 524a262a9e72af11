import { USUAL_COLOUR } from '../records.ts';
import { readFile } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { isId } from '../../core/ids.ts';
import { isDict, listOrEmpty } from '../../core/values.ts';
import { words } from '../normalForm/rules.ts';
import { textOf } from './content.ts';
import { countShots } from './counts.ts';
import { projectPath, stateOf } from './memory.ts';

export type DisplayInfo = { name: string; subtitle: string; color: string; shotCount?: number; filmId?: string };

export type Summary = { name: string; subtitle: string; color: string; shots: number; acts: number; filmId?: string };

/** What lists tell of a film, from the bytes of its file as they are. */
export function summaryOf(content: Buffer, nameless: string): Summary {
  const project: unknown = JSON.parse(textOf(content));
  if (!isDict(project)) throw new Error('not a project');
  return {
    name: words(project.name) || words(project.project) || nameless,
    subtitle: words(project.subtitle),
    color: words(project.color) || USUAL_COLOUR,
    shots: countShots(project),
    acts: listOrEmpty(project.acts).length,
    ...(isId(project.id) && { filmId: project.id }),
  };
}

/** The list of projects asks for many films at once, of which hardly one has changed since it was last shown. */
const shown = new Map<string, { state: string; info: DisplayInfo }>();

/** What a project's card shows, read without repairing or recovering anything. */
export async function getDisplayInfo(folder: string): Promise<DisplayInfo> {
  const folderName = basename(resolve(folder));
  const path = projectPath(folder);
  try {
    const state = await stateOf(path);
    if (!state) return { name: folderName, subtitle: '', color: '#666666' };
    const before = shown.get(path);
    if (before?.state === state) return before.info;
    const { name, subtitle, color, shots, filmId } = summaryOf(await readFile(path), folderName);
    const info = { name, subtitle, color, shotCount: shots, ...(filmId && { filmId }) };
    shown.set(path, { state, info });
    return info;
  } catch {
    return { name: `${folderName} (ERROR)`, subtitle: '', color: '#FF4444' };
  }
}
