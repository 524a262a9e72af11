import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { IS_CUBE, lutCalled } from '../film/looks/lutNames.ts';
import { mergeGradeForBake } from '../film/looks/gradeBake.ts';
import { mediaFile } from '../files/mediaFile.ts';
import type { Grade } from '../project/records.ts';
import type { Machine } from '../studio.ts';

type Desk = Pick<Machine, 'userData' | 'platform'>;

/** Where the user's own LUTs lie, and those that come with the studio. */
export const lutFolders = ({ userData, platform }: Desk): { user: string; bundled: string } => ({
  user: join(userData, 'luts'),
  bundled: join(platform.folders.program, 'app', 'src', 'assets', 'luts'),
});

/** The LUTs of a folder by name; none when it isn't there. */
export const lutsIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder).catch(() => [])).filter((name) => IS_CUBE.test(name)).sort();

/** Where a film finds its LUTs: its own come first, so that it keeps its colours whatever somebody's library holds. */
const foldersFor = (desk: Desk, project: string): string[] => {
  const { user, bundled } = lutFolders(desk);
  return [join(project, 'luts'), user, bundled];
};

/** The names of all LUTs that a film can have. */
export const lutsFor = async (desk: Desk, project: string): Promise<string[]> => [
  ...new Set((await Promise.all(foldersFor(desk, project).map(lutsIn))).flat()),
];

/** Finds a LUT by its name, or as it is shown. */
export async function findLut(desk: Desk, project: string, name: string): Promise<string | null> {
  const file = lutCalled(await lutsFor(desk, project), name);
  if (!file) return null;
  for (const folder of foldersFor(desk, project)) {
    const path = await mediaFile(folder, file, 'table');
    if (path) return path;
  }
  return null;
}

const NUMBER = String.raw`[-+]?(\d+(\.\d*)?|\.\d+)(e[-+]?\d+)?`;
const POINT = new RegExp(String.raw`^${NUMBER}\s+${NUMBER}\s+${NUMBER}$`, 'i');

/** The table of a LUT without what other programs write beside it, which FFmpeg stumbles over; none without a table. */
export function readCube(text: string): string | null {
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  const size = Number(lines.find((line) => line.startsWith('LUT_3D_SIZE'))?.split(/\s+/)[1]);
  const points = lines.filter((line) => POINT.test(line));
  if (!(size > 1 && size <= 256) || points.length !== size ** 3) return null;
  return [`LUT_3D_SIZE ${size}`, ...lines.filter((line) => line.startsWith('DOMAIN_')), ...points, ''].join('\n');
}

/** Grades as they go into a film, with their LUTs. */
export type GradeDesk = {
  /** The grade of a shot under the film's look, with its LUT where FFmpeg finds it. */
  bakeGrade(look: unknown, shot: unknown): Promise<Grade | null>;
  /** Whole sentences on the LUTs that were asked for in vain. */
  notices(): string[];
};

/**
 * Lays the LUTs of grades, each once, into the folder that FFmpeg works in, and names them in the grades by their bare
 * names: a path would bring signs that mean something in a filter.
 */
export function gradeDesk(studio: Desk, project: string, folder: string): GradeDesk {
  const staged = new Map<string, Promise<string>>();
  const lostLuts = new Set<string>();

  async function copy(name: string, to: string): Promise<string> {
    const path = await findLut(studio, project, name);
    const table = path && readCube(await readFile(path, 'utf8').catch(() => ''));
    if (table) await writeFile(join(folder, to), table);
    else lostLuts.add(name);
    return table ? to : '';
  }

  async function stage(name = ''): Promise<string> {
    if (!name) return '';
    const known = staged.get(name) ?? copy(name, `lut_${staged.size}.cube`);
    staged.set(name, known);
    return known;
  }

  return {
    notices: () => [...lostLuts].map((name) => `The LUT “${name}” can’t be found or read, so it was left out.`),
    async bakeGrade(look, shot) {
      const grade = mergeGradeForBake(look, shot);
      if (!grade) return null;
      const { match, ...own } = grade;
      const lut = await stage(grade.lut);
      // The amount is that of the LUT that was picked; what was matched counts fully.
      return lut ? { ...own, lut } : { ...own, lut: await stage(match?.lut), lutAmount: 100 };
    },
  };
}
