/*
 * Has the app generate a batch of 200 stills in a film of 1,300 shots, and watches how smoothly
 * the open board keeps drawing meanwhile. The request and the frame counter run side by side in
 * the page, against services started by the test. The time to write one picture file is measured
 * separately and taken off, which leaves the app's own share per still.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PROJECT_FILE } from '../../app/project/records.ts';
import { atomicWrite } from '../../app/files/atomicWrite.ts';
import { boardShots } from '../../app/project/boardOrder.ts';
import { shownBy } from '../../app/generation/shotGen/history.ts';
import type { Api } from '../../app/src/js/common/api.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { picture } from '../support/media.ts';
import { startProviders } from '../support/providers.ts';
import { startApp } from '../support/startApp.ts';
import { figure, timed } from './figures.ts';

const STILLS = 200;

/** Many stills in a long film, from a service that answers at once, while its board is open. */
export async function stills(): Promise<void> {
  // Clean-up functions registered by the services gather here. They run after the app is gone, so
  // it does not lose its services while still running.
  const ends: (() => void)[] = [];
  const providers = await startProviders({ after: (end) => void ends.push(end) });
  providers.polls = 0;
  const project = mkdtempSync(join(tmpdir(), 'zemro-stills-'));
  const film = bigFilm({ shots: 1300 });
  writeFileSync(join(project, PROJECT_FILE), JSON.stringify(film));
  const app = await startApp({ user: true, project, services: providers.services, pace: 0 });
  await app.api('saveProviderKey', 'atlas', 'a-key');

  const shots = boardShots(film).slice(0, STILLS).map(shownBy);
  const { taken, frames, made } = await app.page.evaluate(async (shots) => {
    const { api } = window as unknown as { api: Api };
    const frames: number[] = [];
    let last = performance.now();
    let isOver = false;
    const next = (now: number): void => {
      frames.push(now - last);
      last = now;
      if (!isOver) requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
    const begun = performance.now();
    const answer = await api.generateBatch({ shots, modelKey: 'seedream-v5-lite' });
    // Ends the frame loop, which would otherwise ask for another frame without end.
    isOver = true;
    // The first entry is dropped because it runs from the start of the script, not from an earlier
    // frame.
    return { taken: performance.now() - begun, frames: frames.slice(1), made: answer.ok ? answer.results.success.length : 0 };
  }, shots);
  // A batch with failures would look faster than it is, so a short count gives no figure at all.
  if (made !== STILLS) throw new Error(`Only ${made} of ${STILLS} stills were made.`);

  const bytes = await picture(1);
  const writing = await timed(20, () => atomicWrite(join(project, 'still.jpg'), bytes));
  // For example, 6,000 ms for 200 stills is 30 ms each; with 4 ms for writing, 26 are printed.
  figure(`one still of ${STILLS}, beyond writing its file`, taken / STILLS - writing);
  // Two refreshes at 60 Hz take 33.3 ms, so a frame of that length is not counted; longer ones
  // are.
  figure('  frames of the board over 33 ms meanwhile', frames.filter((frame) => frame > 34).length, `of ${frames.length}`);
  await app.dispose();
  ends.forEach((end) => end());
  rmSync(project, { recursive: true, force: true });
}
