import { messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { lastPathPart } from '../../core/fileNames.ts';
import { listOrEmpty, readNumber, type Dict } from '../../core/values.ts';
import { isForOpenai } from '../../ai/storyboard/index.ts';
import { keptTold, oddlyImported, planScript, scriptIntoFilm, type ScriptImported } from '../../ai/storyboard/scriptIntoFilm.ts';
import { scriptReader } from '../../ai/storyboard/scriptReader.ts';
import { wordsIn } from '../../edits/reading.ts';
import { noFilm } from '../../edits/views/index.ts';
import { presetFor, presetSaying } from '../../film/directorPrompts/choice.ts';
import { keepScreenplay } from '../../intake/script/screenplay.ts';
import { listScenes, pickScenes, sceneTexts, type DetectedFilm } from '../../intake/script/script-chunker.ts';
import { readSource, SHORTEST_SCRIPT } from '../../intake/script/source.ts';
import { distinctShotSceneNums, matchScreenplayToShots } from '../../intake/storyboardPdf/attach.ts';
import { modelId } from '../../llm/modelId.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { LoadedProject } from '../../project/records.ts';
import { numberedAsBefore } from '../../project/scenes.ts';
import { codesIn } from '../../project/shotNames.ts';
import { WAY_BACK } from '../../project/wayBack.ts';
import { readLearnedStyles } from '../../settings/learnedStyles.ts';
import { presetFolder } from '../../settings/presetHandlers.ts';
import { getAllPresets } from '../../settings/presetStore.ts';
import { readSetting } from '../../settings/settings.ts';
import type { Studio } from '../../studio.ts';
import type { ToolResult, Turn } from '../types.ts';
import { changeFilm, FILM_CHANGED } from './changing.ts';
import { fileFor } from './paths.ts';
import { answer, onFilm } from './paying.ts';
import { pickedBefore } from './pickedBefore.ts';
import type { FreeTool, PaidTool } from './tool.ts';

/** A screenplay on its way into the film: its scenes to choose from, its shots, or its words for shots that are there. */

const SCRIPTS = [{ name: 'Skript', extensions: ['txt', 'md', 'markdown', 'pdf', 'docx', 'fountain'] }];
export const NO_FILE: ToolResult = Object.freeze({ skipped: true, note: 'no file chosen' });
export const STOPPED: ToolResult = Object.freeze({ skipped: true, note: 'gestoppt' });

/** A call that names no file means the one that was read last. */
async function scriptFor(turn: Turn, studio: Studio, input: Dict): Promise<string | undefined> {
  const before = pickedBefore(studio);
  before.script = (await fileFor(turn, studio, wordsIn(input, 'path') || before.script, { title: 'Choose a script', kinds: SCRIPTS })) ?? '';
  return before.script || undefined;
}

const chooseFilm = (films: readonly DetectedFilm[], note: string): ToolResult => ({
  // Nothing is done until the user has chosen.
  skipped: true,
  needsFilmChoice: true,
  films: films.map(({ title, durationSec }, index) => ({ index, title: title || `Film ${index + 1}`, durationSec })),
  note,
});

const SEVERAL = 'Mehrere Filme erkannt — sag mir den';
const TOO_SHORT = 'Script too short or empty after parsing.';

const isTooShort = (text: string): boolean => text.trim().length < SHORTEST_SCRIPT;
const isChoiceOpen = (films: readonly DetectedFilm[], { film }: Dict): boolean => films.length > 1 && typeof film !== 'number';

const SCENES_LISTED = 200;

export const listScriptScenes: FreeTool = async (input, turn, studio) => {
  try {
    const path = await scriptFor(turn, studio, input);
    if (!path) return NO_FILE;
    const { text, films } = await readSource(path, input.film);
    if (isTooShort(text)) return { error: TOO_SHORT };
    if (isChoiceOpen(films, input)) return chooseFilm(films, `${SEVERAL} Index (0-basiert), bevor ich die Szenen liste.`);
    const scenes = listScenes(text);
    const file = lastPathPart(path);
    if (!scenes.length) {
      const note =
        'No scene markers found (neither INT./EXT. headings nor scene numbers) — this script cannot be split by scene; import the whole thing.';
      return { file, sceneCount: 0, note };
    }
    return { file, sceneCount: scenes.length, scenes: scenes.slice(0, SCENES_LISTED).map(({ n, num, slug }) => ({ n: num ?? n, slug })) };
  } catch (error) {
    return { error: `Could not list scenes: ${messageOf(error)}` };
  }
};

const numbersIn = ({ scenes }: Dict): number[] => listOrEmpty(scenes).filter((one): one is number => Number.isFinite(one) && Number(one) > 0);

const CODES_TOLD = 60;

/** What the shots are called that a film has got since. That it can't be told makes no failure of what is done. */
async function codesSince(folder: string, before: LoadedProject): Promise<string[]> {
  const known = new Set(boardShots(before).map(({ id }) => id));
  const now = await loadProject(folder).catch(() => before);
  return codesIn(now, boardShots(now).filter(({ id }) => !known.has(id)).slice(0, CODES_TOLD));
}

/** What is told of a script that is in the film by now, and of what could not be read. */
function importTold(made: ScriptImported, { isReplacing, replaced, codes }: { isReplacing: boolean; replaced: number; codes: readonly string[] }): ToolResult {
  const { addedActs, shots, isReplaced, leftOut } = made;
  const note = [oddlyImported(made, isReplacing), isReplaced && replaced && WAY_BACK].filter(Boolean).join(' ');
  // A second script begins with S01 too, and its shots are called otherwise.
  return { imported: true, addedActs, shots, ...(codes.length && { codes }), mode: isReplaced ? 'replace' : 'append', ...(leftOut.length && { partial: true }), ...(note && { note }) };
}

/** So soon a script answers whoever stops it, unless a part of it is under way. */
const PROMPT_MS = 500;

/** Whoever stops need not wait for a part that takes minutes. It is paid for, and comes to its end by itself. */
const givenUp = (signal: AbortSignal, countRead: () => string): Promise<Refusal> =>
  new Promise((resolve) => {
    const tell = (): void => resolve(refuse(`It was stopped. ${countRead()} The part under way comes to its end by itself and is kept too, so leave it a few minutes.`));
    signal.addEventListener('abort', () => setTimeout(tell, PROMPT_MS), { once: true });
  });

export const importScript: PaidTool = async (input, turn, studio) => {
  const { ctx: { proj, folder }, signal, emit } = turn;
  if (!proj || !folder) return answer(noFilm({ folder }));
  try {
    if (typeof input.film !== 'number') pickedBefore(studio).script = '';
    const path = await scriptFor(turn, studio, input);
    if (!path) return answer(NO_FILE);
    if (signal.aborted) return answer(STOPPED);
    const { text, films } = await readSource(path, input.film);
    if (signal.aborted) return answer(STOPPED);
    if (isTooShort(text)) return answer({ error: TOO_SHORT });
    if (isChoiceOpen(films, input)) return answer(chooseFilm(films, `${SEVERAL} Index (0-basiert), welchen ich einlesen soll.`));

    const sceneTotal = listScenes(text).length;
    const picks = numbersIn(input);
    const script = pickScenes(text, picks);
    if (!script.trim()) {
      const told = `None of the scenes ${picks.join(', ')} were found (the script has ${sceneTotal} scene(s)).`;
      return answer({ error: `${told} Call list_script_scenes to see the real scene numbers, then pick from those.` });
    }
    const { model, apiKey } = scriptReader(studio, wordsIn(input, 'model'));
    if (!apiKey) return answer({ error: `No ${isForOpenai(model) ? 'OpenAI' : 'Claude'} key set (Settings → API Keys).` });
    const wanted = wordsIn(input, 'preset');
    const presets = getAllPresets(presetFolder(studio));
    const preset = presetFor(presets, { asked: wanted, ofFilm: proj.ai.preset, usual: readSetting(studio, 'defaultPreset') });
    if (!preset?.systemPrompt) return answer({ error: `No valid director preset found${wanted && ` for "${wanted}"`}.` });

    const plan = await planScript(folder, {
      script,
      apiKey,
      model,
      lang: wordsIn(input, 'lang'),
      systemPrompt: wanted && preset.systemPrompt,
      usualPrompt: preset.systemPrompt,
      detail: wordsIn(input, 'detail'),
      additionalContext: wordsIn(input, 'additionalContext'),
      cutStyle: proj.cutGenre,
      styles: readLearnedStyles(studio.userData) ?? [],
      angleCoverage: wordsIn(input, 'angleCoverage'),
      targetSec: readNumber(input.targetSec),
    });
    const { lang, systemPrompt } = plan.manner;
    if (signal.aborted) return answer(STOPPED);
    const mode = input.mode === 'replace' ? 'replace' : 'append';
    const replaced = mode === 'replace' ? boardShots(proj).length : 0;
    // The import that waits for its click has its own script, and the next one is asked for its own.
    pickedBefore(studio).script = '';
    return {
      confirm: {
        kind: 'script',
        shotIds: [],
        card: {
          file: lastPathPart(path),
          chunks: plan.calls,
          mode,
          replaced,
          inFilm: plan.inFilm,
          film: typeof input.film === 'number' ? input.film : null,
          chars: script.length,
          preset: presetSaying(presets, systemPrompt).name,
          model: modelId(model),
          lang,
          scenesPicked: listScenes(script).length,
          sceneTotal,
        },
        run: () =>
          onFilm(turn, studio, async (film, job) => {
            const stopped = AbortSignal.any([signal, job.signal]);
            const { length: total } = plan.parts;
            let read = total - plan.missing.length;
            const run = {
              stopped,
              inHand: job.signal,
              onPart(done: number, total: number) {
                read = done;
                if (!stopped.aborted) emit({ type: 'progress', done, total });
              },
            };
            const reading = scriptIntoFilm(studio.web, film, plan, { isReplacing: mode === 'replace' }, run);
            const made = await Promise.race([reading, givenUp(signal, () => keptTold(read, total))]);
            return made.ok ? importTold(made, { isReplacing: mode === 'replace', replaced, codes: await codesSince(folder, proj) }) : { imported: false, error: made.error };
          }),
      },
    };
  } catch (error) {
    return answer({ error: `The import could not be prepared: ${messageOf(error)}` });
  }
};

const NO_SCENES =
  'No scenes could be read from this screenplay (no INT./EXT. headings or scene numbers found) — it cannot be linked by scene.';
const NEXT_STEP =
  'The screenplay is linked to the shots by scene number. Work from `relevantScenes`: (1) name the characters of these scenes, offer to build ' +
  'the missing ones with generate_character_sheet, and tag each shot with only the characters really in it through set_shot_characters; (2) ' +
  'read the location and the look and mood, and set the project’s style with set_look, the location woven in; (3) the shots now resolve to ' +
  'this scene text in list_selected_shots, so write their prompts from it. Report the characters, location and look you found, and ask before ' +
  'spending on character sheets.';

const UNLINKED =
  'The screenplay is kept, but no shot of this film has the number of one of its scenes, so none is linked: list_selected_shots brings no scene text ' +
  'for them. Tell the user so. What happens in a shot can be written down with set_shot_story.';

export const attachScreenplay: FreeTool = async (input, turn, studio) => {
  const { ctx, emit } = turn;
  if (!ctx.proj || !ctx.folder) return noFilm(ctx);
  try {
    const path = await fileFor(turn, studio, input.path, { title: 'Choose the screenplay for this storyboard', kinds: SCRIPTS });
    if (!path) return NO_FILE;
    const { text, films } = await readSource(path, input.film);
    if (isTooShort(text)) return { error: 'Screenplay too short or empty after parsing (an image-only/scanned PDF has no text).' };
    if (isChoiceOpen(films, input)) {
      const { films: titles, ...choice } = chooseFilm(films, `${SEVERAL} 0-basierten Index, bevor ich das Drehbuch anhänge.`);
      return { ...choice, films: (titles as Dict[]).map(({ index, title }) => ({ index, title })) };
    }
    if (!sceneTexts(text).length) return { error: NO_SCENES };
    const kept = await keepScreenplay(ctx.folder, text);
    const done = await changeFilm(turn, {}, (film) => {
      const { script } = film.ai;
      // What was drawn is counted by whoever drew it, not by the places of scenes.
      const isAttached = !script || script.isAttached;
      film.ai.script = kept && { ...kept, ...(isAttached ? { isAttached } : { scenes: numberedAsBefore(kept.scenes, film) }) };
      return { ok: true };
    });
    if (done.error !== undefined) return done;
    emit(FILM_CHANGED);
    const { script } = ctx.proj.ai;
    const shotSceneNumbers = distinctShotSceneNums(ctx.proj.acts);
    const { matched, unmatched, relevant, stored } = matchScreenplayToShots(script ?? { scenes: [] }, shotSceneNumbers);
    return {
      attached: true,
      file: lastPathPart(path),
      scenesStored: script?.scenes.length ?? 0,
      shotSceneNumbers,
      matchedScenes: matched,
      unmatchedShotScenes: unmatched,
      relevantScenes: relevant,
      storedScenes: stored,
      nextStep: matched.length ? NEXT_STEP : UNLINKED,
      ...(unmatched.length && {
        note:
          `These shot scene numbers had NO matching scene in this file: ${unmatched.join(', ')} — the file may be the wrong one, or an excerpt ` +
          'whose scenes are unnumbered (then use `storedScenes` to find the right one).',
      }),
    };
  } catch (error) {
    return { error: `Could not attach the screenplay: ${messageOf(error)}` };
  }
};
