import { oneLine } from '../../core/values.ts';
import { CINE_PROMPT_RULE_IMPORT, COVERAGE_RULE } from '../prompts/promptCraft.ts';

/** One object of each kind; what a text field says is what belongs into it. */
const TEMPLATE = {
  name: 'Projekttitel, aus dem Skript abgeleitet',
  subtitle: 'kurz: Genre und Schauplatz',
  color: 'Hex-Farbe, die zur Stimmung passt, Form #RRGGBB',
  description: 'Logline in 1-2 Sätzen',
  acts: [
    {
      title:
        'oberste Strukturmarke des Skripts wörtlich + — + kurzer englischer Titel, z. B. EP 1 — Room 347; ' +
        'nur wenn das Skript keine Marke hat: ACT 1 — …',
      subtitle:
        'englischer Szenenbezug: Szenenspanne und erste Slugline, z. B. Sc. 1–18 · EXT. CITY ROOFTOPS — DAY',
      collapsed: false,
      layers: [
        {
          lt: 'A',
          title: 'LAYER A',
          name: 'englische Rolle der Spur, auf Wunsch mit Szene, z. B. Main line oder Main line · Sc. 3 Interrogation',
          note: 'kurze englische Notiz, wozu der Layer dient',
          shots: [
            {
              type: 'main',
              code: 'kurzer Shot-Code in GROSSBUCHSTABEN, höchstens 20 Zeichen',
              desc:
                'ausführliche Bildbeschreibung: Kamerawinkel, Bewegung, Komposition, Licht, Stimmung, ' +
                'was im Bild zu sehen ist',
              duration: 3,
              angle: 'MASTER | WIDE | MS | CU | OTS-A | OTS-B | REVERSE | INSERT | POV',
              beatId:
                'Beat-Gruppe: Shots desselben Moments am selben Schauplatz teilen eine ID, z. B. b1; ' +
                'ein neuer eigenständiger Moment bekommt eine neue',
              vo: 'gesprochene Zeile dieses Shots, Erzählung oder Dialog; leer, wenn er rein visuell ist',
              speaker: 'NARRATOR oder der Name der Figur',
              insertAfter: '',
              sceneNum: 1,
              model: '—',
              status: 'missing',
            },
          ],
        },
      ],
    },
  ],
};

/** Each rule with the details that stand indented below it. */
const RULES: readonly [rule: string, ...details: string[]][] = [
  [
    'Shot-Typen ("type"): "main" | "glitch" | "helmetcam" | "flash"',
    '"main": regulärer Schnitt-Shot',
    '"glitch": visueller Bruch, Systemanomalie oder Stilbruch',
    '"helmetcam": POV, HUD oder subjektiver Blick',
    '"flash": kurzes Insert, Cutaway oder Flashback',
  ],
  [
    'Layer:',
    'A "Main line": die chronologische Hauptschnittlinie, immer vorhanden',
    'B "POV / Helmet-cam", optional: subjektiver oder zweiter Blick',
    'C "Flashback / Memory", optional: Rückblenden, Träume',
    'D "Inserts / Cutaways", optional',
  ],
  [
    'Platzierung ("insertAfter"): Dieses Feld entscheidet, wo ein Clip im fertigen Schnitt landet.',
    `Für jeden Shot auf Layer B, C oder D: der "code" des Layer-A-Shots aus demselben Akt, nach dem er eingeschnitten
     wird, genau so geschrieben wie dort, auch in Groß- und Kleinschreibung. Darum kommt jeder "code" in seinem Akt nur
     einmal vor.`,
    'Für Shots auf Layer A immer leer.',
    'Leer auch für ein Insert, das ans Ende seines Akts gehört.',
  ],
  ['Status: Jeder neue Shot ist "missing", also noch nicht generiert.'],
  [
    `Dauer ("duration"): die geschätzte Länge in Sekunden, eine Zahl von 1 bis 12. Lies sie aus dem Tempo des Skripts;
     die Summe ergibt ungefähr die Länge der Szene.`,
    'Dialog: etwa die Sprechdauer',
    'Action-Beats 1-2 s, Reaktionen 1-1,5 s, weite Establisher 3-5 s',
    'im Zweifel 3',
  ],
  [
    `Gesprochene Zeilen: Jede gesprochene Zeile, Erzählung wie Dialog, gehört in "vo" und ihr Sprecher in "speaker", denn
     daraus entstehen Untertitel und Stimmen.`,
    `Erzählung: "speaker" ist "NARRATOR", "vo" der wirklich gesprochene Erzähltext. Wiederhole dort nicht die
     Bildbeschreibung, und lass das Feld nie leer, wenn erzählt wird.`,
    `Dialog: "speaker" ist der exakte Name der Figur in GROSSBUCHSTABEN, wie das Skript sie nennt, ohne Zusätze wie
     "(V.O.)", "(CONT'D)" oder "OFF"; "vo" ist der Satz selbst.`,
    'Schreib jeden Figurennamen durchgehend gleich, damit jede Figur ihre eigene Stimme bekommt.',
    '"vo" bleibt nur leer, wenn in diesem Shot wirklich niemand spricht.',
    `Lange Reden und Erzählpassagen verteilst du auf aufeinanderfolgende Shots, sodass jede Zeile in die Dauer ihres Shots
     passt.`,
  ],
  [
    `Dichte: so viele Shots, wie es braucht, um nichts aus dem Skript auszulassen. Die genaue Dichte gibt die Anweisung
     "ABDECKUNG" in der Nutzernachricht vor; sie hat Vorrang.`,
  ],
  [
    `Coverage und Kamerawinkel: Wie viele Winkel ein Beat bekommt, sagt die Anweisung "WINKEL-ABDECKUNG" in der
     Nutzernachricht.`,
    'Ein Beat ist ein einziger Moment der Geschichte: eine Aussage, ein Wortwechsel, eine Handlung.',
    `Wichtige oder längere Beats löst du in mehrere Winkel desselben Schauplatzes auf, statt einen Winkel lange zu
     halten.`,
    `Alle Shots eines Beats teilen ihre "beatId" und zeigen dasselbe Motiv, denselben Schauplatz und dieselben Figuren; nur
     Winkel und Einstellungsgröße wechseln (MASTER → MS → CU → OTS-Gegenschuss → INSERT).`,
    'Der erste Shot eines Beats etabliert ihn, mit "angle" "MASTER" oder "WIDE".',
    `Dialog ist Schuss und Gegenschuss: Der Winkel wechselt mit jedem Sprecherwechsel. Die sprechende oder angesprochene
     Figur zeigst du als "OTS-A" über die Schulter der anderen, die andere als "OTS-B", dazwischen ab und zu ein CU oder
     eine Reaktion. Verteile die Zeilen auf diese Winkel; ein zusammenhängender Wortwechsel behält eine "beatId".`,
    `Lange Erzähltexte und Reden bleiben nie auf einem einzigen Shot stehen: Teile sie an natürlichen Pausen auf 2-4
     aufeinanderfolgende Shots desselben Beats (gleiche "beatId", gleiches Motiv, anderer Winkel oder andere Größe).`,
    'Jeder zusätzliche Winkel ist ein anderer Blick auf denselben Moment, nie eine neue Szene und nie neuer Inhalt.',
    'Eigenständige Momente bekommen eine eigene "beatId" und keine zusätzlichen Winkel.',
    `Zusätzliche Winkel werden später an das Bild des Beats gebunden. Wiederhole darum in "desc" denselben Schauplatz,
     dieselbe Kleidung und dasselbe Licht, und ändere nur die Kameraposition.`,
  ],
  [
    'Akteinteilung:',
    `Hat das Skript eigene oberste Strukturmarken (eigene Zeilen wie "EP 1", "EPISODE 1", "FOLGE 1", "ACT 1" oder "ACT I",
     "PART 1", "CHAPTER 1"), gibt es genau einen Akt pro Marke, in dieser Reihenfolge; alle Szenen unter einer Marke
     gehören zu ihrem Akt.`,
    'Nur wenn es keine Marken gibt, teilst du das ganze Skript in 3-7 erzählerische Akte.',
    'Liest du nur einen Teil des Skripts, sagt dir die Nutzernachricht, welche Akte es schon gibt.',
  ],
  [
    'Hierarchie, streng drei Ebenen: "acts" → "layers" → "shots".',
    `"acts" ist eine flache Liste gleichrangiger Akte. Ein Akt steckt nie in einem anderen Akt und wird nie als Layer
     ausgegeben.`,
    'Layer sind nur die Schnittspuren A bis D, nie ein Akt der Geschichte.',
    'Ein Skript mit 3 Akten ergibt genau 3 Einträge in "acts".',
    'Der "title" eines Layers ist immer "LAYER A" bis "LAYER D", nie "Akt …".',
  ],
  [
    'Sprache: Das Skript kann englische Regieanweisungen mit deutschem Dialog mischen; achte darauf.',
    `Englisch ist jedes Feld, das Struktur gibt oder beschreibt: "title" des Akts (bis auf die wörtlich übernommene Marke)
     und sein "subtitle", "name" und "note" des Layers, "code" und "desc" des Shots. Nur für "desc" gilt die
     Sprachvorgabe der Nutzernachricht, wenn sie etwas anderes verlangt.`,
    'Kein Deutsch in Bezeichnungen, also kein Layer namens "Hauptschnitt" oder "Rückblende".',
    'Gesprochene Zeilen ("vo") übernimmst du wörtlich in der Sprache des Dialogs und übersetzt sie nie.',
    'Überschriften und Marken des Skripts (Sluglines, "EP 1") bleiben unübersetzt.',
  ],
  [
    'Benennung: Storyboard und Skript müssen sich nebeneinander lesen lassen.',
    `"title" des Akts: zuerst die oberste Marke wörtlich ("EP 1", "EPISODE 2", "FOLGE 1", "ACT I"), dann " — " und ein
     kurzer englischer Titel der Episode oder des Akts, z. B. "EP 1 — Room 347". Reicht eine Episode über mehrere
     Teile des Skripts, trägt ihr Akt in jedem dieselbe Marke. Ohne jede Marke: "ACT 1 — " und der englische Titel.`,
    `"subtitle" des Akts: die Szenenspanne und die erste Slugline der Sequenz. Hat das Skript keine Szenennummern, zählst
     du selbst durch (Sc. 1, Sc. 2 …).`,
    `"name" des Layers: die englische Rolle der Spur, auf Wunsch mit der Szene, die sie abdeckt. Die Standardrollen sind
     A "Main line", B "POV / Helmet-cam", C "Flashback / Memory", D "Inserts / Cutaways". Nie deutsch; der Buchstabe der
     Spur steht in "lt" und "title".`,
    `"code" des Shots: kurz, englisch, in GROSSBUCHSTABEN, höchstens 20 Zeichen, gern mit der Szenennummer vorweg, z. B.
     "S01 · ROOFTOPS" oder "S03 · MONITOR CU".`,
    'Dieselbe Szenenzählung läuft durch "subtitle" des Akts, "name" des Layers und "code" des Shots.',
    `"sceneNum" des Shots ist Pflicht: die Nummer der Drehbuchszene, aus der er stammt, als Zahl. Hat das Skript eigene
     Szenennummern, gelten sie, sonst zählst du ab 1. Im Zweifel ist es die Szene, in der die beschriebene Handlung
     steht.`,
  ],
  ['Codes sind knapp und filmisch, z. B. "DARK FOREST", "MASK CU", "BOOT IMPACT".'],
];

const ruleText = ([rule, ...details]: readonly string[]): string =>
  [`- ${oneLine(rule)}`, ...details.map((detail) => `  - ${oneLine(detail)}`)].join('\n');

/** What every built-in director style ends with: the object a script breakdown has to answer with, and how to fill it. */
export const SCHEMA_INSTRUCTION = `
WICHTIG — OUTPUT-FORMAT:
Antworte AUSSCHLIESSLICH mit validem JSON in EXAKT diesem Schema:

${JSON.stringify(TEMPLATE, null, 2)}

REGELN:
${RULES.map(ruleText).join('\n')}
${COVERAGE_RULE}
${CINE_PROMPT_RULE_IMPORT}

KEIN MARKDOWN, KEIN PROSA-PREFIX. NUR JSON.
`;
