/** What the board's "Export" menu hands on. */
import './films.ts';
import './pdf.ts';
