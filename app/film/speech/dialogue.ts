import { asText, oneLine } from '../../core/values.ts';
import { normalizeSpeaker, personCalled } from '../../project/names.ts';
import type { Character, Loose, Shot, VoiceLine } from '../../project/records.ts';

/** A row without a speaker is the narrator's. */
const NARRATOR = 'NARRATOR';
export const MOST_LINES = 12;

export type Spoken = Pick<Shot, 'vo' | 'voSpeaker' | 'voLines'>;

const wordsOf = (rows: readonly VoiceLine[]): string => rows.map(({ line }) => line).join('\n');

/**
 * The rows of a shot in which several people speak. Some tools change `vo` alone, so the rows
 * count only while they say the same.
 */
export function voDialogueOf({ vo, voSpeaker, voLines }: Loose<Spoken>): VoiceLine[] | undefined {
  if (!Array.isArray(voLines) || voLines.length < 2 || voLines.length > MOST_LINES) return undefined;
  const rows = voLines.map((row) => ({ speaker: asText(row?.speaker).trim(), line: asText(row?.line).trim() }));
  const agree =
    rows.every(({ line }) => line) &&
    wordsOf(rows) === asText(vo).trim() &&
    rows[0]!.speaker === asText(voSpeaker).trim();
  return agree ? rows : undefined;
}

/** A dialogue as people write it: one row for each line, "NAME: words". */
export const dialogueText = (rows: readonly VoiceLine[]): string =>
  rows.map(({ speaker, line }) => `${speaker || NARRATOR}: ${oneLine(line)}`).join('\n');

/** "NAME: words" opens a row; whatever else is written, "5:30" as well, goes on with the row before it. */
function rowsIn(text: string, isName: (speaker: string) => boolean = () => true): VoiceLine[] {
  const rows: VoiceLine[] = [];
  for (const written of text.split('\n').map((line) => oneLine(line))) {
    if (!written) continue;
    const [, name = '', words = ''] = /^([^:]{1,60}?)\s*:(?!(?<=\d:)\d)\s*(.+)$/u.exec(written) ?? [];
    const [speaker, line] = name && isName(name) ? [name, words] : ['', written];
    const last = rows.at(-1);
    if (speaker || !last) rows.push({ speaker, line });
    else last.line += ` ${line}`;
  }
  return rows;
}

export const parseVoDialogue = (text: string): VoiceLine[] => rowsIn(text).slice(0, MOST_LINES);

/** How many rows of a written dialogue a shot has no room for. */
export const rowsTooMany = (text: string): number => Math.max(0, rowsIn(text).length - MOST_LINES);

/** What a shot says whose lines these are. */
export function spokenBy(lines: readonly VoiceLine[]): Spoken {
  const rows = lines.map(({ speaker, line }) => ({ speaker: speaker.toUpperCase() === NARRATOR ? '' : speaker, line }));
  const isDialogue = rows.length > 1 && rows.length <= MOST_LINES;
  return { vo: wordsOf(rows), voSpeaker: rows[0]?.speaker ?? '', voLines: isDialogue ? rows : undefined };
}

/** What a written dialogue makes of a shot. */
export const spokenIn = (text: string): Spoken => spokenBy(parseVoDialogue(text));

/**
 * Takes the names of speakers out of lines that came from elsewhere, or they would be read out. There a colon may be just
 * that: only the cast speaks, and whoever is written in capitals.
 */
export function nameSpeakers(shots: readonly Spoken[], cast: readonly Character[]): void {
  const isName = (speaker: string): boolean => {
    // How something is said may stand behind the name: "MARA (softly)".
    const name = speaker.replace(/\([^)]*\)/g, '').trim();
    const isInCapitals = /\p{Lu}/u.test(name) && name === name.toUpperCase();
    return isInCapitals || /^(?:narrator|erzähler(?:in)?)$/i.test(name) || Boolean(personCalled(cast, speaker));
  };
  for (const shot of shots) {
    if (shot.voLines) continue;
    // A name may stand on a line of its own.
    const text = shot.vo.replace(/^([^:\n]{1,60}):\s*\n/gm, (line, name: string) => (isName(name) ? `${name}: ` : line));
    const rows = rowsIn(text, isName);
    const isTold = !shot.voSpeaker || normalizeSpeaker(shot.voSpeaker) === normalizeSpeaker(rows[0]?.speaker ?? '');
    if (isTold && rows.length <= MOST_LINES && rows.some(({ speaker }) => speaker)) Object.assign(shot, spokenBy(rows));
  }
}
