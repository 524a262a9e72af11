import { mkdir } from 'node:fs/promises';
import { openFilm, sessionMark } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import { noRoomIn } from '../files/noRoom.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import { readLearnedStyles } from '../settings/learnedStyles.ts';
import { getPreset } from '../settings/presetStore.ts';
import { keepScreenplay } from '../intake/script/screenplay.ts';
import { filmOfStoryboard, folderForFilm } from '../library/newProject.ts';
import { getDefaultProjectDir } from '../library/storageFolders.ts';
import type { GeneratedStoryboard } from '../project/generated.ts';
import { holdsFilm, saveProject } from '../project/projectFile/index.ts';
import { presetFolder } from '../settings/presetHandlers.ts';
import type { Job } from '../jobs/jobs.ts';
import type { Studio } from '../studio.ts';
import { isMarked } from '../llm/failures.ts';
import { findBegun, forgetBegun, keepBegun, mannerOf, storyboardsIn } from './storyboard/begun.ts';
import { partsOfScript } from './storyboard/breakDown.ts';
import { generateStoryboard, isForOpenai } from './storyboard/index.ts';
import { aloneWithScript, countInFilm, inHandSince, isForShots, storyIntoFilm } from './storyboard/intoFilm.ts';
import { scriptReader } from './storyboard/scriptReader.ts';
import type { GeneratedAnswer, Manner, PartOf, StoryboardWish } from './types.ts';

type StoryboardMember = 'aiGenerateStoryboard' | 'countScriptInFilm' | 'findScriptBegun' | 'scriptInHand' | 'aiApplyToProject' | 'aiCreateNewFromStoryboard';

const STILL_MADE = 'Generation is still running. Wait for it to finish or stop it before replacing the storyboard.';

async function keepPart(folder: string, { script, index, storyboards }: PartOf, manner: Manner, storyboard: GeneratedStoryboard): Promise<void> {
  // One that was read in one go, though it is long, is of no use to doors that read it part by part.
  const isInParts = storyboards.length === partsOfScript({ ...manner, script }).length;
  if (isInParts) await keepBegun(folder, script, manner, storyboards.with(index, storyboard));
}

/** From a script to the board: the breakdown itself, and its way into a film. */
export function storyboardHandlers(studio: Studio): Handlers<StoryboardMember> {
  const { database, jobs, platform, session, userData, web } = studio;

  /** Why a part didn't come that was ordered last: its page may have gone by then. */
  let lastFailure = { script: '', error: '' };

  const promptOf = ({ customPrompt, presetId }: StoryboardWish): string =>
    typeof customPrompt === 'string' ? customPrompt : (getPreset(presetFolder(studio), textOrEmpty(presetId))?.systemPrompt ?? '');

  return {
    async aiGenerateStoryboard({ of, ...wish }) {
      const systemPrompt = promptOf(wish);
      const read = async ({ signal }: Job): Promise<GeneratedAnswer> => {
        const { model, apiKey } = scriptReader(studio, textOrEmpty(wish.model));
        if (!apiKey) {
          return refuse(
            isForOpenai(model)
              ? 'No OpenAI key set. Add your ChatGPT/OpenAI key in Settings → API Keys.'
              : 'No API key. Set one in Settings → API Keys.',
          );
        }
        if (!systemPrompt.trim()) return refuse('The system prompt is empty — type one, or click RESET TO PRESET.');
        const styles = readLearnedStyles(studio.userData) ?? [];
        const order = { ...wish, scriptText: textOrEmpty(wish.scriptText), apiKey, model, systemPrompt, signal, styles };
        try {
          return { ok: true, ...(await generateStoryboard(web, order)) };
        } catch (error) {
          return { ...refuse(messageOf(error)), truncated: isMarked(error, 'truncated') };
        }
      };
      const open = of && openFilm(session);
      if (open?.ok === false) return open;
      // What is for no film yet, its page keeps among the studio's own data.
      const noRoom = await noRoomIn(open ? open.film.folder : userData);
      if (noRoom) return refuse(noRoom);
      if (!open) return jobs.runBeside(read);
      const { folder } = open.film;
      return aloneWithScript(open.film, of.script, async (job) => {
        const answer = await read(job);
        // Kept before anybody else may read the same, and also for a page that has gone meanwhile.
        if (answer.ok) await keepPart(folder, of, mannerOf({ ...wish, systemPrompt, targetSec: of.targetSec }), answer.storyboard);
        lastFailure = { script: of.script, error: answer.ok || answer.error === CANCELLED ? '' : answer.error };
        return answer;
      });
    },

    async countScriptInFilm(script) {
      const open = openFilm(session);
      return open.ok ? countInFilm(open.film.folder, script) : 0;
    },

    async findScriptBegun(script) {
      const open = openFilm(session);
      const begun = open.ok && (await findBegun(open.film.folder, script));
      if (!begun) return null;
      const { manner, answers, keptAt } = begun;
      return { manner, storyboards: storyboardsIn(partsOfScript({ ...manner, script }), answers), keptAt };
    },

    scriptInHand: async (script) => ({ since: inHandSince({ jobs }, script), error: lastFailure.script === script ? lastFailure.error : '' }),

    async aiApplyToProject(storyboard, mode, script) {
      if (mode === 'newProject') return { ok: true, mode };
      const open = openFilm(session);
      if (!open.ok) return open;
      const { folder } = open.film;
      const scriptText = textOrEmpty(script);
      const isReplacing = mode === 'replace';
      // The page knows of its own batch alone, and of nothing that begins while the look is read.
      const mayReplace = (): boolean => !isForShots({ jobs });
      const refusalOfWork = () => (isReplacing && !mayReplace() ? refuse(STILL_MADE) : null);
      const atWork = refusalOfWork();
      if (atWork) return atWork;
      const isElsewhere = sessionMark(session);
      const hasLeft = () => isElsewhere() ?? refusalOfWork();
      return aloneWithScript(open.film, scriptText, ({ signal }) =>
        answering(async () => {
          const story = { storyboard, scriptText, isReplacing, mayReplace };
          const added = await storyIntoFilm(web, folder, story, { apiKey: loadApiKey(studio), signal, hasLeft });
          if (!added.ok) return added;
          await forgetBegun(folder, scriptText);
          return { ok: true as const };
        }),
      );
    },

    aiCreateNewFromStoryboard: (storyboard, script) =>
      answering(async () => {
        const open = openFilm(session);
        const startIn = await getDefaultProjectDir(studio);
        // Before the first film there is none, and the dialog would start among whatever was used last.
        await mkdir(startIn, { recursive: true }).catch(() => undefined);
        const chosen = await platform.dialogs.openFolder({ title: 'Select target folder for the new project', startIn });
        if (!chosen) return refuse(CANCELLED);
        if (await holdsFilm(chosen)) {
          return refuse('This folder already contains a project — pick an empty folder or open the existing project instead.');
        }
        const folderPath = await folderForFilm(studio, chosen, storyboard.name);
        const scriptText = textOrEmpty(script);
        const kept = await keepScreenplay(folderPath, scriptText);
        const film = { ...storyboard, ai: { ...storyboard.ai, ...(kept && { script: kept }) } };
        await saveProject(folderPath, filmOfStoryboard(studio, film));
        // It was read on the board of another film, whose folder may be handed on.
        if (open.ok) await forgetBegun(open.film.folder, scriptText);
        const { name, color } = storyboard;
        return { ok: true as const, id: database.linkProject(folderPath, name, color || undefined), folderPath };
      }),
  };
}
