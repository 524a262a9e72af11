/*
 * Measures loading and saving a long film against bare JSON work on the same data, then how long
 * either keeps the event loop busy. The film is first saved and loaded again, so the later steps
 * work on what the project code itself reads back. The order matters: the unchanged save is timed
 * before the name is altered for the last figure.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { partsOf } from '../../app/bridge/wire.ts';
import { loadProject, saveProject } from '../../app/project/projectFile/index.ts';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { compared, figure, timed } from './figures.ts';

const RUNS = 11;

/** How long anything else has to wait while the work goes on. */
async function longestHoldUp(work: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = performance.now();
  const beat = setInterval(() => {
    // Beats are due 1 ms apart, so that much is taken off: a gap of 31 ms counts as a hold-up of
    // 30.
    longest = Math.max(longest, performance.now() - last - 1);
    last = performance.now();
  }, 1);
  await work();
  clearInterval(beat);
  // Work that blocks right up to its end leaves no turn for a last beat, so the stretch since the
  // previous one is counted here.
  return Math.max(longest, performance.now() - last);
}

/** Opening and saving a film of 1,300 shots with its histories and timeline. */
export async function filmFile(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'zemro-film-'));
  await saveProject(folder, bigFilm({ shots: 1300, history: 6, timeline: true }));
  const text = readFileSync(join(folder, PROJECT_FILE), 'utf8');
  const film = await loadProject(folder);

  const sendLoaded = async (): Promise<unknown> => partsOf({ id: 1, answer: await loadProject(folder) });
  compared('load and send', await timed(RUNS, sendLoaded), 'JSON.parse alone', await timed(RUNS, () => JSON.parse(text) as unknown));
  compared('unchanged save', await timed(RUNS, () => saveProject(folder, film)), 'JSON.stringify alone', await timed(RUNS, () => JSON.stringify(film, null, 2)));
  figure('longest hold-up by a load', await longestHoldUp(sendLoaded));
  // Without a change, the save below would repeat the unchanged case.
  film.name += ' (changed)';
  figure('longest hold-up by a save', await longestHoldUp(() => saveProject(folder, film)));
  rmSync(folder, { recursive: true, force: true });
}
