/*
 * Lets Claude look at the stills of shots and write a heading for each, up to six stills to a
 * call. `titleShots` first finds the stills, then goes through them batch by batch; `readBatch`
 * sends one batch and gives back an object keyed by the number of a still within it. Headings are
 * written into the caller's `result` as batches finish, keyed by shot id, and shots that got none
 * are listed in `skipped`.
 */
import { cutText, isDict, listOrEmpty, oneLine, textOrEmpty, type Dict } from '../core/values.ts';
import { callSimple } from '../llm/claude.ts';
import { MODELS } from '../llm/claudeModels.ts';
import { isMarked } from '../llm/failures.ts';
import { jsonWithin } from '../llm/modelJson.ts';
import { findStill, stillForModel } from '../llm/stillForModel.ts';
import { SHOT_LIMITS } from '../project/normalForm/shotLimits.ts';
import { refuseOrder } from './storyboard/intoFilm.ts';
import type { TitleWish } from './types.ts';
import type { ModelWeb } from '../llm/types.ts';

/**
 * The 500 tokens that `readBatch` allows for an answer are shared by a whole batch, so a larger
 * number here needs a look at that limit too.
 */
const BATCH = 6;

/**
 * The numbers asked for as keys are the ones `titleShots` looks up again; a reply keyed by code
 * would leave the shots without headings.
 */
const INSTRUCTION = oneLine(`You are a storyboard supervisor labelling finished boards. For EACH image you are shown,
  write ONE short heading for the card — the words a director would say pointing at it. Rules: 3 to 8 words. Name the SUBJECT
  and what happens ("Mara finds the open hatch"), or the subject and the framing when nothing happens ("Wide — the flooded
  corridor"). Present tense. No trailing full stop. NEVER write camera jargon, lens names, f-stops, lighting or grade words —
  that belongs in the prompt, not on the card. NEVER invent anything the image does not show. Each image is announced as
  "Shot <number> (code <code>):" — reply with ONLY a JSON object keyed by that NUMBER, nothing else:
  {"1":"Mara finds the open hatch","2":"Wide — the flooded corridor"}. Use the number, not the code: codes repeat across acts and
  a repeated key cannot hold two answers.`);

/**
 * `label` is shown to the model, while `id` is what the heading is stored under.
 */
type Still = { id: string; label: string; path: string };

/** What is read so far: a failure on the way takes nothing of it back. */
export type Titles = { titles: Record<string, string>; skipped: string[]; done: number };

type Order = TitleWish & {
  apiKey: string;
  folder: string;
  /**
   * Breaks off the call that is running; between batches `isAwaited` decides whether to go on.
   */
  signal: AbortSignal;
  /**
   * Counts stills, not shots: those without a still are in neither number.
   */
  onProgress: (done: number, total: number) => void;
  /** Whether the page is still there that puts the headings on its shots. */
  isAwaited: () => boolean;
};

/**
 * Gives an empty object when no picture could be prepared or the reply holds no JSON object; the
 * caller then lists the batch as skipped.
 */
async function readBatch(web: ModelWeb, batch: readonly Still[], { apiKey, style, signal }: Order): Promise<Dict> {
  const shown: Dict[] = [];
  const slots: number[] = [];
  for (const [index, { label, path }] of batch.entries()) {
    const image = await stillForModel(path, 768, 78);
    if (!image) continue;
    // A slot is the place in the batch, not among the pictures sent. If the second of three can't
    // be prepared, 1 and 3 are announced, and the caller still finds both in their places.
    slots.push(index + 1);
    shown.push({ type: 'text', text: `Shot ${index + 1} (code ${label}):` }, image);
  }
  if (!slots.length) return {};
  const look = cutText(style, 600);
  const text =
    (look && `Director look (context only, do NOT describe it): ${look}\n`) +
    `Return the JSON object keyed by SHOT NUMBER for exactly these: ${slots.join(', ')}`;
  const answer = await callSimple(web, {
    apiKey,
    model: MODELS['claude-sonnet-4-6'].id,
    systemPrompt: INSTRUCTION,
    userMessage: [...shown, { type: 'text', text }],
    maxTokens: 500,
    signal,
  });
  const read = jsonWithin(answer.text);
  return isDict(read) ? read : {};
}

/** Reads a heading for each shot off its still, a few at a time, into `result`. */
export async function titleShots(web: ModelWeb, order: Order, result: Titles): Promise<void> {
  const stills: Still[] = [];
  for (const shot of listOrEmpty(order.shots)) {
    const id = cutText(shot.id);
    // Without an id there is nothing to store a heading under, so such a shot isn't listed as
    // skipped either.
    if (!id) continue;
    const path = await findStill(order.folder, cutText(shot.src));
    if (path) stills.push({ id, label: cutText(shot.code, 80) || id, path });
    else result.skipped.push(id);
  }
  for (let first = 0; first < stills.length; first += BATCH) {
    // Stops before the next batch is paid for. Stills not yet reached are then neither titled nor
    // skipped.
    if (!order.isAwaited()) return;
    // Asked again before each batch, since the state of the film may change while a model is
    // reading.
    const lost = await refuseOrder(order.folder);
    if (lost) throw new Error(lost.error);
    const batch = stills.slice(first, first + BATCH);
    // One picture that a model won't speak about must not keep the headings of all others away.
    const read = await readBatch(web, batch, order).catch((error: unknown): Dict => {
      if (isMarked(error, 'declined')) return {};
      throw error;
    });
    for (const [index, { id }] of batch.entries()) {
      const slot = String(index + 1);
      // Takes off closing dots and spaces, so "Mara runs. . ." becomes "Mara runs". A missing slot
      // or a value that isn't text gives an empty title, and the shot is skipped.
      const title = Object.hasOwn(read, slot) ? oneLine(textOrEmpty(read[slot]).replace(/(?<![.\s])[.\s]+$/, ''), SHOT_LIMITS.title) : '';
      if (title) result.titles[id] = title;
      else result.skipped.push(id);
    }
    result.done = Object.keys(result.titles).length;
    // The last batch may be smaller: with 8 stills this reports 6 and then 8, not 12.
    order.onProgress(Math.min(first + BATCH, stills.length), stills.length);
  }
}
