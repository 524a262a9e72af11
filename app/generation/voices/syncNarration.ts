import { callSimple, type SimpleCall } from '../../llm/claude.ts';
import { MODELS } from '../../llm/claudeModels.ts';
import { jsonWithin } from '../../llm/modelJson.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { cutText, listOrEmpty, nonEmptyTexts, oneLine, readNumber, valueAt } from '../../core/values.ts';
import { spokenBy, type Spoken } from '../../film/speech/dialogue.ts';
import { isSameSpeaker } from '../../film/speech/speakers.ts';
import type { Character, Shot } from '../../project/records.ts';
import { linesOf, mayBeSpoken, said, speechesIn } from './screenplay.ts';

/**
 * Gives the spoken lines of a screenplay to the shots of its film. A model only says which line belongs to which shot,
 * by numbers: the words come from the screenplay, so none is shortened, softened or lost.
 */

/** What one request holds. */
const MOST_SHOTS = 400;
const MOST_CHARACTERS = 40_000;

const INSTRUCTION = oneLine(`You route the spoken lines of a screenplay onto the shots of its film, by line number only. You are
  given (A) the screenplay, every line prefixed by its number and a vertical bar, and (B) the shots in order. A spoken line is one
  whose words are voiced aloud: narrator voice-over or character dialogue. Character-cue lines, scene headings, action and
  description, page numbers, "(MORE)" and "(CONT'D)" are not spoken. Where a name and its words share a line, that line is spoken. Answer with one JSON object:
  {"speakers":["name"],"spoken":[line numbers],"shots":[{"i":1,"lines":[line numbers],"speaker":"NARRATOR"}]}. "speakers" names everybody
  who speaks, each once, as the screenplay writes them. "spoken" holds every spoken line number
  of the whole screenplay in order, complete and each once, whatever the line says. "shots" has one entry per shot in order: "i" is
  the shot's number, counted from 1, "lines" the numbers of the lines it carries, empty for a purely visual shot, "speaker"
  "NARRATOR" for voice-over, else the character's name. Give each line to the shot it fits best, in screenplay order; lines you
  leave unassigned are placed by the system. Numbers and names only, never retype text. Nothing but the JSON object.`);

/** A stretch of the screenplay, by the numbers of its lines. */
type Stretch = { from: number; to: number };

/** Cuts a screenplay into so many stretches of about the same length, and more where one would be too long. */
function stretchesOf(lines: readonly string[], count: number): Stretch[] {
  const total = lines.reduce((sum, line) => sum + line.length + 1, 0);
  const stretches: Stretch[] = [{ from: 0, to: 0 }];
  let length = 0;
  for (const [index, line] of lines.entries()) {
    if (length >= total / count || (length > 0 && length + line.length > MOST_CHARACTERS)) {
      stretches.push({ from: index, to: index });
      length = 0;
    }
    stretches.at(-1)!.to = index + 1;
    length += line.length + 1;
  }
  return stretches;
}

const numbersIn = (value: unknown): number[] => listOrEmpty(value as unknown[]).filter((number): number is number => Number.isInteger(number));

type Routed = {
  /** Everybody who speaks. */
  speakers: string[];
  /** Lines that the model holds for spoken. */
  spoken: number[];
  /** Lines by the place of their shot among those shown. */
  shots: { index: number; speaker: string; lines: number[] }[];
};

const PART = 'This is one part of a longer screenplay: the last shots may belong to what follows.\n\n';

async function route(web: ModelWeb, call: SimpleWish, lines: readonly string[], { from, to }: Stretch, shots: readonly Shot[]): Promise<Routed> {
  const script = lines.slice(from, to).map((line, index) => `${from + index}|${line}`);
  const board = shots.map(({ code, desc }, index) => `${index + 1}. [${code}] ${desc.slice(0, 200)}`);
  const { text } = await callSimple(web, {
    ...call,
    model: MODELS['claude-sonnet-4-6'].id,
    systemPrompt: INSTRUCTION,
    userMessage: `${script.length < lines.length ? PART : ''}SCREENPLAY (numbered lines):\n${script.join('\n')}\n\nSHOTS (in order):\n${board.join('\n')}`,
    maxTokens: Math.min(24_000, 1200 + 40 * shots.length + 4 * script.length),
  });
  const answer = jsonWithin(text);
  const entries = valueAt(answer, 'shots');
  if (!Array.isArray(entries)) throw new Error('Could not parse the AI response. Try again.');
  const spokenHere = (value: unknown): number[] =>
    numbersIn(value).filter((number) => number >= from && number < to && mayBeSpoken(lines[number]!));
  const routed = entries
    .map((entry) => ({
      index: readNumber(valueAt(entry, 'i')) - 1,
      speaker: cutText(valueAt(entry, 'speaker')),
      lines: spokenHere(valueAt(entry, 'lines')),
    }))
    .filter(({ index }) => shots[index]);
  const spoken = spokenHere(valueAt(answer, 'spoken'));
  const speakers = nonEmptyTexts([...listOrEmpty(valueAt(answer, 'speakers')), ...routed.map(({ speaker }) => speaker)]);
  // Some leave the list of all lines out, since the shots hold them.
  return { speakers, spoken: spoken.length ? spoken : routed.flatMap((shot) => shot.lines), shots: routed };
}

type Part = { speaker: string; lines: string[] };

type SimpleWish = Pick<SimpleCall, 'apiKey' | 'signal'>;
/** What each of the shots says, in their order. */
export async function narrationFor(web: ModelWeb, call: SimpleWish, script: string, shots: readonly Shot[], cast: readonly Character[]): Promise<Spoken[]> {
  const lines = linesOf(script);
  const named = new Set<number>();
  const heard = new Set<string>();
  const shotOf = new Map<number, number>();
  const speakers = new Map<number, string>();
  const stretches = stretchesOf(lines, Math.ceil(shots.length / MOST_SHOTS));
  let first = 0;
  for (const [index, stretch] of stretches.entries()) {
    // What is left of the shots must fit into what is left to ask.
    first = Math.max(first, shots.length - (stretches.length - index) * MOST_SHOTS);
    const routed = await route(web, call, lines, stretch, shots.slice(first, first + MOST_SHOTS));
    for (const number of routed.spoken) named.add(number);
    for (const name of routed.speakers) heard.add(name);
    for (const shot of routed.shots) {
      // Where two parts meet, both name a speaker for the same shot: the one counts whose words it says.
      if (shot.lines.length || !speakers.get(first + shot.index)) speakers.set(first + shot.index, shot.speaker);
      for (const number of shot.lines) if (!shotOf.has(number)) shotOf.set(number, first + shot.index);
    }
    // The story goes on where this part of it has ended.
    first = shotOf.get(Math.max(...shotOf.keys())) ?? first;
  }

  const speeches = shots.map((): Part[] => []);
  // Many a speaker is nobody of the cast, and "Remember: no sugar" is said by none of that name.
  const people = [...cast, ...[...heard].map((name) => ({ name }))];
  const spoken = speechesIn(lines, people, named).flatMap((speech) => speech.lines.map((line) => ({ ...line, name: speech.speaker })));
  let current = spoken.map(({ number }) => shotOf.get(number)).find((shot) => shot !== undefined) ?? 0;
  for (const { number, words, name } of spoken) {
    // A line that was given to no shot follows the one before it.
    current = shotOf.get(number) ?? current;
    const own = speeches[current]!;
    const speaker = name || speakers.get(current) || '';
    if (own.length && isSameSpeaker(own.at(-1)!.speaker, speaker)) own.at(-1)!.lines.push(words);
    else own.push({ speaker, lines: [words] });
  }
  return speeches.map((own, index) => {
    const rows = own.map(({ speaker, lines }) => ({ speaker, line: said(lines) }));
    return spokenBy(rows.length ? rows : [{ speaker: speakers.get(index) ?? '', line: '' }]);
  });
}
