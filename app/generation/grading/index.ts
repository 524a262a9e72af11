/*
 * Answers the requests about colour: it lists, imports and previews LUTs, works out a grade from a
 * shot's still or from a reference, and exports a graded picture. Requests for a shot go through
 * findStill, which gives either the picture with its film or a refusal that is handed on as it is.
 * Preview and export then bake the grade with a gradeDesk in a temporary folder and let
 * renderGraded run FFmpeg there. The automatic grade and the match only measure colours and return
 * a grade without saving it in the project; the match also leaves a table in the film's `luts`
 * folder.
 */
import { readFile, stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { NO_PROJECT, filmFolder, sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, refuse, type Answer, type Refusal } from '../../core/answers.ts';
import { textOrEmpty } from '../../core/values.ts';
import { IS_CUBE, lutLabel } from '../../film/looks/lutNames.ts';
import { FILM_WIDTH } from '../../film/looks/gradeSteps.ts';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { isFile } from '../../files/exists.ts';
import { openPicture } from '../../files/picture.ts';
import { readRegular } from '../../files/regularFile.ts';
import { inTemporaryFolder } from '../../files/temporaryFolder.ts';
import { copyOf, ensureFolder, newFile, replaceFile } from '../../files/wholeFile.ts';
import { placeOfShot } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Grade, LoadedProject, Shot } from '../../project/records.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import { stageStill } from '../../render/film/stills.ts';
import { gradeVideoFilter } from '../../render/filters/grade.ts';
import { gradeDesk, lutFolders, lutsIn, readCube } from '../../render/luts.ts';
import type { Studio } from '../../studio.ts';
import { findMedia } from '../videoTools/media.ts';
import { balance, cubeOf, curveTowards, measureColours } from './analysis.ts';
import type { GradedImage, ImportedLut, LutEntry } from './types.ts';

/**
 * Two minutes for one run of FFmpeg over a single picture.
 */
const PASS_MS = 120_000;
/** The finest LUTs in use take a tenth of it. */
const MOST_BYTES = 100_000_000;
const THUMBNAIL = { width: 512 };
/** A grade keeps no more of a LUT's name. */
const LONGEST_NAME = 120;

/**
 * What findStill gives when all is there. `ok` tells it from a refusal, so callers can return the
 * latter unchanged.
 */
type Picture = { ok: true; folder: string; project: LoadedProject; shot: Shot; still: string };

const entries = async (folder: string): Promise<LutEntry[]> =>
  (await lutsIn(folder)).map((name) => ({ name, label: lutLabel(name) }));

/**
 * Makes a file name of plain characters that ends as a cube file and is at most 120 long with its
 * ending. `My LUT (final).cube` becomes `My LUT _final_.cube`; the stem is what gets shortened, so
 * the ending survives.
 */
export function libraryName(path: string): string {
  const name = basename(path).replace(/[^A-Za-z0-9._ -]/g, '_');
  const ending = IS_CUBE.exec(name)?.[0] ?? '.cube';
  return name.replace(IS_CUBE, '').slice(0, LONGEST_NAME - ending.length) + ending;
}

/** Where a match for a shot is kept. */
export const tableName = (code: string): string =>
  `match_${code.toLowerCase().replace(/[^a-z0-9]+/g, '-').replace(/^-|-$/g, '').slice(0, 24) || 'shot'}`;

/** Renders a picture as a frame of a film with this grade. */
async function renderGraded(program: string, folder: string, still: string, grade: Grade, size?: { width: number }): Promise<string> {
  // The filter is built for the width the staged picture really has, which is smaller or larger
  // than the still's own when `size` is given.
  const { width } = await stageStill(still, join(folder, 'still.pam'), size);
  // FFmpeg's `null` filter passes the picture through, for a grade that comes to no filter at all.
  // The names are relative because FFmpeg runs in `folder`, the same one the callers hand to
  // gradeDesk.
  const args = ['-y', '-i', 'still.pam', '-vf', gradeVideoFilter(grade, width) || 'null', 'graded.png'];
  await runFfmpeg(program, args, { cwd: folder, timeoutMs: PASS_MS });
  return join(folder, 'graded.png');
}

export function gradingHandlers(studio: Studio): Handlers<
  'listLUTs' | 'importLUT' | 'previewLUT' | 'gradeAuto' | 'gradeMatchReference' | 'exportGradedImage'
> {
  const { ffmpeg, platform, session } = studio;
  const { dialogs, folders } = platform;
  const luts = lutFolders(studio);

  // Loads the project anew and finds the shot's picture. `none` is the refusal for an unknown shot
  // or one without a picture, `lost` the one for a picture that can't be found; callers choose the
  // words.
  async function findStill(shotId: unknown, none = 'No image', lost = 'Image missing on disk'): Promise<Picture | Refusal> {
    const folder = filmFolder(session);
    if (!folder) return refuse(NO_PROJECT);
    const project = await loadProject(folder);
    const shot = placeOfShot(project, textOrEmpty(shotId))?.shot;
    if (!shot?.src) return refuse(none);
    const still = await findMedia(studio, resolve(folder, shot.src), 'picture');
    return still ? { ok: true, folder, project, shot, still } : refuse(lost);
  }

  return {
    listLUTs: async () => ({ bundled: await entries(luts.bundled), user: await entries(luts.user) }),

    importLUT: () =>
      answering<ImportedLut>(async () => {
        const kinds = [{ name: 'Cube LUT', extensions: ['cube'] }];
        const [file] = await dialogs.openFiles({ title: 'Import .cube LUT', kinds });
        if (!file) return { ok: false, cancelled: true };
        // The size is asked first, so that a huge file is never read into memory.
        const isOne = (await stat(file)).size <= MOST_BYTES && readCube(await readFile(file, 'utf8'));
        if (!isOne) return refuse('This file holds no 3D LUT.');
        const name = libraryName(file);
        const folder = await ensureFolder(luts.user);
        const own = await readFile(file);
        // Compares bytes, not names. A file that is missing or can't be read counts as different.
        const isSame = (path: string): Promise<boolean> => readRegular(path).then((table) => table.equals(own), () => false);
        const film = filmFolder(session);
        const ofFilm = film ? join(film, 'luts') : '';
        // Keeps the names of the film's tables that differ from the new one. An equal table may
        // share its name, since either file then gives the same colours.
        const others = await Promise.all((await lutsIn(ofFilm)).map(async (one) => ((await isSame(join(ofFilm, one))) ? [] : [one])));
        // Films that use a LUT of that name go on using it.
        const taken = new Set([...(await lutsIn(luts.bundled)), ...others.flat()].map((one) => one.toLowerCase()));
        // Names are compared without regard to case, so `warm.cube` can't slip past `Warm.cube`.
        const isTaken = (one: string): boolean => taken.has(one.toLowerCase());
        // Importing the same table twice gives the name it already has. That holds only for a free
        // name: one taken by a bundled LUT or a different table of the film would lead to the
        // wrong colours.
        if (!isTaken(name) && (await isSame(join(folder, name)))) return { ok: true, name };
        // libraryName gives every name a cube ending, so there is a match here.
        const [ending] = IS_CUBE.exec(name)!;
        return { ok: true, name: await newFile(folder, name.slice(0, -ending.length), ending, copyOf(file), isTaken) };
      }),

    previewLUT: ({ shotId, lut, lutAmount }) =>
      answering<Answer<{ dataUrl: string }>>(async () => {
        if (!filmFolder(session)) return refuse(NO_PROJECT);
        if (!ffmpeg) return refuse('ffmpeg unavailable');
        const picture = await findStill(shotId);
        if (!picture.ok) return picture;
        return inTemporaryFolder(folders.temp, 'zemro-lutprev-', async (folder) => {
          const desk = gradeDesk(studio, picture.folder, folder);
          // No look of the film goes in, so the preview shows the LUT alone on the bare still.
          const grade = await desk.bakeGrade(null, { lut, lutAmount });
          // The LUT is all there is to this grade, so any notice means that it could not be used.
          // An export goes on in that case and passes the notice along.
          if (!grade || desk.notices().length) return refuse('LUT not found');
          const graded = await renderGraded(ffmpeg, folder, picture.still, grade, THUMBNAIL);
          return { ok: true as const, dataUrl: `data:image/png;base64,${await readFile(graded, 'base64')}` };
        });
      }),

    // Proposes corrections from the still as it is on disk, without the grade the shot may have
    // already.
    gradeAuto: ({ shotId }) =>
      answering(async () => {
        const picture = await findStill(shotId);
        return picture.ok ? { ok: true as const, grade: balance(await measureColours(picture.still)) } : picture;
      }),

    gradeMatchReference: ({ shotId, refFile }) =>
      answering(async () => {
        // Taken before the slow work starts and asked again before the first write, so that no
        // table is written once the session has moved on.
        const hasLeft = sessionMark(session);
        const picture = await findStill(shotId, 'No target image', 'Image missing');
        if (!picture.ok) return picture;
        // A relative name counts from the film's folder. An empty one leads to that folder itself,
        // which is no file and is refused below.
        const reference = resolve(picture.folder, textOrEmpty(refFile));
        if (!(await isFile(reference))) return refuse('Image missing');
        const curve = curveTowards(await measureColours(picture.still), await measureColours(reference));
        const left = hasLeft();
        if (left) return left;
        const { code } = picture.shot;
        const tables = await ensureFolder(join(picture.folder, 'luts'));
        // Grades go on naming the tables they were given, so each match has its own.
        const lut = await newFile(tables, tableName(code), '.cube', (path) => writeFlushed(path, cubeOf(curve, `Match ${code}`)));
        // The gains stay as they are and the offsets go back to the scale from 0 to 255: an offset
        // of 0.2 becomes 51. `lut` is the name newFile settled on, which may carry a number.
        const match = { a: curve.map(({ gain }) => gain), b: curve.map(({ offset }) => Math.round(offset * 255) + 0), lut };
        return { ok: true as const, grade: { match } };
      }),

    exportGradedImage: ({ shotId }) =>
      answering<GradedImage>(async () => {
        const picture = await findStill(shotId);
        if (!picture.ok) return picture;
        const { folder: film, project, shot, still } = picture;
        // `SC 12/A` is suggested as `SC_12_A_graded.png`.
        const name = `${shot.code.replace(/[^A-Za-z0-9._-]/g, '_') || 'shot'}_graded.png`;
        const path = await dialogs.saveFile({
          title: 'Export graded PNG', suggested: join(folders.pictures, name), kinds: [{ name: 'PNG', extensions: ['png'] }],
        });
        if (!path) return { ok: false, cancelled: true };
        return inTemporaryFolder(folders.temp, 'zemro-gradeexp-', async (folder) => {
          const desk = gradeDesk(studio, film, folder);
          // Joins the look of the film with the shot's own grade, so the export has the colours of
          // the finished film.
          const grade = await desk.bakeGrade(project.grade, shot.grade);
          // The filter is made here only to learn whether the grade changes anything; renderGraded
          // makes its own for the real width.
          const graded = Boolean(ffmpeg && gradeVideoFilter(grade, FILM_WIDTH));
          if (ffmpeg && grade && graded) await replaceFile(path, copyOf(await renderGraded(ffmpeg, folder, still, grade)));
          else {
            // With nothing to apply or no FFmpeg, the still is saved as a PNG with its own
            // colours, and `graded` says so.
            const plain = (await openPicture(still)).png();
            await replaceFile(path, (hidden) => plain.toFile(hidden));
          }
          // A missing FFmpeg is worth a notice only if there was a grade to lose. The desk's
          // notices are read after bakeGrade, which is what gives rise to them.
          const noProgram = grade && !ffmpeg ? ['FFmpeg is missing, so the picture has no grade.'] : [];
          return { ok: true, path, graded, notices: [...noProgram, ...desk.notices()] };
        });
      }),
  };
}
