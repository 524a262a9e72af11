import type { Listed } from '../../../../jobs/jobs.ts';
import { isBatch, speakOfWork, type Outcome } from '../../common/underWay.ts';
import { codeOf } from '../naming.ts';
import { zemroLang } from './index.ts';

/** What the desk calls work that no page waited for, when it tells how that came out. */

const MADE: Readonly<Record<Listed['what'], string>> = Object.freeze({
  still: 'BILD', clip: 'CLIP', angles: 'KAMERAPERSPEKTIVEN', sheet: 'FIGUREN- ODER ORTSBLATT', voices: 'STIMMEN', film: 'FILM',
});
const MANY: Partial<typeof MADE> = Object.freeze({ still: 'BILDER', clip: 'CLIPS' });

const OUTCOMES: Readonly<Record<Outcome, string>> = Object.freeze({
  failed: 'FEHLGESCHLAGEN', incomplete: 'FERTIG, ABER ETWAS FEHLT', stopped: 'ABGEBROCHEN', finished: 'FERTIG',
});

speakOfWork({
  codeOf,
  ...(zemroLang() === 'de' && { nameOf: (job) => (isBatch(job) && MANY[job.what]) || MADE[job.what], outcomes: OUTCOMES }),
});
