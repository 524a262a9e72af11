import { publishUnbuilt } from '../common/unbuilt.ts';

/** What the board's controls already name. */
publishUnbuilt('openAgent');
