/** What the board's "Export" menu hands on. */
import './films.ts';
import './pdf/index.ts';
