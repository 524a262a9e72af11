/*
 * Asks a language model for the spoken line of each storyboard shot and matches the answers to the
 * shots by number. Shots go out numbered from 1, and the `i` of an answer leads back to the shot's
 * id, so neither the order nor gaps in the answer matter. An answer without a list throws; a
 * single unusable row is dropped.
 */
import { callSimple } from '../../llm/claude.ts';
import { MODELS } from '../../llm/claudeModels.ts';
import { jsonWithin } from '../../llm/modelJson.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { cutText, isDict, oneLine, readNumber, valueAt } from '../../core/values.ts';
import { nameSpeakers, type Spoken } from '../../film/speech/dialogue.ts';
import type { Project, Shot } from '../../project/records.ts';

const INSTRUCTION = oneLine(`You are a screenwriter writing the spoken track of a film from its storyboard. For each numbered shot
  (a visual description), write the SPOKEN line for that moment — narration OR character dialogue — that tells the story the way it
  unfolds. Keep each line short (subtitle length, ≤ ~140 chars). Use the project's language. Reply ONLY with a JSON array like
  [{"i":1,"vo":"...","speaker":"NARRATOR or a character name"}], one object per shot, same order. Use "" for purely visual shots
  with nothing spoken.`);

/** Has a model write what is said in each of these shots; those that it leaves out are not in the answer. */
export async function writeLines(
  web: ModelWeb,
  { name, characters }: Pick<Project, 'name' | 'characters'>,
  shots: readonly Shot[],
  call: { apiKey: string; signal: AbortSignal },
): Promise<Map<string, Spoken>> {
  const cast = characters.map((character) => `${character.name}: ${character.description}\n`);
  // A shot without a description is shown by its code.
  const board = shots.map(({ desc, code }, index) => `${index + 1}. ${desc.slice(0, 240) || code}`);
  // Room for the answer grows with the shots: 10 get 1000 tokens, and from 225 on the cap of
  // 16,000 holds.
  const { text } = await callSimple(web, {
    ...call,
    model: MODELS['claude-haiku-4'].id,
    systemPrompt: INSTRUCTION,
    userMessage: `PROJECT: ${name}\n${cast.length ? `CHARACTERS:\n${cast.join('')}` : ''}\nSHOTS:\n${board.join('\n')}`,
    maxTokens: Math.min(16_000, 300 + 70 * shots.length),
  });
  const read = jsonWithin(text, '[]');
  // Some put the list into a record.
  const rows = isDict(read) ? Object.values(read).find(Array.isArray) : read;
  if (!Array.isArray(rows)) throw new Error('Could not parse the AI subtitle response. Try again.');
  return new Map(
    rows.flatMap((row): [string, Spoken][] => {
      // Back from 1-based to an index: 3 finds `shots[2]`, while 0 or a number past the end finds
      // nothing and the row is dropped.
      const shot = shots[Math.trunc(readNumber(valueAt(row, 'i'))) - 1];
      const vo = valueAt(row, 'vo');
      if (!shot || typeof vo !== 'string') return [];
      const said: Spoken = { vo: vo.trim(), voSpeaker: cutText(valueAt(row, 'speaker')) };
      // Called for what it does to `said` itself; its result isn't used.
      nameSpeakers([said], characters);
      return [[shot.id, said]];
    }),
  );
}
