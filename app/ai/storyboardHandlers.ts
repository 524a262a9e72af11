import { join } from 'node:path';
import { filmFolder, sessionMark, NO_PROJECT } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse } from '../core/answers.ts';
import { readNumber, textOrEmpty, type Dict } from '../core/values.ts';
import { isFile } from '../files/exists.ts';
import { getPreset } from '../settings/presetStore.ts';
import { countActsOn } from '../intake/script/acts.ts';
import { keepScreenplay, type Screenplay } from '../intake/script/screenplay.ts';
import { beatsOf, keepBeatsApart } from '../intake/script/storyboards.ts';
import { boardShots } from '../project/boardOrder.ts';
import { withAnchor } from '../library/newProject.ts';
import { changeProject, loadProject, normalizeProject, PROJECT_FILE, saveProject } from '../project/projectFile/index.ts';
import type { Act, LoadedProject } from '../project/records.ts';
import { loadApiKey, loadOpenaiKey } from '../settings/keyVault.ts';
import { presetFolder } from '../settings/presetHandlers.ts';
import type { Studio } from '../studio.ts';
import { isMarked } from '../llm/failures.ts';
import { deriveScriptLook } from './scriptLook.ts';
import { generateStoryboard, isForOpenai } from './storyboard/index.ts';
import type { GeneratedAnswer } from './types.ts';
import type { GeneratedAct, GeneratedStoryboard } from '../project/generated.ts';

type StoryboardMember = 'aiGenerateStoryboard' | 'aiApplyToProject' | 'aiCreateNewFromStoryboard';

/** A shorter answer fits its limit. */
const LESS_DETAIL = new Map([['maximum', 'detailed'], ['detailed', 'balanced']]);

/** What stays of a film whose story is replaced: all but its acts and the timeline, which names their shots. */
const KEPT = [
  'ai', 'characters', 'locations', 'moodBoard', 'budget', 'workspace', 'cutGenre', 'narrationVoiceId', 'grade', 'brief',
  'schemaVersion', '_rev',
];

function replaceStory(project: LoadedProject & Dict, storyboard: GeneratedStoryboard): void {
  for (const key of Object.keys(project)) if (!KEPT.includes(key)) delete project[key];
  for (const [key, value] of Object.entries(storyboard)) if (!KEPT.includes(key)) project[key] = value;
}

/** Adds acts behind those of a film. Both scripts count their acts and scenes from 1, so the new ones are counted on. */
function appendStory(project: LoadedProject, acts: GeneratedAct[], script: Screenplay | undefined): void {
  const earlier = project.ai.script?.scenes ?? [];
  // Not every scene of the script before has a shot.
  const taken = [...boardShots(project).map(({ sceneNum }) => sceneNum), ...earlier.flatMap(({ n, num }) => [n, num])];
  const last = Math.max(0, ...taken.map((number) => readNumber(number) || 0));
  const added = keepBeatsApart(countActsOn(project.acts, acts), beatsOf(project.acts)) as unknown as Act[];
  if (script) {
    for (const shot of boardShots({ acts: added })) if (readNumber(shot.sceneNum) > 0) shot.sceneNum! += last;
    const scenes = script.scenes.map((scene) => ({ ...scene, n: scene.n + last, num: scene.num && scene.num + last }));
    project.ai.script = { ...script, scenes: [...earlier, ...scenes] };
  }
  project.acts.push(...added);
}

/** From a script to the board: the breakdown itself, and its way into a film. */
export function storyboardHandlers(studio: Studio): Handlers<StoryboardMember> {
  const { database, jobs, platform, session, web } = studio;

  return {
    aiGenerateStoryboard: (wish) =>
      jobs.runBeside(async ({ signal }): Promise<GeneratedAnswer> => {
        const model = textOrEmpty(wish.model) || 'claude-opus-4-7';
        const apiKey = isForOpenai(model) ? loadOpenaiKey(studio) : loadApiKey(studio);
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
        const detail = textOrEmpty(wish.detail) || 'detailed';
        const order = { ...wish, scriptText: textOrEmpty(wish.scriptText), apiKey, model, systemPrompt, signal };
        const less = LESS_DETAIL.get(detail);
        try {
          try {
            return { ok: true, ...(await generateStoryboard(web, { ...order, detail })) };
          } catch (error) {
            if (!isMarked(error, 'truncated') || !less) throw error;
            const downshifted = { from: detail, to: less };
            return { ok: true, ...(await generateStoryboard(web, { ...order, detail: less })), downshifted };
          }
        } catch (error) {
          return { ...refuse(messageOf(error)), truncated: isMarked(error, 'truncated') };
        }
      }),

    async aiApplyToProject(storyboard, mode, script) {
      if (mode === 'newProject') return { ok: true, mode };
      const folder = filmFolder(session);
      if (!folder) return refuse(NO_PROJECT);
      const hasLeft = sessionMark(session);
      const scriptText = textOrEmpty(script);
      return jobs.run('storyboard', 'A storyboard is already on its way into this film.', ({ signal }) =>
        answering(async () => {
          const { ai } = await loadProject(folder);
          const hasLook = Boolean(ai.image?.cineDefault?.trim());
          // It takes a while, so nothing of the film is held meanwhile.
          const derived = hasLook ? undefined : await deriveScriptLook(web, { apiKey: loadApiKey(studio), scriptText, signal });
          const left = hasLeft();
          if (left) return left;
          const kept = await keepScreenplay(folder, scriptText, { file: ai.script?.file, goesOn: mode !== 'replace' });
          const refusal = await changeProject(folder, (project) => {
            const refusal = hasLeft();
            if (refusal) return refusal;
            if (derived && !project.ai.image?.cineDefault?.trim()) {
              project.ai.image = { ...project.ai.image, cineDefault: derived.look };
            }
            // Asked again on a fresher film, this must find the storyboard as it came.
            const story = structuredClone(storyboard);
            if (mode === 'replace') {
              if (kept) project.ai.script = kept;
              replaceStory(project, story);
            } else appendStory(project, story.acts, kept);
            // Everybody who reads the film from now on finds its new shots under the same ids.
            normalizeProject(project);
          });
          return refusal ?? { ok: true as const };
        }),
      );
    },

    aiCreateNewFromStoryboard: (storyboard, script) =>
      answering(async () => {
        const folderPath = await platform.dialogs.openFolder({ title: 'Select target folder for the new project' });
        if (!folderPath) return refuse(CANCELLED);
        if (await isFile(join(folderPath, PROJECT_FILE))) {
          return refuse('This folder already contains a project — pick an empty folder or open the existing project instead.');
        }
        const kept = await keepScreenplay(folderPath, textOrEmpty(script));
        const film = { ...storyboard, ai: { ...storyboard.ai, ...(kept && { script: kept }) } };
        await saveProject(folderPath, normalizeProject(withAnchor(studio, film)));
        const { name, color } = storyboard;
        return { ok: true as const, id: database.linkProject(folderPath, name, color || undefined), folderPath };
      }),
  };
}
