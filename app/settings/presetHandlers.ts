/*
 * Connects the pages' requests for director styles to the preset store, with the user's folder
 * worked out once for all four handlers. Ids pass through `textOrEmpty` before they reach the
 * store.
 */
import { join } from 'node:path';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import { deleteCustomPrompt, getAllPresets, getPreset, savePreset } from './presetStore.ts';
import type { Machine, Studio } from '../studio.ts';

type PresetMember = 'listPrompts' | 'getPrompt' | 'savePrompt' | 'deletePrompt';

/** Where the user's own director styles are kept. */
export const presetFolder = ({ userData }: Pick<Machine, 'userData'>): string => join(userData, 'director-prompts');

export function presetHandlers(studio: Studio): Handlers<PresetMember> {
  const folder = presetFolder(studio);
  return {
    listPrompts: () => getAllPresets(folder),
    // An unknown id is answered with null instead of undefined.
    getPrompt: (id) => getPreset(folder, textOrEmpty(id)) ?? null,
    // Without an id the store takes one from the name, 'Noir Night' becoming 'noir-night'; the
    // answer carries it, so that the page can ask for the style again.
    savePrompt: (id, preset) => answering(() => ({ ok: true, id: savePreset(folder, textOrEmpty(id), preset) })),
    deletePrompt: (id) =>
      answering(() =>
        deleteCustomPrompt(folder, textOrEmpty(id))
          ? { ok: true, error: null }
          : refuse('Built-in presets cannot be deleted'),
      ),
  };
}
