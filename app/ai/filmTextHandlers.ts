/*
 * Serves three requests that read a whole script or many shots, each refusing unusable input
 * before a model is called. They run differently: the bible is one call beside other jobs, the
 * titles are a named job that reports progress and keeps partial results, and the inserts go out
 * as one call for each act, all at once, and are merged. The first two hand on their job's signal
 * so that the work can be stopped.
 */
import { filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, messageOf, refuse } from '../core/answers.ts';
import { cutText, isDict, listOrEmpty, oneLine, type Dict } from '../core/values.ts';
import type { Web } from '../net/web.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import type { Studio } from '../studio.ts';
import { callSimple } from '../llm/claude.ts';
import { MODELS } from '../llm/claudeModels.ts';
import { estimateCost } from '../llm/costs.ts';
import { jsonWithin } from '../llm/modelJson.ts';
import { BIBLE_INSTRUCTION } from './scriptBible.ts';
import { NO_ANTHROPIC_KEY } from './shotTextHandlers.ts';
import { titleShots, type Titles } from './shotTitles.ts';
import type { InsertsToPlace, TitledShots } from './types.ts';

/** About 100,000 tokens. */
const LONGEST_SCRIPT = 400_000;
/**
 * The same record gives the bible call its model id and its price, so a change of model moves
 * both.
 */
const WRITER = MODELS['claude-sonnet-4-6'];

const PLACE_INSERTS = oneLine(`You are a film editor. For each "insert" clip (a cutaway / B-roll / POV / flashback / insert),
  decide which MAIN-line shot of the SAME act it should cut to right AFTER, so it slots into the edit where it makes narrative
  sense (e.g. a monitor close-up right after the shot where someone looks at the monitor). Reply with ONLY a JSON object mapping
  each insert's "key" to the "code" of the chosen main shot from the SAME act. If none clearly fits, pick the most thematically
  related main shot. No prose, no markdown — just the JSON object, e.g. {"0-1":"MONITOR CU","0-2":"ER RESUS"}.`);

/** One look at a whole script, or at many shots. The pages bring the answers into the film. */
export function filmTextHandlers(studio: Studio): Handlers<'scriptBible' | 'titleShots' | 'placeInserts'> {
  const { jobs, session, web } = studio;

  return {
    scriptBible: ({ scriptText }) =>
      jobs.runBeside(({ signal }) =>
        answering(async () => {
          const apiKey = loadApiKey(studio);
          if (!apiKey) return refuse(NO_ANTHROPIC_KEY);
          const script = cutText(scriptText);
          if (script.length < 200) return refuse('Script is too short to analyse — paste or load it first.');
          // Both limits count characters and let their own value pass: 200 and 400,000 are
          // accepted. A script of 412,600 characters is refused as "413k characters".
          if (script.length > LONGEST_SCRIPT) {
            const length = `${Math.round(script.length / 1000)}k characters`;
            return refuse(`Script is too long to analyse in one pass (${length}). Analyse one part/film at a time.`);
          }
          const userMessage = `SCRIPT:\n\n${script}\n\nWrite the continuity bible:`;
          // The instruction asks for under 600 characters, so 700 tokens leave ample room for the
          // bible.
          const call = { apiKey, model: WRITER.id, systemPrompt: BIBLE_INSTRUCTION, userMessage, maxTokens: 700, signal };
          const { text, usage } = await callSimple(web, call);
          const bible = text.trim();
          if (!bible) return refuse('Empty response from Claude.');
          return { ok: true as const, bible, cost: estimateCost(usage, WRITER).total };
        }),
      ),

    async titleShots({ shots, style }) {
      // The page is remembered before the job starts. Once studio.page() returns another,
      // isAwaited turns false, while progress still goes to the page that asked.
      const page = studio.page();
      const apiKey = loadApiKey(studio);
      if (!apiKey) return refuse(NO_ANTHROPIC_KEY);
      const folder = filmFolder(session);
      if (!folder) return refuse('No project is open.');
      if (!listOrEmpty(shots).length) return refuse('No shots given.');
      return jobs.run('titles', 'Headings are already being written.', async ({ signal }): Promise<TitledShots> => {
        const isAwaited = (): boolean => studio.page() === page;
        const onProgress = (done: number, total: number): void => page?.send('title-shots-progress', { done, total });
        // titleShots gets this object to fill, and its return value is ignored. Because the object
        // lives outside the try, titles read before a failure survive it.
        const read: Titles = { titles: {}, skipped: [], done: 0 };
        try {
          await titleShots(web, { shots, style, apiKey, folder, signal, isAwaited, onProgress }, read);
          return { ok: true, ...read };
        } catch (error) {
          // A failure returns the refusal together with whatever was read so far, so finished
          // titles need not be asked for again.
          return { ...refuse(messageOf(error)), ...read };
        }
      });
    },

    placeInserts: (acts) =>
      answering(async () => {
        const apiKey = loadApiKey(studio);
        // The board knows this word and spreads the inserts evenly.
        if (!apiKey) return refuse('no-key');
        if (!listOrEmpty(acts).length) return refuse('nothing to place');
        // allSettled waits for every act and keeps their order, so one failed call does not
        // discard the others. With three acts and the second failing, two maps remain.
        const placed = await Promise.allSettled(acts.map((act) => placesIn(web, apiKey, act)));
        const maps = placed.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []));
        // Acts is not empty here, so having no maps means that every call was rejected. That makes
        // the cast hold, and the first act's reason stands for all. An act that answered with an
        // empty map still counts as answered.
        if (!maps.length) throw (placed[0] as PromiseRejectedResult).reason;
        // The maps are merged flat, so insert keys must be unique across acts; on a repeated key
        // the later act wins.
        return { ok: true as const, map: Object.assign({}, ...maps) as Dict };
      }),
  };
}

/** An insert's key and the code of its shot, with quotes and room for long names. */
const TOKENS_AN_INSERT = 40;

/** One act at a time: all of it is read, and the whole answer has room. */
async function placesIn(web: Web, apiKey: string, act: InsertsToPlace): Promise<Dict> {
  // The answer's limit grows with the act: 12 inserts give 500 + 40 × 12 = 980 tokens.
  const { text } = await callSimple(web, {
    apiKey,
    model: MODELS['claude-haiku-4'].id,
    systemPrompt: PLACE_INSERTS,
    userMessage: JSON.stringify({ acts: [act] }),
    maxTokens: 500 + TOKENS_AN_INSERT * listOrEmpty(act.inserts).length,
  });
  const map = jsonWithin(text);
  // A reply without JSON fails this act, whereas JSON that is not an object counts as an act with
  // nothing placed.
  if (map === undefined) throw new Error('AI returned an unparseable mapping');
  return isDict(map) ? map : {};
}
