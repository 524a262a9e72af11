import type { NarrationBlock } from './types.ts';

/** Reads from a screenplay which of its lines are spoken, without asking anybody. */

/** A speaker's line is known by a mark in parentheses: titles stand in capitals too. */
const CUE = /\(\s*(v\.?\s*o\.?|o\.?\s*s\.?|cont['’]?d|forts)\s*\)/i;
const SCENE = /^(int\.|ext\.|fade|cut to|cut:|smash|dissolve|match)/i;
const PAGE_BREAK = /^(\(more\)|\d+(\.\s*)?$)/i;
const ACTION =
  /^(slow|wide|medium|close|archival|chaotic|low|series|same|night|day|montage|establishing|pov|aerial|tight|push|pull|pan|tracking|static|over|reverse|two-shot|extreme|handheld|quick|high|insert|behind|sudden|we see|we hear)\b|\b(shot|footage|cuts|angle|frame|push-in)\b[^.!?]{0,70}[:,]/i;
const BRACKETED = /^(\(.*\)|\[.*\])$/;

type Kind = 'empty' | 'cue' | 'page break' | 'description' | 'remark' | 'spoken';

function kindOf(line: string): Kind {
  const text = line.trim();
  if (!text) return 'empty';
  if (CUE.test(text)) return 'cue';
  if (PAGE_BREAK.test(text)) return 'page break';
  if (SCENE.test(text) || ACTION.test(text)) return 'description';
  return BRACKETED.test(text) ? 'remark' : 'spoken';
}

export const linesOf = (script: string): string[] => script.split(/\r?\n/);

export const isSpokenLine = (line: string): boolean => kindOf(line) === 'spoken';

/** A name that opens a speech has no mark where it is heard in the picture. */
const UNMARKED = /^(?=.{1,40}$)[^\p{Ll}]*\p{Lu}[^\p{Ll}]*(?<![.!?…,;:–-])$/u;

const nameIn = (cue: string): string => cue.replace(/\(.*|:.*/, '').trim();

/** The name above the speech that a line belongs to; empty when there is none. */
export function speakerAbove(lines: readonly string[], number: number): string {
  for (let at = number - 1; at >= 0; at--) {
    const [line, kind] = [lines[at]!, kindOf(lines[at]!)];
    if (kind === 'cue') return nameIn(line);
    if (kind === 'empty' || kind === 'description') return '';
    const isFirst = at === 0 || ['empty', 'description', 'page break'].includes(kindOf(lines[at - 1]!));
    if (kind === 'spoken' && isFirst && UNMARKED.test(line.trim())) return nameIn(line);
  }
  return '';
}

type Speech = { cue: string; lines: number[] };

/** The speeches, each with the numbers of its lines. One goes on across a page, and through remarks. */
function speechesIn(lines: readonly string[]): Speech[] {
  const speeches: Speech[] = [];
  let open: Speech | undefined;
  for (const [number, line] of lines.entries()) {
    const kind = kindOf(line);
    if (kind === 'cue') speeches.push((open = { cue: line, lines: [] }));
    else if (kind === 'empty' || kind === 'description') open = undefined;
    else if (kind === 'spoken') open?.lines.push(number);
  }
  return speeches;
}

export const spokenLinesIn = (lines: readonly string[]): number[] => speechesIn(lines).flatMap((speech) => speech.lines);

/** Some lines as one text. */
export const said = (lines: readonly string[]): string => lines.join(' ').replace(/\s+/g, ' ').trim();

export function extractNarrationBlocks(script: string): NarrationBlock[] {
  const lines = linesOf(script);
  return speechesIn(lines)
    .map((speech) => ({
      speaker: nameIn(speech.cue) || 'NARRATOR',
      text: said(speech.lines.map((number) => lines[number]!)),
    }))
    .filter(({ text }) => text);
}
