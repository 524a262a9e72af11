/*
 * Builds the answer row by row: what the project records about a shot and its still is joined with
 * what the disk says about the file. One call loads the project once, refuses unknown names, lets
 * `pageOf` choose the shots to list, and then looks at their files. All looking at files goes
 * through one limiter that is shared by the whole module, so calls that run at the same time share
 * its eight places. The totals are counted over more shots than the rows, since they don't stop at
 * the page.
 */
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { z } from 'zod';
import { lastPathPart } from '../../core/fileNames.ts';
import { limited } from '../../core/limited.ts';
import { isFile } from '../../files/exists.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { openPicture } from '../../files/picture.ts';
import { sha256File } from '../../files/sha256File.ts';
import { kindOf } from '../../generation/shotGen/history.ts';
import { pageOf } from '../../edits/views/shots.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { ImageVersion, Shot } from '../../project/records.ts';
import { shotFinder, shotNames, type ShotName } from '../../project/shotNames.ts';
import { shotSummary, type LabelledShot } from '../projectStatus.ts';
import { tool } from '../tool.ts';

/** Where every still of a film comes from, and whether its file is really there. */

const ORIGIN: Readonly<Record<string, string>> = Object.freeze({
  adopt: 'adopted', gen: 'generated', restore: 'restored', previous: 'previous', flip: 'flipped', edit: 'edited',
});

/**
 * A kind without an entry passes through under its own name. `Object.hasOwn` keeps a kind such as
 * "constructor" from finding something that every object inherits.
 */
const originOf = (kind: string): string => (Object.hasOwn(ORIGIN, kind) ? ORIGIN[kind]! : kind);
/**
 * The largest number of milliseconds a `Date` can hold; beyond it `toISOString` throws, and one
 * bad record would fail the whole answer.
 */
const LAST_DATE = 8.64e15;
/**
 * Zero, negative numbers and NaN fail the comparison and give null; 1000 gives
 * "1970-01-01T00:00:01.000Z".
 */
const timeOf = (ts: number): string | null => (ts > 0 && ts <= LAST_DATE ? new Date(ts).toISOString() : null);

/** Stills are large, and a film has many. */
const inTurn = limited(8);

async function imageOf(folder: string, path: string, withSum: boolean) {
  const file = resolve(folder, path);
  if (!(await isFile(file))) return { path, exists: false, bytes: null };
  const { size: bytes } = await stat(file);
  // A file that can't be opened as a picture still gets its row: undefined here becomes `readable:
  // false` on the next line, beside its path and size.
  const picture = await openPicture(file).then((opened) => opened.metadata(), () => undefined);
  const shown = picture?.autoOrient ?? { readable: false };
  // A film may name any file of its reader's, and only pictures are its business.
  const sum = withSum && (await mediaFile(folder, path, 'picture')) ? await sha256File(file).catch(() => undefined) : undefined;
  return { path, exists: true, bytes, ...shown, ...(sum && { sha256: sum }) };
}

function originOfStill({ src, model, versions }: Shot) {
  if (!src) return null;
  // When several versions share the path, the last one in the list decides.
  const version = versions.findLast(({ path }) => path === src);
  if (version) return { kind: originOf(kindOf(version)), source: version.model, at: timeOf(version.ts) };
  // Without a version there is no record of a time, so only the path can tell an import, and `at`
  // stays null.
  return { kind: src.startsWith('imports/') ? 'imported' : 'unknown', source: model === '—' ? '' : model, at: null };
}

/**
 * Takes the current path first, so that the inner function fits `map`. Versions that share this
 * path are all marked as current.
 */
const versionRow = (src: string) => (version: ImageVersion) => ({
  path: version.path, kind: originOf(kindOf(version)), source: version.model, at: timeOf(version.ts), current: version.path === src,
});

type Wish = { checksums?: boolean; versions?: boolean };

async function rowOf(folder: string, { shot, act, layer }: LabelledShot, name: ShotName, { checksums = false, versions = true }: Wish) {
  const { id, title = '', status, src, video } = shot;
  // Versions without a path are neither counted nor listed.
  const held = shot.versions.filter(({ path }) => path);
  const origin = originOfStill(shot);
  return {
    id, ...name, title, act, layer, status,
    hasImage: src !== '',
    image: src ? await imageOf(folder, src, checksums) : null,
    origin,
    adopted: origin?.kind === 'adopted',
    versionCount: held.length,
    video: video || null,
    ...(versions && { versions: held.map(versionRow(src)) }),
  };
}

export const productionTools = [
  tool('zemro_production_status', {
    description:
      'One call for the state of every shot of the open project, in board order: its current still (path, whether the file exists, size in pixels ' +
      'and bytes), where that still came from, its earlier versions and its clip, with totals of the film. At most 300 shots a call. Free.',
    schema: {
      checksums: z.boolean().optional().describe('Add the SHA-256 of every current image (reads each file). Default false.'),
      versions: z.boolean().optional().describe('Include each shot’s version list (default true).'),
      shots: z.array(z.string()).optional().describe('Only these codes/ids (default: all).'),
      act: z.number().optional().describe('Only this act, counted from 1.'),
      after: z.string().optional().describe('The code or id of the last shot you know: the list goes on behind it.'),
    },
    // `wish` gathers what is left, `checksums` and `versions`, and `rowOf` sets their defaults.
    async run({ shots: named = [], act, after, ...wish }, { film: { folder } }) {
      const project = await loadProject(folder);
      const find = shotFinder(project);
      const found = named.map((name) => ({ name, shot: find(name)[0] }));
      const unknown = found.filter(({ shot }) => !shot).map(({ name }) => name);
      // One unknown name refuses the whole call, so a typing error can't quietly shorten the list.
      if (unknown.length) return { error: `No shot with code/id: ${unknown.join(', ')}` };
      // An empty set means "no filter" below. That holds because unknown names were refused above:
      // whoever named shots has at least one in here. The sets compare objects, not ids, so
      // everything must come from this one loaded project.
      const wanted = new Set(found.map(({ shot }) => shot));
      const page = pageOf(project, { act, after }, ({ shot }) => !wanted.size || wanted.has(shot));
      if ('error' in page) return page;
      const listed = new Set(page.places.map(({ shot }) => shot));
      // `act` and `after` are left out on purpose: of 700 shots a page may list 300, while the
      // totals still count 700.
      const all = shotSummary(project).filter(({ shot }) => !wanted.size || wanted.has(shot));
      const nameOf = shotNames(project);
      const rows = await Promise.all(all.filter(({ shot }) => listed.has(shot)).map((one) => inTurn(() => rowOf(folder, one, nameOf(one.shot), wish))));
      const shots = all.map(({ shot }) => shot);
      const withImage = shots.filter(({ src }) => src);
      // A pass of its own, because the rows know only the files of this page.
      const areThere = await Promise.all(withImage.map(({ src }) => inTurn(() => isFile(resolve(folder, src)))));
      // With 10 shots, 8 of them with a path and one of those files gone, this gives `withImage`
      // 8, `missingImage` 2 and `imageFileMissing` 1.
      return {
        project: project.name || lastPathPart(folder),
        totals: {
          shots: shots.length,
          withImage: withImage.length,
          missingImage: shots.length - withImage.length,
          adopted: shots.filter((shot) => originOfStill(shot)?.kind === 'adopted').length,
          imageFileMissing: areThere.filter((isThere) => !isThere).length,
          withVideo: shots.filter(({ video }) => video).length,
        },
        ...page.more,
        shots: rows,
      };
    },
  }),
];
