import { asText, readNumber } from '../../core/values.ts';
import type { BreakdownWish, PlaceInScript } from '../types.ts';

const LANGUAGES = {
  de:
    'Schreibe ALLE visuellen Shot-Beschreibungen (das "desc"-Feld jedes Shots) auf DEUTSCH, auch wenn das Skript in ' +
    'einer anderen Sprache verfasst ist. Eigennamen, Marken und Charakternamen bleiben unverändert.',
  en:
    'Schreibe ALLE visuellen Shot-Beschreibungen (das "desc"-Feld jedes Shots, das später direkt als Prompt an die ' +
    'KI-Bildmodelle geht) auf ENGLISCH — auch wenn das Skript oben auf Deutsch oder einer anderen Sprache ist. ' +
    'KI-Bildmodelle (FLUX, Seedream, Nano-Banana, GPT-Image …) verstehen englische Prompts deutlich besser. ' +
    'Eigennamen, Marken und Charakternamen bleiben unverändert.',
};

const COVERAGE = new Map([
  ['balanced', 'Ausgewogene Shot-Dichte (ca. 8–15 Shots pro Skript-Minute). Fasse nur zusammen, wenn es dramaturgisch sinnvoll ist.'],
  [
    'detailed',
    'Halte dich ENG ans Skript. Erzeuge einen eigenen Shot für JEDE Handlung, JEDE Dialogzeile und JEDEN visuellen Beat — ' +
      'überspringe oder verschmelze KEINE Zeilen. Im Zweifel lieber MEHR, kürzere Shots als zu wenige.',
  ],
  [
    'maximum',
    'MAXIMAL. Gehe das Skript Zeile für Zeile durch und erzeuge für JEDE Zeile, JEDE Aktion und JEDEN Dialog mindestens ' +
      'einen eigenen Shot. Lass NICHTS aus und fasse NICHTS zusammen — sehr feinteilige Auflösung.',
  ],
]);
const ANY_COVERAGE =
  'Halte dich ENG ans Skript — erzeuge einen Shot für JEDE Handlung/Dialogzeile/Beat, überspringe keine Zeilen.';

const ANGLES = new Map([
  ['1', '1 Winkel pro Beat (klassisch, sparsam). Nur bei klarem Bedarf einen Gegenschuss. Wenige beatId-Gruppen.'],
  [
    '2',
    'MEHR Abwechslung. Decke längere Dialoge UND längere Erzähl-/Off-Passagen mit 2 Winkeln DESSELBEN Beats ab (z.B. ' +
      'Master+CU oder Schuss-Gegenschuss) und teile die lange "vo" auf 2 aufeinanderfolgende Winkel desselben Beats ' +
      '(gleiche beatId). Kurze Einzelmomente bleiben 1 Winkel.',
  ],
  [
    '3',
    'MAXIMAL (Profi-Schnitt). Decke wichtige/längere Beats mit 2–4 Winkeln ab (MASTER → MS → CU → OTS-Gegenschuss → ' +
      'INSERT). Dialog konsequent Schuss-Gegenschuss pro Zeile. Lange Erzähl-/Off-Passagen auf 3–4 aufeinanderfolgende ' +
      'Winkel DESSELBEN Beats (gleiche beatId) verteilen. Ziel: deutlich MEHR Shots als Skriptzeilen — aber jeder ' +
      'Zusatz-Shot ist nur ein anderer Winkel DESSELBEN Moments.',
  ],
]);
const ANY_ANGLES = 'Decke längere Beats mit 2 Winkeln desselben Settings ab (gleiche beatId).';

const clock = (seconds: number): string =>
  seconds < 60 ? '' : ` (= ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')} min)`;

/** Coverage and angles only ever ask for more shots, so a wished length has to overrule them. */
function targetLength(target: number): string {
  const range = `${Math.max(1, Math.round(target * 0.9))}–${Math.round(target * 1.1)}`;
  return (
    'WICHTIG — ZIEL-GESAMTLÄNGE (HÖCHSTE PRIORITÄT, SCHLÄGT DIE ABDECKUNGS- UND WINKEL-VORGABEN OBEN): Die SUMME ALLER ' +
    `"duration"-Werte in DIESER Antwort muss ca. ${target} Sekunden${clock(target)} ergeben — erlaubter Bereich: ${range} ` +
    'Sekunden. Plane RÜCKWÄRTS: Wähle ZUERST die Shot-ANZAHL, die sich mit natürlichen Einzellängen (typisch 2–6 s pro ' +
    'Shot) auf diese Summe bringen lässt, und verteile das Skript DANN auf genau so viele Shots. Wenn das Skript mehr ' +
    'Beats hat als in die Zielzeit passen: Beats zusammenfassen, Nebensächliches weglassen, Winkel-Varianten reduzieren ' +
    'und pro Shot nur den stärksten Moment zeigen — NIEMALS die Zielzeit überschreiten und NIEMALS unrealistisch kurze ' +
    'Shots (< 1,5 s) erzeugen, nur um mehr Shots unterzubringen. Addiere die "duration"-Werte am Ende und korrigiere ' +
    `sie, BEVOR du antwortest — die Summe muss im Bereich ${range} liegen.`
  );
}

const quoted = (titles: readonly string[]): string => titles.map((title) => `"${title}"`).join(', ');

/** Each part is read by itself, and all of them have to make one film. */
function placeInScript({ part, parts, scenes, beginsWithin, actsBefore, actsAfter }: PlaceInScript): string {
  const [first = 0, last = 0] = scenes ?? [];
  const [next] = actsAfter;
  return [
    `WICHTIG — TEIL ${part} VON ${parts}: Das Skript oben ist nur ein Teil eines längeren Skripts. Die Storyboards aller ` +
      'Teile werden danach zu einem zusammengefügt.',
    first > 0 && `Dieser Teil enthält ${first === last ? `Szene ${first}` : `die Szenen ${first}–${last}`} des ganzen Skripts; zähle sie auch so.`,
    first > 0 && beginsWithin && `Er beginnt mitten in Szene ${first}.`,
    'Auch die Akte zählen für das ganze Skript: Ohne eigene Strukturmarken hat es insgesamt 3–7, sodass ein einzelner Teil ' +
      'oft nur einen einzigen enthält.',
    actsBefore.length
      ? `Aus den Teilen davor gibt es schon ${quoted(actsBefore)}. Was hier noch zum letzten davon gehört, kommt in einen Akt ` +
        'mit genau demselben "title"; ein neuer Akt zählt von dort weiter.'
      : !next && 'Noch gibt es keinen: Beginne mit dem ersten.',
    next && `Danach geht es mit "${next}" weiter: Was hier schon dazu gehört, kommt in einen Akt mit genau diesem "title".`,
  ]
    .filter(Boolean)
    .join(' ');
}

const STRUCTURE =
  'WICHTIG — STRUKTUR: Das oberste JSON-Objekt MUSS DIREKT die Felder "name" und "acts" enthalten (acts → layers → ' +
  'shots). Verpacke es NICHT in "project", "storyboard", "result" o.ä. und benenne "acts" nicht um. Jeder Shot braucht ' +
  '"code", "desc", "type", "status":"missing" und "duration" (Shot-Länge in Sekunden, Zahl).';

const CLOSING =
  'Generiere jetzt das komplette Storyboard-JSON wie im System-Prompt definiert. Antworte ausschließlich mit dem ' +
  'JSON-Objekt, keine Erklärungen davor oder danach.';

/** The script with everything a director style leaves open, in the language of the styles. */
export function buildStoryboardUserMessage(wish: BreakdownWish): string {
  const { scriptText, place, additionalContext, lang, detail = '', angleCoverage, targetSec } = wish;
  const target = Math.round(readNumber(targetSec));
  return [
    additionalContext && `ZUSÄTZLICHER KONTEXT:\n${additionalContext}`,
    `SKRIPT:\n\n${scriptText}`,
    place && placeInScript(place),
    `WICHTIG — SPRACHE DER BILD-PROMPTS: ${LANGUAGES[lang === 'de' ? 'de' : 'en']}`,
    `WICHTIG — ABDECKUNG: ${COVERAGE.get(detail) ?? ANY_COVERAGE}`,
    `WICHTIG — WINKEL-ABDECKUNG: ${ANGLES.get(asText(angleCoverage) || '2') ?? ANY_ANGLES}`,
    target > 0 && targetLength(target),
    STRUCTURE,
    CLOSING,
  ]
    .filter(Boolean)
    .join('\n\n');
}
