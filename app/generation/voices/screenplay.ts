import { refuse, type Answer } from '../../core/answers.ts';
import { isNarratorsName, isSpeaker, namedLine } from '../../film/speech/dialogue.ts';
import { isSceneHeading } from '../../intake/script/scenes.ts';
import { withoutChangeMarks } from '../../intake/script/scriptClean.ts';
import type { Character, VoiceLine } from '../../project/records.ts';
import type { NarrationBlock } from './types.ts';

/** Reads from a screenplay which of its lines are spoken, without asking anybody. */

/** A name that opens a speech is known by its mark in parentheses: titles stand in capitals too. */
const MARK = /\(\s*(v\.?\s*o\.?|o\.?\s*[sc]\.?|off|cont['’]?d|forts\.?)\s*[,)]/i;
/** Narrators are never seen, and need none. */
const hasMark = (name: string): boolean => MARK.test(name) || isNarratorsName(name);
function isCue(text: string): boolean {
  const name = text.endsWith(':') ? text.slice(0, -1).trimEnd() : text;
  // Who is heard may stand in the middle of an action, and a list of the cast names the narrator as well.
  return (MARK.test(text) && !/\)[^(]*\p{Ll}[^(]*$/u.test(text)) || (isNarratorsName(name) && (name !== text || name === name.toUpperCase()));
}

/** "Fade away, then" is said by somebody: an instruction to the editor stands in capitals, or ends with a colon. */
const TRANSITION = /^(?:FADE|CUT TO|CUT(?=:)|SMASH|DISSOLVE|MATCH)\b[^\p{Ll}]*(?:$|:)|^(?:[Ff]ade|[Cc]ut|[Ss]mash|[Dd]issolve|[Mm]atch)\b[^.!?]*:$/u;
const PAGE_BREAK = /^(\(more\)|\d+(\.\s*)?$)/i;
/** How something is said, also where it goes on in the next line. */
const REMARK = /^(?:\([^)]*\)|\[[^\]]*\])$/;
const OPENS_REMARK = /^(?:\([^)]*|\[[^\]]*)$/;

type Cast = readonly Pick<Character, 'name'>[];

/** Many leave the colon out where there is a mark: "MARA (V.O.) Wait." */
const withColon = (text: string): string =>
  text.replace(/^([^\p{Ll}:]{1,60}\([^)]{0,60}\))(?:\s*[–—-])?\s+(?=["“„»«]?\p{Lu}[^(]*\p{Ll})/u, (whole, name: string) => (MARK.test(name) ? `${name}: ` : whole));

/** A speech may begin beside its name, and how it is said may stand between them: "MARA (V.O.): (softly) Wait." */
const besideName = (text: string, cast: Cast): VoiceLine | undefined =>
  namedLine(withColon(text).replace(/:\s*(?:\([^)]{0,200}\)|\[[^\]]{0,200}\])\s*/, ': ').trim(), (name) => hasMark(name) || isSpeaker(cast)(name));

/** Those that are spoken hold a name and its first words. */
type Kind = 'empty' | 'cue' | 'spoken cue' | 'spoken name' | 'page break' | 'heading' | 'transition' | 'remark' | 'words';

function kindOf(line: string, cast: Cast): Kind {
  const text = line.trim();
  if (!text) return 'empty';
  const beside = besideName(text, cast);
  if (beside && hasMark(beside.speaker)) return 'spoken cue';
  if (isCue(text)) return 'cue';
  if (PAGE_BREAK.test(text)) return 'page break';
  if (isSceneHeading(text)) return 'heading';
  if (TRANSITION.test(text)) return 'transition';
  if (REMARK.test(text)) return 'remark';
  return beside ? 'spoken name' : 'words';
}

function kindsOf(lines: readonly string[], cast: Cast): Kind[] {
  const kinds = lines.map((line) => kindOf(line, cast));
  for (const [start, line] of lines.entries()) {
    if (kinds[start] !== 'words' || !OPENS_REMARK.test(line.trim())) continue;
    let end = start + 1;
    while (kinds[end] === 'words' && !/[)\]]/.test(lines[end]!)) end++;
    if (kinds[end] === 'words' && REMARK.test(said(lines.slice(start, end + 1)))) kinds.fill('remark', start, end + 1);
  }
  let isBelow = false;
  return kinds.map((kind) => {
    // Below a name on a line of its own a colon is just that.
    if (isBelow && kind === 'spoken name') return 'words';
    if (ENDS_SPEECH.includes(kind)) isBelow = kind === 'cue';
    return kind;
  });
}

/** Without the marks of changes, and without what Markdown and Fountain make bold, or it would be read out. */
export const linesOf = (script: string): string[] =>
  withoutChangeMarks(script.normalize().replace(/(?<![\p{L}\d*])(\*{1,3})(?=\S)([^*\n]*[^*\s])\1/gu, '$2')).split(/\r?\n/);

export const mayBeSpoken = (line: string): boolean => ['words', 'spoken cue', 'spoken name'].includes(kindOf(line, []));

/** A name that opens a speech has no mark where it is heard in the picture. */
const UNMARKED = /^(?=.{1,40}$)[^\p{Ll}]*\p{Lu}[^\p{Ll}]*(?<![.!?…,;–-])$/u;
const isName = (text: string, cast: Cast): boolean => UNMARKED.test(text) || (text.endsWith(':') && isSpeaker(cast)(text.slice(0, -1)));

const nameIn = (cue: string): string => cue.replace(/\(.*|:.*/, '').trim();

type Written = Kind | 'name';

/** What stands on each line, without the empty ones that the end of a page has left. */
const writtenIn = (lines: readonly string[], kinds: readonly Kind[]): Written[] =>
  lines.flatMap((line, at): Written[] => {
    const kind = kinds[at]!;
    if (kind === 'empty' && [kinds[at - 1], kinds[at + 1]].includes('page break')) return [];
    return [kind === 'words' && UNMARKED.test(line.trim()) ? 'name' : kind];
  });

const CUES: readonly Written[] = ['cue', 'spoken cue'];
const OPENS_SPEECH: readonly Written[] = [...CUES, 'name', 'spoken name'];
const ENDS_SPEECH: readonly Written[] = [...OPENS_SPEECH, 'empty', 'heading', 'transition'];
const IS_TEXT: readonly (Written | undefined)[] = [...OPENS_SPEECH, 'words', 'remark'];

/** Whether empty lines set the speech below a marked name apart; nothing where it tells neither way. */
function isSpeechApart(written: readonly Written[], cue: number): boolean | undefined {
  const above = written[cue - 1];
  const rest: Written[] = [...written.slice(cue + 1), 'empty'];
  const end = rest.findIndex((kind) => ENDS_SPEECH.includes(kind));
  if (above === 'empty') return true;
  if (rest[end] !== 'empty') return OPENS_SPEECH.includes(rest[end]!) ? false : undefined;
  const next = rest.slice(end).find((kind) => kind !== 'empty');
  if (IS_TEXT.includes(next)) return true;
  // Scenes stand apart in any text.
  return IS_TEXT.includes(above) ? false : undefined;
}

/**
 * Text that was copied from a PDF has empty lines at most below its title, between its scenes and where a page ends.
 * Nothing in it tells speech from action.
 */
function hasParagraphs(lines: readonly string[], kinds: readonly Kind[]): boolean {
  const written = writtenIn(lines, kinds);
  const speeches = written.flatMap((kind, at) => (CUES.includes(kind) ? (isSpeechApart(written, at) ?? []) : []));
  if (speeches.length) return speeches.filter(Boolean).length * 2 > speeches.length;

  const scenes = written.filter((kind) => kind === 'heading').length;
  const begin = scenes ? written.indexOf('heading') : written.findIndex((kind) => kind !== 'empty');
  /** Empty lines that stand before text and no scene. */
  const breaks = written.filter((kind, at) => at > begin && kind === 'empty' && IS_TEXT.includes(written[at + 1])).length;
  return breaks >= Math.max(1, scenes);
}

export type Speech = { speaker: string; lines: { number: number; words: string }[] };

/**
 * The speeches, each with its name and the numbers of its lines. Below a marked name everything is spoken up to the next
 * empty line, across a page too; elsewhere only what a reader has `named`, who alone is believed where a text has no
 * paragraphs. Beside a marked name there is no doubt.
 */
export function speechesIn(lines: readonly string[], cast: Cast, named?: ReadonlySet<number>): Speech[] {
  const kinds = kindsOf(lines, cast);
  const isDense = named !== undefined && !hasParagraphs(lines, kinds);
  const speeches: Speech[] = [];
  let isMarked = false;
  const open = (speaker: string): Speech => {
    const speech = { speaker, lines: [] };
    speeches.push(speech);
    return speech;
  };
  let speech = open('');
  for (const [number, kind] of kinds.entries()) {
    const words = lines[number]!.trim();
    const isNamed = named?.has(number);
    if (kind === 'cue') {
      speech = open(nameIn(words));
      isMarked = !isDense;
    } else if (kind === 'spoken cue' || (kind === 'spoken name' && isNamed)) {
      speech = open(nameIn(words));
      speech.lines.push({ number, words: besideName(words, cast)!.line });
      isMarked = !isDense && kind === 'spoken cue';
    } else if (ENDS_SPEECH.includes(kind)) {
      speech = open('');
      isMarked = false;
    } else if (kind === 'words') {
      const isFirst = number === 0 || ['empty', 'heading', 'transition', 'page break'].includes(kinds[number - 1]!);
      const mayOpen = isDense ? !isNamed : isFirst && !isMarked;
      if (mayOpen && isName(words, cast)) speech = open(nameIn(words));
      else if (isMarked || isNamed) speech.lines.push({ number, words });
    }
  }
  return speeches.filter((one) => one.lines.length);
}

/** Some lines as one text. */
export const said = (lines: readonly string[]): string => lines.join(' ').replace(/\s+/g, ' ').trim();

const NO_PARAGRAPHS =
  'This screenplay has no empty lines between its paragraphs, so the action would be read out too. Put an empty line above each name and below each speech, then try again.';

const NO_NARRATION =
  'No narration (NARRATOR/V.O. lines) found in the screenplay. Write NARRATOR on a line of its own above each text that is to be read aloud.';

/** What a narrator reads aloud of a screenplay, a block for each marked name. */
export function narrationIn(script: string, cast: Cast): Answer<{ blocks: NarrationBlock[] }> {
  const lines = linesOf(script);
  const kinds = kindsOf(lines, cast);
  const speeches = speechesIn(lines, cast);
  // The first line of a speech is one in any text.
  const goOn = speeches.some((speech) => speech.lines.length > 1);
  if (goOn && kinds.includes('heading') && !hasParagraphs(lines, kinds)) return refuse(NO_PARAGRAPHS);
  const blocks = speeches.map(({ speaker, lines: spoken }) => ({ speaker: speaker || 'NARRATOR', text: said(spoken.map(({ words }) => words)) }));
  return blocks.length ? { ok: true, blocks } : refuse(NO_NARRATION);
}
