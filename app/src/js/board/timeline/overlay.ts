import { DESK } from './markup.ts';

/** Built first: everything else on the desk finds its place in here. */
const overlay = document.createElement('div');
overlay.id = 'tl-overlay';
overlay.className = 'tl';
overlay.hidden = true;
overlay.setAttribute('role', 'dialog');
overlay.setAttribute('aria-modal', 'true');
overlay.setAttribute('aria-label', 'Editing timeline');
overlay.innerHTML = DESK.toString();
document.body.append(overlay);
