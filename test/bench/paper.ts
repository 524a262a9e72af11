/*
 * Follows a long storyboard to paper in three stages: shrinking its pictures, printing its pages,
 * and the whole export as a user starts it in the app. The shrunken pictures feed the document,
 * and the same document goes both to the app's printing code and to a browser started directly, so
 * those two times can be compared. The stages run once each, without a warm-up, and the last one
 * starts the app on the same project.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import sharp from 'sharp';
import { findBrowser } from '../../app/platform/chromium/findBrowser.ts';
import { printPdf } from '../../app/platform/chromium/printPdf.ts';
import { findFolders } from '../../app/platform/folders.ts';
import { boardShots } from '../../app/project/boardOrder.ts';
import { compressImagesForPdf } from '../../app/project/pdfImages.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { storyboardDocument } from '../../app/src/js/common/printing/document.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { startApp } from '../support/startApp.ts';
import { compared, figure } from './figures.ts';

const SHOTS = 400;
/** Every so many shots show the same scene, in files of their own. */
const SCENES = 20;

/** All of this takes too long to be done twice. */
async function once(work: () => unknown): Promise<number> {
  const begun = performance.now();
  await work();
  return performance.now() - begun;
}

/** A long storyboard on paper, beside what the browser takes to print the same pages when they lie there ready-made. */
export async function paper(): Promise<void> {
  const project = mkdtempSync(join(tmpdir(), 'zemro-paper-'));
  const film = bigFilm({ shots: SHOTS, history: 0 });
  mkdirSync(join(project, 'stills'));
  const noise = { type: 'gaussian', mean: 120, sigma: 25 } as const;
  // Only 20 pictures are generated and encoded; their bytes are then written to 400 files, which
  // keeps the preparation short.
  const scenes = await Promise.all(
    Array.from({ length: SCENES }, () =>
      sharp({ create: { width: 2848, height: 1600, channels: 3, background: '#000', noise } }).blur(2).jpeg({ quality: 88 }).toBuffer(),
    ),
  );
  for (const [index, shot] of boardShots(film).entries()) {
    // Shots 0, 20, 40 and so on hold the same bytes under different paths, so work remembered by
    // path is not saved from one to the next.
    shot.src = `stills/${index}.jpg`;
    writeFileSync(join(project, shot.src), scenes[index % SCENES]!);
  }
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(film));

  let pictures: Record<string, string> = {};
  const paths = boardShots(film).map(({ src }) => src);
  figure(`the stills of ${SHOTS} shots made small`, await once(async () => {
    // The result is kept outside the timed function because the document below takes its pictures
    // from it. This step must therefore come before the pages are built.
    pictures = await compressImagesForPdf(paths, { resolveAbs: (path) => join(project, path) });
  }));
  const pages = storyboardDocument({ project: film, aspect: '2.39:1', watermark: '', pictureOf: ({ src }) => pictures[src], date: '' });
  const ready = join(project, 'ready.html');
  writeFileSync(ready, `<!doctype html><meta charset="utf-8">${pages.toString()}`);
  const browser = findBrowser(process.platform, process.env);
  const byBrowser = (): void => {
    const output = join(project, 'ready.pdf');
    // A profile folder of its own keeps this browser from handing the job to one already running
    // under the user's profile.
    const { status } = spawnSync(browser, [
      '--headless', '--no-sandbox', '--disable-gpu', '--no-pdf-header-footer', `--user-data-dir=${join(project, 'browser')}`,
      `--print-to-pdf=${output}`, pathToFileURL(ready).href,
    ]);
    // A good exit status alone does not prove that a file was finished, so the PDF's end marker is
    // looked for as well.
    if (status !== 0 || !readFileSync(output).includes('%%EOF')) throw new Error('The browser has printed nothing.');
  };

  const folders = await findFolders(project);
  // Printing takes a signal for cancelling; nothing here ever aborts this one.
  const { signal } = new AbortController();
  const studio = (): Promise<unknown> => printPdf(folders, pages.toString(), { size: 'A4', landscape: true }, signal);
  // Four shots share a page and one page comes on top: 1 + 400 / 4 makes 101.
  compared(`their ${1 + SHOTS / 4} pages printed`, await once(studio), 'the browser alone, with the same pages', await once(byBrowser));

  const app = await startApp({ user: true, project });
  // The path has to be queued before the export is started, so that it is there when it is asked
  // for.
  app.dialogs.answers.push(join(project, 'board.pdf'));
  await app.page.waitForSelector('.card');
  figure('from the click on the board to the PDF', await once(async () => {
    await app.page.evaluate(() => document.querySelector<HTMLElement>('[data-click=exportToPDF]')!.click());
    await app.page.click('[data-click=runPdfExport]');
    // The toast marks the end of the time. A timeout of 0 waits without limit, since a long export
    // may exceed the usual one.
    await app.page.waitForFunction(() => document.querySelector('.toasts')?.textContent.includes('PDF SAVED'), { timeout: 0 });
  }));
  await app.dispose();
  rmSync(project, { recursive: true, force: true });
}
