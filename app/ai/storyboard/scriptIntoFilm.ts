import { isDeepStrictEqual } from 'node:util';
import { messageOf, refuse, type Answer } from '../../core/answers.ts';
import { isGivenUp, onceMoreInVain, reasonIn } from '../../files/keptAside.ts';
import { listScenes, type ScriptPart } from '../../intake/script/script-chunker.ts';
import { wouldFailAny } from '../../llm/failures.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Film } from '../../project/films.ts';
import type { Act } from '../../project/records.ts';
import type { Manner } from '../types.ts';
import { forgetBegun, goOnWith, keepBegun, storyboardsIn } from './begun.ts';
import { bibleIn } from './bible.ts';
import { breakDown, joinedParts, partsOfScript, unread, type Parts } from './breakDown.ts';
import { generateStoryboard, isForOpenai, type BreakdownOrder } from './index.ts';
import { aloneWithScript, behindTold, countInFilm, lacksLook, oneStoryAtATime, refuseOrder, storyIntoFilm, unlessWorkedOn, type Story } from './intoFilm.ts';

/** A script becomes shots of a film that is there already, for whoever has no page to read it on. */

/** What is left open is as it was when the script was begun, through whichever door that was. */
export type ScriptOrder = Pick<BreakdownOrder, 'apiKey' | 'model' | 'cutStyle' | 'styles'> & Partial<Manner> & {
  script: string;
  /** The director style for a script that nobody has begun. */
  usualPrompt: string;
};

export type ScriptPlan = {
  order: ScriptOrder;
  manner: Manner;
  parts: ScriptPart[];
  made: Parts;
  /** What stands aside for each part. */
  kept: unknown[];
  /** The parts that are still to be paid for, by their indexes. */
  missing: number[];
  /** How often a model is asked: for each of them, and for the look of a film that has none. */
  calls: number;
  /** How many times the script is in the film already. */
  inFilm: number;
};

/** Only one service is asked for the look, and its key comes with the order or not at all. */
const isLookAsked = ({ model = '' }: ScriptOrder): boolean => !isForOpenai(model);

/** What reading a script comes to, before anything is paid for. */
export async function planScript(folder: string, order: ScriptOrder): Promise<ScriptPlan> {
  const { manner, answers: kept } = await goOnWith(folder, order.script, order, { systemPrompt: order.usualPrompt });
  const parts = partsOfScript({ ...manner, script: order.script });
  const made = { ...unread(parts), storyboards: storyboardsIn(parts, kept) };
  const missing = [...parts.keys()].filter((index) => !made.storyboards[index] && !isGivenUp(kept[index]));
  const writesLook = isLookAsked(order) && (await lacksLook(folder, order.script));
  return { order, manner, parts, made, kept, missing, calls: missing.length + Number(writesLook), inFilm: await countInFilm(folder, order.script) };
}

export type ScriptImported = {
  addedActs: number;
  shots: number;
  isReplaced: boolean;
  /** The parts that could not be read, each by its scenes and with the reason. */
  leftOut: string[];
};

/** What is said of a script that came into the film otherwise than it was wished for. */
export const oddlyImported = ({ leftOut, isReplaced }: ScriptImported, isReplacing: boolean): string =>
  [
    ...(leftOut.length
      ? [
          `Failed twice, and is not in the film: ${leftOut.join(' ')}`,
          'All else is. To try again, import the text of these scenes alone: the whole script would be paid for and brought in a second time.',
        ]
      : []),
    behindTold({ isReplacing, isReplaced, isWhole: !leftOut.length }),
  ].filter(Boolean).join(' ');

type Run = {
  /** No further part is read, and nothing goes into the film. */
  stopped: AbortSignal;
  /** Ends what is in hand, which is paid for all the same; unless told, that ends with the others. */
  inHand?: AbortSignal;
  onPart?(done: number, total: number): void;
};

type Into = Pick<Story, 'isReplacing'>;

const BROUGHT = 'This script has come into the film meanwhile, so nothing was ordered. Ask again to bring all of it once more.';
const BEGUN_ANEW = 'This script was begun anew in another way meanwhile, so nothing was ordered. Ask again to go on with that.';
const NO_SCENES = 'The storyboard generator returned no scenes — check the model and the script.';

/** Told with each refusal, so that nobody pays for all of it again. */
export const keptTold = (read: number, parts: number): string =>
  read
    ? `What was read is kept (${read} of ${parts} part${parts === 1 ? '' : 's'}): import the same script in the same way again, and only the rest is paid for.`
    : 'None of the script was read.';

/** With the heading it begins at: where a script prints no numbers, they are those of the text that was chosen from it. */
function nameOfPart({ numbers, text }: ScriptPart, index: number): string {
  const place = numbers ? `scene ${[...new Set(numbers)].join('–')}` : `part ${index + 1}`;
  const [first] = listScenes(text);
  return first ? `${place} (${first.slug})` : place;
}

/**
 * Reads a script part by part, and puts it into the film once nothing of it is left to read. What was read of a script that
 * breaks off waits for the next call, which would bring it a second time if it were in the film by then. Only a whole
 * script takes the place of the acts that are there; one that lacks a part goes behind them.
 */
export const scriptIntoFilm = (
  web: ModelWeb,
  film: Film,
  plan: ScriptPlan,
  into: Into,
  { stopped, inHand = stopped, onPart }: Run,
): Promise<Answer<ScriptImported>> =>
  oneStoryAtATime(film, ({ signal }) =>
    aloneWithScript(film, plan.order.script, async () => {
      // Whoever has asked may be gone before the part in hand has come, and the film be left then.
      const run = { stopped: AbortSignal.any([stopped, signal]), inHand: AbortSignal.any([inHand, signal]), onPart };
      const now = await planScript(film.folder, plan.order);
      if (now.inFilm > plan.inFilm) return refuse(BROUGHT);
      // Something else, or more, would be paid for than was agreed to.
      const isAsAgreed = isDeepStrictEqual(now.manner, plan.manner) && now.missing.length <= plan.missing.length;
      return isAsAgreed ? readInto(web, film, now, into, run) : refuse(BEGUN_ANEW);
    }),
  );

type Reading = Run & Required<Pick<Run, 'inHand'>>;

const countRead = ({ storyboards }: Parts): number => storyboards.filter(Boolean).length;

/** Reads what is missing, and keeps each part aside at once. Answers what would meet all further parts too, if anything does. */
async function readMissing(web: ModelWeb, folder: string, plan: ScriptPlan, { stopped, inHand, onPart }: Reading): Promise<string | undefined> {
  const { order, manner, parts, made, kept, missing } = plan;
  let isFutile = false;
  const reading = breakDown(parts, missing, made, async (part, index) => {
    stopped.throwIfAborted();
    const lost = await refuseOrder(folder);
    isFutile = lost !== null;
    if (lost) return lost;
    try {
      return { ok: true, ...(await generateStoryboard(web, { ...order, ...manner, ...part, signal: inHand })) };
    } catch (error) {
      isFutile = wouldFailAny(error);
      if (!isFutile) kept[index] = onceMoreInVain(kept[index], messageOf(error));
      throw error;
    }
  });
  for await (const index of reading) {
    if (isFutile) return made.error;
    const storyboard = made.storyboards[index];
    if (storyboard) kept[index] = storyboard;
    await keepBegun(folder, order.script, manner, kept);
    if (storyboard) onPart?.(countRead(made), parts.length);
    if (stopped.aborted) break;
  }
  return undefined;
}

async function readInto(web: ModelWeb, film: Film, plan: ScriptPlan, { isReplacing }: Into, run: Reading): Promise<Answer<ScriptImported>> {
  const { folder } = film;
  const { order, manner, parts, made, kept } = plan;
  const mayReplace = await unlessWorkedOn(film);
  const obstacle = await readMissing(web, folder, plan, run);

  const refuseFor = (reason: string) => refuse(`${reason} ${keptTold(countRead(made), parts.length)}`);
  const hasLeft = () => (run.stopped.aborted ? refuseFor('It was stopped.') : null);
  const left = hasLeft();
  if (left) return left;
  if (obstacle !== undefined) return refuseFor(obstacle);
  const lacking = [...parts.keys()].filter((index) => !made.storyboards[index]);
  const told = (index: number): string => `${nameOfPart(parts[index]!, index)}: ${reasonIn(kept[index])}`;
  const worthAnother = lacking.filter((index) => !isGivenUp(kept[index]));
  if (worthAnother.length) return refuseFor(`Nothing is in the film yet. Could not be read: ${worthAnother.map(told).join(' ')}`);
  const leftOut = lacking.map(told);
  const storyboard = joinedParts(made);
  if (!storyboard.acts.length) {
    // Whoever tries again hopes for better answers.
    await forgetBegun(folder, order.script);
    return refuse(leftOut.join(' ') || NO_SCENES);
  }

  const bible = bibleIn(manner.additionalContext);
  const story: Story = { storyboard, scriptText: order.script, isReplacing: isReplacing && !leftOut.length, bible, keepsName: true, mayReplace };
  const apiKey = isLookAsked(order) ? order.apiKey : '';
  const answer = await storyIntoFilm(web, folder, story, { apiKey, signal: run.inHand, hasLeft }).catch((error: unknown) => refuseFor(messageOf(error)));
  if (!answer.ok) return answer;
  await forgetBegun(folder, order.script);
  const shots = boardShots({ acts: storyboard.acts as unknown as Act[] }).length;
  return { ok: true, addedActs: storyboard.acts.length, shots, isReplaced: answer.isReplaced, leftOut };
}
