import { refuse, type Answer } from '../../core/answers.ts';
import { isSceneHeading } from '../../intake/script/scenes.ts';
import type { NarrationBlock } from './types.ts';

/** Reads from a screenplay which of its lines are spoken, without asking anybody. */

/** A name that opens a speech is known by its mark in parentheses: titles stand in capitals too. */
const MARK = /\(\s*(v\.?\s*o\.?|o\.?\s*s\.?|cont['’]?d|forts)\s*\)/i;
/** Narrators are never seen, and need none. */
const NARRATOR = /^(?:NARRATOR|ERZ(?:Ä|AE)HLER(?:IN)?|VOICE[- ]?OVER)\s*:?$/;
const isCue = (text: string): boolean => MARK.test(text) || NARRATOR.test(text);

/** "Fade away, then" is said by somebody: an instruction to the editor stands in capitals, or ends with a colon. */
const TRANSITION = /^(?:FADE|CUT TO|CUT:|SMASH|DISSOLVE|MATCH)\b[^\p{Ll}]*$|^(?:[Ff]ade|[Cc]ut|[Ss]mash|[Dd]issolve|[Mm]atch)\b[^.!?]*:$/u;
const PAGE_BREAK = /^(\(more\)|\d+(\.\s*)?$)/i;
/** How something is said, also where it goes on in the next line. */
const REMARK = /^(?:\([^)]*\)|\[[^\]]*\])$/;
const OPENS_REMARK = /^(?:\([^)]*|\[[^\]]*)$/;

type Kind = 'empty' | 'cue' | 'page break' | 'heading' | 'transition' | 'remark' | 'words';

function kindOf(line: string): Kind {
  const text = line.trim();
  if (!text) return 'empty';
  if (isCue(text)) return 'cue';
  if (PAGE_BREAK.test(text)) return 'page break';
  if (isSceneHeading(text)) return 'heading';
  if (TRANSITION.test(text)) return 'transition';
  return REMARK.test(text) ? 'remark' : 'words';
}

function kindsOf(lines: readonly string[]): Kind[] {
  const kinds = lines.map(kindOf);
  for (const [start, line] of lines.entries()) {
    if (kinds[start] !== 'words' || !OPENS_REMARK.test(line.trim())) continue;
    let end = start + 1;
    while (kinds[end] === 'words' && !/[)\]]/.test(lines[end]!)) end++;
    if (kinds[end] === 'words' && REMARK.test(said(lines.slice(start, end + 1)))) kinds.fill('remark', start, end + 1);
  }
  return kinds;
}

export const linesOf = (script: string): string[] => script.split(/\r?\n/);

export const mayBeSpoken = (line: string): boolean => kindOf(line) === 'words';

/** A name that opens a speech has no mark where it is heard in the picture. */
const UNMARKED = /^(?=.{1,40}$)[^\p{Ll}]*\p{Lu}[^\p{Ll}]*(?<![.!?…,;:–-])$/u;

const nameIn = (cue: string): string => cue.replace(/\(.*|:.*/, '').trim();

type Written = Kind | 'name';

/** What stands on each line, without the empty ones that the end of a page has left. */
const writtenIn = (lines: readonly string[], kinds: readonly Kind[]): Written[] =>
  lines.flatMap((line, at): Written[] => {
    const kind = kinds[at]!;
    if (kind === 'empty' && [kinds[at - 1], kinds[at + 1]].includes('page break')) return [];
    return [kind === 'words' && UNMARKED.test(line.trim()) ? 'name' : kind];
  });

const ENDS_SPEECH: readonly Written[] = ['empty', 'cue', 'name', 'heading', 'transition'];

/** Whether empty lines set the speech below a marked name apart; nothing where it tells neither way. */
function isSpeechApart(written: readonly Written[], cue: number): boolean | undefined {
  const end = written.slice(cue + 1).find((kind) => ENDS_SPEECH.includes(kind));
  if (written[cue - 1] === 'empty' || end === 'empty') return true;
  return end === 'cue' || end === 'name' ? false : undefined;
}

/**
 * Text that was copied from a PDF has empty lines at most below its title, between its scenes and where a page ends.
 * Nothing in it tells speech from action.
 */
function hasParagraphs(lines: readonly string[], kinds: readonly Kind[]): boolean {
  const written = writtenIn(lines, kinds);
  const speeches = written.flatMap((kind, at) => (kind === 'cue' ? (isSpeechApart(written, at) ?? []) : []));
  if (speeches.length) return speeches.filter(Boolean).length * 2 > speeches.length;

  const isScene = (kind: Written, at: number): boolean => kind === 'heading' && !['transition', 'page break'].includes(written[at - 1]!);
  const [first, ...others] = written.flatMap((kind, at) => (isScene(kind, at) ? at : []));
  const isApart = (at: number): boolean => written[at - 1] === 'empty' || written[at + 1] === 'empty';
  if (others.length) return others.filter(isApart).length * 2 >= others.length;

  const isText = (kind: Written): boolean => kind !== 'empty';
  return written.slice(first ?? written.findIndex(isText), written.findLastIndex(isText)).includes('empty');
}

export type Speech = { speaker: string; lines: number[] };

/**
 * The speeches, each with the name above it and the numbers of its lines. Below a marked name everything is spoken up to
 * the next empty line, across a page too; elsewhere only what a reader has `named`, who alone is believed where a text has
 * no paragraphs.
 */
export function speechesIn(lines: readonly string[], named?: ReadonlySet<number>): Speech[] {
  const kinds = kindsOf(lines);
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
    const line = lines[number]!;
    if (kind === 'cue') {
      speech = open(nameIn(line));
      isMarked = !isDense;
    } else if (kind === 'empty' || kind === 'heading' || kind === 'transition') {
      speech = open('');
      isMarked = false;
    } else if (kind === 'words') {
      const isFirst = number === 0 || ['empty', 'heading', 'transition', 'page break'].includes(kinds[number - 1]!);
      const mayOpen = isDense ? !named.has(number) : isFirst && !isMarked;
      if (mayOpen && UNMARKED.test(line.trim())) speech = open(nameIn(line));
      else if (isMarked || named?.has(number)) speech.lines.push(number);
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
export function narrationIn(script: string): Answer<{ blocks: NarrationBlock[] }> {
  const lines = linesOf(script);
  const kinds = kindsOf(lines);
  if (kinds.includes('heading') && !hasParagraphs(lines, kinds)) return refuse(NO_PARAGRAPHS);
  const blocks = speechesIn(lines).map((speech) => ({
    speaker: speech.speaker || 'NARRATOR',
    text: said(speech.lines.map((number) => lines[number]!)),
  }));
  return blocks.length ? { ok: true, blocks } : refuse(NO_NARRATION);
}
