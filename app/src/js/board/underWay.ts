import { html } from '../../../core/escape.ts';
import { byId, showIn } from '../common/elements.ts';
import { speakOfWork, underWay, workChanged, workLine } from '../common/underWay.ts';
import { isFollowed } from './batches/progress.ts';
import { afterRender } from './drawing/index.ts';
import { findShot } from './lookups.ts';
import { board } from './state.ts';

/** One line below the board lists what is being made for the film, also by others and since before the board was opened. */

const panel = document.createElement('aside');
panel.id = 'under-way';
panel.hidden = true;
panel.setAttribute('aria-label', 'Under way');
// Before the board: the Tab key would otherwise have to pass every card.
byId('app').before(panel);

function show(): void {
  if (!board.project) return;
  const jobs = underWay().filter((job) => !isFollowed(job));
  panel.hidden = !jobs.length;
  showIn(panel, html`${jobs.map((job) => workLine(job))}`);
}

speakOfWork({ codeOf: (shotId) => (board.project && findShot(shotId)?.code) || '' });
workChanged.follow(show);
// The codes of shots are known once the film is there.
afterRender(show);
