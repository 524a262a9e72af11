import { mkdir } from 'node:fs/promises';
import { filmFolder, sessionMark, NO_PROJECT } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import { readLearnedStyles } from '../settings/learnedStyles.ts';
import { getPreset } from '../settings/presetStore.ts';
import { keepScreenplay } from '../intake/script/screenplay.ts';
import { filmOfStoryboard, folderForFilm } from '../library/newProject.ts';
import { getDefaultProjectDir } from '../library/storageFolders.ts';
import { holdsFilm, saveProject } from '../project/projectFile/index.ts';
import { presetFolder } from '../settings/presetHandlers.ts';
import type { Studio } from '../studio.ts';
import { isMarked } from '../llm/failures.ts';
import { generateStoryboard, isForOpenai } from './storyboard/index.ts';
import { isForShots, storyIntoFilm } from './storyboard/intoFilm.ts';
import { scriptReader } from './storyboard/scriptReader.ts';
import type { GeneratedAnswer } from './types.ts';

type StoryboardMember = 'aiGenerateStoryboard' | 'aiApplyToProject' | 'aiCreateNewFromStoryboard';

const STILL_MADE = 'Generation is still running. Wait for it to finish or stop it before replacing the storyboard.';

/** From a script to the board: the breakdown itself, and its way into a film. */
export function storyboardHandlers(studio: Studio): Handlers<StoryboardMember> {
  const { database, jobs, platform, session, web } = studio;

  return {
    aiGenerateStoryboard: (wish) =>
      jobs.runBeside(async ({ signal }): Promise<GeneratedAnswer> => {
        const { model, apiKey } = scriptReader(studio, textOrEmpty(wish.model));
        if (!apiKey) {
          return refuse(
            isForOpenai(model)
              ? 'No OpenAI key set. Add your ChatGPT/OpenAI key in Settings → API Keys.'
              : 'No API key. Set one in Settings → API Keys.',
          );
        }
        const preset = getPreset(presetFolder(studio), textOrEmpty(wish.presetId));
        const systemPrompt = typeof wish.customPrompt === 'string' ? wish.customPrompt : (preset?.systemPrompt ?? '');
        if (!systemPrompt.trim()) return refuse('The system prompt is empty — type one, or click RESET TO PRESET.');
        const styles = readLearnedStyles(studio.userData) ?? [];
        const order = { ...wish, scriptText: textOrEmpty(wish.scriptText), apiKey, model, systemPrompt, signal, styles };
        try {
          return { ok: true, ...(await generateStoryboard(web, order)) };
        } catch (error) {
          return { ...refuse(messageOf(error)), truncated: isMarked(error, 'truncated') };
        }
      }),

    async aiApplyToProject(storyboard, mode, script) {
      if (mode === 'newProject') return { ok: true, mode };
      const folder = filmFolder(session);
      if (!folder) return refuse(NO_PROJECT);
      const isReplacing = mode === 'replace';
      // The page knows of its own batch alone, and of nothing that begins while the look is read.
      const refusalOfWork = () => (isReplacing && isForShots({ jobs }) ? refuse(STILL_MADE) : null);
      const atWork = refusalOfWork();
      if (atWork) return atWork;
      const isElsewhere = sessionMark(session);
      const hasLeft = () => isElsewhere() ?? refusalOfWork();
      return jobs.run('storyboard', 'A storyboard is already on its way into this film.', ({ signal }) =>
        answering(async () => {
          const story = { storyboard, scriptText: textOrEmpty(script), isReplacing };
          const added = await storyIntoFilm(web, folder, story, { apiKey: loadApiKey(studio), signal, hasLeft });
          return added.ok ? { ok: true as const } : added;
        }),
      );
    },

    aiCreateNewFromStoryboard: (storyboard, script) =>
      answering(async () => {
        const startIn = await getDefaultProjectDir(studio);
        // Before the first film there is none, and the dialog would start among whatever was used last.
        await mkdir(startIn, { recursive: true }).catch(() => undefined);
        const chosen = await platform.dialogs.openFolder({ title: 'Select target folder for the new project', startIn });
        if (!chosen) return refuse(CANCELLED);
        if (await holdsFilm(chosen)) {
          return refuse('This folder already contains a project — pick an empty folder or open the existing project instead.');
        }
        const folderPath = await folderForFilm(studio, chosen, storyboard.name);
        const kept = await keepScreenplay(folderPath, textOrEmpty(script));
        const film = { ...storyboard, ai: { ...storyboard.ai, ...(kept && { script: kept }) } };
        await saveProject(folderPath, filmOfStoryboard(studio, film));
        const { name, color } = storyboard;
        return { ok: true as const, id: database.linkProject(folderPath, name, color || undefined), folderPath };
      }),
  };
}
