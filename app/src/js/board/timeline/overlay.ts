import { addSheet } from '../../common/surfaces.ts';
import { DESK } from './markup.ts';

/** Built first: everything else on the desk finds its place in here. */
const overlay = addSheet('tl', 'Editing timeline', DESK);
overlay.id = 'tl-overlay';
overlay.hidden = true;
