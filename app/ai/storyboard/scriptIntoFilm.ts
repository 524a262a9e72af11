import { messageOf, refuse, type Answer } from '../../core/answers.ts';
import { isDict } from '../../core/values.ts';
import { forgetAside, keepAside, keptAside, printOf } from '../../files/keptAside.ts';
import { listScenes, type ScriptPart } from '../../intake/script/script-chunker.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Act } from '../../project/records.ts';
import { impliesLook } from '../scriptLook.ts';
import { breakDown, joinedParts, partsOfScript, unread, type Parts } from './breakDown.ts';
import { generateStoryboard, isForOpenai, type BreakdownOrder } from './index.ts';
import { hasLook, storyIntoFilm, type Story } from './intoFilm.ts';
import { normalizeStoryboard } from './normalize.ts';

/** A script becomes shots of a film that is there already, for whoever has no page to read it on. */

export type ScriptOrder = Omit<BreakdownOrder, 'scriptText' | 'place' | 'signal'> & { script: string };

export type ScriptPlan = {
  order: ScriptOrder;
  parts: ScriptPart[];
  made: Parts;
  /** The parts that are still to be paid for, by their indexes. */
  missing: number[];
  /** How often a model is asked: for each of them, and for the look of a film that has none. */
  calls: number;
};

/** Only one service is asked for the look, and its key comes with the order or not at all. */
const isLookAsked = ({ model = '' }: ScriptOrder): boolean => !isForOpenai(model);

/**
 * Where the parts wait that have been read and are in no film yet. Whoever cuts the film meanwhile may give it another cut
 * style, and must not pay for them again.
 */
const asideOf = (folder: string, { apiKey: _, styles: __, cutStyle: ___, ...order }: ScriptOrder) => ({
  folder,
  kind: 'script-import',
  source: printOf(order.script),
  print: printOf(JSON.stringify(order)),
});

/** What reading a script comes to, before anything is paid for. */
export async function planScript(folder: string, order: ScriptOrder): Promise<ScriptPlan> {
  const parts = partsOfScript(order);
  const made = unread(parts);
  const kept = await keptAside(asideOf(folder, order));
  made.storyboards = parts.map((_, index) => (isDict(kept[index]) ? normalizeStoryboard(kept[index]) : null));
  const missing = [...parts.keys()].filter((index) => !made.storyboards[index]);
  const writesLook = isLookAsked(order) && impliesLook(order.script) && !hasLook(await loadProject(folder));
  return { order, parts, made, missing, calls: missing.length + Number(writesLook) };
}

export type ScriptImported = {
  addedActs: number;
  shots: number;
  isReplaced: boolean;
  /** The parts that could not be read, each by its scenes. */
  missing: string[];
  /** Why the first of them could not; empty when it was stopped. */
  reason: string;
};

type Into = Pick<Story, 'isReplacing'> & {
  /**
   * For whoever may be gone by the end, and would ask for all of it again: what was read then waits for the next call, as
   * what was read of a script that breaks off does, and is in no film until then.
   */
  isWholeOrNothing?: boolean;
};

type Run = {
  /** No further part is read. */
  stopped: AbortSignal;
  /** Ends the part in hand, which is paid for all the same; unless told, that ends with the others. */
  inHand?: AbortSignal;
  /** The film is being left: all that was read is written at once. */
  signal: AbortSignal;
  onPart?(done: number, total: number): void;
};

const NO_SCENES = 'The storyboard generator returned no scenes — check the model and the script.';
const KEPT = 'What was read is kept: import the same script in the same way again, and only the rest is paid for.';

/** With the heading it begins at: where a script prints no numbers, they are those of the text that was chosen from it. */
function nameOfPart({ numbers, text }: ScriptPart, index: number): string {
  const place = numbers ? `scene ${[...new Set(numbers)].join('–')}` : `part ${index + 1}`;
  const [first] = listScenes(text);
  return first ? `${place} (${first.slug})` : place;
}

/**
 * Reads a script part by part, and puts all that could be read into the film. Only a whole script takes the place of the
 * acts that are there; of one that breaks off the parts go behind them.
 */
export async function scriptIntoFilm(
  web: ModelWeb,
  folder: string,
  { order, parts, made, missing }: ScriptPlan,
  { isReplacing, isWholeOrNothing }: Into,
  { stopped, inHand = stopped, signal, onPart }: Run,
): Promise<Answer<ScriptImported>> {
  const { script, ...wish } = order;
  const aside = asideOf(folder, order);
  const reading = breakDown(parts, missing, made, async (part) => {
    stopped.throwIfAborted();
    return { ok: true, ...(await generateStoryboard(web, { ...wish, ...part, signal: inHand })) };
  });
  let done = parts.length - missing.length;
  for await (const index of reading) {
    if (!made.storyboards[index]) break;
    await keepAside(aside, made.storyboards);
    done += 1;
    onPart?.(done, parts.length);
    if (stopped.aborted) break;
  }

  const reason = stopped.aborted ? '' : made.error;
  const storyboard = joinedParts(made);
  if (!storyboard.acts.length) return refuse(reason || NO_SCENES);
  const lacking = parts.flatMap((part, index) => (made.storyboards[index] ? [] : [nameOfPart(part, index)]));
  if (isWholeOrNothing && (lacking.length || stopped.aborted)) return refuse(`${reason || 'It was stopped.'} ${KEPT}`);
  const isReplaced = isReplacing && !lacking.length;
  const story: Story = { storyboard, scriptText: script, isReplacing: isReplaced, keepsName: true };
  const apiKey = isLookAsked(order) ? order.apiKey : '';
  const answer = await storyIntoFilm(web, folder, story, { apiKey, signal }).catch((error: unknown) => refuse(`${messageOf(error)} ${KEPT}`));
  if (!answer.ok) return answer;
  await forgetAside(aside);
  const shots = boardShots({ acts: storyboard.acts as unknown as Act[] }).length;
  return { ok: true, addedActs: storyboard.acts.length, shots, isReplaced, missing: lacking, reason };
}
