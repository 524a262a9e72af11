import type { Listed } from '../../../../jobs/jobs.ts';
import { isBatch, tellEndsBy, type Outcome } from '../../common/underWay.ts';
import { zemroLang } from './index.ts';

/** How work has come out that no page waited for. All pages tell it in English; this one also in German. */

const MADE: Readonly<Record<Listed['what'], string>> = Object.freeze({
  still: 'BILD', clip: 'CLIP', angles: 'KAMERAPERSPEKTIVEN', sheet: 'FIGUREN- ODER ORTSBLATT', voices: 'STIMMEN', film: 'FILM',
});
const MANY: Partial<typeof MADE> = Object.freeze({ still: 'BILDER', clip: 'CLIPS' });

const OUTCOMES: Readonly<Record<Outcome, string>> = Object.freeze({
  failed: 'FEHLGESCHLAGEN', incomplete: 'FERTIG, ABER ETWAS FEHLT', stopped: 'ABGEBROCHEN', finished: 'FERTIG',
});

if (zemroLang() === 'de') tellEndsBy((end, outcome) => `${(isBatch(end) && MANY[end.what]) || MADE[end.what]}: ${OUTCOMES[outcome]}`);
