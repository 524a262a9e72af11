/*
 * Measures importing a storyboard PDF of 60 pages against merely drawing the same pages, and how
 * the memory of the process grows on the way. The PDF is generated, and the language model is a
 * local one that answers at once, so network and model add next to nothing. The import reports
 * each finished page, and at that moment the memory is sampled. Both ways read the same file and
 * take turns.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import { SERVICES } from '../../app/core/services.ts';
import { withPdf } from '../../app/files/pdf.ts';
import { importStoryboardPdf } from '../../app/intake/storyboardPdf/index.ts';
import { languageModels } from '../support/languageModels.ts';
import { pdfFile, storyboardPage } from '../support/pdf.ts';
import { compared, figure, median, timed } from './figures.ts';

const PAGES = 60;
const ROWS = 3;
const RUNS = 2;

/** A long storyboard on paper, with a model that answers at once, beside the drawing of its pages alone. */
export async function storyboardPdf(): Promise<void> {
  const ends: (() => void)[] = [];
  const models = await languageModels({ after: (end) => void ends.push(end as () => void) });
  models.reply(/STORYBOARD/, { text: '[]' });
  // Pauses that the import takes through wait end at once and do not count as work.
  const web = { services: { ...SERVICES, ...models.services }, wait: async () => undefined };
  const folder = mkdtempSync(join(tmpdir(), 'zemro-storyboard-'));
  const pdfPath = join(folder, 'board.pdf');
  // The outer call fixes the page and the inner one serves Array.from, so the third row of the
  // first page gets the id 0_2.
  const row = (page: number) => (_: unknown, index: number) => ({ id: `${page}_${index}`, story: 'TOTALE: Nela geht über die Mole.', strokes: 400 });
  const pages = Array.from({ length: PAGES }, (_, page) => storyboardPage(Array.from({ length: ROWS }, row(page))));
  writeFileSync(pdfPath, pdfFile(pages), 'latin1');

  const alone = (): Promise<void> =>
    withPdf(readFileSync(pdfPath), async (pdf) => {
      // Pages in a PDF document are numbered from 1, not 0.
      for (let number = 1; number <= PAGES; number++) {
        const page = await pdf.getPage(number);
        const viewport = page.getViewport({ scale: 3 });
        const canvas = createCanvas(viewport.width, viewport.height);
        await page.render({ canvas: null, canvasContext: canvas.getContext('2d') as never, viewport }).promise;
        // The canvas draws once somebody looks at it.
        canvas.data();
        page.cleanup();
        // A canvas of no size lets go of its pixels now, instead of holding them until garbage
        // collection while more pages are drawn.
        canvas.width = canvas.height = 0;
      }
    });
  const memory: number[] = [];
  const studio = async (): Promise<void> => {
    // Samples start afresh with each pass, so the figures printed at the end come from the last
    // import alone.
    memory.length = 0;
    // A new project folder for each pass keeps results of an earlier one from shortening the work.
    const film = mkdtempSync(join(folder, 'film-'));
    // The resident size is taken because canvas pixels lie outside the script heap.
    const onProgress = ({ phase }: { phase: string }): void => void (phase === 'page-done' && memory.push(process.memoryUsage.rss()));
    const { panelSaved } = await importStoryboardPdf(web, { pdfPath, projectFolder: film, apiKey: 'key', onProgress });
    // Sixty pages of three rows must give 180 drawings; fewer would mean that less work was timed.
    if (panelSaved !== PAGES * ROWS) throw new Error(`Only ${panelSaved} drawings were saved.`);
    rmSync(film, { recursive: true, force: true });
    models.asked.length = 0;
  };

  // In turns, so that what else the machine does meanwhile slows both.
  const times: { studio: number[]; alone: number[] } = { studio: [], alone: [] };
  for (let run = 0; run < RUNS; run++) {
    // Each call runs its work twice, and the first run only warms up. Two rounds leave two times
    // per side, of which median returns the larger.
    times.studio.push(await timed(1, studio));
    times.alone.push(await timed(1, alone));
  }
  compared(`${PAGES} pages to ${PAGES * ROWS} shots`, median(times.studio), 'their pages drawn alone', median(times.alone));
  // Index 9 is the tenth page. Set beside the last sample, it shows whether memory keeps climbing
  // with the page count.
  figure('memory after ten pages', memory[9]! / 1e6, 'MB');
  figure('  after all of them', memory.at(-1)! / 1e6, 'MB');
  ends.forEach((end) => end());
  rmSync(folder, { recursive: true, force: true });
}
