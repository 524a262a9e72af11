/*
 * Turns a name and a description into a director style with one model call and stores it in the
 * presets folder. Name, length of description and API key are checked first, so a refusal for one
 * of these costs no call. The reply then decides the id, which is compared with the stored presets
 * before anything is written. After the save the turn's preset list is refreshed, the call goes
 * into the film's ledger and an event is emitted. From the model call onwards, a thrown error
 * comes back as an `error` sentence.
 */
import { messageOf } from '../../core/answers.ts';
import { textOrEmpty } from '../../core/values.ts';
import { generateDirectorPrompt } from '../../ai/directorPreset.ts';
import { presetSlug } from '../../film/directorPrompts/choice.ts';
import { wordsIn, isYes } from '../../edits/reading.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import { presetFolder } from '../../settings/presetHandlers.ts';
import { getPreset, saveCustomPrompt } from '../../settings/presetStore.ts';
import { knownPresets } from '../known.ts';
import { writeLedger } from '../records.ts';
import { assetsChanged } from './changing.ts';
import type { FreeTool, FreeTools } from './tool.ts';

const SHORTEST_STYLE = 20;
const LONGEST_ID = 60;

/** Has a model write a director style, which from then on belongs to this machine and all of its films. */
const createDirectorPreset: FreeTool = async (input, { ctx, signal, emit }, studio) => {
  const [name, style] = [wordsIn(input, 'name'), wordsIn(input, 'style')];
  if (!name) return { error: 'The style needs a name the user will recognise in the list.' };
  // Counted in characters: 19 are refused, 20 pass.
  if (style.length < SHORTEST_STYLE) {
    return {
      error:
        'Describe the way of working in a sentence or three — references, typical shots, how a scene breaks into beats, pacing. A couple of words does not make a usable style.',
    };
  }
  const apiKey = loadApiKey(studio);
  if (!apiKey) return { error: 'No API key set (Settings → API Keys), so a new style cannot be written.' };
  try {
    const order = { apiKey, model: 'claude-sonnet-4-6', styleDescription: `${name} — ${style}`, signal };
    const { preset, usage } = await generateDirectorPrompt(studio.web, order);
    const systemPrompt = textOrEmpty(preset.systemPrompt).trim();
    if (!systemPrompt) {
      return { error: 'The style came back empty — nothing was saved. Try again, or describe the way of working in more detail.' };
    }
    // The model may name the style itself; the name from the input serves only when the reply has
    // none.
    const called = wordsIn(preset, 'name') || name;
    // The id comes from the final name, so a clash can't be known before the reply. Names whose
    // slugs agree in their first 60 characters share one id.
    const id = presetSlug(called).slice(0, LONGEST_ID);
    if (!id) return { error: 'That name produces no usable id — give it a name with letters or digits.' };
    const folder = presetFolder(studio);
    const existing = getPreset(folder, id);
    // Stands before the question of `replace`, so that even `replace: true` can't overwrite a
    // built-in style.
    if (existing && !existing.custom) {
      return {
        error: `There is already a built-in style called "${existing.name || id}". Give yours a different name — a style cannot replace a built-in one.`,
      };
    }
    if (existing && !isYes(input.replace)) {
      return {
        error: `A style called "${existing.name}" already exists. Use it with set_director_preset, or pass replace: true to overwrite it.`,
        existing: { id, name: existing.name },
      };
    }
    const description = textOrEmpty(preset.description);
    saveCustomPrompt(folder, id, { name: called, description, color: textOrEmpty(preset.color), systemPrompt });
    // Read again after the save, so that later calls in the same turn find the new style.
    ctx.presets = knownPresets(studio);
    writeLedger(ctx.folder, { tool: 'create_director_preset', count: 1, approved: true, note: 'one Claude text call', usage });
    emit(assetsChanged('presets'));
    return {
      ok: true,
      id,
      name: called,
      description,
      replaced: existing !== undefined,
      note:
        'Saved as a style on this machine — it now shows up for every project. Switch this film to it with set_director_preset using the ' +
        `id "${id}"; creating it alone changes nothing.`,
    };
  } catch (error) {
    return { error: `Could not write the style: ${messageOf(error)}` };
  }
};

export const styleTools = { create_director_preset: createDirectorPreset } satisfies Partial<FreeTools>;
